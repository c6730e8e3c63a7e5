import { getIn, lookup, type Path } from "@model/data";
import type { Document, DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";
import { isMergeTopic, openDraftId } from "./accessors";
import { accountSetting, deviceSettingPath } from "./account-settings";
import type { State } from "./state";

/** Where the writer was in a draft; the account's settings keep it, or the device of a visitor. */
export type ReadingPosition = {
  readonly "paragraph-id"?: ParagraphId;
  /** In a schedule. */
  readonly "board-id"?: ParagraphId;
  /** The board was in front of the text. */
  readonly "board?"?: boolean;
};

export const positionPath = (id: DraftId): Path => [":drafts", id, ":focus"];

export const readingPosition = (state: State, id: DraftId) =>
  (accountSetting(state, positionPath(id)) ?? getIn(state, deviceSettingPath(positionPath(id)))) as
    | ReadingPosition
    | undefined;

/** The open draft, or the review on the page: a place is kept in each. */
export const readId = (state: State): DraftId | undefined => openDraftId(state) ?? state.edit?.["review-id"];

/** Whoever types on is back in the text. In an earlier version or a comparison letters are commands. */
export const lettersLeadBack = (state: State): boolean => Boolean(readId(state)) || isMergeTopic(state);

/**
 * Whether the caret of a window that was closed counts is decided once, as the draft opens: soon afterwards the account
 * remembers another place. Whoever has gone on elsewhere must not come back to the old one.
 */
export function decideCaretOps(state: State): readonly PathOperation[] {
  const id = openDraftId(state);
  const readAt = id && lookup(state["kept-carets"], id)?.["read-at"];
  if (readAt === undefined || !id) return [];
  const isThere = readAt === (readingPosition(state, id)?.["paragraph-id"] ?? null);
  return [isThere ? { p: [":kept-carets", id], unset: ":read-at" } : { p: [":kept-carets"], unset: id }];
}

/** Paragraphs that any window shows without scrolling. */
const FIRST_SCREEN = 15;

/** Whoever left a draft in its middle would see its beginning for a moment, and then a jump. */
export function opensAtTheTop(state: State, document: Document | null | undefined): boolean {
  const draftId = openDraftId(state);
  const caret = lookup(state["kept-carets"], draftId ?? "");
  const order = document?.["paragraph-order"] ?? [];
  const places = [
    state["url-target"]?.["paragraph-id"],
    caret?.["paragraph-id"],
    draftId && readingPosition(state, draftId)?.["paragraph-id"],
  ];
  // Others than those of the text don't move the page, such as a caret in a note.
  const place = places.map((id) => (id ? order.indexOf(id) : -1)).find((index) => index >= 0);
  return (place ?? 0) < FIRST_SCREEN;
}
