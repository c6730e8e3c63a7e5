import { lateView } from "@client/shell/places";
import { placeSidebarTab } from "@client/shell/sidebar/panels";

for (const [name, label] of [
  ["all", "All"],
  ["boards", "Board"],
  ["sheets", "Sheets"],
  ["resources", "Resources"],
  ["inspector", "Inspector"],
] as const) {
  placeSidebarTab(`:schedule-${name}`, {
    useFace: (text) => ({ label: text(`schedule/${name}`, label) }),
    view: lateView(`schedule/${name}`),
  });
}
