import { useQuery } from "@client/core/views/view";
import { lateView, placeView } from "@client/shell/places";
import { placeSidebarTab } from "@client/shell/sidebar/panels";
import "./queries";

const sidebar = lateView("drafts/stash");

placeSidebarTab(":stash", {
  useFace: (text) => ({
    label: text("stash", "Stash"),
    badgeCount: useQuery(":stash/ids")?.length,
    isHidden: Boolean(useQuery(":review-or-pre?")),
  }),
  view: sidebar,
});
placeView("narrow:stash", sidebar);
