// How a table is set up: its columns, filter and colours. "Default" has no paragraph; a saved view is one.
import { type Keyword, keywordOf, lookup, mapValues, newId, setOf, type ValueSet } from "@model/data";
import { type HoldsDocument, type OrderPath, orderIds } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { boardById, boardPath, itemsOf, scheduleItem, schedulePath } from "../document";
import {
  appendOps,
  keyPath,
  type Ops,
  setDocumentPathsOps,
  setFieldsOps,
  setPathsOps,
} from "../operations/basics";
import { resourceIndexOf } from "../resources";
import {
  type ColumnSpecs,
  defaultBoardView,
  defaultDoodView,
  defaultSheetView,
  resourceColumnSpecs,
  sheetColumnSpecs,
  stripColumnSpecs,
} from "../tables";
import type { SavedView, ViewFilter, ViewSettings } from "../types";

export type ViewKind = ":board" | ":sheet" | ":resource" | ":dood" | ":calendar";

/** What stays in the window until the view is saved. Colours and toggles are written at once. */
export type ViewEdits = Pick<ViewSettings, "col-order" | "active-cols" | "pinned-cols" | "filter">;
export type ViewLooks = Pick<
  ViewSettings,
  "slug-colors" | "hide-setup-travel-banners?" | "show-set-location?"
>;

/** Without a saved view of that id it is the kind's "Default". */
export type ViewPlace = {
  readonly kind: ViewKind;
  readonly boardId: ParagraphId | undefined;
  readonly id?: ParagraphId | null;
};

export type View = ViewLooks & {
  readonly id: ParagraphId | undefined;
  readonly name: string | undefined;
  readonly "col-order": readonly Keyword[];
  readonly "active-cols": ValueSet<Keyword>;
  readonly "pinned-cols": ValueSet<Keyword>;
  readonly filter: NonNullable<ViewSettings["filter"]>;
};

const resourceColumns: readonly Keyword[] = [
  ":content",
  ":strips",
  ":availability-status",
  ":days-available",
  ":work-days",
  ":held-days",
];

const kinds: Readonly<Record<ViewKind, { readonly specs?: ColumnSpecs; readonly usual: ViewSettings }>> = {
  ":board": { specs: stripColumnSpecs, usual: defaultBoardView },
  ":sheet": { specs: sheetColumnSpecs, usual: defaultSheetView },
  ":dood": { specs: resourceColumnSpecs, usual: defaultDoodView },
  ":calendar": { usual: {} },
  ":resource": {
    specs: resourceColumnSpecs,
    usual: { "col-order": resourceColumns, "active-cols": setOf(resourceColumns) },
  },
};

export const columnSpecsOf = (kind: ViewKind): ColumnSpecs | undefined => kinds[kind].specs;

const isOfSchedule = (kind: ViewKind) => kind === ":sheet" || kind === ":resource";

function listPath({ kind, boardId }: ViewPlace): OrderPath | undefined {
  if (isOfSchedule(kind)) return schedulePath(`${kind}-views`);
  return boardId ? boardPath(boardId, `${kind}-views`) : undefined;
}

export function savedViewById(
  state: HoldsDocument,
  id: ParagraphId | null | undefined,
): SavedView | undefined {
  const item = scheduleItem(state, id);
  // Safe: only the three kinds of saved views end like this.
  return item?.kind.endsWith("-view") ? (item as SavedView) : undefined;
}

export function savedViews(state: HoldsDocument, place: ViewPlace): readonly SavedView[] {
  const path = listPath(place);
  return path ? itemsOf(state, orderIds(state, path), savedViewById) : [];
}

const savedViewAt = (state: HoldsDocument, place: ViewPlace) =>
  savedViews(state, place).find(({ id }) => id === place.id);

function defaultLooks(state: HoldsDocument, { kind, boardId }: ViewPlace): ViewLooks | null | undefined {
  if (kind === ":sheet") return state.document?.schedule?.["default-views"]?.sheet;
  return kind === ":resource" ? undefined : lookup(boardById(state, boardId)?.["default-views"], kind);
}

/** A filter on a resource follows it into the one that it was merged into. */
function filterInForce(state: HoldsDocument, filter: NonNullable<ViewSettings["filter"]>): View["filter"] {
  const inForce = (one: ViewFilter): ViewFilter => {
    const ids = lookup(one, ":resource-ids");
    if (!ids) return one;
    const { byId } = resourceIndexOf(state);
    return { ...one, "resource-ids": setOf([...ids].map((id) => byId.get(id)?.id ?? id)) };
  };
  return filter.filters ? { ...filter, filters: mapValues(filter.filters, inForce) } : filter;
}

/** Columns that this build doesn't know, or that say nothing in this schedule, are left out. */
export function viewInForce(state: HoldsDocument, place: ViewPlace, edits?: ViewEdits | null): View {
  const { specs, usual } = kinds[place.kind];
  const saved = savedViewAt(state, place);
  const looks = saved ?? defaultLooks(state, place);
  const setting = <Name extends keyof ViewEdits>(name: Name) => edits?.[name] ?? saved?.[name] ?? usual[name];
  const order = [...new Set([...(setting("col-order") ?? []), ...(usual["col-order"] ?? [])])].filter(
    (column) => {
      const spec = lookup(specs, column);
      return spec && !spec["hide-when"]?.({ scripts: state.document?.scripts });
    },
  );
  return {
    id: saved?.id,
    name: saved?.content?.t,
    "col-order": order,
    "active-cols": setting("active-cols") ?? setOf(),
    "pinned-cols": setting("pinned-cols") ?? setOf(),
    filter: filterInForce(state, setting("filter") ?? {}),
    "slug-colors": looks?.["slug-colors"],
    "hide-setup-travel-banners?": looks?.["hide-setup-travel-banners?"],
    "show-set-location?": looks?.["show-set-location?"],
  };
}

export const visibleColumns = (view: View): readonly Keyword[] =>
  view["col-order"].filter((column) => view["active-cols"].has(column));

export function setLooksOps(state: HoldsDocument, place: ViewPlace, looks: ViewLooks): Ops {
  const saved = savedViewAt(state, place);
  if (saved) return setFieldsOps(saved, looks);
  const writesAt = (...path: readonly Keyword[]) =>
    Object.entries(looks).map(([name, value]) => [keyPath(...path, keywordOf(name)), value] as const);
  if (place.kind === ":resource") return [];
  return place.kind === ":sheet"
    ? setDocumentPathsOps(state, writesAt(":schedule", ":default-views", ":sheet"))
    : setPathsOps(boardById(state, place.boardId), writesAt(":default-views", place.kind));
}

/** Appends a saved view that is set up like this one. */
export function newViewOps(state: HoldsDocument, place: ViewPlace, name: string, like: View) {
  const path = listPath(place);
  if (!path) return undefined;
  const { id: _id, name: _name, ...settings } = like;
  const { kind } = place;
  const view: SavedView = {
    ...Object.fromEntries(Object.entries(settings).filter(([, value]) => value !== undefined)),
    ...(isOfSchedule(kind)
      ? { kind: kind === ":sheet" ? ":schedule/sheet-view" : ":schedule/resource-view" }
      : { kind: ":schedule/board-view", "view-kind": kind }),
    id: newId(),
    content: { t: name },
  };
  return { id: view.id, ops: appendOps(state, path, [view]) };
}
