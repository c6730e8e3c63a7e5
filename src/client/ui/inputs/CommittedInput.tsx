import type { InputHTMLAttributes } from "react";
import { classes } from "../styles/colors";
import { ShownInput } from "./ShownInput";
import { useTyped } from "./use-typed";

type CommittedInputProps = Omit<
  InputHTMLAttributes<HTMLInputElement>,
  "value" | "defaultValue" | "onChange" | "onBlur"
> & {
  /** What is stored. */
  readonly value: string;
  readonly onCommit: (typed: string) => void;
};

/**
 * Shows a stored text, which may change under it, until somebody types. Leaving the field, also by Enter or Escape,
 * hands over what was typed; passing through it hands over nothing.
 */
export function CommittedInput({ value, onCommit, className, ...input }: CommittedInputProps) {
  const { typed, setTyped, handOver } = useTyped(value);
  return (
    <ShownInput
      {...input}
      className={classes("field", className)}
      data-stored={typed === undefined}
      value={typed ?? value}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={(left) => {
        const text = handOver(left);
        if (text !== undefined) onCommit(text);
      }}
      onKeyDown={(key) => {
        if (key.key !== "Enter" && key.key !== "Escape") return;
        key.preventDefault();
        key.stopPropagation();
        key.currentTarget.blur();
      }}
    />
  );
}
