import type { CSSProperties, ReactNode, Ref } from "react";
import { classes } from "../styles/colors";

export const optionId = (listId: string, position: number | undefined): string | undefined =>
  position === undefined ? undefined : `${listId}-option-${position}`;

type ListProps = {
  readonly ref: Ref<HTMLDivElement>;
  readonly id: string;
  readonly label?: string | undefined;
  readonly style?: CSSProperties | undefined;
  readonly children: ReactNode;
};

/** The list under a field that keeps the focus, also while one of the rows is pressed. */
export const OptionList = ({ ref, id, label, style, children }: ListProps) => (
  <div
    ref={ref}
    id={id}
    role="listbox"
    aria-label={label}
    tabIndex={-1}
    className="listbox mv1 maxh-16 overflow-y-auto"
    style={style}
    onMouseDown={(press) => press.preventDefault()}
  >
    {children}
  </div>
);

type RowProps = {
  readonly listId: string;
  readonly position: number;
  readonly isActive: boolean;
  readonly onPick: () => void;
  readonly children: ReactNode;
};

export const OptionRow = ({ listId, position, isActive, onPick, children }: RowProps) => (
  // biome-ignore lint/a11y/useKeyWithClickEvents: the field handles the keys
  <div
    id={optionId(listId, position)}
    data-row={position}
    role="option"
    tabIndex={-1}
    aria-selected={isActive}
    className={classes("list-row", isActive && "is-selected ui-select--active")}
    onClick={(click) => {
      click.preventDefault();
      click.stopPropagation();
      onPick();
    }}
  >
    {children}
  </div>
);
