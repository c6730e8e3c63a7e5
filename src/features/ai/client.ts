import { useQuery } from "@client/core/views/view";
import { lateView } from "@client/shell/places";
import { placeSidebarTab } from "@client/shell/sidebar/panels";
import "./enabled";

placeSidebarTab(":tasks", {
  useFace: (text) => ({
    label: text("sidebar/tasks", "Tasks"),
    isHidden: !useQuery(":feature-enabled?", ":ai-tasks"),
  }),
  view: lateView("ai/tasks"),
});
