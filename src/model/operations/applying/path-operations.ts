import {
  equal,
  getIn,
  InvariantError,
  indexOfId,
  isMap,
  type Keyword,
  type Path,
  type PathSegment,
  print,
  removeIn,
  setIn,
  setOf,
  spliced,
  updateIn,
  ValueSet,
} from "@model/data";
import type { RichText } from "@model/document/rich-text";
import { applyTextChange } from "../text/text-change";
import type { PathOperation, TextChange } from "../types";
import { joinInSteps, joinSteps, paragraphIn } from "./join-steps";
import { afterOrderSteps, MOST_COPIES, type OrderStep } from "./order-steps";

/** The vector with the items after each element equal to `id`; null puts them in front. */
export function insertAfterElement<T>(vector: readonly T[], id: unknown, items: readonly T[]): readonly T[] {
  if (id === null || id === undefined) return spliced(vector, 0, 0, items);
  if (typeof id === "string") {
    const at = indexOfId(vector, id) + 1;
    const isOnly = at > 0 && indexOfId(vector, id, at) < 0;
    if (isOnly) return spliced(vector, at, 0, items);
  }
  const isTarget =
    typeof id === "object" ? (element: T) => equal(element, id) : (element: T) => element === id;
  const first = vector.findIndex(isTarget);
  if (first < 0) {
    throw new InvariantError("Insert target element not found", {
      element: id,
      collection: vector,
      insertion: items,
    });
  }
  if (vector.filter(isTarget).length * items.length > MOST_COPIES)
    throw new InvariantError("Too many copies in an order", { element: id });
  const result = vector.slice(0, first + 1).concat(items);
  for (let k = first + 1; k < vector.length; k++) {
    const element = vector[k] as T;
    result.push(element);
    if (isTarget(element)) result.push(...items);
  }
  return result;
}

function without(vector: readonly unknown[], removed: unknown): readonly unknown[] {
  if (typeof removed === "string") {
    // An order is long and holds an id once; these two calls are far quicker than a filter.
    const at = indexOfId(vector, removed);
    if (at < 0) return vector;
    if (indexOfId(vector, removed, at + 1) < 0) return spliced(vector, at, 1, []);
  }
  const isRemoved =
    removed === null || removed === undefined
      ? (element: unknown) => element === null || element === undefined
      : (element: unknown) => equal(element, removed);
  return vector.some(isRemoved) ? vector.filter((element) => !isRemoved(element)) : vector;
}

const vectorOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
const setAt = (value: unknown): ValueSet<unknown> => (value instanceof ValueSet ? value : setOf());

/**
 * Whether the path leads into a paragraph that has been removed. Text and order changes there do nothing: writing
 * would leave a stub without an id behind.
 */
function isInRemovedParagraph(state: unknown, p: Path): boolean {
  const paragraph = paragraphIn(p);
  return paragraph !== undefined && p.length > paragraph.length && getIn(state, paragraph) === undefined;
}

/** The state with one path operation applied. The first action that the operation carries decides. */
export function applyPathOperation<State>(state: State, operation: PathOperation): State {
  const fail = (): never => {
    throw new InvariantError(`No matching clause: ${print(operation)}`);
  };
  if (!isMap(operation) || !Array.isArray(operation.p)) return fail();
  const { p } = operation;
  if ("set" in operation) return setIn(state, p, operation.set);
  if ("unset" in operation) return removeIn(state, [...p, operation.unset as PathSegment]);
  if (!("insert-v" in operation && !("after" in operation)) && isInRemovedParagraph(state, p)) return state;
  if ("insert-v" in operation && "after" in operation)
    return updateIn(state, p, (v) => insertAfterElement(vectorOf(v), operation.after, operation["insert-v"]));
  if ("append-v" in operation) return updateIn(state, p, (v) => [...vectorOf(v), ...operation["append-v"]]);
  if ("remove-v" in operation) {
    const vector = getIn(state, p);
    if (!Array.isArray(vector)) return state;
    const rest = without(vector, operation["remove-v"]);
    return rest.length === vector.length ? state : setIn(state, p, rest);
  }
  if ("order-steps" in operation) return changeOrder(state, p, operation["order-steps"]);
  if ("change-text" in operation) return changeText(state, p, [operation["change-text"]]);
  if ("text-steps" in operation) return changeText(state, p, operation["text-steps"]);
  if ("add" in operation) return updateIn(state, p, (v) => setAt(v).add(operation.add));
  if ("rem" in operation) return updateIn(state, p, (v) => setAt(v).delete(operation.rem));
  if ("push" in operation) return updateIn(state, p, (v) => [...vectorOf(v), operation.push]);
  if ("pop" in operation) {
    return updateIn(state, p, (v) => {
      if (vectorOf(v).length === 0) throw new InvariantError("Can't pop an empty vector", { path: p });
      return vectorOf(v).slice(0, -1);
    });
  }
  return fail();
}

const FEW_STEPS = 16;

function changeOrder<State>(state: State, p: Path, steps: readonly OrderStep[]): State {
  // To chain a long order takes as long as to copy it a few times.
  if (steps.length < FEW_STEPS)
    return steps.reduce((each, step) => applyPathOperation(each, { p, ...step }), state);
  const before = vectorOf(getIn(state, p));
  const after = afterOrderSteps(before, steps);
  return after === before ? state : setIn(state, p, after);
}

function changeText<State>(state: State, p: Path, changes: readonly TextChange[]): State {
  let value = getIn(state, p) as RichText | undefined;
  let done = 0;
  // A field that was never written counts as empty, and stays so until there is a text.
  while (value === undefined && done < changes.length) {
    const changed = applyTextChange({ t: "" }, changes[done++]!);
    if (changed.t !== "") value = changed;
  }
  return value === undefined ? state : setIn(state, p, applyTextChange(value, changes.slice(done).flat()));
}

export const applyPathOperations = <State>(state: State, operations: readonly PathOperation[]): State =>
  joinSteps(state, operations).reduce(applyPathOperation, state);

/** The same in steps, between which other work can go on. */
export function* applyPathOperationsInSteps<State>(
  state: State,
  operations: readonly PathOperation[],
): Generator<undefined, State> {
  let changed = state;
  for (const operation of yield* joinInSteps(state, operations)) {
    changed = applyPathOperation(changed, operation);
    yield;
  }
  return changed;
}

type Changes = Iterable<readonly [key: PathSegment, value: unknown]>;

/** Sets only what differs from the state. A vector as key leads further down. */
export function setChangedOps(state: unknown, path: Path, values: Changes): readonly PathOperation[] {
  if (!Array.isArray(path)) throw new InvariantError("Invalid operation path", { path, values });
  const operations: PathOperation[] = [];
  for (const [key, value] of values) {
    const p: Path = [...path, ...(Array.isArray(key) ? (key as Path) : [key])];
    if (!equal(getIn(state, p), value)) operations.push({ p, set: value });
  }
  return operations;
}

/** Closes a panel that is bound to one paragraph; nothing when none is open. */
export function closeParagraphPanelOps(path: Path, state: unknown): readonly PathOperation[] {
  const idPath = [...path, ":paragraph-id" satisfies Keyword];
  const id = getIn(state, idPath);
  if (typeof id !== "string") return [];
  return [
    { p: [...path, ":open?", id], set: false },
    { p: idPath, set: null },
  ];
}
