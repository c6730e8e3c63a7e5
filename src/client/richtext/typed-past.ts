import { type KeyboardEvent, type SyntheticEvent, useRef } from "react";

/**
 * For a picker that a sign opened in the middle of typing, as in "and / or". A space right after the sign, Escape, or a
 * press beside it, means that the writer was just writing: `leave` gets what they typed, to put it into their text.
 */
export function useTypedPast(leave: (typed: string) => void) {
  const holder = useRef<HTMLDivElement>(null);
  return {
    /** For the element around the picker. */
    holding: {
      ref: holder,
      onKeyDownCapture(key: KeyboardEvent) {
        if (!(key.target instanceof HTMLInputElement)) return;
        const { value } = key.target;
        if (key.key !== (value === "" ? " " : "Escape")) return;
        key.preventDefault();
        key.stopPropagation();
        leave(value || " ");
      },
      // Android's keyboards don't name the key.
      onInputCapture({ target }: SyntheticEvent) {
        if (target instanceof HTMLInputElement && target.value.startsWith(" ")) leave(target.value);
      },
    },
    pressedBeside: () => leave(holder.current?.querySelector("input")?.value ?? ""),
  };
}
