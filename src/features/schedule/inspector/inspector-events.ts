import { event, handle } from "@client/core/loop/events";
import { isChannelConnected } from "@client/core/state/accessors";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { ParagraphId } from "@model/document/rich-text";
import { shootingDates } from "@model/schedule/dates";
import { boardDayIds, boardSettings, itemsOf, sheetById } from "@model/schedule/document";
import { daySheetIds } from "@model/schedule/lookups";
import { latestId } from "@model/schedule/operations/versions";
import type { PlaceSuggestion } from "@model/schedule/places";
import type { IsoDate } from "@model/schedule/types";
import { scheduleQuery } from "../queries";
import { inSchedule } from "../state";

/** The last search of the one address field that can be open. It is under way until it has `results`. */
type AddressSearch = {
  readonly "input-id": string;
  readonly query: string;
  readonly results?: readonly PlaceSuggestion[];
};

declare module "../state" {
  interface ScheduleState {
    readonly "address-search"?: AddressSearch | null;
    readonly "open-comment-id"?: string | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":autocompleter.maps/search": Omit<AddressSearch, "results">;
    ":autocompleter.maps/close": null;
    /** Selects the row that a thread is about, and opens the thread in its inspector. */
    ":schedule/show-thread": { readonly "row-id": ParagraphId; readonly "root-id": string };
    /** Null leads back to the list of threads. */
    ":schedule/open-comments": { readonly "root-id": string | null };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":autocompleter.maps/search": () => AddressSearch | null | undefined;
    ":schedule/open-comment-id": () => string | null | undefined;
    /** The first one after that date. Without dates it is the board's first, after the shoot its last. */
    ":schedule/first-day-id": (after: IsoDate) => ParagraphId | undefined;
    ":schedule/day-has-shots?": (dayId: ParagraphId) => boolean;
  }
}

pathQueries({
  ":autocompleter.maps/search": inSchedule(":address-search"),
  ":schedule/open-comment-id": inSchedule(":open-comment-id"),
});

scheduleQuery(":schedule/first-day-id", (shown, after) => {
  const ids = boardDayIds(shown, shown.boardId);
  const dates = shootingDates(boardSettings(shown, shown.boardId), ids.length);
  return ids.find((_, k) => !dates[k] || dates[k] > after) ?? ids.at(-1);
});
scheduleQuery(":schedule/day-has-shots?", (shown, dayId) =>
  itemsOf(shown, daySheetIds(shown, dayId), sheetById).some((sheet) => sheet["shot-list"]?.length),
);

const searching = (search: AddressSearch | null) => ({
  "apply-ops": [{ p: inSchedule(":address-search"), set: search }],
});

handle(":autocompleter.maps/search", ({ state }, search) =>
  search.query.trim() && isChannelConnected(state)
    ? { ...searching(search), backend: [[":autocompleter.maps/search", { ...search, topic: state.topic }]] }
    : searching(null),
);

handle(":autocompleter.maps/found", ({ state }, { "input-id": id, query, results }) => {
  const search = state.edit?.schedule?.["address-search"];
  return search?.["input-id"] === id && search.query === query
    ? searching({ ...search, results })
    : undefined;
});

handle(":autocompleter.maps/close", ({ state }) =>
  state.edit?.schedule?.["address-search"] ? searching(null) : undefined,
);

handle(":schedule/open-comments", (_, { "root-id": id }) => ({
  "apply-ops": [{ p: inSchedule(":open-comment-id"), set: id }],
}));

export const commentsOpenFlag = ":schedule/comments-open?";

handle(":schedule/show-thread", ({ state }, { "row-id": rowId, "root-id": rootId }) => ({
  "dispatch-after": [
    event(":schedule/select-row", { "row-id": latestId(state, rowId) }),
    event(":schedule/open-comments", { "root-id": rootId }),
    event(":ui/toggle-on", { flag: commentsOpenFlag }),
  ],
}));
