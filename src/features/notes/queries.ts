import { query, question } from "@client/core/views/queries";
import { getIn } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/views/queries" {
  interface Queries {
    /** The notes that lie open in research mode, as the account keeps them for the edited draft. */
    ":research-mode/note-ids": () => readonly ParagraphId[] | undefined;
  }
}

query(":research-mode/note-ids", () => ({
  inputs: [question(":settings"), question(":edited-draft/id")],
  derive: (settings: unknown, draftId: string | undefined) =>
    draftId === undefined
      ? undefined
      : (getIn(settings, [":drafts", draftId, ":research-mode", ":note-ids"]) as
          | readonly ParagraphId[]
          | undefined),
}));
