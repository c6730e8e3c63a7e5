import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import type { MouseEvent } from "react";
import { type Flag, useOpen } from "../overlays/open-flag";
import { classes } from "../styles/colors";

type SwitchProps = {
  readonly on: boolean;
  readonly disabled?: boolean | undefined;
  /** A click leaves the focus where it is, as beside the text it must. */
  readonly keepFocus?: boolean;
  readonly onClick: (click: MouseEvent) => void;
  /** For a label that names it. */
  readonly id?: string | undefined;
  readonly "aria-label"?: string | undefined;
  readonly "aria-labelledby"?: string | undefined;
};

export const Switch = ({ on, disabled, keepFocus, onClick, ...labels }: SwitchProps) => (
  <button
    {...labels}
    type="button"
    role="switch"
    aria-checked={on}
    disabled={disabled}
    className={classes("switch", on && "is-on")}
    onMouseDown={keepFocus ? (press) => press.preventDefault() : undefined}
    onClick={onClick}
  />
);

/** The switch as part of a control that is itself what one presses. */
export const SwitchMark = ({
  on,
  disabled,
}: {
  readonly on: boolean;
  readonly disabled?: boolean | undefined;
}) => <span className={classes("switch", on && "is-on", disabled && "o-40")} />;

type FlagSwitchProps = Omit<SwitchProps, "on" | "onClick"> & { readonly flag: Flag };

/** Shows a flag of the interface state and turns it. */
export function FlagSwitch({ flag, ...rest }: FlagSwitchProps) {
  const { dispatch } = useApp();
  return (
    <Switch
      {...rest}
      on={useOpen(flag)}
      onClick={(click) => {
        click.stopPropagation();
        dispatch(event(":ui/toggle", { flag }));
      }}
    />
  );
}
