// What the caret, a click and a category's key do in the text while the mode is open.
import { command } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { State } from "@client/core/state/state";
import {
  caretEffects,
  currentOrder,
  focusedId,
  focusPosition,
  hasSelectedParagraphs,
} from "@client/editing/focus/focus-ops";
import { equal } from "@model/data";
import { mainOrder, paragraphById } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { startSceneOps, tagWordsOps, type Words } from "@model/production/tagging-ops";
import { type TaggedRange, taggedRanges, taggingById } from "@model/production/taggings";
import type { Tagging, TagId } from "@model/production/types";
import { mayWrite, warning } from "../modes/refusals";
import { breakdownOf, edited, modeOps } from "../modes/state";
import { productionTags } from "../tags/tag-queries";

declare module "@client/core/loop/events" {
  interface Events {
    ":breakdown-mode/selection-changed": null;
    /** Tags the selection, or moves the tagging of the open bubble. */
    ":breakdown-mode/set-active-tag": { readonly "tag-id": TagId };
    ":breakdown-mode/?tag-it": null;
    /** Selects the tagging's words in the paragraph and opens its bubble; without a tagging it closes that. */
    ":breakdown-mode/start-edit-tagging": {
      readonly "tagging-id"?: ParagraphId | null;
      readonly "paragraph-id": ParagraphId;
    };
    /** With `confirm?` the caret returns to the text. */
    ":breakdown-mode/hide-popover": { readonly "confirm?"?: boolean };
    ":breakdown-mode/inspect-tagging": { readonly "tagging-id": ParagraphId | null };
    ":breakdown-mode/start-rename-tagging": { readonly "tagging-id": ParagraphId };
  }
}

/** What is selected in the script; without a length it is the caret. */
function selectedWords(state: State): Words | undefined {
  const paragraph = paragraphById(state, focusedId(state));
  const { field = ":content", offset, length = 0 } = (paragraph && focusPosition(state, paragraph.id)) ?? {};
  if (
    !paragraph ||
    typeof offset !== "number" ||
    typeof field !== "string" ||
    !equal(currentOrder(state), mainOrder)
  )
    return undefined;
  return {
    "paragraph-id": paragraph.id,
    field,
    offset,
    length,
    text: fieldValue(paragraph, field).t.slice(offset, offset + length),
  };
}

const knownRanges = (state: State, id: ParagraphId): readonly TaggedRange[] => {
  const paragraph = paragraphById(state, id);
  return paragraph ? taggedRanges(paragraph).filter((range) => taggingById(state, range["tagging-id"])) : [];
};

/** A caret at the edge of the words is beside them. */
function holds(range: TaggedRange, { field, offset, length }: Words): boolean {
  const end = range.offset + range.length;
  return (
    range.field === field &&
    (length > 0 ? range.offset <= offset && offset + length <= end : range.offset < offset && offset < end)
  );
}

function bubbleOps(state: State, range: TaggedRange | undefined) {
  if (!range) return modeOps(state, { "tagging-params": null, "active-tag-id": null });
  const { text: _, ...params } = range;
  const id = range["tagging-id"];
  return modeOps(state, {
    "tagging-params": params,
    "inspected-tagging-id": id,
    "active-tag-id": taggingById(state, id)?.["tag-id"],
  });
}

handle(":breakdown-mode/selection-changed", ({ state }) => {
  const words = selectedWords(state);
  return (
    words && {
      "apply-ops": bubbleOps(
        state,
        knownRanges(state, words["paragraph-id"]).find((range) => holds(range, words)),
      ),
    }
  );
});

handle(":breakdown-mode/start-edit-tagging", ({ state }, { "tagging-id": taggingId, "paragraph-id": id }) => {
  if (paragraphById(state, id)?.kind === ":production/tagging") return;
  const words = selectedWords(state);
  const ranges = knownRanges(state, id);
  const clicked = words?.["paragraph-id"] === id ? ranges.find((range) => holds(range, words)) : undefined;
  const range = clicked ?? ranges.find((each) => each["tagging-id"] === taggingId);
  const selecting =
    range &&
    caretEffects(state, mainOrder, id, { field: range.field, offset: range.offset, length: range.length });
  // Headings and cues carry no mark that a bubble could change.
  const named =
    words && !range
      ? breakdownOf(state)
          .names.get(id)
          ?.find((name) => holds(name, words))
      : undefined;
  const inspecting = named ? modeOps(state, { "inspected-tagging-id": named["tagging-id"] }) : [];
  return mergeEffects({ "apply-ops": [...bubbleOps(state, range), ...inspecting] }, selecting);
});

handle(":breakdown-mode/set-active-tag", ({ state, text }, { "tag-id": tagId }) => {
  const taggingId = state.edit?.["breakdown-mode"]?.["tagging-params"]?.["tagging-id"];
  const next = taggingById(state, taggingId)
    ? event(":breakdown-mode/set-tag-id", { "tagging-ids": [taggingId!], "tag-id": tagId })
    : event(":breakdown-mode/?tag-it");
  if (hasSelectedParagraphs(state))
    return warning(text("breakdown-mode/one-paragraph", "Select words within one paragraph to tag them."));
  return {
    "apply-ops": modeOps(state, { "active-tag-id": tagId }),
    "dispatch-after": mayWrite(state) ? [next] : [],
  };
});

/** A double click takes the space after a word along on some systems. */
function trimmed(words: Words): Words {
  const text = words.text.trim();
  return { ...words, text, offset: words.offset + words.text.indexOf(text), length: text.length };
}

const caretAfter = (state: State, words: Omit<Words, "text">): Effects =>
  caretEffects(state, mainOrder, words["paragraph-id"], {
    field: words.field,
    offset: words.offset + words.length,
    length: 0,
  });

/**
 * After "coat" became "Mara's grey coat", another "coat" is hers only in the scenes that have hers. People and sets are
 * the same ones everywhere.
 */
function isMeantIn(state: State, tagId: TagId, sceneId: ParagraphId | undefined) {
  const kind = productionTags(state).find(({ id }) => id === tagId)?.kind;
  const { taggings } = breakdownOf(state);
  return ({ id }: Tagging): boolean =>
    kind === ":tag/cast" ||
    kind === ":tag/set" ||
    Boolean(sceneId && taggings.get(id)?.["scene-ids"].has(sceneId));
}

handle(":breakdown-mode/?tag-it", ({ state, newId }) => {
  const tagId = state.edit?.["breakdown-mode"]?.["active-tag-id"];
  const selected = selectedWords(state);
  if (!tagId || !selected?.text.trim()) return;
  const words = trimmed(selected);
  const sceneId = breakdownOf(state)["scene-of"].get(words["paragraph-id"]);
  const tagging = tagWordsOps(state, newId(), tagId, words, isMeantIn(state, tagId, sceneId));
  return mergeEffects(edited([...tagging, ...startSceneOps(state, sceneId)]), caretAfter(state, words));
});

handle(":breakdown-mode/hide-popover", ({ state }, asked) => {
  const params = state.edit?.["breakdown-mode"]?.["tagging-params"];
  const returns = asked?.["confirm?"] && params && paragraphById(state, params["paragraph-id"]);
  return mergeEffects(
    { "apply-ops": bubbleOps(state, undefined) },
    returns ? caretAfter(state, params) : undefined,
  );
});

handle(":breakdown-mode/inspect-tagging", ({ state }, { "tagging-id": id }) => ({
  "apply-ops": modeOps(state, { "inspected-tagging-id": id }),
}));

handle(":breakdown-mode/start-rename-tagging", (_, { "tagging-id": id }) => ({
  "paragraph-command": { "paragraph-id": id, command: command(":quill/focus", 0, ":end") },
  // The menu that closes gives the keyboard back to its button first.
  "focus-field": { "paragraph-id": id },
}));
