import type { Path } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { accountSetting } from "./account-settings";
import type { State } from "./state";

/** Where the writer was in a draft; the account's settings keep it. */
export type ReadingPosition = {
  readonly "paragraph-id"?: ParagraphId;
  /** In a schedule. */
  readonly "board-id"?: ParagraphId;
  /** The board was in front of the text. */
  readonly "board?"?: boolean;
};

export const positionPath = (id: DraftId): Path => [":drafts", id, ":focus"];

export const readingPosition = (state: State, id: DraftId) =>
  accountSetting(state, positionPath(id)) as ReadingPosition | undefined;
