/*
 * Derives the list of the contents and its rows from the analysis of the script, the writer's
 * filter and the navigation state. The analysed order first loses the unused line, then shownIds
 * narrows it by the focus beat and the filter, and withNewBeat puts in a beat that is being named
 * before the analysis knows it. A season outline takes one more step, which orders the result by
 * the columns of the board. Rows are asked for by id, apart from the list.
 */
import type { DraftPlaces } from "@client/analyzer/queries";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { EditedDraft } from "@features/drafts/queries";
import { lookup } from "@model/data";
import type { Analysis } from "@model/document/analysis/analysis";
import { type NavigationItem, navigationItem } from "@model/document/analysis/analysis-readers";
import { pageLabelAt } from "@model/document/analysis/page-label";
import type { PageSettings } from "@model/document/lines/headers-footers";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { hidesOutline, hidesScript } from "@model/merge/shown-part";
import { unusedLine } from "@model/outline/beat-ops";
import type { Ids } from "@model/outline/outline";
import type { BoardColumn } from "@model/outline/season";

/** What the writer hides in the contents; it is kept with the account. */
export type ContentsFilter = {
  readonly "hide-beats?"?: boolean;
  readonly "hide-scenes?"?: boolean;
  readonly "hide-previews?"?: boolean;
  readonly "hide-comments?"?: boolean;
};

/** Only what a row shows, so that a typed letter leaves it as it is. */
export type Row = Omit<NavigationItem, "paragraph-ids" | "child-ids" | "page" | "breaks-to"> & {
  /** The number of the page that begins after it. */
  readonly "next-page": string | undefined;
  readonly "part-of-beat-id": ParagraphId | undefined;
  readonly preview: string | undefined;
};

export type NavOutline = {
  readonly "nav-focus-id"?: ParagraphId | null;
  readonly "requested-focus-id"?: ParagraphId | null;
  readonly "focus-scene-id"?: ParagraphId | null;
  /** The beat that is edited in its row. */
  readonly "edit-id"?: ParagraphId | null;
  /** The item under the pointer, with all that would move with it. */
  readonly "highlighted-ids"?: Ids;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly "nav-outline"?: NavOutline;
  }
}

type Items = Analysis["nav-items"] | undefined;

declare module "@client/core/views/queries" {
  interface Queries {
    /** A copy may hide a part, whatever is set. */
    ":settings/sidebar-nav": () => ContentsFilter | undefined;
    ":settings/set-sidebar-nav": () => ContentsFilter | undefined;
    ":nav-outline/nav-items": () => Items;
    ":nav-outline/all-items-order": () => Ids | undefined;
    /** Without the scene that a new screenplay begins with, until somebody writes in it. */
    ":nav-outline/nav-items-order": () => Ids | undefined;
    ":nav-outline/unused-id": () => ParagraphId | undefined;
    ":nav-outline/heading-order": () => Ids | undefined;
    ":nav-outline/heading-count": () => number;
    ":nav-outline/analysed-ids": () => Ids;
    ":nav-outline/shown-ids": () => Ids;
    /** For a phone, which has no board. */
    ":nav-outline/season-ids": () => Ids;
    ":nav-outline/row": (id: ParagraphId) => Row | undefined;
    ":nav-outline/nav-focus-id": () => ParagraphId | null | undefined;
    ":nav-outline/focus-scene-id": () => ParagraphId | null | undefined;
    ":nav-outline/edit-id": () => ParagraphId | null | undefined;
    ":nav-outline/highlighted-ids": () => Ids | undefined;
    ":nav-outline/row-state": (id: ParagraphId) => {
      readonly isFocused: boolean;
      readonly isEdited: boolean;
      readonly isHighlighted: boolean;
    };
  }
}

export const navPath = [":edit", ":nav-outline"] as const;

pathQueries({
  ":settings/set-sidebar-nav": [":current-account", ":settings", ":sidebar-nav"],
  ":nav-outline/nav-items": [":edit", ":analysis", ":nav-items"],
  ":nav-outline/all-items-order": [":edit", ":analysis", ":nav-items-order"],
  ":nav-outline/heading-order": [":edit", ":analysis", ":outline-order"],
  ":nav-outline/nav-focus-id": [...navPath, ":nav-focus-id"],
  ":nav-outline/focus-scene-id": [...navPath, ":focus-scene-id"],
  ":nav-outline/edit-id": [...navPath, ":edit-id"],
  ":nav-outline/highlighted-ids": [...navPath, ":highlighted-ids"],
});

/**
 * Lays the copy's limits over the writer's filter: the flags set here come last in the spread and
 * win, while the writer's other flags stay. A writer who hides scenes and opens a copy without the
 * outline gets both flags, and shownIds then lists nothing.
 */
export const shownFilter = (
  filter: ContentsFilter | undefined,
  draft: EditedDraft | null | undefined,
): ContentsFilter | undefined => {
  const parts = draft?.info?.["excerpt-config"];
  if (hidesOutline(parts)) return { ...filter, "hide-beats?": true };
  return hidesScript(parts) ? { ...filter, "hide-scenes?": true, "hide-previews?": true } : filter;
};

query(":settings/sidebar-nav", () => ({
  inputs: [question(":settings/set-sidebar-nav"), question(":edited-draft")],
  derive: shownFilter,
  "check-equals?": true,
}));

query(":nav-outline/unused-id", () => ({
  inputs: [question(":document")],
  derive: (document: Document | undefined) => unusedLine({ document })?.id,
}));

/**
 * Hands back the very same array when there is nothing to take out. Undefined stays undefined, so
 * that a missing order can still be told from an empty one.
 */
const without = (ids: Ids | undefined, unused: ParagraphId | undefined) =>
  unused && ids?.includes(unused) ? ids.filter((id) => id !== unused) : ids;

query(":nav-outline/nav-items-order", () => ({
  inputs: [question(":nav-outline/all-items-order"), question(":nav-outline/unused-id")],
  derive: without,
}));

query(":nav-outline/heading-count", () => ({
  inputs: [question(":nav-outline/heading-order"), question(":nav-outline/unused-id")],
  derive: (ids: Ids | undefined, unused) => without(ids, unused)?.length ?? 0,
}));

/**
 * Picks the ids to list. With a focus beat the order of the whole script is ignored and only that
 * beat and its children are considered; the filter applies to either list.
 */
export function shownIds(
  items: Items,
  all: Ids = [],
  filter: ContentsFilter = {},
  focusBeatId?: ParagraphId | null,
): Ids {
  // The set keeps the first place of an id, so the beat leads and is listed once even if its
  // children name it too. A beat that the items lack is listed alone.
  const order = focusBeatId
    ? [...new Set([focusBeatId, ...(lookup(items, focusBeatId)?.["child-ids"] ?? [])])]
    : all;
  // The parameter's default only steps in for undefined; this fallback also covers null, which
  // can't be destructured.
  const { "hide-beats?": hidesBeats, "hide-scenes?": hidesScenes } = filter ?? {};
  if (!hidesBeats && !hidesScenes) return order;
  // With both kinds hidden the headings go as well, though the filter below would keep them.
  if (hidesBeats && hidesScenes) return [];
  return order.filter((id) => {
    const kind = lookup(items, id)?.kind;
    if (kind === ":heading" || kind === ":combo") return true;
    // Whatever is no beat follows the flag for scenes, including an id that the items lack, whose
    // kind is undefined.
    return kind === ":beat" || kind === ":inner-beat" ? !hidesBeats : !hidesScenes;
  });
}

/** A new beat is listed before it is analysed, since the writer is typing its name already. */
function withNewBeat(shown: Ids, items: Items, beats: Ids, editedId: ParagraphId | null | undefined): Ids {
  const place = editedId && !lookup(items, editedId) ? beats.indexOf(editedId) : -1;
  if (!editedId || place < 0 || shown.includes(editedId)) return shown;
  const above = beats.slice(0, place).findLast((id) => shown.includes(id));
  // The new beat must come after the children of the beat above, not between that beat and its
  // first scene. Without a beat above the set is empty.
  const under = new Set(above && [above, ...(lookup(items, above)?.["child-ids"] ?? [])]);
  // Take shown [A, s1, B], beats [A, N, B] and s1 as a child of A: the last match is at 1, so N
  // goes in at 2 and gives [A, s1, N, B]. With nothing above, -1 + 1 puts N at the head. toSpliced
  // copies, so the other query's array isn't changed.
  return shown.toSpliced(shown.findLastIndex((id) => under.has(id)) + 1, 0, editedId);
}

/** A season outline has beats, without text, and between them the episodes that have scripts of their own. */
export function seasonIds(shown: Ids, columns: readonly BoardColumn[]): Ids {
  // The columns set the order; the shown ids only decide which beats stay. An episode is listed by
  // its column's id without asking them, so the columns [episode E] and [b1, b2] with only b2
  // shown give [E, b2].
  const listed = new Set(shown);
  return columns.flatMap(({ id, episode, "beat-ids": beats }) =>
    episode ? [id] : beats.filter((beat) => listed.has(beat)),
  );
}

query(":nav-outline/season-ids", () => ({
  inputs: [question(":nav-outline/shown-ids"), question(":outline/columns")],
  derive: seasonIds,
  "check-equals?": true,
}));

query(":nav-outline/analysed-ids", () => ({
  inputs: [
    question(":nav-outline/nav-items"),
    question(":nav-outline/nav-items-order"),
    question(":settings/sidebar-nav"),
    question(":drafts/focus-beat-id"),
  ],
  derive: shownIds,
  "check-equals?": true,
}));

query(":nav-outline/shown-ids", () => ({
  inputs: [
    question(":nav-outline/analysed-ids"),
    question(":nav-outline/nav-items"),
    question(":outline/beat-order"),
    question(":nav-outline/edit-id"),
  ],
  derive: withNewBeat,
  "check-equals?": true,
}));

query(":nav-outline/row", (id) => ({
  inputs: [question(":analysis/places"), question(":document/stored-format"), question(":page/settings")],
  derive(analysis: DraftPlaces | undefined, format: Document["format"], settings?: PageSettings | null) {
    const found = analysis && navigationItem(analysis, id);
    if (!found) return undefined;
    // The ids and the page can change while the row looks the same, so they must stay out of the
    // result, or the equality check would see a new row. The break returns below as a label.
    const { "paragraph-ids": _ids, "child-ids": _children, page: _page, "breaks-to": next, ...item } = found;
    const record = lookup(analysis.paragraphs, item["paragraph-id"]);
    // More than a row can show would only redraw it.
    return {
      ...item,
      "next-page": next === undefined ? undefined : pageLabelAt(analysis, next, format, settings),
      "part-of-beat-id": record?.["part-of-beat-id"],
      preview: record?.["scene-preview"]?.slice(0, 80),
    };
  },
  "check-equals?": true,
}));

query(":nav-outline/row-state", (id) => ({
  inputs: [
    question(":nav-outline/nav-focus-id"),
    question(":nav-outline/edit-id"),
    question(":nav-outline/highlighted-ids"),
  ],
  // A new object is built at each derivation, so only comparing its contents can tell that a row
  // stayed the same. A missing list of highlighted ids gives false.
  derive: (focusId: unknown, editId: unknown, highlighted: Ids | undefined) => ({
    isFocused: focusId === id,
    isEdited: editId === id,
    isHighlighted: Boolean(highlighted?.includes(id)),
  }),
  "check-equals?": true,
}));
