import type { KeyboardEvent } from "react";

/**
 * For a picker that a sign opened in the middle of typing, as in "and / or". A space right after the sign, or
 * Escape, means that the writer was just writing: `leave` gets what they typed, to put it into their text.
 */
export const onTypedPast = (leave: (typed: string) => void) => (key: KeyboardEvent) => {
  if (!(key.target instanceof HTMLInputElement)) return;
  const { value } = key.target;
  if (key.key !== (value === "" ? " " : "Escape")) return;
  key.preventDefault();
  key.stopPropagation();
  leave(value || " ");
};
