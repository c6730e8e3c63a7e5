import { event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { productionExportTitle } from "@features/production/export-title";
import { shownBoardId } from "@features/schedule/state";
import { buildCallSheetData, type CallSheetData } from "@model/call-sheets/data";
import { type OnelinerData, onelinerData } from "@model/call-sheets/day-rows";
import { treeItemIds } from "@model/call-sheets/palette";
import { presentRowIds } from "@model/call-sheets/tables";
import type { Tree } from "@model/call-sheets/tree";
import type { Dict } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { dayById } from "@model/schedule/document";
import { reportKindLabel } from "@model/schedule/reports";
import type { Day, IsoDate } from "@model/schedule/types";
import { dayTemplateId, templateToShow } from "../editor/fetching";
import { layoutOf, standInNotices } from "../editor/loading";
import { saveNow } from "../editor/saving";
import { freshSource } from "../queries";
import { editorOf, type Layout, shownDayId } from "../state";

export type CallSheetPrint = {
  readonly day: Day;
  readonly "call-sheet-data": CallSheetData;
  readonly tree: Tree;
  readonly "present-ids": Dict<ParagraphId, ParagraphId>;
};
type OnelinerPrint = { readonly "oneliner-data": OnelinerData; readonly "created-at": Date };

type Wanted = {
  readonly "day-id"?: ParagraphId | undefined;
  readonly "oneliner?"?: boolean;
  readonly "distro?"?: boolean;
};

declare module "@features/export/print-view/print-views" {
  interface PrintViews {
    ":call-sheet": CallSheetPrint;
    ":oneliner": OnelinerPrint;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Waits for the template and the contacts. */
    ":schedule.call-sheet/print": Wanted;
    ":schedule.call-sheet/print-now": Wanted;
  }
}

handle(":schedule.call-sheet/print", ({ state }, wanted) => ({
  "dispatch-after": [
    saveNow,
    event(":schedule.call-sheet/gather", {
      "template-id": dayTemplateId(state, wanted["day-id"]),
      then: event(":schedule.call-sheet/print-now", wanted),
    }),
  ],
}));

/** What the editor shows of the day is what prints. */
function layoutToPrint(state: State, dayId: ParagraphId): Layout {
  const editor = editorOf(state);
  const shown = shownDayId(editor) === dayId ? editor?.layout : undefined;
  return shown ?? layoutOf(state, templateToShow(state, dayTemplateId(state, dayId)));
}

handle(":schedule.call-sheet/print-now", (context, wanted) => {
  const { state, now } = context;
  if (!state.document?.schedule) return;
  const source = freshSource(state);
  const named = (kind: ":call-sheet" | ":oneliner", days = "All Days", date?: IsoDate) => {
    const title = productionExportTitle(state, now, reportKindLabel(kind), days, date);
    return { title, filename: `${title}.pdf`, "distro?": wanted["distro?"] };
  };
  if (wanted["oneliner?"]) {
    const data = { "oneliner-data": onelinerData(source, shownBoardId(state)), "created-at": new Date(now) };
    return { dispatch: [event(":print-view/open", { ...named(":oneliner"), kind: ":oneliner", data })] };
  }
  const day = dayById(state, wanted["day-id"]);
  const sheet = buildCallSheetData(source, day?.id);
  if (!day || !sheet) return;
  const layout = layoutToPrint(state, day.id);
  const print = event(":print-view/open", {
    ...named(":call-sheet", sheet.info["day-label"], sheet.info.date),
    kind: ":call-sheet",
    data: {
      day,
      "call-sheet-data": sheet,
      tree: layout.tree,
      "present-ids": presentRowIds(state, day.id, treeItemIds(layout.tree)),
    },
    date: sheet.info.date,
  });
  return { dispatch: [...standInNotices(context, layout), print] };
});
