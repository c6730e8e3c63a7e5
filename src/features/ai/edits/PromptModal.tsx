import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { useForm } from "@client/ui/forms";
import { Icon } from "@client/ui/icons/Icon";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { Modal } from "@client/ui/overlays/Modal";
import { SaveButton } from "@client/ui/overlays/SaveButton";
import { aiEditPrompts } from "@model/ai/edit-prompts";
import { nameOfBeat } from "@model/document/paragraph-text";
import { form, modalFlag } from "./edit-events";

const close = event(":ai.edits/close-prompt-modal");
const offered = aiEditPrompts.filter((prompt) => prompt.id !== ":inline-instructions");

function Choice() {
  const { dispatch, text } = useApp();
  const choice = useForm(form);
  const beat = useQuery(":paragraph-raw", choice?.["beat-id"] ?? "");
  if (!choice) return null;
  const ids = choice["prompt-ids"] ?? [];
  const isLive = choice.mode === ":ai.edits.mode/live";
  const lacksGuide = ids.includes(":style-guide") && !choice["style-guide?"];
  return (
    <div className="ai-edits-modal">
      {beat && (
        <p className="muted f7 truncate">
          {text("ai-edits/scope", "Only editing ")}
          <b>{nameOfBeat(beat) || text("untitled", "Untitled")}</b>
        </p>
      )}
      <h2 id="ai-edits-title">{text("ai-edits/choose", "Choose editor")}</h2>
      {isLive && (
        <div className="ai-box is-info">
          <Icon icon=":phosphor/sparkle" size={20} color="ai-mark" />
          <p>
            <b>{text("ai-edits/live", "AI Editor Agent")}</b>
            <br />
            {text("ai-edits/live-info", "Your writing will be edited live by an AI agent.")}{" "}
            {text("ai-edits/live-finish", "Click the button again to finalize and review changes.")}
          </p>
        </div>
      )}
      <div className="ai-editors">
        {offered.map(({ id, label, description, icon, color }) => {
          const number = ids.indexOf(id) + 1;
          const toggle = event(":ai.edits/toggle-prompt", { "prompt-id": id, "on?": number === 0 });
          return (
            <button key={id} type="button" aria-pressed={number > 0} onClick={() => dispatch(toggle)}>
              <span>
                <Icon icon={icon} size={16} color={color} />
                <b>{text(`ai-edits/${id.slice(1)}`, label)}</b>
                {number > 0 && (
                  <span className="ai-editor-number">
                    <Icon icon=":phosphor/check" size={12} noColor />
                    {number}
                  </span>
                )}
              </span>
              <small>{text(`ai-edits/${id.slice(1)}-description`, description)}</small>
            </button>
          );
        })}
      </div>
      <DialogButtons>
        <SaveButton disabled={ids.length === 0 || lacksGuide} onClick={event(":ai.edits/run-prompt", choice)}>
          {isLive ? text("ai-edits/activate", "Activate") : text("ai.drafts/start-edits", "Start AI edits")}
        </SaveButton>
        {lacksGuide && (
          <SecondaryButton onClick={event(":ai.edits/create-style-guide")}>
            {text("ai-edits/create-style-guide", "Create style guide")}
          </SecondaryButton>
        )}
        <SecondaryButton onClick={close}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}

export const PromptModal = () => (
  <Modal open={modalFlag} shadowEvent={close} aria-labelledby="ai-edits-title">
    <Choice />
  </Modal>
);
