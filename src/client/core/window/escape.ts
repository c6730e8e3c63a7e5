import { type AppEvent, handle } from "../loop/events";

declare module "../loop/events" {
  interface Events {
    /** The Escape key, or a click on the empty page: closes whatever is open for a moment. */
    ":ui/escape": null;
  }
}

/** What Escape closes, in this order. */
const places = [
  "hover",
  "revert",
  "image",
  "selection",
  "focus",
  "aux-view",
  "sprint",
  "text-format",
  "reviews",
  "sharing",
  "comments",
  "language",
  "doc-menu",
  "export",
  "support",
  "card-search",
  "beat",
] as const;

type EscapePlace = (typeof places)[number];

const closing = new Map<EscapePlace, AppEvent>();

/** Registers the event that closes a panel; it must do nothing when the panel is closed already. */
export function closeOnEscape(place: EscapePlace, close: AppEvent): void {
  closing.set(place, close);
}

handle(":ui/escape", () => ({
  dispatch: places.map((place) => closing.get(place)).filter((close) => close !== undefined),
}));
