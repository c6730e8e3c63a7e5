import { getIn, isTruthy, type Keyword, type Path } from "@model/data";
import type { PathOperation } from "@model/operations/types";
import { withEntry } from "../channels/backend-request";
import type { State } from "../state/state";
import type { Effects } from "./effects";
import type { AppEvent } from "./events";

/** Sets each key under the base key, whose names come from elsewhere. */
export const opsFromEntries = (
  base: Keyword,
  entries: Iterable<readonly [key: string, value: unknown]>,
): Effects => ({
  "apply-ops": Array.from(entries, ([key, value]): PathOperation => ({ p: [base, key], set: value })),
});

/** Sets the value; without one the place changes between true and false, or is emptied when `isOff` is set. */
export function toggleOp(state: State, path: Path, isOff: boolean, value?: unknown): Effects {
  const toggled = isOff ? null : !isTruthy(getIn(state, path));
  return { "apply-ops": [{ p: path, set: value === undefined ? toggled : value }] };
}

/** What to call with a fetched file: it arrives in the payload of one of the two events. */
export const fileResultCallback =
  (
    { dispatch }: { readonly dispatch: (event: AppEvent) => void },
    events: { readonly then: AppEvent; readonly "on-error": AppEvent },
  ) =>
  (isOk: boolean, blob?: Blob | null): void =>
    dispatch(
      isOk && blob
        ? withEntry(events.then, ":outcome", new File([blob], "file", { type: blob.type }))
        : withEntry(events["on-error"], ":outcome", blob ?? null),
    );
