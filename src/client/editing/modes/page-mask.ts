import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isNarrowWindow } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import { lookup, setOf } from "@model/data";
import { orderIds } from "@model/document/paragraph";
import { leftBehind, placeOfLeft } from "../focus/focus-ops";
import { analysisOf } from "../scrolling/page-window-lines";
import type { PageMask } from "../scrolling/page-window-state";

function maskEffects(
  { state }: HandlerContext,
  mask: PageMask | null,
  message: string,
  isKept: boolean,
): Effects {
  const itemId = mask?.["nav-item-id"] ?? null;
  const draftId = state.edit?.draft?.id;
  return {
    "apply-ops": [setAt([":edit", ":page/mask"], mask)],
    "set-url-params": { params: [{ p: "nav-focus-id", v: itemId }] },
    "dispatch-after": eventList(
      event(":notifications/flash", { message }),
      event(":focus/scroll-to", { "direct-scroll-top": 0, "main?": true }),
      isNarrowWindow(state) && event(":ui/set-value", { setting: ":mobile/editor-tab", value: ":document" }),
      isKept &&
        draftId &&
        event(":settings/set", { p: [":drafts", draftId, ":mask", ":item-id"], v: itemId }),
    ),
  };
}

handle(":page/mask", (context, { "item-id": itemId, "load-only?": isLoading, "paragraph-ids": ids }) => {
  const { state, text } = context;
  const shown = ids ?? lookup(analysisOf(state)?.["nav-items"], itemId ?? "")?.["paragraph-ids"];
  // An item that has gone would leave an empty page.
  if (!itemId || !shown?.length) return;
  const order = orderIds(state);
  const active = setOf(shown);
  const mask: PageMask = {
    "active?": true,
    "nav-item-id": itemId,
    "last-pid": shown.at(-1),
    active,
    hidden: setOf(order.filter((id) => !active.has(id))),
    "beginning?": !active.has(order[0]!),
    "end?": !active.has(order.at(-1)!),
  };
  const caret = leftBehind(state);
  const ends = [caret?.["paragraph-id"], state.edit?.selection?.["anchor-id"]];
  const reachesOut = ends.some((id) => id && mask.hidden.has(id));
  const message = isLoading
    ? text("page/focusing-beat", "Focusing script on beat")
    : text("page/masked", "Focused on section");
  return mergeEffects(maskEffects(context, mask, message, !isLoading), {
    // It comes into the section, and no key may remove selected text that isn't shown.
    dispatch: caret && reachesOut ? [event(":focus/set", placeOfLeft(caret))] : [],
  });
});

handle(":page/unmask", (context) => {
  const { draft, "page/mask": mask, "page/window": window } = context.state.edit ?? {};
  if (!mask || draft?.info?.["excerpt-config"]?.["focus-beat-id"]) return;
  const back = {
    "paragraph-id": window?.["top-paragraph-id"] ?? mask["last-pid"],
    "main?": true,
    "behind?": true,
  };
  // At once: whoever lifts the mask to show another place scrolls there next.
  return mergeEffects(
    maskEffects(context, null, context.text("page/unmasked", "Removed section focus"), true),
    { "dispatch-after": [event(":focus/scroll-to", back)] },
  );
});
