/*
 * Registers the table read as a sidebar mode with a late view, closed through its own toggle
 * event.
 */
import { event } from "@client/core/loop/events";
import { lateView } from "@client/shell/places";
import { placeSidebarMode } from "@client/shell/sidebar/panels";

placeSidebarMode(":table-read", {
  title: (text) => text("table-read", "Table Read"),
  view: lateView("table-read/panel"),
  close: (how) => event(":table-read/toggle", how),
});
