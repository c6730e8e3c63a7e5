// What this folder brings into the client: queries, handlers and views register as they load.
import { placeOverEditor } from "@client/shell/places";
import { GoToBox } from "./GoToBox";
import "./key-events";
import "./shortcut-query";

placeOverEditor(GoToBox);
