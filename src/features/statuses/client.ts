import { useQuery } from "@client/core/views/view";
import { lateView } from "@client/shell/places";
import { placeSidebarTab } from "@client/shell/sidebar/panels";
import "./queries";
import "./status-label.css";

placeSidebarTab(":status", {
  useFace: (text) => ({ label: text("status", "Status"), isHidden: Boolean(useQuery(":review-or-pre?")) }),
  view: lateView("statuses/tab"),
});
