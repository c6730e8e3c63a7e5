// The menu takes its room from the start, the host's messages must find a listener, and a reset that it asks for comes
// before the first draft.
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { placeView } from "@client/shell/places";
import type { AppMenu } from "@model/desktop/app-menu";
import "./app-menu";
import "./app-messages";
import "./environment";
import { MenuBar } from "./MenuBar";

declare module "@client/core/views/queries" {
  interface Queries {
    ":app-menu": () => AppMenu | undefined;
  }
}

pathQueries({ ":app-menu": [":app-menu"] });
placeView("menu-bar", MenuBar);
