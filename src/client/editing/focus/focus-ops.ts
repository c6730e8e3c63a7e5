import { command, type FieldCommand } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import { event } from "@client/core/loop/events";
import { recordCueHistory } from "@client/core/state/accessors";
import { editorView } from "@client/core/state/editor-view";
import { isHidden } from "@client/core/state/page-mask";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { dict, equal, indexOfId, type Keyword, lookup, type Path, values } from "@model/data";
import { containerKind } from "@model/document/containers";
import {
  mainOrder,
  type OrderPath,
  orderIds,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import { fieldTextLength } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { setChangedOps } from "@model/operations/applying/path-operations";
import type { PathOperation, TextChange } from "@model/operations/types";
import { reachableIds } from "../scrolling/page-window-lines";
import type {
  CaretGap,
  CaretLeft,
  CaretOffset,
  FocusPosition,
  Selection,
  TextFormatState,
  Vertical,
} from "../state";

const changedAt =
  <Record extends object>(path: Path) =>
  (state: State, changes: Record): readonly PathOperation[] =>
    setChangedOps(
      state,
      path,
      Object.entries(changes).flatMap(([key, value]) => (value === undefined ? [] : [[`:${key}`, value]])),
    );

/** Both write only the keys that differ, so that views of the others sleep on. */
export const selectionOps = changedAt<Selection>([":edit", ":selection"]);
export const textFormatOps = changedAt<TextFormatState>([":edit", ":tfm"]);

export const focusedId = (state: State): ParagraphId | undefined =>
  state.edit?.selection?.["focus-id"] ?? undefined;

/** What is selected from its end keeps that as its anchor. */
export const rangeFrom = (
  offset: number,
  length: number,
  isBackwards: boolean | undefined,
): FocusPosition => ({
  offset,
  length,
  ...(isBackwards && length > 0 && { anchor: offset + length, head: offset }),
});

export const focusPosition = (state: State, id: ParagraphId): FocusPosition | undefined =>
  lookup(state.edit?.selection?.focused, id);

export const currentOrder = (state: State): OrderPath => state.edit?.selection?.["order-path"] ?? mainOrder;

/** The page or a note. When the draft is loaded anew, a caret comes back only there. */
export const isTextOrder = (state: State, path: OrderPath): boolean =>
  equal(path, mainOrder) || containerKind(state, path) === ":note";

export const isInText = (state: State): boolean =>
  focusedId(state) !== undefined && isTextOrder(state, currentOrder(state));

export const hasSelectedParagraphs = ({ edit }: State): boolean =>
  Boolean(edit?.selection?.["macro?"]) || Array.from(values(edit?.selection?.selected)).some(Boolean);

/** The wanted field where the paragraph has it, else the one at the end from which the caret comes. */
export function fieldFor(paragraph: Paragraph, wanted: Field | undefined, coming: Vertical = ":down"): Field {
  if (paragraph.kind === ":dual" && (!wanted || wanted === ":content"))
    return coming === ":down" ? ":character" : ":right-content";
  const own = richTextKeys(paragraph).map((key): Keyword => `:${key}`);
  if (wanted && (typeof wanted !== "string" || own.includes(wanted))) return wanted;
  return own.includes(":content") ? ":content" : (own[0] ?? ":content");
}

export function neighbourOf(
  state: State,
  path: OrderPath | null | undefined,
  id: ParagraphId,
  direction: Vertical,
): Paragraph | undefined {
  const ids = orderIds(state, path);
  const index = indexOfId(ids, id);
  return index < 0 ? undefined : paragraphById(state, ids[index + (direction === ":up" ? -1 : 1)]);
}

/** Nothing at the edge of the one section that the page shows. */
export function neighbourOnPage(...of: Parameters<typeof neighbourOf>): Paragraph | undefined {
  const next = neighbourOf(...of);
  return next && !isHidden(of[0], next.id) ? next : undefined;
}

const pictureKinds: ReadonlySet<Keyword> = new Set([":image", ":video", ":citation"]);

/** Whether a caret can stand in the paragraph. */
export const takesCaret = ({ kind }: Paragraph): boolean => !pictureKinds.has(kind);

/** The nearest paragraph in that direction that one can type in. */
export function writableBeside(
  state: State,
  path: OrderPath | null | undefined,
  id: ParagraphId,
  direction: Vertical,
): Paragraph | undefined {
  const ids = isHidden(state, id) ? orderIds(state, path) : reachableIds(state, path);
  const step = direction === ":up" ? -1 : 1;
  let index = indexOfId(ids, id);
  if (index < 0) return undefined;
  let next: Paragraph | undefined;
  do {
    index += step;
    next = paragraphById(state, ids[index]);
  } while (next && !takesCaret(next));
  return next;
}

/** The order of a paragraph for callers that name none: that of the caret if it stands there, else the main one. */
const orderToFocusIn = (state: State, id: ParagraphId): OrderPath => {
  const current = currentOrder(state);
  const isElsewhere =
    id !== focusedId(state) && !equal(current, mainOrder) && orderIds(state, mainOrder).includes(id);
  return isElsewhere ? mainOrder : current;
};

function containerOf(state: State, path: OrderPath): TextFormatState {
  const kind = containerKind(state, path);
  const id = path[1] === ":paragraphs" ? (path[2] as ParagraphId) : null; // that place holds an id
  return {
    "order-path": path,
    focus: kind,
    "container-id": id,
    stash: kind === ":stash",
    document: kind === ":document",
    note: kind === ":note",
    "research-note": id !== null && id === state.edit?.["research-mode"]?.["note-id"],
  };
}

/** Another view, such as the board, hides the page. With a caret there the next key would change a line that nobody sees. */
export const isBehindView = (state: State, order = currentOrder(state)): boolean =>
  equal(order, mainOrder) && ![":script", undefined].includes(editorView(state));

/** Where the caret is that now goes elsewhere; of a selection over several paragraphs, its moving end. */
export function leftBehind(state: State): CaretLeft | undefined {
  const id = focusedId(state);
  const end = state.edit?.selection?.caret;
  const moving = end?.["paragraph-id"] === id ? { offset: end?.offset } : undefined;
  return id ? { "paragraph-id": id, pos: focusPosition(state, id) ?? moving } : undefined;
}

/** What a caret that goes to this order leaves on the page. */
function leftOnPage(state: State, order: OrderPath): Selection["on-page"] {
  const { "on-page": left, blurred } = state.edit?.selection ?? {};
  if (equal(order, mainOrder)) return null;
  if (!equal(blurred?.gap?.path ?? currentOrder(state), mainOrder)) return left;
  // Behind another view the page has no caret.
  return leftBehind(state) ?? blurred ?? left ?? null;
}

/** Where it comes back to: behind a selection, since the next letter would take the place of one that comes back. */
export function placeOfLeft({ "paragraph-id": id, pos }: CaretLeft) {
  const { field, offset = ":end", length = 0, head } = pos ?? {};
  // Until an editor has told it, the place is known from the press.
  return { "paragraph-id": id, field, offset: head ?? (offset === ":end" ? offset : offset + length) };
}

/** What the writer was in has gone as a whole, and with it the panel that showed it. */
export const closedWith = (gap: CaretGap | undefined): Paragraph | undefined =>
  gap?.line.kind === ":document/note" ? gap.line : gap?.within?.line;

/**
 * For a text beside the page that closes with the caret in it: no key may go on there, the page gets its tools back,
 * and the caret the place that it had on the page. Where it had none, an arrow key leads to `beside`.
 */
export function backToPage(state: State, beside?: ParagraphId): Effects {
  const { "on-page": left, blurred } = state.edit?.selection ?? {};
  const place = left ? { ...left, "scrolled?": true } : beside ? { "paragraph-id": beside } : null;
  return {
    "apply-ops": [
      ...focusOps(state, null, null),
      ...selectionOps(state, {
        "order-path": mainOrder,
        // Who was writing in a note that a co-writer has deleted gets it back with the next letter.
        blurred: closedWith(blurred?.gap) ? undefined : place,
      }),
      ...textFormatOps(state, {
        "paragraph-id": null,
        "open?": false,
        ...containerOf(state, mainOrder),
      }),
    ],
    "dispatch-after": hasSelectedParagraphs(state) ? [event(":selection/clear")] : [],
    // Whoever had left the text, or lost it to a co-writer, may type elsewhere, and comes back with the next key. In a
    // narrow window, or behind another view, nobody would see the caret.
    dispatch: left && !blurred && editorView(state) === ":script" ? [event(":focus/restore")] : [],
  };
}

/** Records where the caret is; without a paragraph it is nowhere. The field's editor isn't told. */
export function focusOps(
  state: State,
  path: OrderPath | null | undefined,
  id: ParagraphId | null | undefined,
  target: CaretOffset | FocusPosition = {},
): readonly PathOperation[] {
  const left = focusedId(state);
  const leaving: PathOperation[] =
    left && left !== id && lookup(state.edit?.autocompleter, left)
      ? [{ p: [":edit", ":autocompleter"], unset: left }]
      : [];
  // A cue counts once it is written, so that the next one can offer the speaker before it.
  const cue = left === id ? undefined : paragraphById(state, left);
  if (cue?.kind === ":character" && cue.content?.t) leaving.push(...(recordCueHistory(state, cue) ?? []));
  const choosing = state.edit?.["element-mode"]?.["paragraph-id"];
  if (choosing && choosing !== id) leaving.push(setAt([":edit", ":element-mode"], {}));
  if (!id) {
    return [...selectionOps(state, { "focus-id": null, focused: dict() }), ...leaving];
  }
  const position = typeof target === "object" ? target : { offset: target };
  const { field = ":content", offset, length = 0, anchor, head } = position;
  const order = path ?? orderToFocusIn(state, id);
  const range =
    anchor !== undefined && head !== undefined
      ? { offset: Math.min(anchor, head), length: Math.abs(head - anchor) }
      : {
          offset: typeof offset === "number" ? offset : fieldTextLength(paragraphById(state, id), field),
          length,
        };
  return [
    ...selectionOps(state, {
      "focus-id": id,
      "order-path": order,
      blurred: null,
      "typed-in": state.edit?.selection?.["typed-in"] === id ? undefined : null,
      "on-page": leftOnPage(state, order),
    }),
    // Always: with this, whoever returns the operations says that the caret is placed, also at the old offset.
    setAt([":edit", ":selection", ":focused"], dict([[id, position]])),
    ...textFormatOps(state, { "paragraph-id": id, field, ...range, ...containerOf(state, order) }),
    ...leaving,
  ];
}

export const changeTextCommand = (
  id: ParagraphId,
  field: Field | undefined,
  change: TextChange,
  caretAt?: ":start" | ":end",
): FieldCommand => ({
  "paragraph-id": id,
  field,
  command: caretAt ? command(":quill/change-text", change, caretAt) : command(":quill/change-text", change),
});

/** Puts the caret there, in the state and in the field's editor. */
export function caretEffects(
  state: State,
  path: OrderPath | null | undefined,
  id: ParagraphId,
  position: FocusPosition,
): Effects {
  const { field, offset, length, anchor, head } = position;
  const stays = offset !== undefined && focusPosition(state, id)?.offset === offset;
  const select =
    anchor !== undefined && head !== undefined
      ? command(":richtext/focus", { anchor, head })
      : command(":quill/focus", offset, length ?? 0);
  return {
    "apply-ops": [
      ...focusOps(state, path, id, position),
      ...selectionOps(state, { "x-anchor": null, "overtaken?": stays ? undefined : null }),
    ],
    "send-commands": [{ "paragraph-id": id, field, command: select }],
  };
}
