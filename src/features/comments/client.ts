// What takes room beside the text; all else is in late.ts.

import { event } from "@client/core/loop/events";
import { openCommentsWhen } from "@client/shell/layout/layout-metrics";
import { lateView, placeView } from "@client/shell/places";
import { placeSidebarMode, placeSidebarTab } from "@client/shell/sidebar/panels";
import { wantsCommentsColumn } from "./state";

placeSidebarTab(":comments", {
  useFace: (text) => ({ label: text("comments", "Comments") }),
  view: lateView("comments/sidebar"),
});

placeSidebarMode(":chat", {
  title: (text) => text("chat", "Chat"),
  view: lateView("comments/chat"),
  close: (how) => event(":chat/toggle", { "close?": true, "quiet?": how["keep-sidebar?"] }),
});

// The tab of a narrow window shows the page itself, with the comments over it.
placeView("narrow:comments", () => null);

openCommentsWhen(wantsCommentsColumn);
