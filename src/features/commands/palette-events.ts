import type { FieldSelection } from "@client/richtext/commands";
import type { ParagraphId } from "@model/document/rich-text";

/** A second list in the palette, from which the object of a command is chosen. */
type Step = { readonly "step-info": { readonly label: string; readonly placeholder: string } };

declare module "@client/core/loop/events" {
  interface Events {
    ":commands.palette/open": {
      readonly context?: { readonly "paragraph-id"?: ParagraphId; readonly selection?: FieldSelection };
    };
    ":commands.palette/close": { readonly "no-focus-recovery?"?: boolean };
    ":commands.palette/previous": null;
    ":commands.palette/next": null;
    ":commands.palette/run-index": { readonly idx: number };
    ":commands/run-selected": null;
    /** Opens the script that the query names, else lists the scripts. */
    ":commands.script/?open": null;
    ":commands.step/search-in-knowledge-base": Step;
    ":commands.step/open-project": Step & {
      readonly "event-fn": (project: { readonly id: string }) => AppEvent;
    };
    ":commands.step/open-snapshot": Step;
    ":commands.step/go-to-beat": null;
    ":commands.step/ai-edits": Step & { readonly mode: ":ai.edits.mode/branch" | ":ai.edits.mode/live" };
  }
}
