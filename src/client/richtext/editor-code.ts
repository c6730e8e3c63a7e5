// The live editor comes in a script of its own, so that no first screen waits for it.

import { loadLater } from "@client/core/start/later-code";
import { use } from "react";

const load = () => import("./editor/field-editor");

type EditorCode = Awaited<ReturnType<typeof load>>;

let loading: Promise<EditorCode> | undefined;
let isThere = false;

export const hasEditorCode = (): boolean => isThere;

export function loadEditorCode(): Promise<EditorCode> {
  loading ??= loadLater(["field-editor"], load).then((value) => {
    // React reads a promise that is marked so at once; it would suspend for any other, even a settled one.
    Object.assign(loading!, { status: "fulfilled", value });
    isThere = true;
    return value;
  });
  return loading;
}

/** Suspends only a view that comes before the code, which the client asks for at its start. */
export const useEditorCode = (): EditorCode => use(loadEditorCode());
