import type { Effects } from "@client/core/loop/effects";
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { equal, indexOfId, lookup } from "@model/data";
import { mainOrder, orderIds, paragraphById } from "@model/document/paragraph";
import { fieldTextLength, isSameField } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperation } from "@model/operations/document-operations";
import type { DocumentOperation, OperationParams, PathOperation } from "@model/operations/types";
import type { CaretRecord, TextPlace } from "../state";
import { offsetAfter } from "./caret-follows";
import { currentOrder, selectionOps } from "./focus-ops";

/** In the order of the text. */
type Ends = readonly [first: TextPlace, last: TextPlace];

const lengthOf = (state: State, id: ParagraphId) => fieldTextLength(paragraphById(state, id));

/** The ends draw back to what is left between them. When nothing is, they meet beside the gap. */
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
  if (start && end && top <= bottom) return [start, end];
  const beside = end ?? start;
  return beside && [beside, beside];
}

function endsAfter(state: State, ends: Ends, [kind, params]: DocumentOperation): Ends | undefined {
  const moving = (id: ParagraphId, move: (offset: number, isFirst: boolean) => TextPlace): Ends => {
    const [first, last] = ends;
    return [
      first["paragraph-id"] === id ? move(first.offset, true) : first,
      last["paragraph-id"] === id ? move(last.offset, false) : last,
    ];
  };
  switch (kind) {
    case ":change-content": {
      const id = params["paragraph-id"];
      if (!isSameField(params.field, ":content")) return ends;
      return moving(id, (offset, isFirst) => ({
        "paragraph-id": id,
        offset: offsetAfter(offset, params.change, isFirst),
      }));
    }
    case ":split": {
      const id = params["paragraph-id"];
      const cut = params.deletion[0]?.p ?? lengthOf(state, id);
      return moving(id, (offset, isFirst) =>
        offset > cut || (offset === cut && isFirst)
          ? { "paragraph-id": params.paragraph.id, offset: offset - cut }
          : { "paragraph-id": id, offset },
      );
    }
    case ":merge": {
      const base = params["base-id"];
      const seam = params.insertion?.[0]?.p ?? lengthOf(state, base);
      return moving(params.paragraph.id, (offset) => ({ "paragraph-id": base, offset: seam + offset }));
    }
    case ":remove-paragraphs-after":
      return params["only-refs?"]
        ? ends
        : endsWithout(state, ends, new Set(params.paragraphs.map(({ id }) => id)));
    case ":paragraphs/move": {
      const moved = new Set(params["paragraph-ids"]);
      const staysInOrder = equal(params["from-path"] ?? mainOrder, params["to-path"] ?? mainOrder);
      const travels = staysInOrder && ends.every((end) => moved.has(end["paragraph-id"]));
      return travels ? ends : endsWithout(state, ends, moved);
    }
    default:
      return ends;
  }
}

/**
 * Keeps a selection over several paragraphs at its words while the operations act on `state`. It then holds all that
 * stands between its ends, so that what the writer sees selected is what a key replaces. Nothing without one.
 */
export function selectionFollows(
  state: State,
  operations: readonly DocumentOperation[],
): Effects | undefined {
  const { "macro?": isMacro, "selected-anchor": anchor, caret, selected } = state.edit?.selection ?? {};
  if (!isMacro || !anchor || !caret) return undefined;
  const isDown = caret.direction === ":down";
  const [first, last] = isDown ? [anchor, caret] : [caret, anchor];
  const isWhole = (end: CaretRecord) => lookup(selected, end["paragraph-id"]) === true;
  let ends: Ends | undefined = [
    isWhole(first) ? { ...first, offset: 0 } : first,
    isWhole(last) ? { ...last, offset: lengthOf(state, last["paragraph-id"]) } : last,
  ];
  let current = state;
  for (const [index, operation] of operations.entries()) {
    ends &&= endsAfter(current, ends, operation);
    if (index < operations.length - 1) current = applyDocumentOperation(current, operation);
  }
  if (!ends) return { "dispatch-after": [event(":selection/clear")] };
  const [start, end] = ends;
  const followed = isDown ? { anchor: start, head: end } : { anchor: end, head: start };
  return { "dispatch-after": [event(":selection/follow", followed)] };
}

/** The place where the pointer went down stays at its word while it is dragged on. */
export function dragFollowOps(
  state: State,
  { "paragraph-id": id, field, change }: OperationParams[":change-content"],
): readonly PathOperation[] {
  const drag = state.edit?.selection?.drag;
  if (drag?.["paragraph-id"] !== id || !isSameField(drag.field, field)) return [];
  const after = (offset: number) => offsetAfter(offset, change, false);
  return selectionOps(state, { drag: { ...drag, start: after(drag.start), end: after(drag.end) } });
}

/** The caret that the writer left, by scrolling far or by Escape, waits at its word for their return. */
export function leftCaretOps(state: State, operation: DocumentOperation): readonly PathOperation[] {
  const blurred = state.edit?.selection?.blurred;
  if (!blurred?.pos) return [];
  const { "paragraph-id": id, pos } = blurred;
  const offset =
    typeof pos.offset === "number" ? pos.offset : fieldTextLength(paragraphById(state, id), pos.field);
  const [kind, params] = operation;
  if (kind === ":change-content") {
    if (params["paragraph-id"] !== id || !isSameField(params.field, pos.field)) return [];
    const moved = { field: pos.field, offset: offsetAfter(offset, params.change, false) };
    return selectionOps(state, { blurred: { ...blurred, pos: moved } });
  }
  if (kind === ":remove-paragraphs-after" && !params.paragraphs.some((gone) => gone.id === id)) return [];
  const left = { "paragraph-id": id, offset };
  const place = endsAfter(state, [left, left], operation)?.[1];
  if (!place || place["paragraph-id"] === id) return [];
  const followed = { ...blurred, "paragraph-id": place["paragraph-id"], pos: { offset: place.offset } };
  return selectionOps(state, { blurred: followed });
}
