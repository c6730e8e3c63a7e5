import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { keepCaret } from "@client/editing/toolbar/Tool";
import { opensContextPicker } from "@client/richtext/editor/input-handlers";
import type { KeyHandler } from "@client/richtext/field-props";
import { RichTextInput } from "@client/richtext/RichTextInput";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { classes } from "@client/ui/styles/colors";
import type { Paragraph } from "@model/document/paragraph";
import { isRichText } from "@model/document/rich-text";
import { useState } from "react";
import { QUESTION, QUESTION_FIELD } from "./question-events";

const orderPath = [":research-question"];

/** With nothing typed, and nothing of that to bring back, they mean the changes that were asked for here. */
const steps = new Map([
  ["Mod-Z", event(":undo")],
  ["Mod-Y", event(":redo")],
  ["Mod-S-Z", event(":redo")],
]);

export function QuestionInput({ note }: { readonly note: Paragraph }) {
  const { dispatch, text } = useApp();
  const value = useQuery(":ui/setting-value", QUESTION);
  const isRunning = Boolean(useQuery(":paragraph/edit-info", note.id)?.["ai/research?"]);
  const hasCaretInText = useQuery(":selection/focus-id");
  // It also comes back into view when the writer clicks into the note, and must not take the keyboard then.
  const [focusPos] = useState(hasCaretInText ? undefined : ({ offset: ":end" } as const));
  const isDraft = note["note-type"] === ":ai-draft";
  const ask = event(":research/next-question", { "note-id": note.id });
  const keys = new Map([
    ["Escape", event(":research/toggle")],
    ["Mod-r", event(":research/blur")],
    ["Mod-R", event(":research/blur")],
    ["Mod-Enter", ask],
  ]);
  const onKey: KeyHandler = (chord, _, view) => {
    if (!isRunning && opensContextPicker(chord, view, QUESTION_FIELD, dispatch)) return false;
    const isStep = isDraft && !view.state.doc.textContent;
    const bound = keys.get(chord) ?? (isStep ? steps.get(chord) : undefined);
    if (bound) dispatch(bound);
    return !bound;
  };
  return (
    <div className={classes("research-question", isRunning && "is-running")}>
      <RichTextInput
        id={QUESTION_FIELD}
        orderPath={orderPath}
        content={isRichText(value) ? value : undefined}
        placeholder={
          isDraft
            ? text("ai/request-changes", "Request changes...")
            : text("ai/write-question", "Write your question...")
        }
        focusPos={focusPos}
        disableKeys={isRunning}
        onKey={onKey}
        onTextChange={({ rt }) => dispatch(event(":ui/set-value", { setting: QUESTION, value: rt }))}
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only leaves the keyboard in the question */}
      <footer onMouseDown={keepCaret}>
        <PrimaryButton small icon=":ui/sparkle" loading={isRunning} onClick={ask}>
          {isDraft ? text("ai/edits", "Edits") : text("ai/ask-ai", "Ask AI")}
        </PrimaryButton>
      </footer>
    </div>
  );
}
