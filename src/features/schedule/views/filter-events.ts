import { handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { equal, type Keyword, lookup, put, setOf } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { idsOf, scheduleResources } from "@model/schedule/document";
import { reorderInboxOps } from "@model/schedule/operations/sorting";
import type { ViewFilter } from "@model/schedule/types";
import { cycledSort, sortedInbox } from "@model/schedule/views/column-sort";
import { choosingOn, chosen, editing, shownBoardId } from "../state";
import { toggled } from "./view-events";
import { editingView, shownView } from "./view-state";

type OfFilter = { readonly id: string };

const usualOps = { ":column": ":has", ":tag": ":is", ":resource": ":contains" } as const;

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule.views/add-filter": ViewFilter & { readonly "filter-kind": keyof typeof usualOps };
    /** A resource or category is added, or taken out when it is in. The filter goes with its last one. */
    ":schedule.views/update-filter": OfFilter & {
      readonly op?: Keyword;
      readonly value?: unknown;
      readonly "resource-id"?: ParagraphId;
      readonly "tag-id"?: string;
    };
    ":schedule.views/remove-filter": OfFilter;
    ":schedule.views/set-filter-connector": { readonly connector: ":and" | ":or" };
    ":schedule.views/set-filter-all-resources": OfFilter;
    /** Sorts the inbox, for everybody. */
    ":schedule.views/sort-by-column": { readonly column: Keyword };
  }
}

/** Adds, replaces or, without one, removes a filter. */
function putting(state: State, id: string, one: ViewFilter | undefined) {
  const { order, filters, connector } = shownView(state).filter;
  const ids = [...new Set([...(order ?? []), id])].filter((each) => one || each !== id);
  return editingView(state, {
    filter: { order: ids, filters: put(filters, id, one), connector: connector ?? ":and" },
  });
}

const filterById = (state: State, id: string) => lookup(shownView(state).filter.filters, id);

handle(":schedule.views/add-filter", ({ state, newId }, wanted) => {
  const id = newId();
  return putting(state, id, { op: usualOps[wanted["filter-kind"]], ...wanted, id });
});

handle(":schedule.views/remove-filter", ({ state }, { id }) => putting(state, id, undefined));

handle(
  ":schedule.views/update-filter",
  ({ state }, { "resource-id": resourceId, "tag-id": tagId, ...changes }) => {
    const filter = filterById(state, changes.id);
    if (!filter) return;
    const member = resourceId ?? tagId;
    if (!member) return putting(state, changes.id, { ...filter, ...changes });
    const key = resourceId ? "resource-ids" : "tag-ids";
    const members = toggled(filter[key] ?? setOf<string>(), member);
    return putting(state, changes.id, members.size > 0 ? { ...filter, [key]: members } : undefined);
  },
);

handle(":schedule.views/set-filter-all-resources", ({ state }, { id }) => {
  const filter = filterById(state, id);
  const all = setOf(idsOf(scheduleResources(state).filter((each) => each["tag-id"] === filter?.["tag-id"])));
  if (!filter || equal(all, filter["resource-ids"])) return;
  return putting(state, id, { ...filter, "resource-ids": all });
});

handle(":schedule.views/set-filter-connector", ({ state }, { connector }) =>
  editingView(state, { filter: { ...shownView(state).filter, connector } }),
);

handle(":schedule.views/sort-by-column", ({ state }, { column }) => {
  const boardId = shownBoardId(state);
  if (!boardId) return;
  const sort = cycledSort(chosen(state)["inbox-sort"] ?? [], column);
  return {
    ...editing(reorderInboxOps(state, boardId, sortedInbox(state, boardId, sort))),
    "apply-ops": choosingOn(boardId, { "inbox-sort": sort }),
  };
});
