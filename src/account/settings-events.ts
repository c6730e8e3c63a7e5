import type { Id } from "../data";
import type { DraftId } from "../document/paragraph";
import type { ParagraphId } from "../document/rich-text";

declare module "../core/events" {
  interface Events {
    /** Remembers where the writer is when they leave a draft or its text; it finds out what isn't given. */
    ":settings/remember-focus-exit": {
      readonly "draft-id"?: DraftId;
      readonly "paragraph-id"?: ParagraphId;
      readonly "board-id"?: Id<"board">;
      readonly "board?"?: boolean;
    };
  }
}
