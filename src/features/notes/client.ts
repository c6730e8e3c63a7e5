// The notes take their room beside the text at once, and their view comes and goes in turn with the others, which don't
// wait for late code. Everything else follows in late.ts.
import { lateView, placeView } from "@client/shell/places";
import { placeSidebarTab } from "@client/shell/sidebar/panels";
import "./research/mode-events";

placeView("narrow:notes", lateView("notes/narrow"));
placeView("research", lateView("notes/research"));

placeSidebarTab(":notes", {
  useFace: (text) => ({ label: text("notes", "Notes") }),
  view: lateView("notes/sidebar"),
});
