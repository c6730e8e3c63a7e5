import { useApp, useQuery } from "@client/core/views/view";
import { isInInput } from "@client/core/window/covered";
import { equal, print } from "@model/data";
import { Suspense, useLayoutEffect, useRef, useState, useSyncExternalStore } from "react";
import { createPortal } from "react-dom";
import type { FieldEditor } from "./editor/field-editor";
import { useEditorCode } from "./editor-code";
import type { FieldProps } from "./field-props";
import { mountedEditors } from "./mounted-editors";
import { Portals } from "./portals";
import { StaticText } from "./StaticText";
import { textBoxAttributes } from "./text-offsets";
import "./richtext.css";

function takeInitialFocus(editor: FieldEditor): void {
  const { focusPos, field = ":content" } = editor.props;
  if (!focusPos || !equal(focusPos.field ?? ":content", field)) return;
  if ((focusPos.offset ?? focusPos.anchor ?? undefined) === undefined) return;
  // Scrolling may have brought the paragraph back.
  if (isInInput()) return;
  editor.focus(focusPos, false);
}

function Editor(given: FieldProps) {
  const disableKeyboardCapitals = Boolean(useQuery(":settings/value", [":edit", ":no-auto-capitalize?"]));
  const props = { ...given, disableKeyboardCapitals };
  const code = useEditorCode();
  const { dispatch, fieldCommands } = useApp();
  const element = useRef<HTMLDivElement>(null);
  const [editor, setEditor] = useState<FieldEditor>();
  const [portals] = useState(() => new Portals());

  // A layout effect: the next key may come before the next paint, and must find the editor.
  // biome-ignore lint/correctness/useExhaustiveDependencies: built once; later properties reach it below
  useLayoutEffect(() => {
    const built = new code.FieldEditor(element.current!, props, dispatch, portals);
    setEditor(built);
    mountedEditors.add(built);
    return () => {
      mountedEditors.delete(built);
      built.destroy();
    };
  }, []);
  useLayoutEffect(() => editor?.update(props));
  // One drawing later, still before the paint: page breaks have their height now, and the caret its place.
  useLayoutEffect(() => {
    if (!editor) return undefined;
    takeInitialFocus(editor);
    return fieldCommands.mount(editor.props.paragraphId, editor.props.field, (command) =>
      editor.run(command),
    );
  }, [editor, fieldCommands]);

  const filled = useSyncExternalStore(portals.watch, portals.get);
  return (
    <>
      <div ref={element} {...textBoxAttributes(props.paragraphId, props.field)} />
      {filled.map(({ key, element, render }) => createPortal(render(), element, key))}
    </>
  );
}

/** A field with a live editor. Each costs listeners, so only few are mounted; `StaticText` shows the rest. */
export function RichTextField(props: FieldProps) {
  const { field = ":content" } = props;
  // Drawn with every letter, for which printing the whole list would be slow.
  const name = `${props.paragraphId} ${typeof field === "string" ? field : print(field)} ${props.docKind}`;
  return (
    <Suspense fallback={<StaticText {...props} />}>
      <Editor key={name} {...props} />
    </Suspense>
  );
}
