import { errorNotice } from "@client/core/errors/error-notice";
import { dayText } from "@client/core/views/time-text";
import type { Snapshot } from "@model/snapshots/snapshots";

export const timeText = (date: Date): string =>
  date.toLocaleTimeString("en-US", { hour: "numeric", minute: "2-digit" });

export const dateTimeText = (date: Date): string => `${dayText(date)}, ${timeText(date)}`;

export const snapshotName = (snapshot: Snapshot): string =>
  snapshot.description || dateTimeText(snapshot["taken-at"]);

export const TRACKING_STARTED = "Change Tracking Activated ";

export const trackingStartDescription = (now: number): string =>
  TRACKING_STARTED + dateTimeText(new Date(now));

export const notConnected = errorNotice(
  "Could not connect to backend. Reconnect and try again.",
  "snapshots/not-connected",
);
