import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type ViewFont, type ViewFormat, viewFontOf } from "@client/core/views/view-format";
import type { CommentsArea, LeftSpace } from "@model/document/lines/page-geometry";
import type { AuxView, SidebarState } from "./layout-state";

declare module "@client/core/views/queries" {
  interface Queries {
    ":page/layout": () => ViewFormat | undefined;
    ":view/font": () => ViewFont | undefined;
    /** Known also where no text is shown. */
    ":view/chosen-font": () => string;
    ":layout/font-class": () => string | undefined;
    ":layout/zooming?": () => boolean | undefined;
    ":left-gutter": () => LeftSpace | undefined;
    ":comments-layout": () => CommentsArea | undefined;
    ":aux-view": () => AuxView | undefined;
    ":sidebar-left": () => SidebarState | undefined;
    ":sidebar-right": () => SidebarState | undefined;
    ":view-format/gutter-left": () => ViewFormat["gutter-left"] | undefined;
  }
}

query(":view/chosen-font", () => ({
  inputs: [question(":env-info")],
  derive: (info: State["env-info"]) => viewFontOf({ "env-info": info }).font,
}));

pathQueries({
  ":page/layout": [":edit", ":view-format"],
  ":view/font": [":edit", ":view-font"],
  ":layout/font-class": [":edit", ":view-font", ":font-class"],
  ":layout/zooming?": [":edit", ":layout", ":zooming?"],
  ":left-gutter": [":edit", ":left-gutter"],
  ":comments-layout": [":edit", ":comments-layout"],
  ":aux-view": [":edit", ":aux-view"],
  ":sidebar-left": [":edit", ":sidebar"],
  ":sidebar-right": [":edit", ":sidebar-right"],
  ":view-format/gutter-left": [":edit", ":view-format", ":gutter-left"],
});
