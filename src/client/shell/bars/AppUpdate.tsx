/*
 * Shows one of two things in the bar, or nothing. A finished update gives a pill that leads to the
 * dialog; a running one gives a progress ring that can be closed, but only if the writer asked for
 * the check.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { ColorPill } from "@client/ui/displays/Pill";
import { ProgressRing } from "@client/ui/displays/Progress";
import type { MouseEvent } from "react";

/**
 * The query for dismissal and the close button's event must name the same item, so both take it
 * from here.
 */
const progressId = ":app-update/progress";

/** A new version of the desktop app: that it is ready, or how far the download is that the writer asked for. */
export function AppUpdate() {
  const { dispatch, text } = useApp();
  const update = useQuery(":app-update");
  const isDismissed = useQuery(":ui/seen?", progressId);
  if (update?.["ready?"]) {
    // A click with Cmd or Ctrl held hides the pill instead of opening the dialog.
    const choose = ({ metaKey, ctrlKey }: MouseEvent) =>
      dispatch(event(metaKey || ctrlKey ? ":app.updates/hide-ready" : ":app.updates/show-dialog"));
    return (
      <ColorPill color="blue" hover className="flex-s0 ml2 pv1 ph2" onClick={choose}>
        {text("update/available", "Update available")}
      </ColorPill>
    );
  }
  // Cut to whole percents: 0.9 becomes 0 and shows nothing yet, while 42.7 becomes 42 and fills
  // 0.42 of the ring.
  const percent = Math.trunc(update?.percent ?? 0);
  if (!update?.["user-check?"] || update["forced?"] || isDismissed || percent <= 0) return null;
  return (
    <div className="flex-c flex-s0 gap2 ml2 f7 muted">
      <ProgressRing fraction={percent / 100} radius={9} noText />
      {text("update/updating", "Updating...")}
      <IconButton
        icon=":ui/close"
        size={14}
        small
        keepFocus
        aria-label={text("close", "Close")}
        onClick={event(":desk/dismiss", { item: progressId })}
      />
    </div>
  );
}
