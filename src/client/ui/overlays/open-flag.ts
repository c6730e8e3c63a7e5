import { event } from "@client/core/loop/events";
import { question } from "@client/core/views/queries";
import { type Reference, useApp } from "@client/core/views/view";
import { isTruthy, type Keyword } from "@model/data";
import { type Cell, useCellValue } from "../cell";
import { useInstanceId } from "../instance";

/** The name of a flag in the interface state; a vector makes it the flag of one instance. */
export type Flag = Keyword | readonly unknown[];

/** What decides whether something is open: a flag of the interface state, a cell of the view, or a plain value. */
export type OpenFlag = Flag | Cell<boolean> | Reference | boolean | null | undefined;

export const isFlag = (open: unknown): open is Flag => typeof open === "string" || Array.isArray(open);

const isReference = (open: OpenFlag): open is Reference => typeof open === "object" && open !== null;

const always = (value: boolean): Reference => ({ get: () => value, watch: () => () => {} });
const on = always(true);
const off = always(false);

export function useOpen(open: OpenFlag): boolean {
  const { subscribe } = useApp();
  const reference = isFlag(open)
    ? subscribe(question(":ui/toggled?", open))
    : isReference(open)
      ? open
      : open
        ? on
        : off;
  const value = useCellValue(reference);
  return isTruthy(value);
}

/** Closes what the flag opened; a plain value is closed by whoever gave it. */
export function useClose(open: OpenFlag): () => void {
  const { dispatch } = useApp();
  return () => {
    if (isFlag(open)) dispatch(event(":ui/toggle-off", { flag: open }));
    else if (isReference(open) && "set" in open) open.set(false);
  };
}

/** A flag of this view alone that is on while the pointer is over the element that has the two handlers. */
export function useHoverFlag(namespace = "hover") {
  const { dispatch } = useApp();
  const flag: Keyword = `:${namespace}/${useInstanceId()}`;
  return {
    flag,
    onMouseEnter: () => dispatch(event(":ui/toggle-on", { flag })),
    onMouseLeave: () => dispatch(event(":ui/toggle-off", { flag })),
  };
}
