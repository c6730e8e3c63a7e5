import { type ReactNode, type RefObject, useEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { positionBeside, type Side } from "./position";
import type { TooltipOptions } from "./Tooltip";

/** The one bubble that the page itself has, for views that are drawn too often to have their own. */
let shown: { readonly element: HTMLElement; readonly root: Root } | undefined;
let owner: Element | undefined;

function bubble(): { readonly element: HTMLElement; readonly root: Root } | undefined {
  if (shown?.element.isConnected) return shown;
  const element = document.getElementById("tooltip");
  shown = element ? { element, root: createRoot(element) } : undefined;
  return shown;
}

const arrows: Readonly<Record<Side, string>> = {
  ":right": "arrow-left",
  ":left": "arrow-right",
  ":top": "arrow-bottom",
  ":bottom": "arrow-top",
};

const GAP = 8;

function showPageTooltip(
  anchor: Element,
  body: ReactNode,
  placement: Side,
  offset?: TooltipOptions["offset"],
): void {
  const arrow = arrows[placement];
  if (!arrow) throw new Error(`No matching clause: ${placement}`);
  const page = bubble();
  if (!page) return;
  owner = anchor;
  const { classList } = page.element;
  classList.remove(...Object.values(arrows));
  classList.add("page-tooltip", "dark-mode", "arrow", arrow);
  // Its size decides where it goes.
  flushSync(() => page.root.render(body));
  if (body !== null && body !== undefined && body !== "" && body !== false) classList.remove("pe-n", "o-0");
  positionBeside(placement, anchor, page.element, GAP, offset);
}

function hidePageTooltip(): void {
  owner = undefined;
  shown?.element.classList.add("pe-n", "o-0");
}

type PageTooltip = {
  readonly body: ReactNode;
  readonly placement: Side;
  readonly offset?: TooltipOptions["offset"];
};

/** Shows the page's bubble beside the element while the pointer or the keyboard is on it. */
export function usePageTooltip(element: RefObject<Element | null>, tooltip: PageTooltip): void {
  const latest = useRef(tooltip);
  latest.current = tooltip;
  useEffect(() => {
    const anchor = element.current;
    if (!anchor) return;
    const enter = () => {
      const { body, placement, offset } = latest.current;
      if (body) showPageTooltip(anchor, body, placement, offset);
    };
    // The bubble may be another element's by now.
    const leave = () => owner === anchor && hidePageTooltip();
    const listening = new AbortController();
    const { signal } = listening;
    anchor.addEventListener("mouseenter", enter, { signal });
    anchor.addEventListener("mouseleave", leave, { signal });
    anchor.addEventListener("focus", () => anchor.matches(":focus-visible") && enter(), { signal });
    anchor.addEventListener("blur", leave, { signal });
    return () => {
      listening.abort();
      leave();
    };
  }, [element]);
}
