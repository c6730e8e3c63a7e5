import type { Dict, Path } from "@model/data";
import type { PathOperation } from "@model/operations/types";
import type { State } from "./state";

type Step<Value, Segment> =
  Value extends Dict<infer Key, infer Entry>
    ? Segment extends Key
      ? Entry
      : never
    : Value extends readonly (infer Item)[]
      ? Segment extends number
        ? Item
        : never
      : Segment extends `:${infer Name extends keyof Value & string}`
        ? Value[Name]
        : never;

/** What the state may hold at a path; `never` where no feature has declared the way. */
type ValueAt<Steps extends Path, Value = State> = Steps extends readonly [
  infer Segment,
  ...infer Rest extends Path,
]
  ? ValueAt<Rest, Step<NonNullable<Value>, Segment>>
  : Steps extends readonly []
    ? Value
    : never;

/** Each of the ways that a path with several names in one step may mean. */
type Ways<Steps> = Steps extends readonly [infer Segment, ...infer Rest]
  ? Segment extends unknown
    ? readonly [Segment, ...Ways<Rest>]
    : never
  : Steps;

/** What fits there whichever way is meant. */
type Fitting<Way> = (Way extends Path ? (value: ValueAt<Way>) => void : never) extends (
  value: infer Value,
) => void
  ? Value
  : never;

/** The change of one place in the state. The compiler knows the place, and what may stand there. */
export const setAt = <const Steps extends Path>(p: Steps, set: Fitting<Ways<Steps>>): PathOperation => ({
  p,
  set,
});

/** Each of these keys of the record there, and none of its others. */
export const setKeysAt = <const Steps extends Path>(
  path: Steps,
  changes: Partial<NonNullable<ValueAt<Steps>>>,
): readonly PathOperation[] =>
  Object.entries(changes).map(([name, set]) => ({ p: [...path, `:${name}`], set }));
