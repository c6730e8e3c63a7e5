/*
 * Builds the wording for snapshots: names, the description given when tracking starts, and the
 * notice for a missing connection.
 */
import { errorNotice } from "@client/core/errors/error-notice";
import { clockText, dayText } from "@client/core/views/time-text";
import type { Snapshot } from "@model/snapshots/snapshots";

export const dateTimeText = (date: Date): string => `${dayText(date)}, ${clockText(date)}`;

/**
 * An empty description counts as none, so the time of taking stands in.
 */
export const snapshotName = (snapshot: Snapshot): string =>
  snapshot.description || dateTimeText(snapshot["taken-at"]);

/**
 * Ends in a space because the date is appended directly.
 */
export const TRACKING_STARTED = "Change Tracking Activated ";

export const trackingStartDescription = (now: number): string =>
  TRACKING_STARTED + dateTimeText(new Date(now));

export const notConnected = errorNotice(
  "Could not connect to backend. Reconnect and try again.",
  "snapshots/not-connected",
);
