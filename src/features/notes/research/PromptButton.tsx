import type { AppEvent } from "@client/core/loop/events";
import { useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import type { ParagraphId } from "@model/document/rich-text";
import type { PromptKey } from "@model/notes/types";

type Props = {
  readonly noteId: ParagraphId;
  readonly promptKey: PromptKey;
  readonly label: string;
  readonly onClick: AppEvent;
};

/** Ticked while what it brought stands in the note. */
export function PromptButton({ noteId, promptKey, label, onClick }: Props) {
  const running = useQuery(":paragraph/edit-info", noteId)?.["ai/research?"];
  const isDone = useQuery(":notes/prompts-done", noteId)?.has(promptKey);
  const isRunning = running?.["prompt-key"] === promptKey;
  return (
    <SecondaryButton
      small
      disabled={Boolean(running)}
      icon={isRunning ? ":ui/spinner" : isDone ? ":ui/check" : undefined}
      iconOpts={{ size: 12, ...(!isRunning && { color: ":green-80" }) }}
      spinningIcon={isRunning}
      onClick={onClick}
    >
      {label}
    </SecondaryButton>
  );
}
