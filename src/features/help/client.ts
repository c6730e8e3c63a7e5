// The Skills tab takes its room beside the text at once; everything else follows in late.ts.
import { lateView } from "@client/shell/places";
import { placeSidebarTab } from "@client/shell/sidebar/panels";
import "./queries";

placeSidebarTab(":skills", {
  useFace: (text) => ({ label: text("skills", "Skills") }),
  view: lateView("help/skill-center"),
});
