import { isOnlyAway } from "@client/core/window/leaving";
import { type InputHTMLAttributes, useState } from "react";
import { classes } from "../styles/colors";
import { ShownInput } from "./ShownInput";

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
  const [typed, setTyped] = useState<string>();
  const [handedOver, setHandedOver] = useState<string>();
  const keep = (text: string | undefined) => {
    setTyped(text);
    setHandedOver(text);
  };
  // Stored as it was typed, it follows co-writers again, however long its writer stays away.
  if (typed !== undefined && typed === handedOver && typed === value) keep(undefined);
  return (
    <ShownInput
      {...input}
      className={classes("field", className)}
      data-stored={typed === undefined}
      value={typed ?? value}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={({ target }) => {
        if (typed !== undefined && typed !== (handedOver ?? value)) onCommit(typed);
        keep(isOnlyAway(target) ? typed : undefined);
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
