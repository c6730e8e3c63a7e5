import { event } from "@client/core/loop/events";
import { formatDuration } from "@client/core/views/time-text";
import { useClock } from "@client/core/views/use-clock";
import { useApp, useQuery } from "@client/core/views/view";
import { placeOverEditor } from "@client/shell/places";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { OverlayLayer } from "@client/ui/overlays/OverlayLayer";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { type Sprint, shortValuesFlag } from "./sprint-events";

function BreakTime({ sprint }: { readonly sprint: Sprint }) {
  const { text } = useApp();
  useClock();
  const now = Date.now();
  const duration = (milliseconds: number) => formatDuration(Math.round(milliseconds / 1000));
  const left = (sprint["break-until"] ?? 0) - now;
  return left > 0
    ? text("target-mode/break-left", "You are on break for another ") + duration(left)
    : text("target-mode/break-passed", "You've been on break for ") +
        duration(now - (sprint["paused-at"] ?? now));
}

function BreakOffer() {
  const { text } = useApp();
  const offer = (label: string, seconds: number) => (
    <SecondaryButton onClick={event(":target-mode/take-break", { seconds })}>{label}</SecondaryButton>
  );
  return (
    <div className="relative flex gap2 mt3">
      {useOpen(shortValuesFlag) && offer("3s", 3)}
      {offer("5min", 300)}
      {offer("30min", 1800)}
      <SecondaryButton onClick={event(":target-mode/stop")}>{text("stop", "Stop")}</SecondaryButton>
    </div>
  );
}

/** It comes while somebody types, so it takes neither the keyboard nor a letter. */
function BreakOverlay() {
  const { dispatch, text } = useApp();
  const sprint = useQuery(":target-mode");
  const isDark = useQuery(":settings/dark?");
  if (!sprint?.["paused-at"]) return null;
  return (
    <OverlayLayer>
      <section
        aria-label={text("target-mode/break", "Break")}
        className={classes("break-overlay fade-in", !isDark && "dark-mode")}
        onMouseDown={(press) => press.preventDefault()}
      >
        <h2 aria-live={sprint["break-offer?"] ? "polite" : "off"}>
          {sprint["break-offer?"] ? (
            text("target-mode/take-a-break", "Take a break")
          ) : (
            <BreakTime sprint={sprint} />
          )}
        </h2>
        <button type="button" className="break-resume" onClick={() => dispatch(event(":target-mode/resume"))}>
          {text("target-mode/continue", "Click to continue writing")}
        </button>
        {sprint["break-offer?"] && <BreakOffer />}
      </section>
    </OverlayLayer>
  );
}

placeOverEditor(BreakOverlay);
