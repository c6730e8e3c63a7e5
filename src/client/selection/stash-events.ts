/*
 * Turns selected text into a new item of the stash, either by moving a whole paragraph there or by
 * copying a piece of it and deleting that piece from its field. `stashing` builds the operations
 * and follow-up events for both ways; its caller adds what the source text needs, such as the
 * deletion, a filling paragraph and the caret. A range inside one field is handled here, while
 * ":stash/selection" passes the work to ":selection/delete" with a flag. A title can follow
 * through a prompt, whose answer is read from the UI setting ":stash-title" and not from the
 * event.
 */
import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { paragraphAnalysisField, uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import {
  currentOrder,
  fieldFor,
  focusedId,
  focusPosition,
  neighbourOf,
  writableBeside,
} from "@client/editing/focus/focus-ops";
import { rangeIn } from "@client/editing/focus/text-place";
import { defaultKind } from "@client/editing/paragraphs/kind-choices";
import { isJoinable, passingBeatOps } from "@client/editing/paragraphs/remove-events";
import { setFieldsOp } from "@client/editing/paragraphs/set-fields-op";
import type { CaretOffset } from "@client/editing/state";
import { type SelectedPart, trimmedPart } from "@client/richtext/selected-paragraphs";
import { setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type OrderPath, type Paragraph, paragraphById } from "@model/document/paragraph";
import { fieldTextLength, fieldValue, isSameField, nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { stashParagraphsOps } from "@model/operations/making/stash";
import { deletionOf } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import { caretAfterEdit, wholePart } from "./span";

declare module "@client/core/loop/events" {
  interface Events {
    /** Stashes what is selected in the field that has the caret. */
    ":stash/micro-selection": null;
    /** Takes the title from the prompt, and gives the caret back. */
    ":stash/set-title": {
      readonly "stash-id": ParagraphId;
      readonly "cursor-id"?: ParagraphId;
      readonly "focus-offset"?: number | ":end";
    };
  }
}

type Text = HandlerContext["text"];

/**
 * One omitted paragraph is enough to refuse all the parts. Undefined means that stashing may go
 * on, so a caller must ask before it builds operations and return a refusal as it is.
 */
export function omittedRefusal(parts: readonly SelectedPart[], text: Text): Effects | undefined {
  if (!parts.some(([paragraph]) => paragraph["omitted?"])) return undefined;
  const message = text("stash/omitted", "Omitted scenes must be un-omitted before they can be stashed.");
  return { dispatch: [errorNotice(message)] };
}

/**
 * An empty name becomes undefined, so that `??` and `find(Boolean)` go on to the next choice
 * instead of keeping a blank title.
 */
const titleOf = (state: State, id: unknown): string | undefined =>
  // Safe: only a paragraph's id finds one.
  nameOfBeat(paragraphById(state, id as ParagraphId | undefined) ?? {}) || undefined;

const sectionTitle = (state: State, { id }: Paragraph) =>
  titleOf(state, paragraphAnalysisField(state, id, ":part-of-beat-id"));

/**
 * The id in "after-paragraph-id" says where the text stood, with null for the top of the order. It
 * is recorded with the item and doesn't place anything inside the stash.
 */
type Material = {
  readonly path: OrderPath;
  readonly "after-paragraph-id": ParagraphId | null;
  readonly moved: readonly Paragraph[];
  /** Text from the paragraphs before and after the moved ones; whoever asks deletes it there. */
  readonly front?: SelectedPart;
  readonly back?: SelectedPart;
  readonly title?: string;
  readonly now: HandlerContext["now"];
};

/** What makes a new stash item, and the events that must follow. */
export function stashing(state: State, material: Material) {
  const { path, moved, front, back } = material;
  // A title from the caller wins; otherwise the first moved paragraph that has a section title
  // gives it. With nothing moved and no title given, the item gets no "stash-title" at all.
  const title = material.title ?? moved.map((paragraph) => sectionTitle(state, paragraph)).find(Boolean);
  const [{ id }, insert, move] = stashParagraphsOps(
    state,
    {
      "beat-ids": setOf(moved.flatMap((paragraph) => paragraph["beat-id"] ?? [])),
      ...(title && { "stash-title": title }),
    },
    {
      "order-path": path,
      "move-ids": moved.map((paragraph) => paragraph.id),
      "after-id": material["after-paragraph-id"],
      now: new Date(material.now),
    },
  );
  // The source paragraph stays where it is, so its text goes into a new paragraph. One that isn't
  // joinable hands on only its content and takes the default kind of the order. Each line break
  // becomes one space, so "one\ntwo" turns into "one two" with its length unchanged, and whatever
  // counts by offset in the content still fits.
  const copyOps = (
    part: SelectedPart | undefined,
    after: ParagraphId | null,
  ): readonly DocumentOperation[] => {
    if (!part) return [];
    const { kind, content } = trimmedPart(part);
    const copy = newParagraph(isJoinable(part[0]) ? kind : defaultKind(state, path), {
      content: content && { ...content, t: content.t.replaceAll("\n", " ") },
    });
    return [
      [":insert-paragraphs-after", { path: childOrder(id), "after-paragraph-id": after, paragraphs: [copy] }],
    ];
  };
  // The order of operations matters: the item must exist before anything goes into its child
  // order. `back` goes after the last moved paragraph and `front` to the top, which gives front,
  // M1, M2, back. With nothing moved both go to the top, and `front` still comes first because it
  // is inserted last.
  return {
    id,
    operations: [
      insert,
      ...(move ? [move] : []),
      ...copyOps(back, moved.at(-1)?.id ?? null),
      ...copyOps(front, null),
    ],
    events: [
      event(":document/update-doc-infos"),
      analysing(id),
      event(":notifications/flash", { message: "The text is in the stash", "text-key": "stash/moved" }),
    ],
  };
}

export const analysing = (id: ParagraphId) =>
  event(":analyzer/init-order-path", { "order-path": childOrder(id), "editor-info": {} });

export function askStashTitle(
  text: Text,
  id: ParagraphId,
  caretId: ParagraphId,
  offset: CaretOffset,
): AppEvent {
  // "value-key" names the setting that ":stash/set-title" reads, so the two must stay the same.
  // Both confirming and cancelling end in ":focus/set" with the same paragraph and offset.
  return event(":ui.prompt/open", {
    message: text("stash/choose-title", "Choose a title"),
    input: { type: "text" },
    "value-key": ":stash-title",
    "focus-key": ":stash-title",
    "default-value": "",
    then: event(":stash/set-title", { "stash-id": id, "cursor-id": caretId, "focus-offset": offset }),
    "cancel-event": event(":focus/set", { "paragraph-id": caretId, offset }),
  });
}

handle(":stash/set-title", ({ state }, { "stash-id": id, "cursor-id": caretId, "focus-offset": offset }) => {
  const item = paragraphById(state, id);
  // A setting that was never written counts as blank. " Act two " is stored as "Act two", while
  // spaces alone write nothing and leave the item as it was.
  const title = String(uiSetting(state, ":stash-title") ?? "").trim();
  return {
    "document-ops": item && title ? [setFieldsOp(item, [":stash-title", title])] : undefined,
    dispatch: caretId ? [event(":focus/set", { "paragraph-id": caretId, offset })] : [],
  };
});

handle(":stash/selection", () => ({ "dispatch-after": [event(":selection/delete", { "stash?": true })] }));

/**
 * Moves the paragraph itself, so it keeps its id, and then finds the caret a new home. Neighbours
 * are looked up in the state as it was before the move.
 */
function stashWhole({ state, text, now }: HandlerContext, paragraph: Paragraph, path: OrderPath): Effects {
  const above = neighbourOf(state, path, paragraph.id, ":up");
  const below = neighbourOf(state, path, paragraph.id, ":down");
  const section = sectionTitle(state, paragraph);
  const title = section
    ? text("stash/section-from", "Section from %1", [section])
    : titleOf(state, paragraph["beat-id"]);
  // Shared by the stash record and the filling paragraph, so a filling stands exactly where the
  // moved paragraph stood.
  const place = { path, "after-paragraph-id": above?.id ?? null };
  const { operations, events } = stashing(state, { ...place, moved: [paragraph], title, now });
  // There must always be a paragraph to type in.
  const up = writableBeside(state, path, paragraph.id, ":up");
  // The paragraph above is preferred, with the caret at its end; next comes the one below, with
  // the caret at its start. Only when neither can be written in is a new paragraph inserted.
  const other = up ?? writableBeside(state, path, paragraph.id, ":down");
  const next = other ?? newParagraph(defaultKind(state, path));
  const filling = other ? [] : [[":insert-paragraphs-after", { ...place, paragraphs: [next] }] as const];
  return mergeEffects(
    {
      "document-ops": [...operations, ...passingBeatOps([paragraph], below), ...filling],
      "dispatch-after": events,
    },
    caretAfterEdit(state, path, next.id, {
      field: fieldFor(next, undefined, up ? ":up" : ":down"),
      offset: up ? ":end" : 0,
    }),
  );
}

handle(":stash/micro-selection", (context) => {
  const { state, text, now } = context;
  const paragraph = paragraphById(state, focusedId(state));
  const field = paragraph && focusPosition(state, paragraph.id)?.field;
  // A missing paragraph or range counts as 0 to 0, which the next check treats like a bare caret:
  // nothing happens.
  const [start = 0, end = 0] = (paragraph && rangeIn(state, paragraph.id, field)) ?? [];
  if (!paragraph || start === end) return;
  const refusal = omittedRefusal([wholePart(paragraph)], text);
  if (refusal) return refusal;
  const { id } = paragraph;
  const path = currentOrder(state);
  const closing = { "dispatch-after": [event(":text-format-menu/close")] };
  // Only a range over the full content of a joinable paragraph in such an order moves the
  // paragraph. With 12 characters, 0 to 12 moves it, while 0 to 11 copies the piece and leaves the
  // rest behind.
  if (
    isSameField(field, ":content") &&
    end - start === fieldTextLength(paragraph) &&
    isJoinable(paragraph) &&
    path.at(-1) === ":paragraph-order"
  )
    return mergeEffects(stashWhole(context, paragraph, path), closing);

  // The range counts in the focused field, which may not be the content. Putting that field's text
  // in as content lets `stashing` cut the right piece without knowing about fields.
  const content = fieldValue(paragraph, field);
  const front: SelectedPart = [{ ...paragraph, content }, start, end];
  const { operations, events } = stashing(state, { path, "after-paragraph-id": id, moved: [], front, now });
  // Uses the same text and range as the copy, so both describe one piece. Deleting 4 to 8 from
  // "one two three" leaves "one three", with the caret at 4.
  const change = deletionOf(content, start, end);
  return mergeEffects(
    {
      "document-ops": [...operations, [":change-content", { "paragraph-id": id, field, change }]],
      "dispatch-after": events,
    },
    caretAfterEdit(state, path, id, { field, offset: start }),
    closing,
  );
});
