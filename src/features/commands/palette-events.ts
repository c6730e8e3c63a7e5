import type { FieldSelection } from "@client/richtext/commands";
import type { PaletteStep, StepWords } from "@client/shell/palette-steps";
import type { ParagraphId } from "@model/document/rich-text";

/** A second list in the palette, from which the object of a command is chosen. */
type Step = { readonly "step-info": StepWords };

declare module "@client/core/loop/events" {
  interface Events {
    ":commands.palette/open": {
      readonly context?: { readonly "paragraph-id"?: ParagraphId; readonly selection?: FieldSelection };
      readonly step?: PaletteStep;
      readonly "input-string"?: string;
    };
    ":commands.palette/close": { readonly "no-focus-recovery?"?: boolean };
    ":commands.palette/previous": null;
    ":commands.palette/next": null;
    ":commands.palette/run-index": { readonly idx: number };
    ":commands/run-selected": null;
    /** Opens the script that the query names, else lists the scripts. */
    ":commands.script/?open": null;
    ":commands.step/search-in-knowledge-base": Step & { readonly typed?: string };
    ":commands.step/open-project": Step;
    ":commands.step/open-snapshot": Step;
    ":commands.step/go-to-beat": null;
    ":commands.step/text-colors": Step & { readonly mark: "highlight" | "text-color" };
    ":commands.step/ai-edits": Step & { readonly mode: ":ai.edits.mode/branch" | ":ai.edits.mode/live" };
  }
}
