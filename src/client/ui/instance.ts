import { createContext, type RefCallback, use, useCallback, useEffect, useRef, useState } from "react";

let count = 0;

/** Fit for an element id, a name in a style sheet and the key of a flag; unlike `useId` the same in every root. */
export const useInstanceId = (): string => useState(() => `ui-${++count}`)[0];

type FocusOptions = { readonly preventScroll?: boolean; readonly select?: boolean };

/** Dialogs and the browser's popovers open after their content is in the page, and until then take no focus. */
export function focusWhenShown(element: HTMLElement, { preventScroll, select }: FocusOptions = {}): void {
  const focus = () => {
    element.focus({ preventScroll });
    if (select && element instanceof HTMLInputElement) element.select();
  };
  focus();
  if (document.activeElement !== element) queueMicrotask(focus);
}

/** Around panels that stand in a page, where they were not opened to be typed into. */
export const NoAutoFocus = createContext(false);

/** Focuses the element when it is first there, and never again for this view. */
export function useFocusOnce<T extends HTMLElement>(options?: FocusOptions): RefCallback<T> {
  const isDone = useRef(use(NoAutoFocus));
  const { preventScroll, select } = options ?? {};
  return useCallback(
    (element: T | null) => {
      if (!element || isDone.current) return;
      isDone.current = true;
      focusWhenShown(element, { preventScroll, select });
    },
    [preventScroll, select],
  );
}

/**
 * Keeps something in the page for as long as it takes to leave: `isPresent` stays true for `leaveMs` after
 * `isOpen` fell.
 */
export function usePresence(isOpen: boolean, leaveMs: number): { isPresent: boolean; isLeaving: boolean } {
  const [isLeaving, setLeaving] = useState(false);
  const [wasOpen, setWasOpen] = useState(isOpen);
  if (wasOpen !== isOpen) {
    setWasOpen(isOpen);
    setLeaving(!isOpen && leaveMs > 0);
  }
  useEffect(() => {
    if (!isLeaving) return;
    const timer = setTimeout(() => setLeaving(false), leaveMs);
    return () => clearTimeout(timer);
  }, [isLeaving, leaveMs]);
  return { isPresent: isOpen || isLeaving, isLeaving };
}
