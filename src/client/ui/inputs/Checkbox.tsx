import type { AppEvent } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { type Keyword, setOf, type ValueSet } from "@model/data";
import { capitalised } from "@model/document/text-patterns";
import type { MouseEvent, ReactNode } from "react";
import { IconButton } from "../buttons/IconButton";
import { type Color, classes, themeColor } from "../styles/colors";

export type CheckStatus = ":checked" | ":partly-checked" | ":unchecked";

type CheckboxProps = {
  readonly status?: CheckStatus | undefined;
  readonly onClick?: ((click: MouseEvent) => void) | undefined;
  readonly id?: string | undefined;
  /** The length of an edge. */
  readonly size?: string | undefined;
  readonly color?: Color | undefined;
  readonly className?: string | undefined;
  readonly disabled?: boolean | undefined;
  readonly "aria-label"?: string | undefined;
  readonly "aria-labelledby"?: string | undefined;
};

const marks = { ":checked": "M5 12.5l4.5 4.5l9.5 -10", ":partly-checked": "M6 12h12" } as const;

type Look = Pick<CheckboxProps, "status" | "color" | "size" | "className">;

const lookOf = ({ status = ":unchecked", color, size, className }: Look) => ({
  className: classes(
    "checkbox",
    status === ":checked" && "is-checked",
    color && `b--${themeColor(color)}`,
    color && status === ":checked" && `bg-${themeColor(color)}`,
    className,
  ),
  style: size ? { width: size, height: size } : undefined,
  children: status !== ":unchecked" && (
    <svg
      className="icon"
      viewBox="0 0 24 24"
      width="80%"
      height="80%"
      style={{ strokeWidth: 3 }}
      aria-hidden="true"
    >
      <path d={marks[status]} />
    </svg>
  ),
});

/** Works also outside the application's context. */
export const Checkbox = ({ status, color, size, className, ...button }: CheckboxProps) => (
  // biome-ignore lint/a11y/useSemanticElements: the box has a look and a third state of its own
  <button
    {...button}
    {...lookOf({ status, color, size, className })}
    type="button"
    role="checkbox"
    aria-checked={status === ":partly-checked" ? "mixed" : status === ":checked"}
  />
);

/** The box as part of a row that is itself what one presses. */
export const CheckMark = (look: Look) => <span {...lookOf(look)} />;

type CheckboxGroupProps = {
  readonly parentLabel: Keyword;
  readonly checked: ValueSet<Keyword>;
  readonly toggles: readonly { readonly label: Keyword; readonly description: ReactNode }[];
  /** The children are folded away. */
  readonly hidden?: boolean;
  readonly onToggle: (parent: Keyword, children: ValueSet<Keyword>, isChecked: boolean) => AppEvent;
  /** Is told whether the children were shown before the click. */
  readonly onCollapse: (parent: Keyword, isShown: boolean) => AppEvent;
};

const name = (label: Keyword) => label.slice(label.lastIndexOf("/") + 1).replace(/^:/, "");

/** Several boxes under one that stands for all of them. */
export function CheckboxGroup(props: CheckboxGroupProps) {
  const { checked, hidden, onCollapse, onToggle, parentLabel, toggles } = props;
  const { dispatch, text } = useApp();
  const children = setOf(toggles.map(({ label }) => label));
  const isComplete = checked.size === children.size && [...children].every((label) => checked.has(label));
  const status = isComplete ? ":checked" : checked.size > 0 ? ":partly-checked" : ":unchecked";
  const id = name(parentLabel);
  return (
    <div className="flex-col gap2">
      <Row
        id={id}
        status={status}
        onToggle={() => dispatch(onToggle(parentLabel, children, status === ":unchecked"))}
        end={
          <IconButton
            icon={hidden ? ":phosphor/caret-right" : ":phosphor/caret-down"}
            size={10}
            small
            aria-label={hidden ? text("ui/show", "Show") : text("ui/hide", "Hide")}
            aria-expanded={!hidden}
            onClick={() => dispatch(onCollapse(parentLabel, !hidden))}
          />
        }
      >
        <span className="semibold">{capitalised(id)}</span>
      </Row>
      {!hidden &&
        toggles.map(({ label, description }) => {
          const isChecked = checked.has(label);
          const rowId = `${id}-${name(label)}`;
          return (
            <div key={rowId} className="pl3p5">
              <Row
                id={rowId}
                status={isChecked ? ":checked" : ":unchecked"}
                onToggle={() => dispatch(onToggle(parentLabel, setOf([label]), !isChecked))}
              >
                {description}
              </Row>
            </div>
          );
        })}
    </div>
  );
}

type RowProps = {
  readonly id: string;
  readonly status: CheckStatus;
  readonly onToggle: () => void;
  readonly children: ReactNode;
  readonly end?: ReactNode;
};

/** Row, label and box all answer to a click, and one click turns the box once. */
const Row = ({ id, status, onToggle, children, end }: RowProps) => (
  // biome-ignore lint/a11y: the box is what the keyboard reaches
  <div
    className="flex-c gap2 f7 pointer"
    onClick={(click) => {
      click.stopPropagation();
      // The label would press the box as well.
      click.preventDefault();
      onToggle();
    }}
  >
    <Checkbox id={id} status={status} />
    <label htmlFor={id} className="flex-g1 pointer">
      {children}
    </label>
    {end}
  </div>
);
