import { type AppEvent, event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { ShownInput } from "@client/ui/inputs/ShownInput";
import { classes } from "@client/ui/styles/colors";
import type { ParagraphId } from "@model/document/rich-text";
import { carriedCaret } from "./name-follows";

type Props = {
  readonly id?: string;
  readonly value: string;
  readonly placeholder: string;
  readonly isEditable: boolean;
  readonly change: (name: string) => AppEvent;
  readonly className?: string;
  /** The card below it, in which Enter goes on. */
  readonly cardId?: ParagraphId;
  readonly onFocusChange?: (hasFocus: boolean) => void;
};

/** The name of an act, a sequence or a role. It follows co-writers and undo, and keeps its caret. */
export function NameInput({ id, value, placeholder, isEditable, change, className, cardId, ...more }: Props) {
  const { dispatch } = useApp();
  return (
    <ShownInput
      id={id}
      className={classes("bare-input name-input", className)}
      placeholder={placeholder}
      aria-label={placeholder}
      disabled={!isEditable}
      value={value}
      data-stored
      // Except for who presses into it, the next letters take the place of the name.
      onBlur={() => more.onFocusChange?.(false)}
      onFocus={({ target }) => {
        more.onFocusChange?.(true);
        const caret = carriedCaret(target.id);
        if (caret) target.setSelectionRange(caret[1], caret[2]);
        else if (!target.matches(":active")) target.select();
      }}
      onChange={({ target }) => dispatch(change(target.value))}
      onKeyDown={(pressed) => {
        if (pressed.key !== "Enter") return;
        if (!cardId) return pressed.currentTarget.blur();
        pressed.preventDefault();
        dispatch(event(":outline/open-card", { "card-id": cardId }));
      }}
    />
  );
}
