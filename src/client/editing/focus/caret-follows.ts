// Where the caret goes with an edit. Every operation passes here, whoever makes it and by whatever way, so a handler
// says where the caret is only when the writer wants it elsewhere.

import { command, type FieldCommand } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event } from "@client/core/loop/events";
import { followEdits } from "@client/core/loop/guards";
import type { State } from "@client/core/state/state";
import { entries, equal, indexOfId, type Keyword } from "@model/data";
import { allOrderPaths } from "@model/document/orders";
import {
  childOrder,
  mainOrder,
  type OrderPath,
  orderIds,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { fieldPath, fieldTextLength, isSameField } from "@model/document/paragraph-text";
import { type Field, isRichText, type ParagraphId } from "@model/document/rich-text";
import { notesPath } from "@model/notes/note-ops";
import { applyDocumentOperation, opOrderPath } from "@model/operations/applying/document-operations";
import { placeInCopy } from "@model/operations/making/dual-ops";
import { isArranging, rearrangementOf } from "@model/operations/pairs/arrange-paragraphs";
import type { Rearrangement } from "@model/operations/pairs/known-orders";
import { originOf } from "@model/operations/pairs/origins";
import { isKind } from "@model/operations/pairs/pair-basics";
import { isDelete, isInsert } from "@model/operations/text/text-change";
import type { DocumentOperation, OperationParams, TextChange } from "@model/operations/types";
import { inverseOf } from "@model/operations/undoing/inverse";
import type { CaretGap, CaretLeft, TextPlace } from "../state";
import { holdsAlternates, holdsCards, isInCardBesidePage } from "./back-to-text";
import {
  backToPage,
  caretEffects,
  changeTextCommand,
  currentOrder,
  fieldFor,
  focusedId,
  focusOps,
  focusPosition,
  hasSelectedParagraphs,
  rangeFrom,
  selectionOps,
  writableBeside,
} from "./focus-ops";

/** What is selected in this field, if it has the caret. */
export function rangeIn(
  state: State,
  id: ParagraphId,
  field?: Field,
): readonly [start: number, end: number] | undefined {
  const position = focusedId(state) === id ? focusPosition(state, id) : undefined;
  if (!position || !isSameField(position.field, field)) return undefined;
  const { anchor, head, offset, length = 0 } = position;
  if (anchor !== undefined && head !== undefined) return [Math.min(anchor, head), Math.max(anchor, head)];
  const start = typeof offset === "number" ? offset : fieldTextLength(paragraphById(state, id), field);
  return [start, start + length];
}

/** Where an offset stands after the change. Text inserted right there pushes it only when the writer typed it. */
export function offsetAfter(offset: number, change: TextChange, isTyped: boolean): number {
  let moved = offset;
  for (const edit of change) {
    if (isInsert(edit) && (edit.p < moved || (isTyped && edit.p === moved))) moved += edit.i.length;
    else if (isDelete(edit) && edit.p < moved) moved = Math.max(edit.p, moved - edit.d.length);
  }
  return moved;
}

export type Place = TextPlace & { readonly field?: Field | undefined };

const sizeOf = (deletion: TextChange): number =>
  deletion.reduce((sum, edit) => sum + (isDelete(edit) ? edit.d.length : 0), 0);

/** Gives the state before each of the operations, and applies none that nobody asks about. */
export function statesBefore(state: State, operations: readonly DocumentOperation[]) {
  let current = state;
  let applied = 0;
  return (index: number): State => {
    for (; applied < index; applied++) current = applyDocumentOperation(current, operations[applied]!);
    return current;
  };
}

/** The text has gone to another paragraph, with the place in it. */
function placeInTransferred(
  place: Place,
  {
    change,
    "other-id": other,
    "other-p": start = 0,
    "other-field": field = place.field,
  }: OperationParams[":change-content"],
): Place | undefined {
  const first = Math.min(...change.map(({ p }) => p));
  const moved = place.offset - first;
  return other && change.every(isDelete) && (moved > 0 || first === 0) && moved <= sizeOf(change)
    ? { ...place, "paragraph-id": other, field, offset: start + moved }
    : undefined;
}

const isTranslation = ({ field }: Place): boolean => fieldPath(field)[0] === ":translations";

const isText = (path: OrderPath): boolean => path.at(-1) === ":paragraph-order";

/**
 * Where the place is after the operation; nothing when its paragraph has gone. Text that comes in right there, or the
 * second half of a split, takes it along only when it is pushed.
 */
export function placeAfter(
  before: () => State,
  place: Place,
  [kind, params]: DocumentOperation,
  isPushed: boolean,
): Place | undefined {
  const { "paragraph-id": id, field, offset } = place;
  const lengthOf = (of: ParagraphId) => fieldTextLength(paragraphById(before(), of));
  switch (kind) {
    case ":change-content": {
      if (params["paragraph-id"] !== id || !isSameField(params.field, field)) return place;
      const gone = placeInTransferred(place, params);
      const isAlternate = (of: ParagraphId) => paragraphById(before(), of)?.["parent-id"] !== undefined;
      return gone && isAlternate(gone["paragraph-id"]) === isAlternate(id)
        ? gone
        : {
            ...place,
            offset: offsetAfter(offset, params.change, isPushed || params["writer-at"] === ":end"),
          };
    }
    case ":split": {
      if (params["paragraph-id"] !== id || !isSameField(field, ":content")) return place;
      const cut = params.deletion[0]?.p ?? lengthOf(id);
      return offset > cut || (offset === cut && isPushed)
        ? { "paragraph-id": params.paragraph.id, offset: offset - cut }
        : place;
    }
    case ":merge": {
      if (params.paragraph.id !== id) return place;
      const base = params["base-id"];
      if (!isSameField(field, ":content")) {
        // A translation was joined right before.
        const [whole, own] = [base, id].map((of) => fieldTextLength(paragraphById(before(), of), field));
        return { ...place, "paragraph-id": base, offset: Math.max(0, whole! - own!) + offset };
      }
      return { "paragraph-id": base, offset: (params.insertion?.[0]?.p ?? lengthOf(base)) + offset };
    }
    case ":remove-paragraphs-after":
      if (params["only-refs?"] || !params.paragraphs.some((gone) => gone.id === id)) return place;
      // Whoever writes in a speech goes on in the dual dialogue that is made of it, or the other way round.
      return placeInCopy(params["dual-texts"], { "paragraph-id": id, field: field ?? ":content", offset });
    case ":cards/remove":
      return params.paragraph.id === id ? undefined : place;
    case ":paragraphs/move": {
      const { "from-path": from = mainOrder, "to-path": to = mainOrder } = params;
      // Whoever writes in an item of the stash goes on in the script when a co-writer returns it.
      const leaves = isText(from) && !equal(from, to) && !equal(to, mainOrder);
      return leaves && params["paragraph-ids"].includes(id) ? undefined : place;
    }
    case ":start-with":
      return undefined;
    default:
      return place;
  }
}

/** The end of what stays above the removed paragraphs, else the start of what stays below. */
function placeBeside(
  state: State,
  path: OrderPath,
  gone: ReadonlySet<ParagraphId>,
  field?: Field,
): Place | undefined {
  // The next card or note may be closed, and is about something else.
  if (holdsCards(path) || equal(path, notesPath)) return undefined;
  const ids = orderIds(state, path);
  const first = ids.find((id) => gone.has(id));
  const last = ids.findLast((id) => gone.has(id));
  const above = first && writableBeside(state, path, first, ":up");
  if (above) {
    const end = fieldFor(above, field, ":up");
    return { "paragraph-id": above.id, field: end, offset: fieldTextLength(above, end) };
  }
  const below = last && writableBeside(state, path, last, ":down");
  return below && { "paragraph-id": below.id, field: fieldFor(below, field), offset: 0 };
}

const caretTo = (state: State, path: OrderPath, place: Place | undefined): Effects =>
  place
    ? caretEffects(state, path, place["paragraph-id"], { field: place.field, offset: place.offset })
    : { "apply-ops": focusOps(state, null, null) };

/** For a writer who removes paragraphs and goes on beside them. */
export const caretBeside = (
  state: State,
  path: OrderPath,
  removed: readonly Pick<Paragraph, "id">[],
  field?: Field,
): Effects => caretTo(state, path, placeBeside(state, path, new Set(removed.map(({ id }) => id)), field));

export type Caret = {
  readonly start: Place;
  readonly end: number;
  readonly "backwards?"?: boolean | undefined;
  readonly path: OrderPath;
  /** Its writer has typed in this paragraph since the caret came there. */
  readonly "typed?"?: boolean | undefined;
  readonly gap?: CaretGap | undefined;
  /** That, and is there now. */
  readonly "writes?"?: boolean | undefined;
  /** The paragraph out of which the text has brought it here. */
  readonly "came-from"?: ParagraphId | undefined;
};

const goneWith = ([kind, params]: DocumentOperation): ReadonlySet<ParagraphId> =>
  new Set(
    kind === ":remove-paragraphs-after" && !params["only-refs?"]
      ? params.paragraphs.map(({ id }) => id)
      : kind === ":paragraphs/move"
        ? params["paragraph-ids"]
        : [],
  );

/**
 * The order that the paragraph is in, apart from those of one that goes. An alternate also names its line, but that may
 * have been joined to another or become a dual dialogue at the moment when the alternate came.
 */
export const orderHolding = (state: State, id: ParagraphId, gone: unknown = null): OrderPath | undefined =>
  state.document &&
  allOrderPaths(state.document).find((path) => path[2] !== gone && orderIds(state, path).includes(id));

/** A text that becomes an alternate takes along who writes in it, and so does one that comes to the page. */
function alongWithText(
  before: () => State,
  { start, end, path, ...caret }: Caret,
  [kind, params]: DocumentOperation,
): Caret | undefined {
  if (!caret["writes?"] || kind !== ":change-content" || params["paragraph-id"] !== start["paragraph-id"])
    return undefined;
  const place = isSameField(params.field, start.field) && placeInTransferred(start, params);
  // Where two texts change places, it may stand right behind the one that leaves, at the start of its own.
  const isBehind = start.offset === sizeOf(params.change) && caret["came-from"] === params["other-id"];
  if (!place || isBehind) return undefined;
  return {
    ...caret,
    "came-from": start["paragraph-id"],
    start: place,
    end: place.offset + end - start.offset,
    path: orderHolding(before(), place["paragraph-id"]) ?? path,
  };
}

/** The nearest paragraph above that stays, and those that go between it and this one. */
function leftAbove(state: State, path: OrderPath, id: ParagraphId, gone: ReadonlySet<ParagraphId>) {
  const ids = orderIds(state, path);
  const end = indexOfId(ids, id);
  let index = end;
  while (index >= 0 && gone.has(ids[index]!)) index--;
  return { after: ids[index] ?? null, gone: ids.slice(index + 1, end + 1) };
}

/** Where the paragraph was that a co-writer takes away, and where it is now. The text of a speech is still there. */
function gapOf(before: () => State, id: ParagraphId, operation: DocumentOperation): CaretGap | undefined {
  if ("dual-texts" in operation[1]) return undefined;
  const gone = goneWith(operation);
  const line = gone.has(id) && operation[1]["remote?"] && paragraphById(before(), id);
  const { from, to }: Partial<Rearrangement> = isArranging(operation) ? rearrangementOf(operation) : {};
  if (!line || !from) return undefined;
  const origin = isKind(operation, ":remove-paragraphs-after") ? originOf(operation, id) : undefined;
  return { path: from.path, line, origin, "moved-to": to?.path, ...leftAbove(before(), from.path, id, gone) };
}

/** The note, the item of the stash or the line with alternates goes with all that it holds. */
function gapInHolder(before: () => State, gap: CaretGap, operation: DocumentOperation): CaretGap | undefined {
  const { path, line } = gap;
  if (path[1] !== ":paragraphs" || operation[0] !== ":remove-paragraphs-after") return undefined;
  const id = path[2] as ParagraphId; // that place holds an id
  const start = { "paragraph-id": id, field: ":content", offset: 0 } as const;
  const copy = placeInCopy(operation[1]["dual-texts"], start)?.["paragraph-id"];
  // Alternates go on to the dual dialogue that is made of their speech, or the other way round.
  if (copy) return { path: childOrder(copy, ":alts"), line: { ...line, "parent-id": copy }, after: null };
  const within = gapOf(before, id, operation);
  return within && { ...gap, within };
}

/** The alternates of a speech are those of the dual dialogue that a co-writer makes of it, or the other way round. */
function handedOn(before: () => State, { start, path, gap }: Caret, operation: DocumentOperation) {
  const holder = path[1] === ":paragraphs" && path[2];
  if (gap || !holder || !("dual-texts" in operation[1]) || !goneWith(operation).has(holder as ParagraphId))
    return undefined;
  return orderHolding(before(), start["paragraph-id"], holder);
}

const bringsBack = (id: ParagraphId, path: OrderPath, [kind, params]: DocumentOperation): boolean =>
  (kind === ":insert-paragraphs-after" && params.paragraphs.some((paragraph) => paragraph.id === id)) ||
  (kind === ":paragraphs/move" &&
    params["paragraph-ids"].includes(id) &&
    [mainOrder, path].some((text) => equal(text, params["to-path"] ?? mainOrder))) ||
  (kind === ":split" && params.paragraph.id === id);

/** A co-writer brings back the paragraph that the line was cut from, with the text of the line in it. */
function inWhole(before: () => State, caret: Caret, operation: DocumentOperation): Caret | undefined {
  const { start, path, gap } = caret;
  const { line, origin } = gap ?? {};
  if (!line || !origin || line.id === origin.paragraph.id) return undefined;
  if (bringsBack(line.id, path, operation) || !bringsBack(origin.paragraph.id, path, operation))
    return undefined;
  const after = () => applyDocumentOperation(before(), operation);
  const place = inverseOf(origin.steps).reduce<Place | undefined>(
    (at, step) => at && placeAfter(after, at, step, false),
    start,
  );
  return place && { ...caret, start: place, end: place.offset, gap: undefined };
}

/** Nothing once the line is back. */
function gapAfter(before: () => State, gap: CaretGap, operation: DocumentOperation): CaretGap | undefined {
  const { path, line, after, joined, gone = [], within } = gap;
  const [kind, params] = operation;
  if (within) {
    const held = gapAfter(before, within, operation);
    if (held) return held === within ? gap : { ...gap, within: held };
    // An alternate comes back with its line, and those of a note behind it.
    const isBack = orderIds(applyDocumentOperation(before(), operation), path).includes(line.id);
    return isBack ? undefined : { ...gap, within: undefined };
  }
  if (bringsBack(line.id, path, operation)) return undefined;
  const further = gapOf(before, line.id, operation);
  if (further) return { ...gap, line: further.line, origin: further.origin, "moved-to": further["moved-to"] };
  const held = gapInHolder(before, gap, operation);
  if (held) return held;
  const isHere =
    kind === ":insert-paragraphs-after" &&
    (params["after-paragraph-id"] ?? null) === after &&
    equal(opOrderPath(params), path);
  if (isHere && joined === undefined) {
    const added = params.paragraphs.map(({ id }) => id);
    const back = gone.findLastIndex((id) => added.includes(id));
    if (back >= 0) return { ...gap, after: gone[back]!, gone: gone.slice(back + 1) };
    // What takes the place of the old text comes first, unless it was written further down in that.
    const isBelow = params["gone-above"]?.includes(gone.at(-1)!);
    return isBelow ? gap : { ...gap, after: added.at(-1) ?? after };
  }
  if (isHere || !after) return gap;
  const end = { "paragraph-id": after, offset: joined ?? Number.POSITIVE_INFINITY };
  const place = placeAfter(before, end, operation, true);
  if (place === end) return gap;
  if (!place) {
    const left = leftAbove(before(), path, after, goneWith(operation));
    return { ...gap, after: left.after, gone: [...left.gone, ...gone], joined: undefined };
  }
  return { ...gap, after: place["paragraph-id"], joined: joined === undefined ? undefined : place.offset };
}

/** A co-writer has joined the line to a heading or a cue, of which it is no part for who types on at its end. */
function joinedGap(
  before: () => State,
  { start, path }: Caret,
  [kind, params]: DocumentOperation,
): CaretGap | undefined {
  const { "paragraph-id": id, offset } = start;
  if (kind !== ":merge" || !params["remote?"] || params.paragraph.id !== id || isTranslation(start))
    return undefined;
  const [line, base] = [paragraphById(before(), id), paragraphById(before(), params["base-id"])];
  if (!line || !base || line.kind === base.kind || offset !== fieldTextLength(line)) return undefined;
  const joined = params.insertion?.[0]?.p ?? fieldTextLength(base);
  return { path, line, after: base.id, joined, "begins-line?": true };
}

/** A card is given up with what was meant for it. */
const ordersOfTexts: ReadonlySet<unknown> = new Set<Keyword>([
  ":paragraph-order",
  ":notes",
  ":footnotes",
  ":alts",
  ":session-alts",
]);

export const holdsTexts = (path: OrderPath): boolean => ordersOfTexts.has(path.at(-1));

/** A co-writer has taken away what the caret is in, or what holds that. */
function takenGap(
  before: () => State,
  { start, path, "typed?": hasTyped }: Caret,
  operation: DocumentOperation,
): CaretGap | undefined {
  const id = start["paragraph-id"];
  const line = holdsTexts(path) && paragraphById(before(), id);
  if (!line) return undefined;
  const isLeft = placeAfter(before, start, operation, false);
  const gap =
    gapInHolder(before, { path, line, after: null }, operation) ??
    (isLeft ? undefined : gapOf(before, id, operation));
  // What was meant for a translation, a footnote or the like is nothing without that.
  const beginsLine = !hasTyped && isText(path) && line.kind !== ":reference" && !isTranslation(start);
  return gap && { ...gap, "begins-line?": beginsLine };
}

/** Nothing when there is no place to write any more. */
export function caretAfter(
  before: () => State,
  caret: Caret,
  operation: DocumentOperation,
): Caret | undefined {
  const { start, end, path, gap } = caret;
  const id = start["paragraph-id"];
  const along = alongWithText(before, caret, operation) ?? inWhole(before, caret, operation);
  if (along) return along;
  const [kind, params] = operation;
  const heir = handedOn(before, caret, operation);
  if (heir) return { ...caret, path: heir };
  const isMoved = kind === ":paragraphs/move" && params["paragraph-ids"].includes(id);
  const to = isMoved ? (params["to-path"] ?? mainOrder) : path;
  const left = gap
    ? gapAfter(before, gap, operation)
    : (joinedGap(before, caret, operation) ?? takenGap(before, caret, operation));
  if (left) return left === gap ? caret : { ...caret, gap: left };
  if (gap) return { ...caret, path: to, gap: undefined };
  const first = placeAfter(before, start, operation, end > start.offset);
  if (first) {
    const last = placeAfter(before, { ...start, offset: end }, operation, false);
    if (first === start && equal(to, path)) return caret;
    // Of a selection that is cut in two, the first part stays selected.
    const isCut = kind === ":split" && last?.["paragraph-id"] !== first["paragraph-id"];
    const rest = isCut ? end - (last?.offset ?? end) : (last?.offset ?? 0);
    return { ...caret, start: first, end: Math.max(first.offset, rest), path: to };
  }
  // What was meant for a translation is nothing in another text.
  if (operation[1]["remote?"] && isTranslation(start)) return undefined;
  const beside = placeBeside(before(), path, goneWith(operation), start.field);
  return beside && { start: beside, end: beside.offset, path };
}

function caretOf(state: State): Caret | undefined {
  const id = focusedId(state);
  const caret = id ? { "paragraph-id": id, pos: focusPosition(state, id) } : state.edit?.selection?.blurred;
  const place = caret && caretAt(state, caret, currentOrder(state));
  return place ? { ...place, "writes?": id !== undefined && place["typed?"] } : undefined;
}

function caretAt(state: State, { "paragraph-id": of, pos, gap }: CaretLeft, path: OrderPath) {
  if (!pos) return undefined;
  const { field, offset, length = 0, anchor, head } = pos;
  const from = anchor !== undefined && head !== undefined ? Math.min(anchor, head) : offset;
  const start = typeof from === "number" ? from : fieldTextLength(paragraphById(state, of), field);
  const end = start + (anchor !== undefined && head !== undefined ? Math.abs(head - anchor) : length);
  return {
    start: { "paragraph-id": of, field, offset: start },
    end,
    "backwards?": anchor !== undefined && head !== undefined && head < anchor,
    path: gap?.path ?? path,
    "typed?": state.edit?.selection?.["typed-in"] === of,
    gap,
  };
}

/** Whoever says where the caret goes writes it down there. */
export const placesCaret = ({ "apply-ops": ops }: Effects): boolean =>
  Boolean(ops?.some(({ p }) => p[2] === ":focused" && p[1] === ":selection"));

function leftAt({ start, end, gap, "backwards?": isBackwards }: Caret) {
  const { "paragraph-id": id, field, offset } = start;
  return { "paragraph-id": id, pos: { field, ...rangeFrom(offset, end - offset, isBackwards) }, gap };
}

/** Puts the caret where it has come to; a caret that the writer has left goes on waiting there. */
export function followingEffects(state: State, followed: Caret | undefined): Effects {
  // The next key goes on in the text.
  if (!followed && isInCardBesidePage(state)) return { "apply-ops": backToPage(state)["apply-ops"] };
  if (!followed) return { "apply-ops": focusOps(state, null, null) };
  const { path, gap } = followed;
  const { "paragraph-id": id, pos: position } = leftAt(followed);
  const focused = focusedId(state);
  const left = focused ? undefined : state.edit?.selection?.blurred;
  if (left || gap) {
    // Unless the writer has left the text, the next key comes back to it, as after scrolling.
    const blurred = { "scrolled?": left ? left["scrolled?"] : true, "paragraph-id": id, pos: position, gap };
    return { "apply-ops": [...focusOps(state, null, null), ...selectionOps(state, { blurred })] };
  }
  if (id === focused && equal(path, currentOrder(state)))
    return { "apply-ops": focusOps(state, path, id, position) };
  const { field, offset, length } = position;
  const focus = command(":quill/focus", offset, length, { "yields?": true });
  const alternates = { "paragraph-id": String(path[2]), tab: ":alts", "open?": true } as const;
  return {
    ...caretEffects(state, path, id, position),
    "send-commands": [{ "paragraph-id": id, field, command: focus }],
    // Nobody writes on unseen.
    "dispatch-after": holdsAlternates(path) ? [event(":history/open", alternates)] : [],
  };
}

/** What the editors of the changed texts have to hear. */
function editorCommands([kind, params]: DocumentOperation): readonly FieldCommand[] {
  switch (kind) {
    case ":change-content":
      return [changeTextCommand(params["paragraph-id"], params.field, params.change, params["writer-at"])];
    case ":split":
      return [changeTextCommand(params["paragraph-id"], undefined, params.deletion)];
    case ":merge":
      return params.insertion ? [changeTextCommand(params["base-id"], undefined, params.insertion)] : [];
    case ":set-fields": {
      const id = params["paragraph-id"];
      return Array.from(entries(params.to)).flatMap(([field, value]) =>
        id && isRichText(value)
          ? [{ "paragraph-id": id, field, command: command(":quill/reset", value) }]
          : [],
      );
    }
    default:
      return [];
  }
}

// An editor that hears of the change itself keeps its caret at its word. It hears of it before the caret comes: a place
// that the text doesn't have yet would be lost.
followEdits(({ event: [cause] }, operations, effects) => {
  const told = effects["send-commands"]?.filter((sent) => sent?.command[0] === ":quill/change-text");
  const isTold = ({ "paragraph-id": id, field }: FieldCommand) =>
    told?.some((sent) => sent?.["paragraph-id"] === id && isSameField(sent.field, field));
  // What is typed comes from there.
  const isTyped = ([, params]: DocumentOperation) =>
    cause === ":change-content" && !params["remote?"] && !params["undo?"];
  const commands = operations
    .filter((operation) => !isTyped(operation))
    .flatMap(editorCommands)
    .filter((sent) => !isTold(sent));
  return commands.length > 0 ? { "send-commands": commands } : undefined;
});

function caretThrough(state: State, caret: Caret, operations: readonly DocumentOperation[]) {
  const before = statesBefore(state, operations);
  let followed: Caret | undefined = caret;
  for (const [index, operation] of operations.entries())
    followed &&= caretAfter(() => before(index), followed, operation);
  return followed;
}

followEdits(({ state }, operations, effects) => {
  const caret = placesCaret(effects) ? undefined : caretOf(state);
  if (!caret) return undefined;
  const followed = caretThrough(state, caret, operations);
  if (followed === caret) return undefined;
  // A card has no place beside it, and the rest of a word must not run shortcuts. Who has left the card writes elsewhere.
  const isTaken = !followed && focusedId(state) && operations.some(([, params]) => params["remote?"]);
  return { ...followingEffects(state, followed), ...(isTaken && { "drop-typing": true }) };
});

// Whoever writes in a note comes back to the same word on the page.
followEdits(({ state }, operations, effects) => {
  const left = state.edit?.selection?.["on-page"];
  const caret = left && !placesCaret(effects) ? caretAt(state, left, mainOrder) : undefined;
  const followed = caret && caretThrough(state, caret, operations);
  if (followed === caret) return undefined;
  return { "apply-ops": selectionOps(state, { "on-page": followed ? leftAt(followed) : null }) };
});

/** For edits that may leave the caret no place until all of them are through, such as undoing the whole text. */
export function regainCaretEvents(state: State): readonly AppEvent[] {
  const id = hasSelectedParagraphs(state) ? state.edit?.selection?.["head-id"] : focusedId(state);
  const path = currentOrder(state);
  // From the title of a note that goes nobody writes on in that of the next one.
  const isText = !holdsCards(path) && !equal(path, notesPath);
  const index = id && isText ? orderIds(state, path).indexOf(id) : -1;
  return index < 0 ? [] : [event(":focus/regain", { "order-path": path, index })];
}
