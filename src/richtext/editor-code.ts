// What only an open draft needs comes in scripts of its own, so that no first screen waits for it.
import { use } from "react";

async function load() {
  const [{ FieldEditor }, { WindowedList }] = await Promise.all([
    import("./field-editor"),
    import("../ui/WindowedList"),
  ]);
  return { FieldEditor, WindowedList };
}

type EditorCode = Awaited<ReturnType<typeof load>>;

let loading: Promise<EditorCode> | undefined;
let loaded: EditorCode | undefined;

export function loadEditorCode(): Promise<EditorCode> {
  loading ??= load().then((code) => {
    loaded = code;
    return code;
  });
  return loading;
}

/** Suspends only a view that comes before the code, which the client asks for at its start. */
export const useEditorCode = (): EditorCode => loaded ?? use(loadEditorCode());
