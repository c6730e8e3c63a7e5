import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { RichText } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";

export type ChatState = {
  readonly "open?"?: boolean;
  /** The chat in the panel; none while the panel waits for the comments. */
  readonly "chat-id"?: string | null;
  /** What the panel waits for: a new chat, or the active one if there is one. */
  readonly wish?: ":new" | ":active" | null;
  /** One text for all chats. */
  readonly draft?: RichText;
  readonly "quote-id"?: string | null;
  /** The draft's newest chat that isn't archived. */
  readonly "active-chat-id"?: string | null;
  /** The newest message that the panel has followed. */
  readonly "last-id"?: string | null;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly chat?: ChatState;
  }
}

export const chatOf = (state: State): ChatState => state.edit?.chat ?? {};

export const chatOps = (changes: ChatState): readonly PathOperation[] =>
  setKeysAt([":edit", ":chat"], changes);

/** The input keeps its name while its chat is stored and gets another id. */
export const chatInputPath = [":comments", "chat", ":reply"] as const;

export const CHAT_LIST_ID = "chat";
