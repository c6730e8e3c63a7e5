/*
 * Turns the facts about the connection into one status and shows it, either as a button in the bar
 * or as a short warning. Both components call the same hook, which watches the facts and keeps the
 * latest status in state. The button also announces going offline and coming back, and a click on
 * it acts on the connection.
 */
import { event } from "@client/core/loop/events";
import { question } from "@client/core/views/queries";
import { type Reference, useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { OverlayLayer } from "@client/ui/overlays/OverlayLayer";
import { useOpen } from "@client/ui/overlays/open-flag";
import { Tooltip } from "@client/ui/overlays/Tooltip";
import { useHeard } from "@client/ui/overlays/use-heard";
import { type MouseEvent, useLayoutEffect, useState } from "react";
import { ConnectionMonitor, monitorFlag } from "./ConnectionMonitor";
import { type SyncFacts, type SyncStatus, watchSyncStatus } from "./sync-status";

function useSyncStatus(): SyncStatus {
  // Safe: that is the answer of this query.
  const facts = useApp().subscribe(question(":sync-status/facts")) as Reference<SyncFacts>;
  // Starts as ":historic", for which neither component draws anything, so no wrong state flashes
  // up before the first report.
  const [status, setStatus] = useState<SyncStatus>(":historic");
  // A layout effect lets a status that is reported at once reach the screen before the first
  // paint. What the watcher returns serves React as the cleanup, on unmount or when the facts
  // reference changes.
  useLayoutEffect(() => watchSyncStatus(facts, setStatus), [facts]);
  return status;
}

function useStatusText(status: SyncStatus): string {
  const { text } = useApp();
  const hasDatabase = useQuery(":db/ready?");
  const isForTabOnly = useQuery(":tab-storage?");
  // Promises a local copy just when the database is ready and the storage isn't limited to this
  // tab.
  if (status === ":offline")
    return hasDatabase && !isForTabOnly
      ? text("sync/offline-saved", "Offline. Saved locally.")
      : text("sync/offline", "Offline.");
  return status === ":ok" ? text("sync/ok", "Saved and synced.") : text("sync/syncing", "Syncing...");
}

/** For a bar that covers the dot: shows only while words don't reach the service. */
export function SyncWarning() {
  const { text } = useApp();
  const status = useSyncStatus();
  if (status !== ":offline" && status !== ":inflight") return null;
  return (
    <span className="sync-warning">
      <Icon icon={status === ":offline" ? ":connection/offline" : ":ui/reload"} size={20} noColor />
      {status === ":offline" ? text("sync/offline-short", "Offline") : text("sync/syncing", "Syncing...")}
    </span>
  );
}

/** Tells where the writer's last words are. A click connects anew. */
export function SyncDot({ size = 16 }: { readonly size?: number }) {
  const { dispatch, text } = useApp();
  const status = useSyncStatus();
  const label = useStatusText(status);
  const isAdmin = useQuery(":admin?");
  const isMonitorOpen = useOpen(monitorFlag);
  // Has to stand above the early return, as it is a hook. The list holds the label while offline
  // and is empty otherwise; when nothing is passed as lost, the callback falls back to "Back
  // online."
  useHeard(status === ":offline" ? [label] : [], (lost) => lost || text("sync/online-again", "Back online."));
  if (status === ":historic") return null;

  // Also handles the context menu, because on a Mac a click with Ctrl arrives as that event. The
  // result tells onClick whether the press is used up; a plain right click returns false and keeps
  // the browser's menu.
  const opensMonitor = (click: MouseEvent): boolean => {
    if (!click.ctrlKey || !click.altKey) return false;
    click.preventDefault();
    dispatch(event(":ui/toggle-on", { flag: monitorFlag }));
    return true;
  };
  // The monitor is tried first, so Ctrl, Alt and Shift together open it and upload nothing. A
  // plain click reconnects, except for an admin whose status is ":ok", where it disconnects.
  const onClick = (click: MouseEvent) => {
    if (opensMonitor(click)) return;
    if (click.altKey && click.shiftKey) dispatch(event(":dev/upload-state", {}));
    else dispatch(event(isAdmin && status === ":ok" ? ":dev/disconnect" : ":reconnect"));
  };
  // The last branch draws whatever status is neither offline nor in flight. The checks take three
  // quarters of the size, so 12 for the default of 16.
  return (
    <>
      <Tooltip label={label} placement=":bottom">
        <button
          id="connection-status"
          type="button"
          aria-label={label}
          className={`sync-status is-${status.slice(1)}`}
          onMouseDown={(press) => press.preventDefault()}
          onClick={onClick}
          onContextMenu={opensMonitor}
        >
          {status === ":offline" ? (
            <Icon icon=":connection/offline" size={size} noColor />
          ) : status === ":inflight" ? (
            <span className="flex-cc spin">
              <Icon icon=":ui/spinner" size={size} noColor />
            </span>
          ) : (
            <span className="sync-dot" style={{ width: size, height: size }}>
              <Icon icon=":ui/check" size={size * 0.75} noColor />
              <span className="sync-dot-saved">
                <Icon icon=":ui/check" size={size * 0.75} noColor />
              </span>
            </span>
          )}
        </button>
      </Tooltip>
      {isMonitorOpen && (
        <OverlayLayer>
          <ConnectionMonitor />
        </OverlayLayer>
      )}
    </>
  );
}
