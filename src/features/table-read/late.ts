import { placeOnPage } from "@client/page/places";
import { placeOverEditor, placeView } from "@client/shell/places";
import { GutterButton, TableReadControl } from "./buttons";
import { TableReadDialogs } from "./Dialogs";
import { TableReadPanel } from "./Panel";
import "./playback";
import "./stop-on-edit";
import "./table-read.css";

placeView("table-read", TableReadControl);
placeView("table-read/panel", TableReadPanel);
placeOnPage("right-gutter", GutterButton);
placeOverEditor(TableReadDialogs);
