import { query } from "@client/core/views/queries";
import type { AiEditsMode, EditPromptId } from "@model/ai/edit-prompts";
import type { ParagraphId } from "@model/document/rich-text";

export type EditsChoice = {
  readonly mode: AiEditsMode;
  /** Without any, it proofreads. */
  readonly "prompt-ids"?: readonly EditPromptId[];
  /** Only this beat's section. */
  readonly "beat-id"?: ParagraphId | undefined;
};

export type LiveState = ":active" | ":fork-started";

declare module "@client/core/state/state" {
  interface EditState {
    readonly "ai.edits/status"?: LiveState | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":ai.edits/open": EditsChoice;
    ":ai.edits/start": EditsChoice;
    /** Finishes the live edits. */
    ":ai.edits/start-fork": {
      readonly mode: AiEditsMode;
      readonly description?: string;
      readonly "open-merge?"?: boolean;
    };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    /** How the assistant's live edit stands; nothing while there is none. */
    ":ai.edits/live-btn-state": () => LiveState | null | undefined;
  }
}

query(":ai.edits/live-btn-state", () => [":edit", ":ai.edits/status"]);
