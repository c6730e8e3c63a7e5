import { event, handle } from "@client/core/loop/events";
import { pageWindowTopParagraphId, selectionFocusId } from "@client/core/state/accessors";
import { accountSetting } from "@client/core/state/account-settings";
import { getIn, type Path } from "@model/data";

/** A text when it was chosen in a select or a slider. */
type Level = number | string;

declare module "@client/core/loop/events" {
  interface Events {
    ":settings/zoom-page": { readonly level?: Level; readonly direction?: ":in" | ":out" };
    ":settings/zoom-settled": { readonly "zoom-token": string };
    ":settings/zoom-done": null;
  }
}

const SMALLEST = -4;
const LARGEST = 8;
const setting: Path = [":view", ":page-zoom"];
const zooming: Path = [":edit", ":layout", ":zooming?"];
const tokenPath: Path = [":edit", ":layout", ":zoom-token"];

handle(":settings/zoom-page", ({ state, newId }, { level, direction }) => {
  const current = Number.parseInt(String(accountSetting(state, setting)), 10) || 0;
  const step =
    direction === ":in" && current < LARGEST ? 1 : direction === ":out" && current > SMALLEST ? -1 : 0;
  const next = level ?? current + step;
  if (next === current) return;
  const token = newId();
  return {
    "apply-ops": [
      { p: zooming, set: true },
      { p: tokenPath, set: token },
    ],
    "dispatch-after": [event(":settings/set", { p: setting, v: next })],
    dispatch: [{ event: event(":settings/zoom-settled", { "zoom-token": token }), "delay-ms": 256 }],
  };
});

// Every step lays the page out, but only the last one scrolls back to the writer's place.
handle(":settings/zoom-settled", ({ state }, { "zoom-token": token }) => {
  if (token !== getIn(state, tokenPath)) return;
  const focused = selectionFocusId(state);
  return {
    "apply-ops": [{ p: tokenPath, set: null }],
    dispatch: [{ event: event(":settings/zoom-done"), "delay-ms": 64 }],
    "dispatch-after": [
      event(":focus/scroll-to", {
        "paragraph-id": focused ?? pageWindowTopParagraphId(state) ?? null,
        "order-path": [":document", ":paragraph-order"],
        block: focused ? "center" : "start",
        behavior: "instant",
        "behind?": true,
      }),
    ],
  };
});

handle(":settings/zoom-done", ({ state }) =>
  getIn(state, zooming) ? { "apply-ops": [{ p: zooming, set: false }] } : undefined,
);
