import { event } from "@client/core/loop/events";
import { placeModal, placeView } from "@client/shell/places";
import { PageCorner } from "./PageCorner";
import { CommandPalette } from "./palette/CommandPalette";
import { PALETTE_FLAG, PALETTE_ID } from "./palette/state";
import "./go-to";
import "./palette/events";
import "./palette/steps";
import "./remove-if-empty";

placeModal("command-palette", {
  "aria-labelledby": "command-input",
  id: PALETTE_ID,
  open: PALETTE_FLAG,
  view: CommandPalette,
  noOverlay: true,
  shadowEvent: event(":commands.palette/close"),
});
placeView("bottom-buttons", PageCorner);
