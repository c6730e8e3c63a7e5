import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { fold } from "@client/ui/lists/fuzzy";
import type { ParagraphId } from "@model/document/rich-text";
import { type Breakdown, type TaggingSort, tagTaggingsSorted } from "@model/production/breakdown";
import { normalizeTitle, taggingTitle } from "@model/production/taggings";
import { isEnabledTag } from "@model/production/tags";
import type { ProductionTag, Tagging, TagId } from "@model/production/types";
import { breakdownOf } from "../modes/state";
import { productionTags } from "../tags/tag-queries";

/** What the writer has chosen in the modal of all elements. */
export type ElementChoices = {
  readonly "requested-tag-id"?: TagId | null;
  /** The category whose name is being typed. */
  readonly "edited-tag-id"?: TagId | null;
  readonly sort?: TaggingSort;
  readonly "filter-scene-id"?: ParagraphId | null;
  readonly "filter-query"?: string | null;
  readonly "selected-taggings"?: readonly ParagraphId[] | null;
  readonly "focus-tagging"?: ParagraphId | null;
  /** Its detail is shown in place of the table. */
  readonly "active-tagging-id"?: ParagraphId | null;
  readonly "selected-paragraph-ids"?: readonly ParagraphId[] | null;
  readonly "last-paragraph-id"?: ParagraphId | null;
};

/** What follows from that. Choices that name what is gone or filtered away count for nothing. */
export type ElementsView = {
  readonly tags: readonly ProductionTag[];
  readonly tag: ProductionTag | undefined;
  readonly sort: TaggingSort;
  readonly sceneId: ParagraphId | undefined;
  readonly rows: readonly Tagging[];
  readonly selected: readonly ParagraphId[];
  readonly focusId: ParagraphId | undefined;
  readonly activeId: ParagraphId | undefined;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly "breakdown-taggings"?: ElementChoices;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":breakdown-taggings/state": () => ElementChoices | undefined;
    ":breakdown-taggings/view": () => ElementsView;
  }
}

export const taggingsIn = (
  breakdown: Breakdown,
  taggings: readonly Tagging[],
  sceneId: ParagraphId | undefined,
) =>
  sceneId ? taggings.filter(({ id }) => breakdown.taggings.get(id)?.["scene-ids"].has(sceneId)) : taggings;

const defaultSort: TaggingSort = { column: ":name", direction: ":asc" };

function elementsView(
  choices: ElementChoices | undefined,
  breakdown: Breakdown,
  all: readonly ProductionTag[],
): ElementsView {
  const { sort = defaultSort, "filter-scene-id": filterId, "active-tagging-id": chosenId } = choices ?? {};
  const tags = all.filter(isEnabledTag);
  const activeId = chosenId && breakdown.taggings.has(chosenId) ? chosenId : undefined;
  const ofActive =
    activeId &&
    tags.find((tag) => breakdown["taggings-by-tag"].get(tag.id)?.some(({ id }) => id === activeId));
  const tag = ofActive || (tags.find(({ id }) => id === choices?.["requested-tag-id"]) ?? tags[0]);
  const sceneId = filterId && breakdown["nav-items"].has(filterId) ? filterId : undefined;
  const wanted = fold(normalizeTitle(choices?.["filter-query"] ?? ""));
  const rows = taggingsIn(breakdown, tagTaggingsSorted(breakdown, tag?.id, sort), sceneId).filter((tagging) =>
    fold(normalizeTitle(taggingTitle(tagging))).includes(wanted),
  );
  const ids = rows.map(({ id }) => id);
  const chosen = new Set(choices?.["selected-taggings"]);
  return {
    tags,
    tag,
    sort,
    sceneId,
    rows,
    activeId,
    selected: ids.filter((id) => chosen.has(id)),
    focusId: ids.find((id) => id === choices?.["focus-tagging"]),
  };
}

export const elementsViewOf = (state: State): ElementsView =>
  elementsView(state.edit?.["breakdown-taggings"], breakdownOf(state), productionTags(state));

pathQueries({ ":breakdown-taggings/state": [":edit", ":breakdown-taggings"] });

query(":breakdown-taggings/view", () => ({
  inputs: [
    question(":breakdown-taggings/state"),
    question(":breakdown-mode/analysis"),
    question(":production/ordered-tags"),
  ],
  derive: elementsView,
}));
