import { event, handle } from "@client/core/loop/events";
import { placePrintView } from "@features/export/print-view/print-views";
import { productionExportTitle } from "@features/production/export-title";
import { BoardTable } from "../board/BoardTable";
import { activeView, shownView } from "../views/view-state";
import { DoodBySegment, PrintedResources } from "./ResourceTable";
import { SheetTable } from "./SheetTable";
import { IsPrint } from "./Table";

declare module "@features/export/print-view/print-views" {
  /** They print what the window shows, with its filter and category. */
  interface PrintViews {
    ":board": null;
    ":sheet": null;
    ":resource": null;
    ":dood": null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule/print-view": null;
  }
}

for (const [kind, View] of [
  [":board", BoardTable],
  [":sheet", SheetTable],
  [":resource", PrintedResources],
  [":dood", DoodBySegment],
] as const) {
  placePrintView(kind, () => (
    <IsPrint value>
      <div className="schedule-print">
        <View />
      </div>
    </IsPrint>
  ));
}

handle(":schedule/print-view", ({ state, now, text }) => {
  const { mode } = activeView(state);
  const kind = mode === ":calendar" || mode === ":unscheduled" ? ":board" : mode;
  const name = shownView(state).name ?? text("all-days", "All Days");
  const title = productionExportTitle(state, now, kind === ":dood" ? "DOOD" : "Schedule", name);
  const isLandscape = kind === ":dood" || kind === ":board";
  return {
    "dispatch-after": [
      event(":print-view/open", {
        kind,
        data: null,
        title,
        filename: `${title}.pdf`,
        "landscape?": isLandscape,
      }),
    ],
  };
});
