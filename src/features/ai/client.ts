import { onTopic } from "@client/core/routes/topics";
import { useQuery } from "@client/core/views/view";
import { lateView } from "@client/shell/places";
import { placeSidebarTab } from "@client/shell/sidebar/panels";
import "./enabled";

onTopic(":drafts", {
  exit: ({ topic, edit }) => ({
    backend: edit?.["ai.edits/status"] ? [[":ai.edits/finish-live", { topic }]] : [],
    "reset-ops": [":ai", ":ai.edits/status", ":image-gen"].map((key) => ({ p: [":edit"], unset: key })),
  }),
});

placeSidebarTab(":tasks", {
  useFace: (text) => ({
    label: text("sidebar/tasks", "Tasks"),
    isHidden: !useQuery(":feature-enabled?", ":ai-tasks"),
  }),
  view: lateView("ai/tasks"),
});
