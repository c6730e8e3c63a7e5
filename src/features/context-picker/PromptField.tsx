import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { opensContextPicker } from "@client/richtext/editor/input-handlers";
import type { KeyHandler } from "@client/richtext/field-props";
import { RichTextInput } from "@client/richtext/RichTextInput";
import type { Keyword } from "@model/data";
import { isRichText } from "@model/document/rich-text";
import type { HTMLAttributes, SyntheticEvent } from "react";
import "./prompt-field.css";

type Props = {
  readonly id: string;
  /** The interface value that holds its text. */
  readonly setting: Keyword;
  readonly placeholder: string;
  /** What Enter does in place of a new line. */
  readonly submit?: AppEvent;
  /** Takes no keys but Tab. */
  readonly isLocked?: boolean;
};

function swallow(input: SyntheticEvent): void {
  input.preventDefault();
  input.stopPropagation();
}

const locked: HTMLAttributes<HTMLDivElement> = {
  "aria-busy": true,
  onKeyDownCapture: (key) => key.key === "Tab" || key.key === "Escape" || swallow(key),
  onPasteCapture: swallow,
};

/** What the writer tells the assistant. A "/" offers notes, beats and the script to refer to. */
export function PromptField({ id, setting, placeholder, submit, isLocked }: Props) {
  const { dispatch } = useApp();
  const value = useQuery(":ui/setting-value", setting);
  const onKey: KeyHandler = (chord, _, view) => {
    if (submit && (chord === "Enter" || chord === "Mod-Enter")) {
      dispatch(submit);
      return false;
    }
    return !opensContextPicker(chord, view, id, dispatch);
  };
  return (
    <div id={`ai-${id}-input`} className="prompt-field" {...(isLocked && locked)}>
      <RichTextInput
        id={id}
        orderPath={[setting]}
        content={isRichText(value) ? value : undefined}
        placeholder={placeholder}
        onKey={onKey}
        onTextChange={({ rt }) => dispatch(event(":ui/set-value", { setting, value: rt }))}
      />
    </div>
  );
}
