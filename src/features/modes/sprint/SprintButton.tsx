import { type AppEvent, event } from "@client/core/loop/events";
import { formatDuration } from "@client/core/views/time-text";
import { useClock } from "@client/core/views/use-clock";
import { useApp, useQuery } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Switch } from "@client/ui/inputs/Switch";
import { useOpen } from "@client/ui/overlays/open-flag";
import { Popover } from "@client/ui/overlays/Popover";
import { classes } from "@client/ui/styles/colors";
import { useRef } from "react";
import { noNagSetting, type Sprint, secondsLeft, shortValuesFlag } from "./sprint-events";

type Props = { readonly sprint: Sprint };

const togglePanel = event(":target-mode/toggle-panel");

type GoalsProps = {
  readonly label: string;
  readonly goals: readonly number[];
  readonly chosen: number | null | undefined;
  readonly start: (goal: number) => AppEvent;
};

const Goals = ({ label, goals, chosen, start }: GoalsProps) => (
  <section aria-label={label} className="sprint-goals">
    <h3>{label}</h3>
    {goals.map((goal) => (
      <SecondaryButton
        key={goal}
        small
        active={goal === chosen}
        aria-pressed={goal === chosen}
        onClick={start(goal)}
      >
        {goal}
      </SecondaryButton>
    ))}
  </section>
);

function NagSwitch() {
  const { dispatch, text } = useApp();
  return (
    <div className="flex-bc gap2">
      <label htmlFor="target-nag-me-button">{text("target-mode/nag", "Nag me when I don't write")}</label>
      <Switch
        id="target-nag-me-button"
        on={!useQuery(":settings/value", noNagSetting)}
        onClick={() => dispatch(event(":target-mode/toggle-nag"))}
      />
    </div>
  );
}

function SprintPanel({ sprint }: Props) {
  const { text } = useApp();
  const hasShortValues = useOpen(shortValuesFlag);
  const isRunning = sprint["running?"];
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press leaves the keyboard in the text
    <div className="panel sprint-panel" onMouseDown={(press) => press.preventDefault()}>
      <div id="target-goals" className="flex-col gap2">
        <Goals
          label={text("target-mode/words", "Words")}
          goals={[...(hasShortValues ? [3] : []), 100, 250, 500, 1000, 2000]}
          chosen={sprint["set-words"]}
          start={(words) => event(":target-mode/start", { words })}
        />
        <Goals
          label={text("target-mode/minutes", "Minutes")}
          goals={[...(hasShortValues ? [0.05] : []), 10, 25, 60, 90, 120]}
          chosen={isRunning ? (sprint["set-seconds"] ?? 0) / 60 : undefined}
          start={(minutes) => event(":target-mode/start", { seconds: 60 * minutes })}
        />
      </div>
      <div className="flex gap2">
        <SecondaryButton
          small
          icon=":control/pause"
          disabled={!isRunning || Boolean(sprint["set-words"] || sprint["paused-at"])}
          onClick={event(":target-mode/pause")}
        >
          {text("pause", "Pause")}
        </SecondaryButton>
        <SecondaryButton
          small
          id="target-stop-button"
          icon=":control/stop"
          disabled={!isRunning}
          onClick={event(":target-mode/stop")}
        >
          {text("stop", "Stop")}
        </SecondaryButton>
      </div>
      {useQuery(":env-info")?.["desktop?"] && <NagSwitch />}
    </div>
  );
}

/** The only view that is drawn each second. */
function TimeLeft({ sprint }: Props) {
  useClock();
  return formatDuration(Math.round(secondsLeft(sprint, Date.now())));
}

function Counter({ sprint }: Props) {
  const { dispatch, text } = useApp();
  return (
    <button
      type="button"
      title={text("target-mode/sprint-timer", "Sprint timer")}
      className={classes("sprint-counter", sprint["counter?"] && "is-shown", sprint["open?"] && "o-0")}
      onMouseDown={(press) => press.preventDefault()}
      onClick={() => dispatch(togglePanel)}
    >
      {sprint["set-words"] ? sprint.words : <TimeLeft sprint={sprint} />}
    </button>
  );
}

function SprintButton() {
  const { text } = useApp();
  const sprint = useQuery(":target-mode") ?? {};
  const anchor = useRef<HTMLDivElement>(null);
  const mayWrite = useQuery(":write-access?");
  const tour = useQuery(":skills/current");
  if (useQuery(":system/ios?") || !mayWrite) return null;
  return (
    <div
      id="sprint-button"
      ref={anchor}
      className={classes(
        "sprint-button",
        sprint["running?"] && "is-running",
        (sprint["running?"] || tour) && "is-kept",
      )}
    >
      {sprint["paused-at"] && (
        <IconButton
          keepFocus
          icon=":control/play"
          aria-label={text("resume", "Resume")}
          onClick={event(":target-mode/resume")}
        />
      )}
      {sprint["running?"] ? (
        <Counter sprint={sprint} />
      ) : (
        <IconButton
          keepFocus
          icon=":ui/timer"
          color={sprint["open?"] ? ":primary" : undefined}
          aria-haspopup="dialog"
          aria-expanded={Boolean(sprint["open?"])}
          tooltip={{ label: text("target-mode/sprint-timer", "Sprint timer"), placement: ":left" }}
          onClick={togglePanel}
        />
      )}
      <Popover
        open={sprint["open?"]}
        anchor={anchor}
        anchorCorner="top right"
        popoverCorner="bottom right"
        offset={[0, -8]}
        shadowEvent={togglePanel}
      >
        <SprintPanel sprint={sprint} />
      </Popover>
    </div>
  );
}

placeView("modes/sprint-button", SprintButton);
