// The notes take their room beside the text at once; everything else follows in late.ts.
import { lateView, placeView } from "@client/shell/places";
import { placeSidebarTab } from "@client/shell/sidebar/panels";

placeView("narrow:notes", lateView("notes/narrow"));
placeView("research", lateView("notes/research"));

placeSidebarTab(":notes", {
  useFace: (text) => ({ label: text("notes", "Notes") }),
  view: lateView("notes/sidebar"),
});
