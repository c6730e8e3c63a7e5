// Where a place in a text is after an edit.

import type { State } from "@client/core/state/state";
import { equal, type Keyword } from "@model/data";
import { allOrderPaths } from "@model/document/orders";
import { mainOrder, type OrderPath, orderIds, paragraphById } from "@model/document/paragraph";
import { fieldPath, fieldTextLength, isSameField } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperation } from "@model/operations/applying/document-operations";
import { placeInCopy } from "@model/operations/making/dual-ops";
import { isDelete, isInsert } from "@model/operations/text/text-change";
import type { DocumentOperation, OperationParams, TextChange } from "@model/operations/types";
import type { TextPlace } from "../state";
import { focusedId, focusPosition } from "./focus-ops";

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
export function placeInTransferred(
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

export const isTranslation = ({ field }: Pick<Place, "field">): boolean =>
  fieldPath(field)[0] === ":translations";

export const isText = (path: OrderPath): boolean => path.at(-1) === ":paragraph-order";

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

export const goneWith = ([kind, params]: DocumentOperation): ReadonlySet<ParagraphId> =>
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

/** A card is given up with what was meant for it. */
const ordersOfTexts: ReadonlySet<unknown> = new Set<Keyword>([
  ":paragraph-order",
  ":notes",
  ":footnotes",
  ":alts",
  ":session-alts",
]);

export const holdsTexts = (path: OrderPath): boolean => ordersOfTexts.has(path.at(-1));
