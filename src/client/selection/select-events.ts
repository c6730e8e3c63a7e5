import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isMultiParagraphSelection } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { closeOnEscape } from "@client/core/window/escape";
import { followingEffects } from "@client/editing/focus/caret-follows";
import {
  currentOrder,
  fieldFor,
  focusedId,
  focusPosition,
  hasSelectedParagraphs,
  neighbourOnPage,
  selectionOps,
} from "@client/editing/focus/focus-ops";
import { rangeIn } from "@client/editing/focus/text-place";
import { isJoinable } from "@client/editing/paragraphs/remove-events";
import { reachableIds } from "@client/editing/scrolling/page-window-lines";
import type { Drag, SelectionUnit } from "@client/editing/state";
import {
  caretJumpToParagraphEdge,
  caretMoveByLine,
  type Direction,
} from "@client/richtext/editor/caret-moves";
import type { TextRange } from "@client/richtext/editor/edit-decorations";
import { caretCoordsAtOffset, textBoxOf } from "@client/richtext/text-offsets";
import { equal, indexOfId, lookup } from "@model/data";
import { isRightToLeft } from "@model/document/direction";
import { type OrderPath, orderIds, paragraphById } from "@model/document/paragraph";
import { fieldTextLength, fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { selectionFormats } from "./mark-events";
import {
  clearing,
  endOf,
  extending,
  type Place,
  scrollEvent,
  selecting,
  selectionEnds,
  startOf,
} from "./span";
import { wordAt, wordEdge } from "./words";

handle(":selection/clear", ({ state }) => (hasSelectedParagraphs(state) ? clearing(state) : undefined));
closeOnEscape("selection", event(":selection/clear"));

/** What co-writers see of this writer. */
function shownPlace(state: State): object | undefined {
  const path = currentOrder(state);
  const [anchor, head] = selectionEnds(state) ?? [];
  if (anchor && head) {
    const { "paragraph-id": id, offset } = head;
    const from = { "anchor-id": anchor["paragraph-id"], "anchor-offset": anchor.offset };
    return { "paragraph-id": id, "order-path": path, offset, "macro?": true, ...from };
  }
  const id = focusedId(state);
  const paragraph = paragraphById(state, id);
  if (!id || !paragraph) return undefined;
  const { field, offset = 0, length = 0 } = focusPosition(state, id) ?? {};
  const at = offset === ":end" ? fieldTextLength(paragraph, field) : offset;
  return { "paragraph-id": id, "order-path": path, field, offset: at, length };
}

const publishing = (state: State): Effects => {
  const cursor = shownPlace(state);
  return { "publish-cursor": cursor && state.topic?.[0] === ":drafts" && { topic: state.topic, cursor } };
};

handle(":selection/show-co-writers", ({ state }) => publishing(state));

handle(":selection/settled", ({ state }) => {
  const [anchor, head] = selectionEnds(state) ?? [];
  if (!anchor || !head || state.edit?.selection?.["selecting?"]) return;
  const { "paragraph-id": id, offset } = head;
  const place = { "paragraph-id": id, "order-path": currentOrder(state), offset, "macro?": true };
  const menu = { ...place, "down?": head.direction === ":down", formats: selectionFormats(state) };
  return { ...publishing(state), "dispatch-after": [event(":text-format-menu/show", menu)] };
});

handle(":selection/follow", ({ state }, { anchor, head }) => {
  const { selected } = state.edit?.selection ?? {};
  const [from, to] = [anchor, head].map((end) => paragraphById(state, end["paragraph-id"]));
  if (!from || !to) return clearing(state);
  const [start, end] = anchor.offset <= head.offset ? [anchor, head] : [head, anchor];
  const isAll = start.offset === 0 && end.offset === fieldTextLength(from);
  const entry = lookup(selected, from.id);
  // A line or a picture that was selected by itself stays so.
  const isWhole = from === to && (isJoinable(from) ? entry === true && isAll : Boolean(entry));
  // What is left of it lies in one text.
  if (from === to && isJoinable(from) && !isWhole) {
    const caret = { start, end: end.offset, path: currentOrder(state) };
    return mergeEffects({ "dispatch-first": [event(":selection/clear")] }, followingEffects(state, caret));
  }
  const options = { "whole?": isWhole, "keeps-column?": true, "reordered?": true };
  return from === to && !isWhole
    ? caretTo(state, currentOrder(state), from.id, false)
    : selecting(state, currentOrder(state), anchor, head, options);
});

/** Where a selection that grows to the target begins; what is selected in a field stays selected. */
function anchorFor(state: State, path: OrderPath, target: Place): Place | undefined {
  if (!equal(path, currentOrder(state))) return undefined;
  const ids = orderIds(state, path);
  const [anchor] = selectionEnds(state) ?? [];
  // Scrolling to the target may have taken the caret's paragraph off the page.
  const blurred = state.edit?.selection?.blurred;
  const id = anchor?.["paragraph-id"] ?? focusedId(state) ?? blurred?.["paragraph-id"];
  if (!id || !ids.includes(id)) return undefined;
  if (anchor) return anchor;
  const { field, offset, length = 0 } = (focusedId(state) ? focusPosition(state, id) : blurred?.pos) ?? {};
  const start = typeof offset === "number" ? offset : fieldTextLength(paragraphById(state, id), field);
  const isBack = indexOfId(ids, target["paragraph-id"]) < indexOfId(ids, id);
  return { "paragraph-id": id, field, offset: isBack ? start + length : start };
}

// The pointer

function unitAt(state: State, place: Place, unit: SelectionUnit | undefined): TextRange {
  const { t: text } = fieldValue(paragraphById(state, place["paragraph-id"]), place.field);
  if (unit === ":paragraph") return [0, text.length];
  return unit === ":word" ? wordAt(text, place.offset) : [place.offset, place.offset];
}

// Whoever presses where the caret is already means that place between the words.
const dragOps = (state: State, drag: Drag) =>
  selectionOps(state, { drag, "selecting?": true, "ended?": false, "overtaken?": null });

handle(":selection/start", ({ state }, payload) => {
  const { "anchor-id": id, "order-path": path, field, offset, unit } = payload;
  const [start, end] = unitAt(state, { "paragraph-id": id, field, offset }, unit);
  const caret = { "paragraph-id": id, "order-path": path, field, anchor: start, head: end };
  return {
    "apply-ops": dragOps(state, { "paragraph-id": id, field, start, end, unit }),
    "dispatch-after": payload["in-editor?"] ? [] : [event(":focus/set", caret)],
  };
});

handle(":selection/click", ({ state }, payload) => {
  const { "focus-id": id, ...place } = payload;
  const anchor = anchorFor(state, place["order-path"], { "paragraph-id": id, offset: place.offset });
  if (!anchor) return { "dispatch-after": [event(":selection/start", { ...place, "anchor-id": id })] };
  const { "paragraph-id": anchorId, field, offset } = anchor;
  return {
    "apply-ops": dragOps(state, { "paragraph-id": anchorId, field, start: offset, end: offset }),
    "dispatch-after": [event(":selection/extend", payload)],
  };
});

handle(":selection/extend", ({ state }, { "focus-id": id, "order-path": path, field, offset }) => {
  const { drag, "selecting?": isDragging } = state.edit?.selection ?? {};
  if (!drag || !isDragging) return;
  const ids = orderIds(state, path);
  const distance = indexOfId(ids, id) - indexOfId(ids, drag["paragraph-id"]);
  const isBack = distance === 0 ? offset < drag.start : distance < 0;
  const [start, end] = unitAt(state, { "paragraph-id": id, field, offset }, drag.unit);
  // A co-writer may have split the paragraph meanwhile.
  const length = fieldTextLength(paragraphById(state, drag["paragraph-id"]), drag.field);
  const anchor = { ...drag, offset: Math.min(length, isBack ? drag.end : drag.start) };
  return selecting(state, path, anchor, { "paragraph-id": id, offset: isBack ? start : end });
});

handle(":selection/end", ({ state }) =>
  state.edit?.selection?.["selecting?"]
    ? {
        "apply-ops": selectionOps(state, { drag: null, "selecting?": false, "ended?": true }),
        "dispatch-after": [event(":selection/settled")],
      }
    : undefined,
);

// The keyboard

const isBackward = (direction: Direction) => direction === ":up" || direction === ":left";

function moved(state: State, from: Place, direction: Direction, isLong: boolean): Place {
  const { "paragraph-id": id, offset } = from;
  const path = currentOrder(state);
  const paragraph = paragraphById(state, id);
  const { t: text } = fieldValue(paragraph);
  const isBack = isBackward(direction);
  const isVertical = direction === ":up" || direction === ":down";
  const edge = isBack ? startOf(id) : endOf(state, id);
  const next = neighbourOnPage(state, path, id, isBack ? ":up" : ":down");
  const isWhole = Boolean(paragraph && !isJoinable(paragraph) && lookup(state.edit?.selection?.selected, id));
  if (isWhole && isVertical && next && textBoxOf(next.id))
    return caretMoveByLine(state, from, path, direction, true);
  // Without text on the page there are no lines to go by.
  const isBlock = !paragraph || !isJoinable(paragraph) || (isVertical && !textBoxOf(id));
  if (isBlock || (!isVertical && offset === edge.offset))
    return !next ? edge : isBack ? endOf(state, next.id) : startOf(next.id);
  if (!isLong) return caretMoveByLine(state, from, path, direction);
  if (!isVertical) return { "paragraph-id": id, offset: wordEdge(text, offset, isBack) };
  return offset === edge.offset ? caretJumpToParagraphEdge(state, from, direction) : edge;
}

handle(":selection/shift-start", ({ state }, { "anchor-id": id, direction, offset, pos }) => {
  const field = focusPosition(state, id)?.field;
  const [start, end] = rangeIn(state, id, field) ?? [offset, offset];
  const anchor = { "paragraph-id": id, field, offset: offset === start ? end : start };
  const isVertical = direction === ":up" || direction === ":down";
  const head = moved(state, { "paragraph-id": id, offset }, direction, false);
  return mergeEffects(extending(state, anchor, head, { "keeps-column?": true }), {
    "apply-ops": selectionOps(state, { "anchor-xy": isVertical ? pos : null }),
  });
});

/** Right-to-left text begins on the right. */
const mirrored: { readonly [way in Direction]?: Direction } = { ":left": ":right", ":right": ":left" };

handle(":selection/shift-move", ({ state }, { direction: way, ...how }) => {
  const [anchor, head] = selectionEnds(state) ?? [];
  if (!anchor || !head) return;
  const isLong = Boolean(how["alt?"] || how["mod?"]);
  const { "paragraph-id": id } = head;
  // Home and End know no sides, unlike an arrow that leads as far.
  const isMirrored = (!how["edge?"] || how["mod?"]) && isRightToLeft(fieldValue(paragraphById(state, id)).t);
  const direction = (isMirrored && mirrored[way]) || way;
  const target = how["edge?"]
    ? isBackward(direction)
      ? startOf(id)
      : endOf(state, id)
    : how["full?"]
      ? caretJumpToParagraphEdge(state, head, direction)
      : moved(state, head, direction, isLong);
  const keepsColumn = !isLong && !how["full?"] && (direction === ":up" || direction === ":down");
  const [x, y] = caretCoordsAtOffset(id, head.offset);
  return mergeEffects(
    extending(state, anchor, target, { "keeps-column?": keepsColumn }),
    keepsColumn && !state.edit?.selection?.["anchor-xy"]
      ? { "apply-ops": selectionOps(state, { "anchor-xy": { x, y } }) }
      : undefined,
  );
});

function caretTo(state: State, path: OrderPath, id: ParagraphId, isAtStart: boolean, offset?: number) {
  const paragraph = paragraphById(state, id);
  if (!paragraph) return { "dispatch-after": [event(":selection/clear")] };
  const field = fieldFor(paragraph, undefined, isAtStart ? ":down" : ":up");
  const edge = isAtStart ? 0 : (":end" as const);
  const caret = { field, offset: isJoinable(paragraph) ? (offset ?? edge) : edge };
  return {
    "dispatch-after": [
      event(":focus/set", { "paragraph-id": id, "order-path": path, ...caret }),
      scrollEvent(id, path),
    ],
  };
}

handle(":selection/clear-shift", ({ state }, { direction }) => {
  const [anchor, head] = selectionEnds(state) ?? [];
  if (!anchor || !head) return;
  const isMirrored = isRightToLeft(fieldValue(paragraphById(state, head["paragraph-id"])).t);
  const isBack = isBackward((isMirrored && mirrored[direction]) || direction);
  const { "paragraph-id": id, offset } = isBack === (head.direction === ":down") ? anchor : head;
  return caretTo(state, currentOrder(state), id, isBack, offset);
});

handle(":selection/jump-to-edge", ({ state }, payload = {}) => {
  const { "top?": isTop = false, "order-path": path = currentOrder(state) } = payload;
  const id = reachableIds(state, path).at(isTop ? 0 : -1);
  if (!id) return;
  const edge = isTop ? startOf(id) : endOf(state, id);
  const anchor = payload["shift?"] ? anchorFor(state, path, edge) : undefined;
  return anchor ? extending(state, anchor, edge) : caretTo(state, path, id, isTop);
});

handle(
  ":selection/select-paragraphs",
  ({ state }, { "anchor-id": from, "focus-id": to, "order-path": path }) => {
    const ids = orderIds(state, path);
    const ends: readonly [Place, Place] =
      indexOfId(ids, from) <= indexOfId(ids, to)
        ? [startOf(from), endOf(state, to)]
        : [endOf(state, from), startOf(to)];
    return selecting(state, path, ...ends, { "whole?": true });
  },
);

const selectParagraphs = (path: OrderPath, from: ParagraphId, to: ParagraphId) => ({
  "dispatch-after": [
    event(":selection/select-paragraphs", { "order-path": path, "anchor-id": from, "focus-id": to }),
  ],
});

handle(":selection/one", (_, { "paragraph-id": id, "order-path": path }) => selectParagraphs(path, id, id));

handle(":selection/step", ({ state }, { direction }) => {
  const ends = selectionEnds(state)?.map((end) => end["paragraph-id"]);
  const [anchorId, headId] = ends ?? [focusedId(state), focusedId(state)];
  if (!anchorId || !headId) return;
  const path = currentOrder(state);
  const ids = reachableIds(state, path);
  const next = ids[indexOfId(ids, headId) + (direction === ":up" ? -1 : 1)] ?? headId;
  return mergeEffects(selectParagraphs(path, anchorId, next), {
    "dispatch-after": [scrollEvent(next, path)],
  });
});

handle(":selection/toggle-click-selects", ({ state }) => ({
  "apply-ops": selectionOps(state, { "click-selects?": !state.edit?.selection?.["click-selects?"] }),
}));

handle(":selection/all", ({ state }) => {
  const path = currentOrder(state);
  const ids = reachableIds(state, path);
  const [first, last] = [paragraphById(state, ids[0]), ids.at(-1)];
  if (!first || !last) return;
  return first.id === last && isJoinable(first) && !isMultiParagraphSelection(state)
    ? selecting(state, path, startOf(last), endOf(state, last))
    : selectParagraphs(path, first.id, last);
});
