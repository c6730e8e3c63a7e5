import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { State } from "@client/core/state/state";
import { lookup, newId } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import {
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { fieldValue, previousCharacterParagraph } from "@model/document/paragraph-text";
import type { Field } from "@model/document/rich-text";
import {
  breakDualDialogue,
  dualFields,
  isDialoguePart,
  makeDualDialogue,
} from "@model/document/screenplay/dual-dialogue";
import { withAlternates } from "@model/operations/making/dual-alternates";
import { exchangeDualOps } from "@model/operations/making/dual-ops";
import { caretBeside } from "../focus/caret-follows";
import {
  caretEffects,
  currentOrder,
  focusedId,
  hasSelectedParagraphs,
  neighbourOf,
} from "../focus/focus-ops";
import { isOpenLine } from "./kind-events";

/** The new paragraphs stand where the old ones stood: on their locked page, the first at the head of their beat. */
function replace(
  state: State,
  path: OrderPath,
  old: readonly [Paragraph, ...Paragraph[]],
  fresh: readonly Paragraph[],
  field?: Field,
): Effects {
  const { "locked-page": page, id } = old[0];
  const beatId = old.find((paragraph) => paragraph["beat-id"])?.["beat-id"];
  const paragraphs = fresh.map((paragraph, index) => ({
    ...paragraph,
    ...(paragraphById(state, paragraph.id) && { id: newId() }),
    ...(page && { "locked-page": page }),
    ...(beatId && index === 0 && { "beat-id": beatId }),
  }));
  const place = { path, "after-paragraph-id": neighbourOf(state, path, id, ":up")?.id ?? null };
  const [holders, links] = withAlternates(state, old, paragraphs);
  const last = paragraphs.at(-1);
  return mergeEffects(
    {
      "dispatch-first": hasSelectedParagraphs(state) ? [event(":selection/clear")] : [],
      "document-ops": [...exchangeDualOps(place, old, holders), ...links],
    },
    last && caretEffects(state, path, last.id, { field, offset: ":end" }),
  );
}

/**
 * The cue with which a dual dialogue begins that takes in this speaker. The last of two speeches joins the one before
 * it, since nobody wants an empty column beside it.
 */
function firstCue(state: State, path: OrderPath, cue: Paragraph): Paragraph {
  const ids = orderIds(state, path);
  const after = orderParagraphs(state, path, ids.slice(ids.indexOf(cue.id) + 1));
  const before = neighbourOf(state, path, cue.id, ":up");
  // An empty cue is what Enter leaves behind the last speech.
  const next = after.find((paragraph) => !isDialoguePart(paragraph));
  const isFollowed = next?.kind === ":character" && Boolean(next.content?.t);
  const isLastOfTwo = after[0] && isDialoguePart(after[0]) && !isFollowed && before && isDialoguePart(before);
  return (isLastOfTwo && previousCharacterParagraph(state, before, path)) || cue;
}

handle(":dual/create", ({ state, text }, payload) => {
  const path = payload["from-menu?"] ? mainOrder : (payload["order-path"] ?? currentOrder(state));
  const ids = orderIds(state, path);
  const selected = state.edit?.selection?.selected;
  const named = paragraphById(
    state,
    payload["paragraph-id"] ??
      ids.find((id) => lookup(selected, id) && paragraphById(state, id)?.kind === ":character") ??
      focusedId(state),
  );
  const speaker = named && isDialoguePart(named) ? previousCharacterParagraph(state, named, path) : named;
  const cue = speaker && firstCue(state, path, speaker);
  const start = cue ? ids.indexOf(cue.id) : -1;
  const made = start < 0 ? undefined : makeDualDialogue(orderParagraphs(state, path, ids.slice(start)));
  if (!cue || !made) {
    const message = text("dual/only-characters", "Can only create duals from characters.");
    return { dispatch: [event(":notifications/show", { kind: ":warn", message })] };
  }
  if (!isOpenLine(state, cue)) return;
  const [dual, replaced] = made;
  const field = dualFields.find((each) => fieldValue(dual, each).t === "") ?? ":right-content";
  return replace(state, path, [cue, ...replaced.slice(1)], [dual], field);
});

handle(":dual/break", ({ state }, { "paragraph-id": id, "order-path": path = currentOrder(state) }) => {
  const dual = paragraphById(state, id ?? focusedId(state));
  if (dual?.kind === ":dual" && isOpenLine(state, dual))
    return replace(state, path, [dual], breakDualDialogue(dual));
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
