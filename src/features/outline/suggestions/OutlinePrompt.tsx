/*
 * Shows the form in which a writer types an idea and a target length for a first outline. Both
 * fields are bound to settings named after the open draft, so the buttons pass no values along:
 * the start event reads the same settings from the state. The create button shows as loading while
 * an outline for this draft is awaited, and Cancel stays usable in that time.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { TextInput } from "@client/ui/inputs/TextInput";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { SaveButton } from "@client/ui/overlays/SaveButton";
import { PromptField } from "@features/context-picker/PromptField";
import { FIRST_LENGTH, outlineFields } from "./suggestion-events";

/** Asks the assistant for a first outline. */
export function OutlinePrompt() {
  const { text } = useApp();
  const isRunning = useQuery(":ai.outlining/running?");
  // For draft "d" the names are ":ai-outline-idea/d" and ":ai-outline-length/d". The first is also
  // the key of the outer element, so that another draft gets newly mounted fields.
  const fields = outlineFields(useQuery(":edited-draft/id") ?? "");
  // Anything but a string, such as a setting not made yet, shows FIRST_LENGTH, which the start
  // handler also falls back on when the setting is missing.
  const length = useQuery(":ui/setting-value", fields.length);
  const lengthLabel = text("ai.outlining/length", "Target length");
  return (
    <div className="outline-prompt" key={fields.idea}>
      <h3 className="field-label">{text("ai.outlining/idea-label", "What do you want to write about?")}</h3>
      <PromptField
        id="outlining-ai"
        setting={fields.idea}
        placeholder={text("ai.outlining/idea", "Your idea...")}
      />
      <p>
        {text(
          "ai.outlining/example",
          "An essay that follows a coffee bean, from planting its tree to becoming a cup of coffee, written for first grade elementary school students.",
        )}
      </p>
      <TextInput
        setting={fields.length}
        defaultValue={typeof length === "string" ? length : FIRST_LENGTH}
        placeholder={lengthLabel}
        aria-label={lengthLabel}
      />
      <p>
        {text(
          "ai.outlining/length-hint",
          "E.g. 'a short blog post (1000 words)', 'an essay (5000 words)', 'the definitive guide (600 page book)'",
        )}
      </p>
      <DialogButtons>
        <SaveButton loading={isRunning} onClick={event(":ai.outlining/start")}>
          {text("ai.outlining/create", "Create outline draft")}
        </SaveButton>
        <SecondaryButton onClick={event(":ai.outlining/cancel")}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}
