import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { type Action, useAction } from "@client/ui/buttons/action";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import type { KeyboardEvent } from "react";
import { panelFlag } from "./modal-events";
import "./settings.css";

type ListEntryProps = {
  readonly label: string;
  readonly icon: IconId;
  readonly onClick: Action<void>;
  readonly isCurrent?: boolean;
  /** Does something in place of showing something. */
  readonly isQuiet?: boolean;
  readonly className?: string;
};

/** A row of the list beside a dialog's panel. */
export function ListEntry({ label, icon, onClick, isCurrent, isQuiet, className }: ListEntryProps) {
  const run = useAction();
  return (
    <button
      type="button"
      aria-current={isCurrent ? "page" : undefined}
      className={classes("settings-entry", isQuiet && "is-quiet", className)}
      onClick={() => run(onClick, undefined)}
    >
      <Icon icon={icon} size={16} noColor />
      <span className="truncate">{label}</span>
    </button>
  );
}

/** An entry of the settings that leads to a panel, also in a narrow window. */
export function SettingsEntry({ onClick, ...entry }: ListEntryProps) {
  const { dispatch } = useApp();
  const run = useAction();
  const open = () => {
    run(onClick, undefined);
    dispatch(event(":ui/toggle-on", { flag: panelFlag }));
  };
  return <ListEntry {...entry} onClick={open} />;
}

/** A key handler that moves the focus through the buttons inside its element, round the ends. */
export const arrowKeys = (back: string, forward: string) => (key: KeyboardEvent<HTMLElement>) => {
  if (key.key !== back && key.key !== forward) return;
  key.preventDefault();
  const buttons = [...key.currentTarget.querySelectorAll("button")];
  const from = buttons.findIndex((button) => button.matches(":focus"));
  buttons.at((from + (key.key === forward ? 1 : -1)) % buttons.length)?.focus();
};
