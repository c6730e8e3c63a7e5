import { command } from "@client/core/loop/commands";
import { event, handle } from "@client/core/loop/events";
import { listenOnPage } from "@client/core/window/page-listeners";
import { windowInSight } from "@client/core/window/sight";
import { currentOrder } from "@client/editing/focus/focus-ops";
import { PAGE_CONTAINER_ID } from "@client/editing/scrolling/scroll-effects";
import { equal } from "@model/data";
import { mainOrder } from "@model/document/paragraph";

declare module "@client/core/loop/events" {
  interface Events {
    /** Less of the text is in sight than before. */
    ":page/reveal-caret": null;
  }
}

handle(":page/reveal-caret", ({ state }) => {
  const id = state.edit?.selection?.["focus-id"];
  if (!id) return;
  const place = { "paragraph-id": id, "order-path": currentOrder(state), "behind?": true };
  return {
    "paragraph-command": { "paragraph-id": id, command: command(":quill/scroll-to-cursor") },
    // Lines of another length may have taken it so far away that it isn't drawn.
    dispatch: equal(place["order-path"], mainOrder) ? [event(":focus/scroll-to", place)] : [],
  };
});

/** Browsers' own bars cover less, and the row of keys that an iPad shows beside a real keyboard. */
const LEAST_KEYBOARD = 120;
/** With less above the keyboard, as on a phone on its side, the bars would leave no room for the written line. */
const LEAST_ROOM = 256;
/** By then the page has moved back, and the text ends above the keyboard. */
const SETTLED_MS = 100;

// The keyboard of an iPhone lies over the page, where others make the page shorter. The layout leaves out that part.
listenOnPage(({ dispatch, platform: { window } }) => {
  const { document, visualViewport: view } = window;
  if (!view) return;
  const { style } = document.documentElement;
  const follow = () => {
    const { top, bottom } = windowInSight(window);
    const isCovered = window.innerHeight - (bottom - top) >= LEAST_KEYBOARD && bottom - top >= LEAST_ROOM;
    if (isCovered) style.setProperty("--keyboard", `${window.innerHeight - bottom}px`);
    else style.removeProperty("--keyboard");
    return isCovered;
  };
  const reveal = () => window.setTimeout(() => dispatch(event(":page/reveal-caret")), SETTLED_MS);
  let height = window.innerHeight;
  window.addEventListener("resize", () => {
    follow();
    const line = document.activeElement?.closest(`#${PAGE_CONTAINER_ID} .paragraph`)?.getBoundingClientRect();
    const wasInSight = line && line.bottom > 0 && line.top < height;
    height = window.innerHeight;
    // A phone that is turned has less room below the bars.
    if (wasInSight) reveal();
  });
  view.addEventListener("scroll", follow);
  view.addEventListener("resize", () => {
    if (!follow() || !document.activeElement?.closest(`#${PAGE_CONTAINER_ID}`)) return;
    // To show the line, the browser has moved the whole page up, and the bar at its top out of sight.
    window.scrollTo(0, 0);
    reveal();
  });
});
