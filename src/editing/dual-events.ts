/*
 * Turns a run of dialogue into one dual paragraph and back, and removes a dual once its text
 * fields are empty. Making and breaking share one routine that swaps old paragraphs for new ones
 * at the same place and takes the locked page, the beat, the alternates and the caret along. The
 * order path names the list in which the paragraphs stand, and neighbours and positions are looked
 * up in that list.
 */
import type { Effects } from "../core/effects";
import { event, handle } from "../core/events";
import { mergeEffects } from "../core/merge-effects";
import type { State } from "../core/state";
import { lookup } from "../data";
import { breakDualDialogue, isDialoguePart, makeDualDialogue } from "../document/dual-dialogue";
import { newParagraph } from "../document/new-paragraph";
import {
  childOrder,
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "../document/paragraph";
import { fieldValue, previousCharacterParagraph } from "../document/paragraph-text";
import type { Field } from "../document/rich-text";
import type { DocumentOperation } from "../operations/types";
import { caretBeside } from "./caret-follows";
import { caretEffects, currentOrder, focusedId, hasSelectedParagraphs, neighbourOf } from "./focus-ops";

/**
 * The order matters: after a dual is made, the caret goes to the first of these that is empty.
 */
const dualFields = [":character", ":content", ":right-character", ":right-content"] as const;

/** Copies each alternate of the old paragraphs to the first new one of its kind, or else to the first speech. */
function carryAlternates(
  state: State,
  old: readonly Paragraph[],
  fresh: readonly Paragraph[],
): readonly DocumentOperation[] {
  const alternates = old.flatMap(({ id }) => orderParagraphs(state, childOrder(id, ":alts")));
  // With a single new paragraph, as when a dual is made, every alternate falls to it whatever its
  // kind. When a dual breaks into several, the kind decides first.
  const heirOf = ({ kind }: Paragraph) =>
    fresh.find((each) => each.kind === kind) ?? fresh.find(isDialoguePart) ?? fresh[0];
  return fresh.flatMap((heir): DocumentOperation[] => {
    // Each copy needs an id of its own, since the document keeps all paragraphs in one map by id,
    // and its parent must be the paragraph that now holds it.
    const paragraphs = alternates
      .filter((alternate) => heirOf(alternate) === heir)
      .map((alternate) => ({ ...alternate, id: newParagraph(alternate.kind).id, "parent-id": heir.id }));
    const place = { path: childOrder(heir.id, ":alts"), "after-paragraph-id": null };
    return paragraphs.length > 0 ? [[":insert-paragraphs-after", { ...place, paragraphs }]] : [];
  });
}

/** The new paragraphs stand where the old ones stood: on their locked page, the first at the head of their beat. */
function replace(
  state: State,
  path: OrderPath,
  old: readonly [Paragraph, ...Paragraph[]],
  fresh: readonly Paragraph[],
  field?: Field,
): Effects {
  const { "locked-page": page, id } = old[0];
  // Any of the old paragraphs may carry the beat, so the first one found counts, whereas the
  // locked page is read from the first paragraph alone.
  const beatId = old.find((paragraph) => paragraph["beat-id"])?.["beat-id"];
  const paragraphs = fresh.map((paragraph, index) => ({
    ...paragraph,
    ...(page && { "locked-page": page }),
    ...(beatId && index === 0 && { "beat-id": beatId }),
  }));
  // The neighbour above is not part of the swap, so it can anchor both the removal and the
  // insertion. Null stands for the head of the order.
  const place = { path, "after-paragraph-id": neighbourOf(state, path, id, ":up")?.id ?? null };
  const last = paragraphs.at(-1);
  // A selection is cleared first, as it may name paragraphs that are about to go.
  return mergeEffects(
    {
      "dispatch-first": hasSelectedParagraphs(state) ? [event(":selection/clear")] : [],
      "document-ops": [
        [":remove-paragraphs-after", { ...place, paragraphs: old }],
        [":insert-paragraphs-after", { ...place, paragraphs }],
        ...carryAlternates(state, old, paragraphs),
      ],
    },
    last && caretEffects(state, path, last.id, { field, offset: ":end" }),
  );
}

handle(":dual/create", ({ state, text }, payload) => {
  const path = payload["from-menu?"] ? mainOrder : (payload["order-path"] ?? currentOrder(state));
  const ids = orderIds(state, path);
  const selected = state.edit?.selection?.selected;
  // The payload's paragraph comes first, then the topmost selected character cue, then the
  // paragraph in focus.
  const named = paragraphById(
    state,
    payload["paragraph-id"] ??
      ids.find((id) => lookup(selected, id) && paragraphById(state, id)?.kind === ":character") ??
      focusedId(state),
  );
  const cue = named && isDialoguePart(named) ? previousCharacterParagraph(state, named, path) : named;
  const start = cue ? ids.indexOf(cue.id) : -1;
  // A cue that is not in this order has to be stopped here, because `slice(-1)` would quietly take
  // the last paragraph instead.
  const made = start < 0 ? undefined : makeDualDialogue(orderParagraphs(state, path, ids.slice(start)));
  if (!cue || !made) {
    const message = text("dual/only-characters", "Can only create duals from characters.");
    return { dispatch: [event(":notifications/show", { kind: ":warn", message })] };
  }
  const [dual, replaced] = made;
  // If the left speech is filled and the right name is empty, the caret lands in
  // `:right-character`. With all four filled it goes to the end of `:right-content`.
  const field = dualFields.find((each) => fieldValue(dual, each).t === "") ?? ":right-content";
  // The run began at the cue, so the cue takes the first place of the replaced paragraphs, which
  // also gives the non-empty list that `replace` requires.
  return replace(state, path, [cue, ...replaced.slice(1)], [dual], field);
});

handle(":dual/break", ({ state }, { "paragraph-id": id, "order-path": path }) => {
  const dual = paragraphById(state, id ?? focusedId(state));
  if (dual?.kind === ":dual") return replace(state, path, [dual], breakDualDialogue(dual));
  return undefined;
});

handle(":dual/maybe-remove", ({ state }, { "paragraph-id": id, "order-path": path }) => {
  const dual = paragraphById(state, id);
  if (!dual || dualFields.some((field) => fieldValue(dual, field).t !== "")) return;
  // There must always be a paragraph to type in.
  if (orderIds(state, path).length === 1) return replace(state, path, [dual], [newParagraph(":action")]);
  const anchor = neighbourOf(state, path, id, ":up")?.id ?? null;
  return mergeEffects(
    {
      "document-ops": [
        [":remove-paragraphs-after", { paragraphs: [dual], path, "after-paragraph-id": anchor }],
      ],
    },
    caretBeside(state, path, [dual]),
  );
});
