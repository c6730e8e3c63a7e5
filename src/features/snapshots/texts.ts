import { event } from "@client/core/loop/events";
import type { Snapshot } from "@model/snapshots/snapshots";

/** "Jan 05, 2024" */
export const dateText = (date: Date): string =>
  date.toLocaleDateString("en-US", { month: "short", day: "2-digit", year: "numeric" });

export const timeText = (date: Date): string =>
  date.toLocaleTimeString("en-US", { hour: "numeric", minute: "2-digit" });

export const dateTimeText = (date: Date): string => `${dateText(date)}, ${timeText(date)}`;

export const colorName = (color: string): string => color.charAt(0).toUpperCase() + color.slice(1);

export const snapshotName = (snapshot: Snapshot): string =>
  snapshot.description || dateTimeText(snapshot["taken-at"]);

export const TRACKING_STARTED = "Change Tracking Activated ";

export const trackingStartDescription = (now: number): string =>
  TRACKING_STARTED + dateTimeText(new Date(now));

export const errorNotice = (message: string) => event(":notifications/show", { kind: ":error", message });

export const notConnected = errorNotice("Could not connect to backend. Reconnect and try again.");
