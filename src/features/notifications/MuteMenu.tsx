/*
 * Lets the reader mute notifications for a chosen length, from a moon button that opens a menu.
 * Both the button's icon and the menu's switch follow useMuted, which weighs the stored settings
 * against the clock. Each choice goes out as one event with a length, or with null to end the
 * mute, and the menu changes when the settings do.
 */
import { event } from "@client/core/loop/events";
import { useClock } from "@client/core/views/use-clock";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { Switch } from "@client/ui/inputs/Switch";
import { useOpen } from "@client/ui/overlays/open-flag";
import { Popover } from "@client/ui/overlays/Popover";
import { isMuted, type MuteLength, muteLength } from "@model/notifications/settings";
import { useId, useRef } from "react";

/**
 * The button and the popover share this flag, so one toggle event opens and closes the menu.
 */
const flag = ":notifications/mute-open?";

/**
 * A mute can run out without any change to the settings. The clock, asked for in steps of 30
 * seconds, brings the new render that notices it.
 */
export const useMuted = (): boolean =>
  isMuted(useQuery(":notifications/settings"), useClock(30_000).getTime());

function MuteMenu() {
  const { dispatch, text } = useApp();
  const isQuiet = useMuted();
  const chosen = muteLength(useQuery(":notifications/settings"));
  // An hour that has passed is no longer chosen.
  const length = isQuiet ? chosen : undefined;
  const id = useId();
  const title = text("notifications/mute", "Mute notifications");
  // Null ends the mute. The switch sends it when on, and so does a click on the length already
  // chosen; switching on means ":indefinite".
  const mute = (until: MuteLength | null) => dispatch(event(":notifications/set-mute", { until }));
  const lengths: readonly (readonly [MuteLength, string])[] = [
    [":indefinite", text("notifications/indefinite", "Indefinite")],
    [":close-app", text("notifications/until-next-evening", "Until app is closed")],
    [":one-hour", text("notifications/one-hour", "1 Hour")],
  ];
  return (
    <div className="menu mute-menu">
      <header>
        <label htmlFor={id}>{title}</label>
        <Switch
          id={id}
          on={isQuiet}
          aria-label={title}
          onClick={() => mute(isQuiet ? null : ":indefinite")}
        />
      </header>
      <p>{text("notifications/length", "Length")}</p>
      {lengths.map(([value, label]) => (
        <button
          key={value}
          type="button"
          className="list-row"
          aria-pressed={value === length}
          onClick={() => mute(value === length ? null : value)}
        >
          {label}
          {value === length && <Icon icon=":ui/check" size={14} color=":primary" className="ml-auto" />}
        </button>
      ))}
    </div>
  );
}

export function MuteButton() {
  const { text } = useApp();
  const button = useRef<HTMLButtonElement>(null);
  return (
    <>
      <IconButton
        ref={button}
        icon={useMuted() ? ":things/moon-fill" : ":things/moon"}
        size={20}
        aria-label={text("notifications/mute", "Mute notifications")}
        aria-haspopup="dialog"
        aria-expanded={useOpen(flag)}
        onClick={event(":ui/toggle", { flag })}
      />
      <Popover
        open={flag}
        anchor={button}
        anchorCorner="bottom left"
        popoverCorner="top left"
        useLegacy
        shadow
      >
        <MuteMenu />
      </Popover>
    </>
  );
}
