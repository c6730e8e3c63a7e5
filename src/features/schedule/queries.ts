import type { State } from "@client/core/state/state";
import { type Answer, type QueryArguments, type QueryId, query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Dict, dict, size } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { Derived, ResourceUse, ScheduleAnalysis } from "@model/schedule/derivation/result";
import { boardSettings, boardToShow, idsOf, scheduleBoards } from "@model/schedule/document";
import { earlierIds } from "@model/schedule/operations/versions";
import {
  boardStripTargets,
  type HoldsScripts,
  numberInSeries,
  resourceUsageSummaries,
  scriptEpisode,
  scriptIdsInEpisodeOrder,
  scriptTitle,
  type UsageSummary,
} from "@model/schedule/strip-lists";
import type { ScheduleItem, ScheduleSettings } from "@model/schedule/types";
import { type BoardState, chosenOn, inSchedule, type ScheduleState } from "./state";

export type ScheduledScript = {
  readonly id: string;
  readonly title: string;
  readonly episode: number | undefined;
};

declare module "@client/core/views/queries" {
  interface Queries {
    ":schedule/analysis": () => ScheduleAnalysis | undefined;
    ":schedule/rendered?": () => boolean | undefined;
    ":schedule/opened-board-id": () => ParagraphId | undefined;
    ":schedule/wizard": () => ScheduleState["wizard"];
    ":schedule/day-picker": () => ScheduleState["day-picker"];
    ":schedule/on-boards": () => ScheduleState["on-board"];
    /** What is chosen on the board that is shown. */
    ":schedule/chosen": () => BoardState;
    ":schedule/inbox-sort": () => BoardState["inbox-sort"];
    ":schedule/document-scripts": () => Document["scripts"];
    /** What a strip or sheet was on earlier versions, the latest first. */
    ":schedule/earlier-ids": (id: ParagraphId) => readonly ParagraphId[];
    /** What is stored of a board, row, sheet, version, resource, group or view. */
    ":schedule/item": (id: ParagraphId) => ScheduleItem | undefined;
    ":schedule/derived": (id: ParagraphId) => Derived | undefined;
    /** What is stored and what is derived in one record, with the row's flags as `edit-info`. */
    ":paragraph": (
      id: ParagraphId,
    ) => (ScheduleItem & Derived & { readonly "edit-info"?: Answer<":paragraph/edit-info"> }) | undefined;
    ":schedule/resource-use": (boardId: ParagraphId, resourceId: ParagraphId) => ResourceUse | undefined;
    /** The board that is shown. */
    ":schedule/board-id": () => ParagraphId | undefined;
    ":schedule/board-ids": () => readonly ParagraphId[];
    ":schedule/multiple-scripts?": () => boolean;
    ":schedule/number-in-series": (number: string, episode: number | undefined) => string;
    /** Those in force on a board; without one, the document's. */
    ":schedule/settings": (boardId?: ParagraphId) => ScheduleSettings;
    /** In the order of their episodes. */
    ":schedule/scripts": () => readonly ScheduledScript[];
    /** For each resource, the strips of the shown board that need it. */
    ":schedule/resource-usage": () => Dict<ParagraphId, UsageSummary>;
  }
}

pathQueries({
  ":schedule/analysis": inSchedule(":analysis"),
  ":schedule/rendered?": inSchedule(":rendered?"),
  ":schedule/opened-board-id": inSchedule(":board-id"),
  ":schedule/wizard": inSchedule(":wizard"),
  ":schedule/day-picker": inSchedule(":day-picker"),
  ":schedule/on-boards": inSchedule(":on-board"),
  ":schedule/document-scripts": [":document", ":scripts"],
  ":schedule/item": (id) => [":document", ":paragraphs", id],
  ":schedule/derived": (id) => [...inSchedule(":analysis"), ":paragraphs", id],
  ":schedule/resource-use": (boardId, resourceId) => [
    ...inSchedule(":analysis"),
    ":resources",
    [boardId, resourceId],
  ],
});

query(":paragraph", (id) => ({
  inputs: [
    question(":schedule/item", id),
    question(":schedule/derived", id),
    question(":paragraph/edit-info", id),
  ],
  derive: (
    item: ScheduleItem | undefined,
    derived: Derived | undefined,
    info: Answer<":paragraph/edit-info">,
  ) =>
    // Safe: a field that is both stored and derived has one type.
    item?.id ? ({ ...item, ...derived, "edit-info": info } as Answer<":paragraph">) : undefined,
}));

/** The open schedule as the model's readers take it, with the board that is shown. */
export type Shown = HoldsScripts & { readonly boardId: ParagraphId | undefined };

/** Registers a query that reads the whole schedule. Its views are drawn only when its answer differs. */
export function scheduleQuery<Id extends QueryId>(
  id: Id,
  read: (shown: Shown, ...args: QueryArguments<Id>) => Answer<Id>,
): void {
  query(id, (...args) => ({
    inputs: [question(":document"), question(":scripts/all"), question(":schedule/opened-board-id")],
    derive: (document: Document | undefined, scripts: State["scripts"], openedId: ParagraphId | undefined) =>
      read({ document, scripts, boardId: boardToShow({ document }, openedId)?.id }, ...args),
    "check-equals?": true,
  }));
}

scheduleQuery(":schedule/board-id", ({ boardId }) => boardId);

query(":schedule/chosen", () => ({
  inputs: [question(":schedule/on-boards"), question(":schedule/board-id")],
  derive: chosenOn,
}));

/** Registers a query of one thing that is chosen on the shown board. */
export const chosenQuery = <Key extends keyof BoardState>(id: QueryId, key: Key): void =>
  query(id, () => ({
    inputs: [question(":schedule/chosen")],
    derive: (chosen: BoardState) => chosen[key],
  }));

chosenQuery(":schedule/inbox-sort", "inbox-sort");
scheduleQuery(":schedule/board-ids", (shown) => idsOf(scheduleBoards(shown)));
scheduleQuery(":schedule/earlier-ids", earlierIds);
scheduleQuery(":schedule/multiple-scripts?", ({ document }) => size(document?.scripts) > 1);
scheduleQuery(":schedule/number-in-series", numberInSeries);
scheduleQuery(":schedule/settings", (shown, boardId) => boardSettings(shown, boardId));

scheduleQuery(":schedule/scripts", (shown) =>
  scriptIdsInEpisodeOrder(shown).map((id) => ({
    id,
    title: scriptTitle(shown, id),
    episode: scriptEpisode(shown, id),
  })),
);

scheduleQuery(":schedule/resource-usage", (shown) => {
  const strips = shown.boardId ? boardStripTargets(shown, shown.boardId) : [];
  return dict(
    resourceUsageSummaries(shown, strips, { "multiple-scripts?": size(shown.document?.scripts) > 1 }),
  );
});
