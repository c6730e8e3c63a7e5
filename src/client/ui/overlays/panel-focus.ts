import { type RefObject, useEffect, useRef } from "react";

type Panel = RefObject<HTMLElement | null>;

const stopsIn = (panel: HTMLElement): HTMLElement[] =>
  [...panel.querySelectorAll<HTMLElement>("a[href], button, input, select, textarea, [tabindex]")].filter(
    (element) => element.tabIndex >= 0 && !element.matches(":disabled") && element.offsetParent !== null,
  );

/** The panels that cover the page, the one opened last at the end. */
const covering: Panel[] = [];

/**
 * A panel stands at the end of the page, far from its button. So Tab leads into it and round in it; one that has
 * nothing to stop at closes. Without `close` the panel doesn't cover the page, and Tab is left alone.
 */
export function useTabInside(panel: Panel, close: (() => void) | undefined): void {
  const latest = useRef(close);
  latest.current = close;
  const isCovering = close !== undefined;
  useEffect(() => {
    if (!isCovering) return;
    const lead = (key: KeyboardEvent) => {
      const element = panel.current;
      if (key.key !== "Tab" || key.defaultPrevented || !element || covering.at(-1) !== panel) return;
      const focused = document.activeElement;
      const isInside = element.contains(focused);
      // In a text that keeps the focus under its panel, the key is the text's.
      if (!isInside && focused?.matches("input, textarea, [contenteditable]")) return;
      // A dialog that was opened from the panel keeps the focus by itself.
      if (focused?.closest("dialog:modal")?.contains(element) === false) return;
      const stops = stopsIn(element);
      const [first, last] = key.shiftKey ? [stops.at(-1), stops[0]] : [stops[0], stops.at(-1)];
      if (!first) return latest.current?.();
      if (isInside && focused !== last) return;
      key.preventDefault();
      first.focus();
    };
    covering.push(panel);
    document.addEventListener("keydown", lead);
    return () => {
      covering.splice(covering.indexOf(panel), 1);
      document.removeEventListener("keydown", lead);
    };
  }, [panel, isCovering]);
}
