import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { UndoEntry } from "@client/core/state/undo-steps";
import { query, question } from "@client/core/views/queries";
import type { SearchResult } from "@client/richtext/marks/mark-ranges";
import { type Dict, entries, type Keyword, lookup, type Path } from "@model/data";
import type { RichTextKey } from "@model/document/paragraph-parts";
import type { PathOperation } from "@model/operations/types";
import type { ContainerType, SearchParent } from "@model/search/containers";
import type { TermOptions } from "@model/search/matching";

export const OPEN_FLAG = ":search/open?";
export const REPLACE_FLAG = ":search/replace";
export const REPLACE_TEXT = ":search/replace-text";
export const RESULTS_LIST = "search-results";

export type InputName = "search-input" | "replace-input";

/** The id is a paragraph's or a comment's. */
export type Hit = { readonly id: string; readonly key: RichTextKey; readonly offset: number };

/** A paragraph or comment with hits. The index counts hits by rows, since one letter can have 300,000. */
export type Row = { readonly id: string; readonly count: number; readonly parent: SearchParent };

export type SearchIndex = {
  /** Those of the active tab. */
  readonly rows: readonly Row[];
  readonly "hit-count": number;
  readonly "tab-counts": Dict<ContainerType, number>;
  readonly "total-count": number;
};

export type SearchState = {
  /** What the field holds. */
  readonly "starting-soon"?: string;
  /** What the hits belong to. */
  readonly term?: string | null;
  readonly "last-term"?: string | null;
  /** Of the wait and of the worker's run that follows it; answers under another one are stale. */
  readonly id?: string | null;
  readonly "loading?"?: boolean;
  readonly "match-case?"?: boolean;
  readonly "whole-word?"?: boolean;
  readonly "keep-replacement-case?"?: boolean;
  readonly "skip-elements"?: Dict<Keyword, boolean>;
  /** As it was at the start: going from hit to hit shows and hides the board, and must not reorder the list. */
  readonly "board-first?"?: boolean;
  readonly "active-tab"?: ContainerType | null;
  readonly hits?: Dict<string, SearchResult> | null;
  readonly filtered?: SearchIndex | null;
  /** A rebuilding of the index is on its way. */
  readonly "stale?"?: boolean;
  readonly current?: Hit | null;
  /** The position of the current hit among those of the tab. */
  readonly selected?: number;
  /** What to do with the hits as soon as they are there. */
  readonly "replace-next"?: ":search/replace-one" | ":search/replace-all" | null;
  /** What has come into the place of hits since this term was typed. */
  readonly written?: readonly string[];
  /** The step of the history before the first of those. */
  readonly "step-before"?: UndoEntry["change"] | null;
  readonly "replaced-count"?: number | null;
  /** The step of the history that replaced them. */
  readonly "replace-step"?: UndoEntry["change"] | null;
  /** Each new one puts the keyboard into that field. */
  readonly "focus-request"?: { readonly input: InputName; readonly "select?"?: boolean };
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly search?: SearchState;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":search/value": (key: keyof SearchState) => unknown;
    ":search/replace-step": () => SearchState["replace-step"];
    ":search/undo-steps": () => readonly UndoEntry[] | undefined;
    ":search/can-undo?": () => boolean;
  }
}

const searchPath = [":edit", ":search"] as const;

query(":search/value", (key) => [...searchPath, `:${key}`]);
query(":search/replace-step", () => [...searchPath, ":replace-step"]);
query(":search/undo-steps", () => [":edit", ":history", ":undos"]);
query(":search/can-undo?", () => ({
  inputs: [question(":search/replace-step"), question(":search/undo-steps")],
  derive: isNewestStep,
}));

export const newestStep = ({ edit }: State): UndoEntry["change"] | null =>
  edit?.history?.undos?.at(-1)?.change ?? null;

export function isNewestStep(step: SearchState["replace-step"], undos: readonly UndoEntry[] | undefined) {
  return Boolean(step) && undos?.at(-1)?.change === step;
}

const nothing: SearchState = {};

export const searchOf = (state: State): SearchState => state.edit?.search ?? nothing;

export const searchOps = (changes: SearchState): readonly PathOperation[] => setKeysAt(searchPath, changes);

export const hitsPath = (id: string): Path => [...searchPath, ":hits", id];

export const hitRecord = (state: State, id: string): SearchResult | undefined =>
  lookup(searchOf(state).hits, id);

export const termOptions = (search: SearchState, term: string): TermOptions => ({
  term,
  "match-case?": Boolean(search["match-case?"]),
  "whole-word?": Boolean(search["whole-word?"]),
  written: search.written ?? [],
  "skip-elements": [...entries(search["skip-elements"])].flatMap(([kind, isSkipped]) =>
    isSkipped ? [kind] : [],
  ),
});

/** Ends a search and takes its marks away; the options and the field's text stay. */
export const resetOps = (state: State): readonly PathOperation[] => {
  const { term, "last-term": last } = searchOf(state);
  return searchOps({
    term: null,
    "last-term": term ?? last ?? null,
    id: null,
    "loading?": false,
    hits: null,
    filtered: null,
    current: null,
    selected: 0,
    "replace-next": null,
    "replaced-count": null,
    "replace-step": null,
  });
};
