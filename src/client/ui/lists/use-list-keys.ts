import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from "react";

type ListKeys<Element extends HTMLElement> = {
  /** The position of the active row; undefined in an empty list. */
  readonly active: number | undefined;
  setActive(position: number): void;
  /** For the field or the list that has the focus. */
  onKeyDown(event: KeyboardEvent<HTMLElement>): void;
  /** The element that holds the rows; a row says its position as `data-row`. */
  readonly listRef: RefObject<Element | null>;
};

type Options = {
  readonly count: number;
  /** Where the keys begin; what stands above is for the pointer. */
  readonly first?: number;
  /** For a list that keeps its position in the interface state. */
  readonly counter?: readonly [position: number, set: (position: number) => void];
  /** The list stands above its field, last row first. */
  readonly isReversed?: boolean | undefined;
  /** Enter or Tab. The key is taken also when no row is active, unless this returns false. */
  readonly onChoose?: (position: number | undefined, event: KeyboardEvent) => unknown;
  /** Returns false when there is nothing to dismiss, and leaves the key to whatever else closes. */
  readonly onDismiss?: (event: KeyboardEvent<HTMLElement>) => unknown;
};

/**
 * The keys of every list that follows a field: arrows move the active row and wrap around, Enter and Tab choose
 * it, Escape dismisses the list. The position stays when the rows change.
 */
export function useListKeys<Element extends HTMLElement = HTMLDivElement>({
  count,
  first = 0,
  counter: kept,
  isReversed = false,
  onChoose,
  onDismiss,
}: Options): ListKeys<Element> {
  const own = useState(0);
  const [counter, setCounter] = kept ?? own;
  const listRef = useRef<Element>(null);
  const isMoved = useRef(false);
  const length = count - first;
  const active = length > 0 ? first + (((counter % length) + length) % length) : undefined;

  // Only after a key: a list that opens or changes under the pointer must not jump.
  useEffect(() => {
    if (!isMoved.current) return;
    isMoved.current = false;
    listRef.current?.querySelector(`[data-row="${active}"]`)?.scrollIntoView({ block: "nearest" });
  });

  const take = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopPropagation();
  };
  const move = (event: KeyboardEvent, by: number) => {
    take(event);
    isMoved.current = true;
    setCounter((active ?? first) - first + (isReversed ? -by : by));
  };

  return {
    active,
    setActive: (position) => setCounter(position - first),
    listRef,
    onKeyDown(event) {
      if (event.key === "ArrowDown") move(event, 1);
      else if (event.key === "ArrowUp") move(event, -1);
      else if ((event.key === "Enter" || event.key === "Tab") && onChoose) {
        if (onChoose(active, event) !== false) take(event);
      } else if (event.key === "Escape" && onDismiss && onDismiss(event) !== false) take(event);
    },
  };
}
