import { type KeyboardEvent, type SyntheticEvent, useRef } from "react";

/** Whether a number was typed and not searched for, as in "Scene #12 drags", since none of the choices begins so. */
export const isTypedNumber = (typed: string, labels: readonly string[]): boolean =>
  /^\d+[a-z]?[\s,.;:!?)]/i.test(typed) && !labels.some((label) => label.startsWith(typed));

/**
 * For a picker that a sign opened in the middle of typing, as in "and / or". A space right after the sign, Escape, or a
 * press beside it, means that the writer was just writing: `leave` gets what they typed, to put it into their text.
 * `isNumber` may tell a number and the sign behind it from a search, as in "#12 drags".
 */
export function useTypedPast(leave: (typed: string) => void, isNumber?: (typed: string) => boolean) {
  const holder = useRef<HTMLDivElement>(null);
  return {
    /** For the element around the picker. */
    holding: {
      ref: holder,
      onKeyDownCapture(key: KeyboardEvent) {
        if (!(key.target instanceof HTMLInputElement)) return;
        const { value } = key.target;
        // A plain Enter chooses.
        const isSending = key.key === "Enter" && (key.ctrlKey || key.metaKey);
        const isLeaving =
          key.key === (value === "" ? " " : "Escape") || (isSending && isNumber?.(`${value} `));
        if (!isLeaving) return;
        key.preventDefault();
        key.stopPropagation();
        leave(value || " ");
      },
      // Android's keyboards don't name the key.
      onInputCapture({ target }: SyntheticEvent) {
        if (!(target instanceof HTMLInputElement)) return;
        const { value } = target;
        if (value.startsWith(" ") || isNumber?.(value)) leave(value);
      },
    },
    pressedBeside: () => leave(holder.current?.querySelector("input")?.value ?? ""),
  };
}
