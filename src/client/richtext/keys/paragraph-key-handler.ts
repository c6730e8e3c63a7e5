import { type AppEvent, event } from "@client/core/loop/events";
import type { App } from "@client/core/views/view";
import { isApple } from "@client/core/window/pressed-key";
import { endsLine, type FieldView, type KeyContext, paragraphKey } from "@model/document/keys/paragraph-keys";
import type { EditorView } from "prosemirror-view";
import { selectionInfo } from "../editor/editor-document";
import type { KeyHandler } from "../field-props";
import { caretCoordsAtOffset, lineHeightPx } from "../text-offsets";

type ParagraphKeyContext = Omit<KeyContext, "send" | "view">;
type Vertical = ":up" | ":down";

/** Reads the editor anew each time, since a key method may change it and look again. */
export const fieldViewOf = (view: EditorView): FieldView => ({
  get text() {
    const { doc } = view.state;
    // A footnote's marker is no star that somebody has typed.
    return doc.textBetween(0, doc.content.size, "", "\ufffc");
  },
  get selection() {
    const { from, to } = view.state.selection;
    return { offset: from, length: to - from };
  },
  get marksAtCaret() {
    const { marks, footnote } = selectionInfo(view.state);
    return footnote ? { ...marks, footnote } : marks;
  },
  insertText: (text) => view.dispatch(view.state.tr.insertText(text).scrollIntoView()),
  replaceText(text) {
    const { tr, doc } = view.state;
    view.dispatch(tr.insertText(text, 0, doc.content.size).setMeta("focus-move", true));
  },
});

/** Where a line wraps, one offset is both its end and the next one's start; only the browser knows which. */
function caretTop(view: EditorView): number {
  const { head, empty } = view.state.selection;
  const [before, after] = [view.coordsAtPos(head, -1).top, view.coordsAtPos(head, 1).top];
  const selection = getSelection();
  if (before === after || !empty || !selection) return after;
  const { focusNode, focusOffset } = selection;
  selection.modify("move", "backward", "lineboundary");
  if (selection.focusNode === focusNode && selection.focusOffset === focusOffset) return after;
  const isOnLineBefore = view.posAtDOM(selection.focusNode!, selection.focusOffset) < head;
  if (isOnLineBefore) selection.modify("move", "forward", "lineboundary");
  return isOnLineBefore ? before : after;
}

function isOnOuterLine(view: EditorView, direction: Vertical): boolean {
  const edge =
    direction === ":up" ? view.coordsAtPos(0, 1) : view.coordsAtPos(view.state.doc.content.size, -1);
  const endsWithBreak = direction === ":down" && view.state.doc.textContent.endsWith("\n");
  if (endsWithBreak) return view.state.selection.head === view.state.doc.content.size;
  return Math.abs(caretTop(view) - edge.top) < lineHeightPx(view.dom) / 2;
}

/** What an arrow key asks for when it leads out of the field. */
function leavingEvent(chord: string, view: EditorView, context: ParagraphKeyContext): AppEvent | undefined {
  const [, byWord, shift, arrow] = /^(A-|Mod-)?(S-)?Arrow(Up|Down|Left|Right)$/.exec(chord) ?? [];
  if (!arrow) return undefined;
  const { head, empty } = view.state.selection;
  const isVertical = arrow === "Up" || arrow === "Down";
  // Right-to-left text begins on the right.
  const isMirrored = !isVertical && getComputedStyle(view.dom).direction === "rtl";
  const direction = (arrow === "Up" || arrow === "Left") !== isMirrored ? ":up" : ":down";
  // On a Mac that key leads to the end of the line, and no further.
  const isToLineEnd = byWord === "Mod-" && isApple(navigator);
  if ((byWord && isVertical) || isToLineEnd || (!shift && !empty)) return undefined;
  const edge = direction === ":up" ? 0 : view.state.doc.content.size;
  if (isVertical ? !isOnOuterLine(view, direction) : head !== edge) return undefined;

  const { paragraph, field, "order-path": path } = context;
  const [x, y] = caretCoordsAtOffset(paragraph.id, head, { field });
  if (shift) {
    const way = isVertical ? direction : direction === ":up" ? ":left" : ":right";
    return event(":selection/shift-start", {
      "anchor-id": paragraph.id,
      direction: way,
      offset: head,
      pos: { x, y },
    });
  }
  const offset = direction === ":up" ? ":end" : ":start";
  return event(":focus/move-to-adjacent", {
    "paragraph-id": paragraph.id,
    "order-path": path,
    direction,
    field,
    ...(isVertical ? { pos: [x, y] } : { offset }),
  });
}

/**
 * At the edge of a paragraph the keys that delete a word or a line do what Backspace and Delete do. On Windows
 * Alt+Backspace is an undo.
 */
const withoutReach = (chord: string): string =>
  chord.replace(isApple(navigator) ? /^(Mod|A)-(?=(Backspace|Delete)$)/ : /^Mod-(?=(Backspace|Delete)$)/, "");

/** The keys of a paragraph's field: what its kind does with them, and the arrows that lead to its neighbours. */
export const paragraphKeyHandler =
  (dispatch: App["dispatch"], context: ParagraphKeyContext): KeyHandler =>
  (chord, _, view) => {
    // Safe: `send` has checked the payload against the id.
    const send: KeyContext["send"] = (id, payload) => dispatch(event(id, ...([payload] as never)));
    if (endsLine(chord, context.paragraph.kind)) dispatch(event(":focus/catch-up"));
    if (!paragraphKey(withoutReach(chord), { ...context, send, view: fieldViewOf(view) })) return false;
    const leaving = leavingEvent(chord, view, context);
    if (leaving) dispatch(leaving);
    return !leaving;
  };
