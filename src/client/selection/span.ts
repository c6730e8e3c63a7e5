import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isHidden } from "@client/core/state/page-mask";
import { isProductionModeOpen } from "@client/core/state/production-modes";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import {
  caretEffects,
  currentOrder,
  focusOps,
  selectionOps,
  textFormatOps,
} from "@client/editing/focus/focus-ops";
import { selectedCountOps } from "@client/editing/format-state";
import { isJoinable } from "@client/editing/paragraphs/remove-events";
import { reachableIds } from "@client/editing/scrolling/page-window-lines";
import type { CaretRecord, FocusPosition, TextPlace, Vertical } from "@client/editing/state";
import { caretLinePosition } from "@client/richtext/editor/caret-moves";
import { type SelectedPart, touchedParts } from "@client/richtext/selected-paragraphs";
import { dict, lookup, orderRange, putAll } from "@model/data";
import { type OrderPath, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import { fieldTextLength } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";

export type Place = TextPlace & { readonly field?: Field };

export const startOf = (id: ParagraphId): Place => ({ "paragraph-id": id, offset: 0 });

export const endOf = (state: State, id: ParagraphId): Place => ({
  "paragraph-id": id,
  offset: fieldTextLength(paragraphById(state, id)),
});

/** The fixed end and the moving end of a selection over several paragraphs. */
export function selectionEnds(state: State): readonly [anchor: CaretRecord, head: CaretRecord] | undefined {
  const { "macro?": isOn, "selected-anchor": anchor, caret } = state.edit?.selection ?? {};
  return isOn && anchor && caret ? [anchor, caret] : undefined;
}

/** What is selected and may be changed; nothing when a co-writer has taken away an end of it. */
export function intactParts(state: State): readonly SelectedPart[] | undefined {
  if (isProductionModeOpen(state)) return undefined;
  const { selected, "anchor-id": anchorId, "head-id": headId } = state.edit?.selection ?? {};
  const parts = touchedParts(state);
  const ends = [parts[0]?.[0], parts.at(-1)?.[0]];
  const holds = (id: ParagraphId | null | undefined) => {
    const paragraph = ends.find((end) => end?.id === id);
    const entry = paragraph && lookup(selected, paragraph.id);
    return typeof entry === "object" ? entry.offset <= fieldTextLength(paragraph) : Boolean(entry);
  };
  return holds(anchorId) && holds(headId) ? parts : undefined;
}

type Options = {
  readonly "whole?"?: boolean;
  readonly "keeps-column?"?: boolean;
  /** Other paragraphs may stand between the same ends. */
  readonly "reordered?"?: boolean;
};

/** The record of a selection between places in two paragraphs, or of one paragraph as a whole. */
function spanOps(
  state: State,
  path: OrderPath,
  [anchor, head]: readonly [Place, Place],
  options: Options,
): readonly PathOperation[] {
  const [anchorId, headId] = [anchor["paragraph-id"], head["paragraph-id"]];
  const ends = [anchorId, headId];
  const ids = ends.some((id) => isHidden(state, id)) ? orderIds(state, path) : reachableIds(state, path);
  const between = orderRange(ids, anchorId, headId);
  if (!between) return [];
  const isDown = between[0] === anchorId;
  const recordOf = (place: Place, direction: Vertical): CaretRecord => ({
    ...caretLinePosition(state, place["paragraph-id"], place.offset),
    direction,
  });
  const fixed = recordOf(anchor, isDown ? ":up" : ":down");
  const caret = recordOf(head, isDown ? ":down" : ":up");
  // Pictures and columns can't be cut in two.
  const entryOf = (end: CaretRecord) => {
    const paragraph = paragraphById(state, end["paragraph-id"]);
    return [
      end["paragraph-id"],
      !options["whole?"] && paragraph && isJoinable(paragraph) ? end : true,
    ] as const;
  };
  const before = state.edit?.selection;
  const isSameRun = before?.["macro?"] && before["anchor-id"] === anchorId && before["head-id"] === headId;
  const run =
    (isSameRun && !options["reordered?"] && before.selected) ||
    dict<ParagraphId, CaretRecord | boolean>(between.map((id) => [id, true]));
  return [
    ...focusOps(state, path, headId, head.offset),
    // No field has an editor while the selection stands.
    setAt([":edit", ":selection", ":focused"], dict()),
    setAt([":edit", ":selection", ":selected"], putAll(run, [entryOf(fixed), entryOf(caret)])),
    ...selectionOps(state, {
      "macro?": true,
      "anchor-id": anchorId,
      "head-id": headId,
      "selected-anchor": fixed,
      caret,
      "anchor-xy": options["keeps-column?"] ? undefined : null,
    }),
    ...textFormatOps(state, { "macro?": true }),
  ];
}

/** Selects from one place to another, inside a field or over several paragraphs. */
export function selecting(
  state: State,
  path: OrderPath,
  anchor: Place,
  head: Place,
  options: Options = {},
): Effects {
  const id = anchor["paragraph-id"];
  if (id !== head["paragraph-id"] || options["whole?"])
    return {
      "apply-ops": spanOps(state, path, [anchor, head], options),
      "dispatch-after": [event(":selection/settled")],
    };
  const range = { anchor: anchor.offset, head: head.offset };
  return {
    "dispatch-after": [
      event(":focus/set", { "paragraph-id": id, "order-path": path, field: anchor.field, ...range }),
    ],
  };
}

export const scrollEvent = (id: ParagraphId, path: OrderPath): AppEvent =>
  event(":focus/scroll-to", {
    "paragraph-id": id,
    "order-path": path,
    "behind?": true,
    "note?": path[1] === ":paragraphs",
  });

/** Moves the moving end there and brings it into view. */
export function extending(state: State, anchor: Place, head: Place, options?: Options): Effects {
  const path = currentOrder(state);
  return mergeEffects(selecting(state, path, anchor, head, options), {
    "dispatch-after": [scrollEvent(head["paragraph-id"], path)],
  });
}

/** Leaves alone what says where the caret is: whoever ends a selection has placed that already. */
export const clearing = (state: State): Effects => ({
  "apply-ops": [
    ...selectionOps(state, {
      "macro?": false,
      "anchor-id": null,
      "head-id": null,
      selected: dict(),
      "click-selects?": null,
    }),
    ...textFormatOps(state, { "macro?": false }),
    ...selectedCountOps(state),
  ],
  "dispatch-after": [event(":text-format-menu/close")],
});

export const wholePart = (paragraph: Paragraph): SelectedPart => [paragraph, 0, fieldTextLength(paragraph)];

/** Places the caret at once, so that the next key finds it, and brings it into view. */
export const caretAfterEdit = (
  state: State,
  path: OrderPath,
  id: ParagraphId,
  position: FocusPosition,
): Effects => mergeEffects(caretEffects(state, path, id, position), { dispatch: [scrollEvent(id, path)] });
