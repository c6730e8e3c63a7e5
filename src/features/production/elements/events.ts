import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { State } from "@client/core/state/state";
import { orderRange } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { markedParagraphIds, type TaggingSort } from "@model/production/breakdown";
import { removesTagging, removeTaggingOps, splitTaggingOps } from "@model/production/tagging-ops";
import type { TagId } from "@model/production/types";
import { oneParagraph } from "../breakdown/tagging-events";
import { warning } from "../modes/refusals";
import { analyze, breakdownOf, changesOf, edited } from "../modes/state";
import { type ElementChoices, elementsViewOf } from "./state";

type OfTagging = { readonly "tagging-id": ParagraphId };
type Modifiers = { readonly "shift?"?: boolean; readonly "mod?"?: boolean };

declare module "@client/core/loop/events" {
  interface Events {
    ":breakdown-taggings/open-modal": {
      readonly "tag-id"?: TagId | null | undefined;
      readonly "tagging-id"?: ParagraphId;
    };
    ":breakdown-taggings/set-selected-tag-id": { readonly "tag-id": TagId };
    /** Starts typing a category's name, or with null ends it. */
    ":breakdown-taggings/edit-tag-title": { readonly "tag-id": TagId | null };
    ":breakdown-taggings/add-category": null;
    ":breakdown-taggings/set-scene-filter": { readonly "scene-id": ParagraphId | null };
    ":breakdown-taggings/prev-scene": null;
    ":breakdown-taggings/next-scene": null;
    ":breakdown-taggings/set-filter": { readonly query: string };
    ":breakdown-taggings/clear-filters": null;
    /** The same column again turns the direction. */
    ":breakdown-taggings/set-sort": Pick<TaggingSort, "column">;
    ":breakdown-taggings/select-tagging": OfTagging & Modifiers;
    ":breakdown-taggings/set-active-tagging": { readonly "tagging-id": ParagraphId | null };
    /** The selected taggings go to a category, or into a tagging. */
    ":breakdown-taggings/drop-on-tag": { readonly "tag-id": TagId };
    ":breakdown-taggings/drop-on-tagging": OfTagging;
    ":breakdown-taggings/select-paragraph": Modifiers & { readonly "paragraph-id": ParagraphId };
    /** From one paragraph, or as a whole. It asks before the element goes. */
    ":breakdown-taggings/remove-tagging": OfTagging & { readonly "paragraph-id"?: ParagraphId };
    /** Without paragraphs it takes the selected ones. */
    ":breakdown-taggings/split-tagging": OfTagging & { readonly "split-pids"?: readonly ParagraphId[] };
  }
}

const choiceOps = changesOf<ElementChoices>("breakdown-taggings");
/** A selected element that is out of sight is selected no more. */
const choose = (state: State, choices: ElementChoices): Effects => ({
  "apply-ops": choiceOps(state, { "selected-taggings": elementsViewOf(state).selected, ...choices }),
});

const noParagraphs = { "selected-paragraph-ids": null, "last-paragraph-id": null };
const table = { ...noParagraphs, "active-tagging-id": null, "edited-tag-id": null };
const opened = (id: ParagraphId | null | undefined): ElementChoices => ({
  ...table,
  "active-tagging-id": id,
  // Else the table would go on to a row that was clicked earlier.
  ...(id && { "focus-tagging": id }),
});

handle(":breakdown-taggings/open-modal", ({ state }, asked) => ({
  ...choose(state, {
    ...opened(asked?.["tagging-id"]),
    ...(asked?.["tag-id"] && { "requested-tag-id": asked["tag-id"] }),
  }),
  "dispatch-after": [
    analyze,
    event(":main-modal/open", { component: ":breakdown-elements", "shadow?": true }),
  ],
}));

handle(":breakdown-taggings/set-selected-tag-id", ({ state }, { "tag-id": id }) =>
  choose(state, { ...table, "requested-tag-id": id }),
);
handle(":breakdown-taggings/edit-tag-title", ({ state }, { "tag-id": id }) =>
  choose(state, { "edited-tag-id": id }),
);

handle(":breakdown-taggings/add-category", ({ state, newId }) => {
  const id = newId();
  return {
    "dispatch-first": [event(":production/add-tag", { "tag-id": id })],
    ...choose(state, { ...table, "requested-tag-id": id, "edited-tag-id": id }),
  };
});

handle(":breakdown-taggings/set-scene-filter", ({ state }, { "scene-id": id }) =>
  choose(state, { "filter-scene-id": id }),
);
handle(":breakdown-taggings/set-filter", ({ state }, { query }) => choose(state, { "filter-query": query }));
handle(":breakdown-taggings/clear-filters", ({ state }) =>
  choose(state, { "filter-query": null, "filter-scene-id": null }),
);

function stepScene(state: State, by: 1 | -1): Effects | undefined {
  const ids = [...breakdownOf(state)["nav-items"].keys()];
  const { sceneId } = elementsViewOf(state);
  const id = ids[sceneId ? ids.indexOf(sceneId) + by : 0];
  return id ? choose(state, { "filter-scene-id": id }) : undefined;
}

handle(":breakdown-taggings/prev-scene", ({ state }) => stepScene(state, -1));
handle(":breakdown-taggings/next-scene", ({ state }) => stepScene(state, 1));

handle(":breakdown-taggings/set-sort", ({ state }, { column }) => {
  const { sort } = elementsViewOf(state);
  return choose(state, {
    sort: { column, direction: sort.column === column && sort.direction === ":asc" ? ":desc" : ":asc" },
  });
});

/** The selection with all from the anchor to the clicked one; that one alone when there is no such stretch. */
function extended(
  selected: readonly ParagraphId[],
  ids: readonly ParagraphId[],
  anchor: ParagraphId | null | undefined,
  clicked: ParagraphId,
): readonly ParagraphId[] {
  const stretch = orderRange(ids, anchor, clicked);
  return stretch ? [...new Set([...selected, ...stretch])] : [clicked];
}

handle(
  ":breakdown-taggings/select-tagging",
  ({ state }, { "tagging-id": id, "shift?": isShift, "mod?": isMod }) => {
    const { rows, selected, focusId } = elementsViewOf(state);
    if (isShift)
      return choose(state, {
        "selected-taggings": extended(
          selected,
          rows.map((row) => row.id),
          focusId,
          id,
        ),
        "focus-tagging": id,
      });
    if (isMod && selected.includes(id))
      return choose(state, {
        "selected-taggings": selected.filter((other) => other !== id),
        "focus-tagging": focusId === id ? null : focusId,
      });
    return choose(state, { "selected-taggings": isMod ? [...selected, id] : [id], "focus-tagging": id });
  },
);

handle(":breakdown-taggings/set-active-tagging", ({ state }, { "tagging-id": id }) =>
  choose(state, {
    ...opened(id),
    "requested-tag-id": elementsViewOf(state).tag?.id,
  }),
);

handle(":breakdown-taggings/drop-on-tag", ({ state }, { "tag-id": id }) => ({
  dispatch: [
    event(":breakdown-mode/set-tag-id", { "tagging-ids": elementsViewOf(state).selected, "tag-id": id }),
  ],
}));

handle(":breakdown-taggings/drop-on-tagging", ({ state }, { "tagging-id": id }) => ({
  dispatch: [
    event(":breakdown-mode/merge-taggings", { "from-ids": elementsViewOf(state).selected, "to-id": id }),
  ],
}));

handle(
  ":breakdown-taggings/select-paragraph",
  ({ state }, { "paragraph-id": id, "shift?": isShift, "mod?": isMod }) => {
    const {
      "selected-paragraph-ids": chosen,
      "last-paragraph-id": anchor,
      "active-tagging-id": taggingId,
    } = state.edit?.["breakdown-taggings"] ?? {};
    const selected = chosen ?? [];
    const added = isMod ? [...new Set([...selected, id])] : [id];
    const ids = isShift
      ? extended(selected, markedParagraphIds(breakdownOf(state), taggingId ?? ""), anchor, id)
      : added;
    return choose(state, { "selected-paragraph-ids": ids, "last-paragraph-id": id });
  },
);

handle(":breakdown-taggings/remove-tagging", ({ state, text }, asked) => {
  const { "tagging-id": id, "paragraph-id": paragraphId } = asked;
  const remove = event(":breakdown-mode/remove-tagging", asked);
  if (paragraphId && !removesTagging(removeTaggingOps(state, id, oneParagraph(state, paragraphId))))
    return { dispatch: [remove] };
  // The prompt takes the modal's place.
  const back = event(":breakdown-taggings/open-modal", { "tagging-id": id });
  // There the step is undone, too.
  const workplace = state.edit?.history?.workplace;
  const workThere = workplace ? [event(":window/work-in", workplace)] : [];
  const prompt = event(":ui.prompt/open", {
    message: text("breakdown/remove-question", "Remove tagging?"),
    info: paragraphId
      ? text(
          "breakdown/remove-whole",
          "This will delete the tagging entirely since it only applies to this paragraph. Are you sure?",
        )
      : text("breakdown/remove-last", "It goes as a whole, with its description and its images."),
    "no-cancel?": true,
    buttons: [
      {
        label: text("delete", "Delete"),
        "primary-button?": true,
        events: [...workThere, remove, event(":breakdown-taggings/open-modal")],
      },
      { label: text("cancel", "Cancel"), events: [back] },
    ],
  });
  return { dispatch: [prompt] };
});

handle(
  ":breakdown-taggings/split-tagging",
  ({ state, newId, text }, { "tagging-id": id, "split-pids": named }) => {
    const ids = named ?? state.edit?.["breakdown-taggings"]?.["selected-paragraph-ids"] ?? [];
    if (ids.length === 0) return;
    const operations = splitTaggingOps(state, breakdownOf(state), id, ids, newId());
    if (operations.length === 0)
      return warning(text("breakdown/split-all", "At least one paragraph must stay with this tagging."));
    return mergeEffects(edited(operations), choose(state, noParagraphs));
  },
);
