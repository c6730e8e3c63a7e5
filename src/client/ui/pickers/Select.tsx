import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { equal, print } from "@model/data";
import { type CSSProperties, type ReactNode, useRef } from "react";
import { Icon, type IconId } from "../icons/Icon";
import { useInstanceId } from "../instance";
import type { Setting } from "../interface-state";
import { goToTyped, Listbox, type ListboxProps, listboxIdOf, type SelectEntry } from "../lists/Listbox";
import { type Flag, useOpen } from "../overlays/open-flag";
import { PopoverButton } from "../overlays/PopoverButton";
import { type Color, classes, themeColor } from "../styles/colors";

export type SelectProps = ListboxProps & {
  /** Shown when there is no current value. */
  readonly activeLabel?: ReactNode;
  readonly color?: Color | undefined;
  readonly align?: ":left" | ":right" | undefined;
  readonly disabled?: boolean | undefined;
  readonly noFrame?: boolean | undefined;
  readonly background?: Color | undefined;
  readonly hoverBackground?: Color | undefined;
  readonly icon?: IconId | undefined;
  readonly caretSize?: number | undefined;
  readonly triggerClass?: string | undefined;
  readonly useLegacy?: boolean | undefined;
  readonly className?: string | undefined;
  readonly style?: CSSProperties | undefined;
};

/** One value among entries, chosen from a list. */
export function Select(props: SelectProps) {
  const { activeValue, disabled, entries, noFrame } = props;
  const id = useInstanceId();
  const trigger = useRef<HTMLButtonElement>(null);
  const listboxId = listboxIdOf({ id, listboxId: props.listboxId });
  const flag: Flag = [":popover-btn", id];
  const isOpen = useOpen(flag);
  const hasValue = activeValue !== undefined && activeValue !== null;
  const position = hasValue ? entries.findIndex((entry) => equal(entry.value, activeValue)) : -1;
  const current = entries[position];
  const background = themeColor(props.background ?? "ui-off");
  const hover = themeColor(props.hoverBackground ?? "ui-off");
  return (
    <PopoverButton
      flag={flag}
      anchorPos={props.align === ":right" ? "bottom right" : "bottom left"}
      viewPos={props.align === ":right" ? "top right" : "top left"}
      triggerClass={classes("inline-flex mw-100", props.triggerClass)}
      matchWidth={props.matchWidth}
      useLegacy={props.useLegacy}
      disabled={disabled}
      preventOverflow
      fitAbove
      content={<Listbox {...props} listboxId={listboxId} />}
    >
      <button
        ref={trigger}
        type="button"
        role="combobox"
        disabled={disabled}
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        aria-controls={listboxId}
        aria-activedescendant={position < 0 || !isOpen ? undefined : `${listboxId}-option-${position}`}
        aria-label={props["aria-label"]}
        className={classes(
          "select-trigger",
          props.fontSize ?? "f7",
          noFrame ? "no-frame" : `bg-${background}`,
          props.className,
        )}
        style={{ "--trigger-hover": `var(--${hover})`, ...props.style } as CSSProperties}
        onKeyDown={(key) => {
          if (isOpen && goToTyped(document.getElementById(listboxId), key.nativeEvent)) key.preventDefault();
          // The arrows open a list that is closed, and lead into one that has no filter.
          if (key.key !== "ArrowDown" && key.key !== "ArrowUp") return;
          key.preventDefault();
          if (!isOpen) trigger.current?.click();
          else {
            const list = document.getElementById(listboxId);
            const row =
              list?.querySelector('[aria-selected="true"]') ??
              list?.querySelector('[role="option"]:not([aria-disabled])');
            if (row instanceof HTMLElement) row.focus();
          }
        }}
      >
        {current?.icon && (
          <Icon icon={current.icon} size={props.iconSize ?? 14} color={current.color ?? ":text"} />
        )}
        <span className={classes("truncate flex-g1", props.color && !disabled && themeColor(props.color))}>
          {hasValue ? current?.label : (props.activeLabel ?? props.noneLabel)}
        </span>
        <Icon
          icon={props.icon ?? ":caret/down"}
          size={props.caretSize ?? 12}
          color={disabled ? ":strong-muted" : ":muted"}
        />
      </button>
    </PopoverButton>
  );
}

type SegmentedChoiceProps = {
  readonly entries: readonly Pick<SelectEntry, "label" | "value" | "icon" | "icon-size">[];
  /** The interface value that holds the choice. */
  readonly flag?: Setting;
  readonly default?: unknown;
  readonly active?: unknown;
  /** Called with the choice, which is then not stored. */
  readonly onClick?: (value: unknown) => void;
  readonly small?: boolean;
  readonly shrink?: boolean;
  readonly "aria-label"?: string;
};

/** A row of joined buttons of which one is current. */
export function SegmentedChoice(props: SegmentedChoiceProps) {
  const { entries, flag, onClick, shrink, small } = props;
  const { dispatch } = useApp();
  const stored = useQuery(":ui/setting-value", flag ?? ":none");
  const current = props.active ?? (flag ? (stored ?? props.default) : undefined);
  const choose = (value: unknown) => {
    if (onClick) onClick(value);
    else if (flag) dispatch(event(":ui/set-value", { setting: flag, value }));
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame of its own
    <div
      role="group"
      aria-label={props["aria-label"]}
      className={classes(
        "segmented-choice",
        (small || shrink) && "is-narrow",
        small && "is-small",
        shrink && "is-shrunk",
      )}
    >
      {entries.map((entry) => {
        const isOn = current !== undefined && equal(entry.value, current);
        return (
          <button
            key={print(entry.value ?? null)}
            type="button"
            aria-pressed={isOn}
            className={isOn ? "is-on" : undefined}
            onClick={() => choose(entry.value)}
          >
            {entry.icon && <Icon icon={entry.icon} size={entry["icon-size"] ?? 20} noColor />}
            {entry.label}
          </button>
        );
      })}
    </div>
  );
}
