import { event } from "@client/core/loop/events";
import type { App } from "@client/core/views/view";
import { isApple } from "@client/core/window/pressed-key";
import type { EditorView } from "prosemirror-view";
import type { FieldProps } from "../field-props";
import { findDecorations } from "./decoration-plugin";
import { selectionInfo } from "./editor-document";

function suggestSpelling(view: EditorView, props: FieldProps, dispatch: App["dispatch"]): void {
  const { state } = view;
  const { from, to } = state.selection;
  const word = state.doc.textBetween(from, to);
  // Only for a selection that is the marked word, with or without its space: a correction replaces all of it.
  const isWord = findDecorations(state, "misspellings", from, to).some(
    (marked) => marked.from === from && marked.to === from + word.trimEnd().length,
  );
  if (!isWord) {
    if (from < to) dispatch(event(":spellcheck/hide"));
    return;
  }
  const start = view.coordsAtPos(from);
  const end = view.coordsAtPos(to, -1);
  dispatch(
    event(":spellcheck/suggest", {
      "order-path": props.orderPath,
      "paragraph-id": props.paragraphId,
      field: props.field ?? ":content",
      selection: { offset: from, length: to - from },
      "selection-pos": { top: start.top, bottom: end.bottom, left: start.left, right: end.right },
      word,
    }),
  );
}

export function reportSelection(
  view: EditorView,
  props: FieldProps,
  dispatch: App["dispatch"],
  isOvertaken?: boolean,
): void {
  const selection = selectionInfo(view.state);
  if (props.onSelection) props.onSelection(view, selection);
  // What another field has left open would follow the caret into this one.
  else dispatch(event(":text-format-menu/close"));
  suggestSpelling(view, props, dispatch);
  const { anchor, head } = view.state.selection;
  dispatch(
    event(":focus/selection-changed", {
      "order-path": props.orderPath,
      "paragraph-id": props.paragraphId,
      field: props.field ?? ":content",
      "doc-kind": props.docKind,
      offset: selection.offset,
      length: selection.length,
      "backwards?": head < anchor,
      "text-length": view.state.doc.content.size,
      "overtaken?": isOvertaken,
      formats: selection.marks,
    }),
  );
}

/** Answers false: the editor handles the click as well. */
export function reportClick(
  view: EditorView,
  offset: number,
  click: MouseEvent,
  props: FieldProps,
  dispatch: App["dispatch"],
): false {
  const { marks } = selectionInfo(view.state);
  dispatch(
    event(":focus/click", {
      "order-path": props.orderPath,
      "paragraph-id": props.paragraphId,
      marks,
      offset,
      "mod?": isApple(navigator) ? click.metaKey : click.ctrlKey,
    }),
  );
  return false;
}
