import { handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { query } from "@client/core/views/queries";
import { type Dict, getIn, type Keyword, type Path } from "@model/data";
import { type FuzzyMatch, type FuzzyOptions, fuzzySearch } from "./fuzzy";

/** A key or a path inside an item. */
export type FieldPath = Keyword | Path;

export type FuzzyRow<Item = unknown> = {
  readonly item: Item;
  readonly indexes?: readonly number[];
  readonly score?: number;
};

type FuzzyId = Keyword | readonly unknown[];

type Search = {
  readonly coll: readonly unknown[];
  readonly field?: FieldPath;
  readonly "search-key"?: FieldPath;
  readonly "fuzzy-opts"?: FuzzyOptions;
  readonly limit?: number;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly fuzzy?: Dict<FuzzyId, Search & { readonly results: readonly FuzzyRow[] }>;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Opens a search over the items, which a list shows by the same id. */
    ":fuzzy/start": Search & { readonly "fuzzy-id": FuzzyId };
    ":fuzzy/set-query": { readonly "fuzzy-id": FuzzyId; readonly query: string };
    ":fuzzy/dismiss": { readonly "fuzzy-id": FuzzyId };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":fuzzy/results": (id: FuzzyId) => readonly FuzzyRow[] | undefined;
  }
}

export const asPath = (field: FieldPath): Path => (typeof field === "string" ? [field] : field);

export const valueAt = (item: unknown, field: FieldPath | undefined): unknown =>
  field === undefined ? item : getIn(item, asPath(field));

/** The text at a place, also of a rich text there. */
export function textAt(item: unknown, field: FieldPath | undefined): string | undefined {
  const value = valueAt(item, field);
  const text = typeof value === "object" && value !== null ? getIn(value, [":t"]) : value;
  return typeof text === "string" ? text : undefined;
}

/** The items that match the query at the place, best first. */
export const fuzzySearchItems = <Item>(
  text: string,
  field: FieldPath | undefined,
  items: readonly Item[],
  options?: FuzzyOptions,
): FuzzyMatch<Item>[] => fuzzySearch(text, items, (item) => textAt(item, field), options);

/** The same over several places of each item. */
export const fuzzySearchByKeys = <Item>(
  text: string,
  fields: readonly FieldPath[],
  items: readonly Item[],
  options?: FuzzyOptions,
): FuzzyMatch<Item>[] =>
  fuzzySearch(text, items, (item) => fields.map((field) => textAt(item, field)), options);

function resultsOf(search: Search, text: string): readonly FuzzyRow[] {
  const { coll, limit } = search;
  if (!text.trim()) return (limit === undefined ? coll : coll.slice(0, limit)).map((item) => ({ item }));
  const options = { ...search["fuzzy-opts"], ...(limit === undefined ? {} : { limit }) };
  return fuzzySearchItems(text, search["search-key"] ?? search.field, coll, options);
}

const searchPath = (id: FuzzyId) => [":edit", ":fuzzy", id] as const;

query(":fuzzy/results", (id) => [...searchPath(id), ":results"]);

handle(":fuzzy/start", (_, { "fuzzy-id": id, ...search }) => ({
  "apply-ops": [{ p: searchPath(id), set: { ...search, results: resultsOf(search, "") } }],
}));

handle(":fuzzy/set-query", ({ state }, { "fuzzy-id": id, query: text }) => {
  // Safe: only the event above writes there.
  const search = getIn(state, searchPath(id)) as Search | undefined;
  if (!search) return undefined;
  return { "apply-ops": [setAt([...searchPath(id), ":results"], resultsOf(search, text))] };
});

handle(":fuzzy/dismiss", (_, { "fuzzy-id": id }) => ({
  "apply-ops": [{ p: [":edit", ":fuzzy"], unset: id }],
}));
