import { type AppEvent, event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import type { ParagraphId } from "@model/document/rich-text";
import { useLayoutEffect, useRef } from "react";

type Props = {
  readonly id?: string;
  readonly value: string;
  readonly placeholder: string;
  readonly isEditable: boolean;
  readonly change: (name: string) => AppEvent;
  readonly className?: string;
  /** The card below it, in which Enter goes on. */
  readonly cardId?: ParagraphId;
};

/** Where a caret goes when the text changes around it. */
function caretAfter(before: string, after: string, caret: number): number {
  const isUntouched = before.slice(0, caret) === after.slice(0, caret);
  return isUntouched ? caret : Math.max(0, caret + after.length - before.length);
}

/** The name of an act, a sequence or a role. It follows co-writers and undo, and keeps its caret. */
export function NameInput({ id, value, placeholder, isEditable, change, className, cardId }: Props) {
  const { dispatch } = useApp();
  const input = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    const element = input.current;
    if (!element || element.value === value) return;
    const caret = caretAfter(element.value, value, element.selectionStart ?? 0);
    element.value = value;
    if (document.activeElement === element) element.setSelectionRange(caret, caret);
  });
  return (
    <input
      ref={input}
      id={id}
      className={classes("bare-input name-input", className)}
      placeholder={placeholder}
      aria-label={placeholder}
      disabled={!isEditable}
      // What Safari puts back when the writer returns to the page.
      defaultValue={value}
      autoComplete="off"
      // Except for who presses into it, the next letters take the place of the name.
      onFocus={({ target }) => target.matches(":active") || target.select()}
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
