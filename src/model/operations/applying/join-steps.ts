import { getIn, type Path, type PathSegment, print } from "@model/data";
import type { PathOperation, TextChange } from "../types";
import type { OrderStep } from "./order-steps";

/** Steps in one order or one text, to which more can be added as long as nothing else happens there. */
type Row = { readonly order: OrderStep[] } | { readonly texts: TextChange[] };
type Place = {
  row?: Row | undefined;
  below?: Map<unknown, Place> | undefined;
  /** Of a paragraph that the operations so far have brought or removed. */
  isThere?: boolean | undefined;
};

const FEW = 16;

function stepOf(operation: PathOperation): OrderStep | undefined {
  if ("remove-v" in operation) {
    const { "remove-v": id } = operation;
    return typeof id === "string" ? { "remove-v": id } : undefined;
  }
  if (!("insert-v" in operation && "after" in operation)) return undefined;
  const { after, "insert-v": items } = operation;
  return typeof after === "string" || after === null || after === undefined
    ? { after, "insert-v": items }
    : undefined;
}

const keyOf = (segment: PathSegment): unknown => (typeof segment === "object" ? print(segment) : segment);

/** The path of the paragraph that this one leads to or into. */
export function paragraphIn(path: Path): Path | undefined {
  const at = path.indexOf(":paragraphs");
  return at > 0 && path[at - 1] === ":document" && path.length > at + 1 ? path.slice(0, at + 2) : undefined;
}

const isFew = (operations: readonly PathOperation[]): boolean => operations.length < FEW;

/**
 * The same changes with all steps in one order, and all in one text, as a single one. One by one, each would copy the
 * whole order or text.
 */
export function joinSteps(state: unknown, operations: readonly PathOperation[]): readonly PathOperation[] {
  if (isFew(operations)) return operations;
  const { joined, add } = openJoining(state);
  operations.forEach(add);
  return joined;
}

/** The same in steps, between which other work can go on. */
export function* joinInSteps(
  state: unknown,
  operations: readonly PathOperation[],
): Generator<undefined, readonly PathOperation[]> {
  if (isFew(operations)) return operations;
  const { joined, add } = openJoining(state);
  for (const operation of operations) {
    add(operation);
    yield;
  }
  return joined;
}

function openJoining(state: unknown) {
  const joined: PathOperation[] = [];
  const root: Place = {};
  let isStateKnown = true;

  /** What is at the path. Whatever else stood on the way there, or beyond, ends. */
  function enter(path: Path): Place {
    let place = root;
    for (const segment of path) {
      place.row = undefined;
      place.below ??= new Map();
      const key = keyOf(segment);
      const next = place.below.get(key) ?? {};
      place.below.set(key, next);
      place = next;
    }
    place.below = undefined;
    return place;
  }

  function isThere(paragraph: Path): boolean {
    let place: Place | undefined = root;
    for (const segment of paragraph) place = place?.below?.get(keyOf(segment));
    return place?.isThere ?? (isStateKnown && getIn(state, paragraph) !== undefined);
  }

  /** Steps do nothing in a paragraph that is gone. A field that is set there brings a remnant back, in which they do. */
  function followParagraphs(path: Path, isSet: boolean): void {
    const paragraph = paragraphIn(path);
    if (!paragraph) isStateKnown &&= ![":document", ":paragraphs"].includes(String(path.at(-1)));
    else if (paragraph.length === path.length) enter(path).isThere = isSet;
    else if (isSet && !isThere(paragraph)) enter(paragraph).isThere = true;
  }

  function add(operation: PathOperation): void {
    const { p } = operation;
    const path = "unset" in operation ? [...p, operation.unset as PathSegment] : p;
    if ("set" in operation || "unset" in operation)
      followParagraphs(path, "set" in operation && operation.set !== undefined);
    const place = enter(path);
    const step = stepOf(operation);
    if (step) {
      if (place.row && "order" in place.row) place.row.order.push(step);
      else {
        place.row = { order: [step] };
        joined.push({ p, "order-steps": place.row.order });
      }
    } else if ("change-text" in operation) {
      if (place.row && "texts" in place.row) place.row.texts.push(operation["change-text"]);
      else {
        place.row = { texts: [operation["change-text"]] };
        joined.push({ p, "text-steps": place.row.texts });
      }
    } else {
      place.row = undefined;
      joined.push(operation);
    }
  }
  return { joined: joined as readonly PathOperation[], add };
}
