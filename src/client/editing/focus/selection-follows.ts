import { event } from "@client/core/loop/events";
import { followEdits } from "@client/core/loop/guards";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { State } from "@client/core/state/state";
import { equal, indexOfId, type Keyword, lookup } from "@model/data";
import { mainOrder, orderIds, paragraphById } from "@model/document/paragraph";
import { fieldTextLength } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";
import type { CaretRecord, TextPlace } from "../state";
import { type Caret, caretAfter, followingEffects, placesCaret } from "./caret-follows";
import { currentOrder, selectionOps } from "./focus-ops";
import { type Place, placeAfter, statesBefore } from "./text-place";

/** In the order of the text. */
type Ends = readonly [first: TextPlace, last: TextPlace];

const lengthOf = (state: State, id: ParagraphId) => fieldTextLength(paragraphById(state, id));

/** The ends draw back to what is left between them, if anything is. */
function endsWithout(state: State, ends: Ends, gone: ReadonlySet<ParagraphId>): Ends | undefined {
  const [first, last] = ends;
  const ids = orderIds(state, currentOrder(state));
  const [from, to] = [indexOfId(ids, first["paragraph-id"]), indexOfId(ids, last["paragraph-id"])];
  const top = ids.findIndex((id, index) => index >= from && !gone.has(id));
  const bottom = ids.findLastIndex((id, index) => index <= to && !gone.has(id));
  const [topId, bottomId] = [ids[top], ids[bottom]];
  const start = top === from ? first : topId && { "paragraph-id": topId, offset: 0 };
  const end =
    bottom === to ? last : bottomId && { "paragraph-id": bottomId, offset: lengthOf(state, bottomId) };
  return start && end && top <= bottom ? [start, end] : undefined;
}

/** Whether what somebody types right at an end of the selection pushes that on. */
function isPushed(
  before: () => State,
  [first, last]: Ends,
  end: TextPlace,
  [kind, params]: DocumentOperation,
) {
  const isFirst = end === first;
  if (kind !== ":change-content") return isFirst;
  // Who has selected a line from its start or to its end means all of it.
  if (isFirst) return end.offset > 0;
  const length = lengthOf(before(), end["paragraph-id"]);
  // An empty one below others was only reached, unless its text has made way for another.
  const isReached = length === 0 && first["paragraph-id"] !== last["paragraph-id"] && !params["other-id"];
  return end.offset === length && !isReached;
}

function endsAfter(before: () => State, ends: Ends, operation: DocumentOperation): Ends | undefined {
  const [kind, params] = operation;
  if (kind === ":paragraphs/move") {
    const moved = new Set(params["paragraph-ids"]);
    const staysInOrder = equal(params["from-path"] ?? mainOrder, params["to-path"] ?? mainOrder);
    const travels = staysInOrder && ends.every((end) => moved.has(end["paragraph-id"]));
    return travels ? ends : endsWithout(before(), ends, moved);
  }
  const [first, last] = ends.map((end) =>
    placeAfter(before, end, operation, isPushed(before, ends, end, operation)),
  );
  if (first && last) return [first, last];
  return kind === ":remove-paragraphs-after"
    ? endsWithout(before(), ends, new Set(params.paragraphs.map(({ id }) => id)))
    : undefined;
}

const orderKinds: ReadonlySet<Keyword> = new Set([
  ":insert-paragraphs-after",
  ":remove-paragraphs-after",
  ":paragraphs/move",
  ":split",
  ":merge",
]);

/** A selection over several paragraphs holds all that stands between its ends: what the writer sees is what a key replaces. */
followEdits(({ state }, operations, effects) => {
  const { "macro?": isMacro, "selected-anchor": anchor, caret, selected } = state.edit?.selection ?? {};
  if (!isMacro || !anchor || !caret || placesCaret(effects)) return undefined;
  const holds = (id: ParagraphId | undefined | null) =>
    id === anchor["paragraph-id"] || id === caret["paragraph-id"];
  const concerns = ([kind, params]: DocumentOperation) =>
    orderKinds.has(kind) || (kind === ":change-content" && holds(params["paragraph-id"]));
  if (!operations.some(concerns)) return undefined;
  const isDown = caret.direction === ":down";
  const [first, last] = isDown ? [anchor, caret] : [caret, anchor];
  const isWhole = (end: CaretRecord) => lookup(selected, end["paragraph-id"]) === true;
  let ends: Ends | undefined = [
    isWhole(first) ? { ...first, offset: 0 } : first,
    isWhole(last) ? { ...last, offset: lengthOf(state, last["paragraph-id"]) } : last,
  ];
  const before = statesBefore(state, operations);
  let left: Caret | undefined;
  for (const [index, operation] of operations.entries()) {
    const followed: Ends | undefined = ends && endsAfter(() => before(index), ends, operation);
    if (ends && !followed) left = { start: ends[0], end: ends[0].offset, path: currentOrder(state) };
    if (!followed) left &&= caretAfter(() => before(index), left, operation);
    ends = followed;
  }
  // Nothing of it is left: the writer goes on where it stood.
  if (!ends)
    return mergeEffects(followingEffects(state, left), { "dispatch-after": [event(":selection/clear")] });
  const [start, end] = ends;
  const followed = isDown ? { anchor: start, head: end } : { anchor: end, head: start };
  return { "dispatch-after": [event(":selection/follow", followed)] };
});

// The place where the pointer went down stays at its word while it is dragged on.
followEdits(({ state }, operations) => {
  const drag = state.edit?.selection?.drag;
  if (!drag) return undefined;
  const before = statesBefore(state, operations);
  const [start, end] = [drag.start, drag.end].map((offset) => {
    let place: Place | undefined = { "paragraph-id": drag["paragraph-id"], field: drag.field, offset };
    for (const [index, operation] of operations.entries())
      place &&= placeAfter(() => before(index), place, operation, false);
    return place;
  });
  if (!start) return { "apply-ops": selectionOps(state, { drag: null }) };
  const reaches = end?.["paragraph-id"] === start["paragraph-id"] ? end.offset : start.offset;
  const followed = { ...drag, ...start, start: start.offset, end: reaches };
  return { "apply-ops": selectionOps(state, { drag: followed }) };
});
