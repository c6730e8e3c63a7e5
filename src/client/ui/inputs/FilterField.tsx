import { useApp } from "@client/core/views/view";
import type { InputHTMLAttributes } from "react";
import { Icon } from "../icons/Icon";
import { useFocusOnce } from "../instance";
import { classes } from "../styles/colors";

type FilterFieldProps = InputHTMLAttributes<HTMLInputElement> & {
  readonly onText: (text: string) => void;
  /** The list that it filters. Without one it is a plain search field, as in a menu. */
  readonly listId?: string;
  /** The row that the arrows have reached. */
  readonly activeId: string | undefined;
  readonly isBelow?: boolean | undefined;
};

/** The field at the edge of a list. It takes the focus when it comes. */
export function FilterField({ activeId, isBelow, listId, onText, placeholder, ...input }: FilterFieldProps) {
  const { text } = useApp();
  const focusOnce = useFocusOnce<HTMLInputElement>({ preventScroll: true });
  const role = listId
    ? ({
        role: "combobox",
        "aria-expanded": true,
        "aria-controls": listId,
        "aria-autocomplete": "list",
      } as const)
    : { role: "searchbox" };
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: a click into the field must not close what holds it
    <label
      className={classes("filter-field", isBelow && "is-below")}
      onClick={(click) => click.stopPropagation()}
    >
      <Icon icon=":sidebar/search" color=":muted" size={16} />
      <input
        ref={focusOnce}
        className="bare-input"
        type="text"
        {...role}
        aria-label={text("ui/filter", "Filter")}
        aria-activedescendant={activeId}
        placeholder={placeholder ?? text("ui/filter-hint", "Filter...")}
        autoComplete="off"
        spellCheck={false}
        onChange={({ target }) => onText(target.value)}
        {...input}
      />
    </label>
  );
}
