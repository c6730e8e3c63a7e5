import { query } from "@client/core/views/queries";

export type AiEditsMode = ":ai.edits.mode/branch" | ":ai.edits.mode/live";

declare module "@client/core/loop/events" {
  interface Events {
    ":ai.edits/open": { readonly mode: AiEditsMode };
    ":ai.edits/start": { readonly mode: AiEditsMode; readonly "prompt-ids": readonly `:${string}`[] };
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
    ":ai.edits/live-btn-state": () => string | undefined;
  }
}

query(":ai.edits/live-btn-state", () => [":edit", ":ai.edits/status"]);
