// Tests of what one client writes and others will show.
import { isUuid } from "./keyword";
import { entriesOf, isMap } from "./maps";
import { isRecord, ValueSet } from "./values";

export type Shape = (value: unknown) => boolean;
type Shapes<Of> = { readonly [Name in keyof Of]?: Shape };

export const isNothing: Shape = (value) => value === undefined || value === null;
/**
 * Null has the type "object" and fails here, while `undefined` passes.
 */
export const isPlain: Shape = (value) => typeof value !== "object";

export const isText: Shape = (value) => typeof value === "string";
export const isFlag: Shape = (value) => typeof value === "boolean";

export const orNothing =
  (shape: Shape): Shape =>
  (value) =>
    isNothing(value) || shape(value);

/**
 * Both bounds belong to the range and fractions pass: `between(0, 1)` accepts 0, 0.5 and 1. NaN
 * fails, since each comparison with it is false.
 */
export const between =
  (least: number, most: number): Shape =>
  (value) =>
    typeof value === "number" && value >= least && value <= most;

/**
 * An empty list passes whatever `isItem` asks, and so do an empty set and an empty dictionary
 * below.
 */
export const listOf =
  (isItem: Shape): Shape =>
  (value) =>
    Array.isArray(value) && value.every(isItem);

/**
 * A plain array fails even when its items fit; the set is spread because `every` belongs to
 * arrays.
 */
export const setWith =
  (isItem: Shape): Shape =>
  (value) =>
    value instanceof ValueSet && [...value].every(isItem);

export const isIds = listOf(isUuid);
export const isIdSet = setWith(isUuid);

/**
 * Only the items are tested; a key of any kind passes.
 */
export const dictOf =
  (isItem: Shape): Shape =>
  (value) =>
    isMap(value) && [...entriesOf(value)].every(([, item]) => isItem(item));

/** Null stands for "not set", and keys without a shape pass unless `isOther` says otherwise. */
export const recordOf =
  <Of>(shapes: Shapes<Of>, isOther: Shape = () => true): Shape =>
  (value) =>
    isRecord(value) &&
    Object.entries(value).every(
      ([name, item]) =>
        isNothing(item) || (Object.hasOwn(shapes, name) ? shapes[name as keyof Of]! : isOther)(item),
    );
