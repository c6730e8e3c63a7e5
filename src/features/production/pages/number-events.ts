/*
 * Handles the events that assign, change and clear scene and dialogue numbers, and those that omit
 * a scene or bring it back. The number events all pass through numbering, which refuses outside
 * the main draft and otherwise wraps the operations of a builder function in one effect. Omitting
 * and bringing back merge their operations with a caret move, where the caret would be left
 * behind, and with a refresh of the document infos.
 */
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { State } from "@client/core/state/state";
import { caretEffects, focusedId, hasSelectedParagraphs } from "@client/editing/focus/focus-ops";
import { keys } from "@model/data";
import { mainOrder, type OrderPath, orderParagraphs, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { doneEverywhere } from "@model/operations/making/everywhere";
import type { DocumentOperation } from "@model/operations/types";
import {
  assignDialogueNumbersOps,
  assignSceneNumbersOps,
  clearDialogueNumbersOps,
  clearSceneNumbersOps,
  numberLikeScenesOps,
  omitScene,
  typedDialogueNumberOps,
  unOmitScene,
} from "@model/production/numbers";
import { isMainDraft, warning } from "../modes/refusals";

type OfParagraph = { readonly "paragraph-id": ParagraphId };

declare module "@client/core/loop/events" {
  interface Events {
    /** Numbers the scenes that have no number. */
    ":scenes/assign-numbers": null;
    ":scenes/clear-numbers": null;
    ":scenes/add-dialog-numbers": null;
    ":scenes/clear-dialog-numbers": null;
    ":scenes/change-dialog-number": OfParagraph & { readonly value: string };
    /** For paragraphs that are no scene headings. */
    ":scenes/add-number": OfParagraph;
    ":scenes/remove-number": OfParagraph;
    ":scenes/toggle-scene-numbers": { readonly "paragraph-ids"?: readonly ParagraphId[] };
    ":scenes/omit": OfParagraph & { readonly "order-path": OrderPath };
    ":scenes/un-omit": { readonly "stash-id": ParagraphId };
  }
}

/**
 * The builder runs only on the main draft. If it returns an empty list the result is undefined, so
 * no empty edit is sent.
 */
function numbering(
  { state, text }: HandlerContext,
  build: (state: State) => readonly DocumentOperation[],
): Effects | undefined {
  if (!isMainDraft(state))
    return warning(text("numbers/alt-draft", "Numbers can only be assigned in the main draft."));
  const operations = build(state);
  return operations.length > 0 ? { "document-ops": operations } : undefined;
}

/**
 * Wraps the builder and not the finished effect, so the refusal and the check for an empty list
 * stay in numbering. It serves the events that concern the whole script; those for given
 * paragraphs use numbering directly.
 */
const numberingAll: typeof numbering = (context, build) =>
  numbering(context, (state) => doneEverywhere(build(state)));

handle(":scenes/assign-numbers", (context) => numberingAll(context, assignSceneNumbersOps));
handle(":scenes/clear-numbers", (context) => numberingAll(context, clearSceneNumbersOps));
handle(":scenes/add-dialog-numbers", (context) => numberingAll(context, assignDialogueNumbersOps));
handle(":scenes/clear-dialog-numbers", (context) => numberingAll(context, clearDialogueNumbersOps));

// If the lookup finds no paragraph, flatMap gives an empty list and nothing is edited.
handle(":scenes/change-dialog-number", (context, { "paragraph-id": id, value }) =>
  numbering(context, (state) =>
    orderParagraphs(state, null, [id]).flatMap((speech) => typedDialogueNumberOps(speech, value)),
  ),
);

const withoutHeadings = (state: State, ids: readonly ParagraphId[]) =>
  orderParagraphs(state, null, ids).filter(({ kind }) => kind !== ":scene");

// The second argument of numberLikeScenesOps holds the paragraphs that get a number, the third
// those that lose it; removing passes them the other way round.
handle(":scenes/add-number", (context, { "paragraph-id": id }) =>
  numbering(context, (state) => numberLikeScenesOps(state, withoutHeadings(state, [id]), [])),
);

handle(":scenes/remove-number", (context, { "paragraph-id": id }) =>
  numbering(context, (state) => numberLikeScenesOps(state, [], orderParagraphs(state, null, [id]))),
);

/**
 * Selected paragraphs win over the one with the caret. With neither, the list is empty.
 */
function chosenIds(state: State): readonly ParagraphId[] {
  if (hasSelectedParagraphs(state)) return [...keys(state.edit?.selection?.selected)];
  const id = focusedId(state);
  return id ? [id] : [];
}

handle(":scenes/toggle-scene-numbers", (context, asked) =>
  numbering(context, (state) => {
    // Ids that come with the event win over the selection, even as an empty list, since `??` falls
    // through only on null and undefined.
    const paragraphs = withoutHeadings(state, asked?.["paragraph-ids"] ?? chosenIds(state));
    // Each paragraph flips by itself. If A has a number and B has none, B gets one and A loses its
    // own in the same edit; a mixed choice isn't brought to one state.
    const numbered = paragraphs.filter((paragraph) => paragraph["scene-number?"]);
    return numberLikeScenesOps(
      state,
      paragraphs.filter((paragraph) => !numbered.includes(paragraph)),
      numbered,
    );
  }),
);

/**
 * Goes out after the operations, so that the refresh sees the stash as they leave it.
 */
const stashChanged = { "dispatch-after": [event(":document/update-doc-infos")] };

handle(":scenes/omit", ({ state, now }, { "paragraph-id": id, "order-path": path }) => {
  const omission = omitScene(state, id, path, new Date(now));
  // Stops before any effect, so the selection also stays.
  if (!omission) return;
  // The caret must not go into the stash with its scene.
  const holdsCaret = omission.ids.includes(focusedId(state) ?? "");
  // The selection is cleared ahead of the operations, as it may hold paragraphs that leave with
  // the scene. If the caret was in one of those, it goes to the start of the placeholder.
  return mergeEffects(
    { "dispatch-first": [event(":selection/clear")], "document-ops": omission.operations },
    holdsCaret ? caretEffects(state, path, omission.placeholder.id, { offset: 0 }) : undefined,
    stashChanged,
  );
});

handle(":scenes/un-omit", ({ state, text }, { "stash-id": id }) => {
  const returning = unOmitScene(state, id);
  if (!returning)
    return warning(
      text("scenes/omitted-gone", "This scene was deleted from the stash, so it can't be brought back."),
    );
  const { placeholder, heading, operations } = returning;
  // The first test matters when there is no placeholder: two undefined values would compare as
  // equal, and the caret would jump to the heading although it was never in the placeholder.
  const holdsCaret = placeholder && paragraphById(state, focusedId(state)) === placeholder;
  return mergeEffects(
    { "document-ops": operations },
    holdsCaret && heading ? caretEffects(state, mainOrder, heading.id, { offset: 0 }) : undefined,
    stashChanged,
  );
});
