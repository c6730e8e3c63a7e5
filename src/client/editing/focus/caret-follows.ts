// Where the caret goes with an edit. Every operation passes here, whoever makes it and by whatever way, so a handler
// says where the caret is only when the writer wants it elsewhere.

import { command, type FieldCommand } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event } from "@client/core/loop/events";
import { followEdits, isRemote } from "@client/core/loop/guards";
import type { State } from "@client/core/state/state";
import { entries, equal } from "@model/data";
import {
  mainOrder,
  type OrderPath,
  orderIds,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { fieldTextLength, fieldValue, isSameField } from "@model/document/paragraph-text";
import { type Field, isRichText, type ParagraphId } from "@model/document/rich-text";
import { notesPath } from "@model/notes/note-ops";
import type { DocumentOperation } from "@model/operations/types";
import type { CaretGap, CaretLeft } from "../state";
import { holdsCards, isInCardBesidePage } from "./back-to-text";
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
import { openingEvents } from "./holders";
import { gapAfter, handedOn, inWhole, joinedGap, takenGap } from "./taken-text";
import {
  goneWith,
  isTranslation,
  orderHolding,
  type Place,
  placeAfter,
  placeInTransferred,
  statesBefore,
} from "./text-place";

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
};

/** A text that becomes an alternate takes along who writes in it, and so does one that comes to the page. */
function alongWithText(
  before: () => State,
  { start, end, path, ...caret }: Caret,
  [kind, params]: DocumentOperation,
): Caret | undefined {
  if (!caret["writes?"] || kind !== ":change-content" || params["paragraph-id"] !== start["paragraph-id"])
    return undefined;
  const place = isSameField(params.field, start.field) && placeInTransferred(start, params);
  if (!place) return undefined;
  // Where two texts change places, who is at the start of the one stands right behind the other, which is about to leave.
  const isIn = start.offset > 0 || place.offset === 0;
  return {
    ...caret,
    "typed?": isIn,
    "writes?": isIn,
    start: place,
    end: place.offset + end - start.offset,
    path: orderHolding(before(), place["paragraph-id"]) ?? path,
  };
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
  if (left) {
    // In the stash others may go on writing in the line.
    const place = gap && kind === ":change-content" ? placeAfter(before, start, operation, false)! : start;
    return left === gap && place === start ? caret : { ...caret, start: place, end: place.offset, gap: left };
  }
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
  // Whoever has typed in a text goes on doing so wherever that goes.
  const typedIn = selectionOps(state, followed["typed?"] ? { "typed-in": id } : {});
  const focused = focusedId(state);
  const left = focused ? undefined : state.edit?.selection?.blurred;
  if (left || gap) {
    // Unless the writer has left the text, the next key comes back to it, as after scrolling.
    const blurred = { "scrolled?": left ? left["scrolled?"] : true, "paragraph-id": id, pos: position, gap };
    return { "apply-ops": [...focusOps(state, null, null), ...selectionOps(state, { blurred }), ...typedIn] };
  }
  if (id === focused && equal(path, currentOrder(state)))
    return { "apply-ops": focusOps(state, path, id, position) };
  const { field, offset, length } = position;
  const focus = command(":quill/focus", offset, length, { "yields?": true });
  const { "apply-ops": placing = [] } = caretEffects(state, path, id, position);
  return {
    "apply-ops": [...placing, ...typedIn],
    "send-commands": [{ "paragraph-id": id, field, command: focus }],
    // Nobody writes on unseen.
    "dispatch-after": equal(path, currentOrder(state)) ? [] : openingEvents(state, path, id),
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

// What others write right at a caret comes behind it, or their letters and its writer's would mix. Whoever was at the end
// of the text still is.
followEdits(({ state }, operations) => {
  // What one joins to the text oneself is behind the caret.
  if (operations.some((operation) => operation[0] === ":merge" && !isRemote(operation)))
    return { "apply-ops": selectionOps(state, { "overtaken?": null }) };
  const caret = operations.every(isRemote) ? caretOf(state) : undefined;
  const text = caret && fieldValue(paragraphById(state, caret.start["paragraph-id"]), caret.start.field).t;
  return text?.slice(caret?.end).trim() === ""
    ? { "apply-ops": selectionOps(state, { "overtaken?": true }) }
    : undefined;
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
