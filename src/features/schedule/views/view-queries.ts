import { deviceSettingPath } from "@client/core/state/account-settings";
import { type Answer, type QueryArguments, type QueryId, query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { isFloating, type SidebarState } from "@client/shell/layout/layout-state";
import { getIn, type Keyword, lookup } from "@model/data";
import { SIDEBAR_WIDTH } from "@model/document/lines/page-geometry";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { ProductionTag } from "@model/production/types";
import type { ScheduleAnalysis } from "@model/schedule/derivation/result";
import {
  idsOf,
  inboxOrder,
  itemsOf,
  scheduleItem,
  scheduleResources,
  scriptVersions,
  stripById,
} from "@model/schedule/document";
import { resourceName } from "@model/schedule/row-values";
import { boardStripTargets } from "@model/schedule/strip-lists";
import type { Entry, ScheduleItem } from "@model/schedule/types";
import { boardCalendarDates, type CalendarEntry } from "@model/schedule/views/calendar";
import {
  columnSpecsOf,
  savedViews,
  type View,
  type ViewKind,
  visibleColumns,
} from "@model/schedule/views/views";
import { chosenQuery, scheduleQuery } from "../queries";
import { type BoardState, inSchedule, type ScheduleState, type ViewMode } from "../state";
import {
  type ResourceGroup,
  selectedInSight,
  shownBoardRows,
  shownResources,
  shownSheets,
  type Viewing,
  viewOf,
} from "./shown-rows";
import { type ActiveView, firstView, type Selection } from "./view-state";

type Ids = readonly ParagraphId[];
export type Named = { readonly id: ParagraphId; readonly name: string };
export type Category = ProductionTag & { readonly resources: readonly Named[] };

export type Column = {
  readonly key: Keyword;
  readonly header: string;
  readonly width: number;
  /** Where a pinned column sticks. */
  readonly left?: number;
};

declare module "@client/core/views/queries" {
  interface Queries {
    ":schedule/stored-view": () => ActiveView | undefined;
    ":schedule/active-view": () => ActiveView;
    ":schedule/mode": () => ViewMode;
    ":schedule/naming": () => ScheduleState["naming"];
    /** What this device remembers: the widths of columns and the height of the inbox. */
    ":schedule/device-settings": () => unknown;
    ":schedule/view": (kind: ViewKind) => View;
    ":schedule/saved-views": (kind: ViewKind) => readonly Named[];
    /** In pixels, by the sidebars that are pinned. */
    ":schedule/table-width": () => number;
    /** The visible ones, in their order. */
    ":schedule/columns": (kind: ViewKind) => readonly Column[];
    ":schedule/board-rows": (kind: ":board" | ":calendar") => Ids;
    ":schedule/inbox-rows": () => Ids;
    ":schedule/sheet-rows": () => Ids;
    ":schedule/resource-rows": (kind: ":resource" | ":dood") => readonly ResourceGroup[];
    ":schedule/calendar-dates": () => readonly CalendarEntry[];
    /** Those that aren't disabled, each with all its resources. */
    ":schedule/categories": () => readonly Category[];
    /** Oldest first. */
    ":schedule/script-entries": (scriptId: string) => readonly Entry[];
    ":schedule.resources/targets": () => ReturnType<typeof boardStripTargets>;
    ":schedule/selection": () => Selection | undefined;
    /** Those that are in sight. */
    ":schedule/selected-ids": () => BoardState["selected-ids"];
    /** The selected row while it is there. */
    ":schedule/inspected": () => Pick<ScheduleItem, "id" | "kind"> | undefined;
  }
}

pathQueries({
  ":schedule/stored-view": inSchedule(":active-view"),
  ":schedule/naming": inSchedule(":naming"),
  ":schedule/device-settings": deviceSettingPath([":schedule"]),
});

chosenQuery(":schedule/selection", "selection");

query(":schedule/active-view", () => ({
  inputs: [question(":schedule/stored-view")],
  derive: (stored: ActiveView | undefined) => stored ?? firstView,
}));

query(":schedule/mode", () => ({
  inputs: [question(":schedule/active-view")],
  derive: ({ mode }: ActiveView) => mode,
}));

const viewingInputs = [
  question(":document"),
  question(":scripts/all"),
  question(":schedule/board-id"),
  question(":schedule/analysis"),
  question(":production/ordered-tags"),
  question(":schedule/active-view"),
] as const;

const toViewing = (
  document: Document | undefined,
  scripts: Viewing["scripts"],
  boardId: ParagraphId | undefined,
  analysis: ScheduleAnalysis | undefined,
  tags: readonly ProductionTag[],
  active: ActiveView,
): Viewing => ({ document, scripts, boardId, analysis, tags, active });
type ViewingParts = Parameters<typeof toViewing>;

/** Registers a query of the schedule as it is looked at. Its views are drawn only when its answer differs. */
function viewQuery<Id extends QueryId>(
  id: Id,
  read: (viewing: Viewing, ...args: QueryArguments<Id>) => Answer<Id>,
): void {
  query(id, (...args) => ({
    inputs: viewingInputs,
    derive: (...parts: ViewingParts) => read(toViewing(...parts), ...args),
    "check-equals?": true,
  }));
}

query(":schedule/selected-ids", () => ({
  inputs: [question(":schedule/chosen"), ...viewingInputs],
  derive: (chosen: BoardState, ...parts: ViewingParts) =>
    selectedInSight(toViewing(...parts), chosen["selected-ids"]),
  "check-equals?": true,
}));

viewQuery(":schedule/view", viewOf);
viewQuery(":schedule/board-rows", shownBoardRows);
viewQuery(":schedule/sheet-rows", shownSheets);
viewQuery(":schedule/resource-rows", shownResources);

viewQuery(":schedule/categories", (viewing) => {
  const all = scheduleResources(viewing);
  const resourcesOf = (tag: ProductionTag) =>
    all
      .filter((each) => each["tag-id"] === tag.id)
      .map((each) => ({ id: each.id, name: resourceName(each) }));
  return viewing.tags
    .filter((tag) => !tag["disabled?"])
    .map((tag) => ({ ...tag, resources: resourcesOf(tag) }));
});

scheduleQuery(":schedule/inbox-rows", (shown) =>
  idsOf(itemsOf(shown, inboxOrder(shown, shown.boardId), stripById)),
);
scheduleQuery(":schedule/calendar-dates", (shown) => boardCalendarDates(shown, shown.boardId));
scheduleQuery(":schedule/script-entries", scriptVersions);
scheduleQuery(":schedule.resources/targets", (shown) =>
  shown.boardId ? boardStripTargets(shown, shown.boardId) : [],
);

scheduleQuery(":schedule/saved-views", (shown, kind) =>
  savedViews(shown, { kind, boardId: shown.boardId }).map(({ id, content }) => ({
    id,
    name: content?.t ?? "",
  })),
);

export const columnWidthPath = (kind: ViewKind, column: Keyword) =>
  [":col-specs", kind, column, ":width"] as const;

const USUAL_WIDTH = 240;
const NARROW_NAME_WIDTH = 140;
const LEAST_NAME_WIDTH = 200;
/** Of a table in which names have all their room. */
const FULL_WIDTH = 1120;

query(":schedule/table-width", () => ({
  inputs: [question(":window/dimensions"), question(":sidebar-left"), question(":sidebar-right")],
  derive: (dimensions: Answer<":window/dimensions">, ...sidebars: readonly (SidebarState | undefined)[]) =>
    (dimensions?.[0] ?? FULL_WIDTH) -
    SIDEBAR_WIDTH * sidebars.filter((sidebar) => !isFloating(sidebar)).length,
}));

/** In a smaller table the names give way, and the days beside them stay in sight. */
const nameWidth = (full: number, isNarrow: boolean | undefined, tableWidth: number): number =>
  isNarrow ? NARROW_NAME_WIDTH : Math.max(LEAST_NAME_WIDTH, full - Math.max(0, FULL_WIDTH - tableWidth));

query(":schedule/columns", (kind) => ({
  inputs: [
    question(":schedule/view", kind),
    question(":schedule/device-settings"),
    question(":window/narrow?"),
    question(":schedule/table-width"),
  ],
  derive: (view: View, device: unknown, isNarrow: boolean | undefined, tableWidth: number) => {
    let offset = 0;
    return visibleColumns(view).map((key): Column => {
      const spec = lookup(columnSpecsOf(kind), key);
      const own = getIn(device, columnWidthPath(kind, key));
      const full = spec?.width ?? USUAL_WIDTH;
      const usual = key === ":content" ? nameWidth(full, isNarrow, tableWidth) : full;
      const width = typeof own === "number" ? own : usual;
      // In a narrow window more pinned columns would cover all others.
      const mayStick = !isNarrow || offset + width <= NARROW_NAME_WIDTH;
      const left = mayStick && view["pinned-cols"].has(key) ? offset : undefined;
      offset += width;
      return { key, header: spec?.header ?? "", width, left };
    });
  },
  "check-equals?": true,
}));

query(":schedule/inspected", () => ({
  inputs: [question(":document"), question(":schedule/selection")],
  derive: (document: Document | undefined, selection: Selection | undefined) => {
    const item = scheduleItem({ document }, selection?.["row-id"]);
    return item && { id: item.id, kind: item.kind };
  },
  "check-equals?": true,
}));
