// A shortcut can open the settings before their code is there. They cover the page at once then, and not somebody who has
// gone on writing.

import { event } from "@client/core/loop/events";
import { lateView, placeModal } from "@client/shell/places";
import { closesWithScreen } from "@client/ui/overlays/with-screen";

export const modalFlag = closesWithScreen(":settings/modal-open?");

export const closeSettings = event(":ui/toggle-off", { flag: modalFlag });

placeModal("toggle-1", {
  open: modalFlag,
  shadowEvent: closeSettings,
  "aria-labelledby": "settings-modal-title",
  view: lateView("settings/modal"),
});
