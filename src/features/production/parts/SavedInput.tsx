import { useQuery } from "@client/core/views/view";
import { ShownInput, ShownTextArea } from "@client/ui/inputs/ShownInput";
import { useTyped, useUnstored } from "@client/ui/inputs/use-typed";
import type { FocusEvent, KeyboardEvent } from "react";

type Props = {
  readonly label: string;
  readonly value: string;
  /** `before` is what the field showed until then: somebody else may have changed what is stored. */
  readonly onSave: (value: string, before: string) => void;
  readonly id?: string;
  readonly placeholder?: string;
  readonly isMultiline?: boolean;
  readonly isDisabled?: boolean | undefined;
};

/**
 * A field that saves what was typed when it is left, also when it goes away, and otherwise shows what is stored.
 * Give it a key that names what it belongs to.
 */
export function SavedInput({
  label,
  value,
  onSave,
  isMultiline,
  isDisabled,
  placeholder = label,
  id,
}: Props) {
  const mayWrite = useQuery(":write-access?");
  const { typed, setTyped, handOver } = useTyped(value);
  const { unstored, store } = useUnstored();
  const field = {
    id,
    placeholder,
    "aria-label": label,
    "data-stored": typed === undefined,
    value: typed ?? value,
    disabled: !mayWrite || isDisabled,
    autoComplete: "off",
    onChange({ target }: { readonly target: { readonly value: string } }) {
      const [text, before] = [target.value, typed ?? value];
      setTyped(text);
      unstored.current = text === value ? undefined : () => onSave(text, before);
      // Longer texts are saved as they are typed, so that a closed window loses none.
      if (isMultiline) store();
    },
    onBlur(left: FocusEvent) {
      store();
      // A text that is saved letter by letter stands there as it was typed.
      if (isMultiline) setTyped(undefined);
      else handOver(left);
    },
    onKeyDown(pressed: KeyboardEvent<HTMLElement>) {
      const leaves = pressed.key === "Escape" || (pressed.key === "Enter" && !isMultiline);
      if (!leaves) return;
      pressed.preventDefault();
      pressed.stopPropagation();
      pressed.currentTarget.blur();
    },
  };
  return isMultiline ? (
    <ShownTextArea {...field} className="field production-text" />
  ) : (
    <ShownInput {...field} maxLength={200} className="production-bare" />
  );
}
