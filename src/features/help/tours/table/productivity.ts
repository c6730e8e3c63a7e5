/*
 * Holds the productivity lessons as data: a video, and two tours that have it as their
 * prerequisite. Both tours work with toggles, so each depends on a known state before its first
 * click, brought about by `prep-events` or by the start of the tour itself.
 */
import { event } from "@client/core/loop/events";
import { at, icon, info, type SkillGroup } from "../skill";

const features = [":videos.productivity/features"] as const;
/**
 * Hides the outline board if it is open, so that the page is in view before the first card.
 * Without `focus?` the caret is not restored.
 */
const showPage = event(":skills/show-page", {});

/**
 * The sprint tour opens the same panel at positions 0 and 2, and closes it before each, so that
 * the click opens it. This closing sends the very event the card waits for; it does no harm
 * because it runs before that card is stored. Starting the sprint at position 1 already proves the
 * skill, while the tour goes on until *Stop*. In the focus tour one toggle ends each card: on,
 * then off. That holds because starting a tour turns focus mode off first.
 */
export const productivity: SkillGroup = {
  label: "Productivity",
  icon: ":ui/timer",
  color: "orange",
  skills: [
    {
      id: ":videos.productivity/features",
      label: "Productivity Features",
      subtitle: "Sprints, word goals and a quiet screen.",
      time: 60,
      video: { id: "productivity", title: "Productivity Features" },
      article: ["focus"],
    },
    {
      id: ":sprint-timer-word-counts",
      label: "Sprint Timer and Word Count goals",
      subtitle: "Write against the clock, or until you have your words.",
      clicks: 2,
      prerequisites: features,
      "completed-by": [":target-mode/start"],
      steps: [
        {
          "card-items": [info("Click the clock to set a goal for this sprint."), icon(":ui/timer")],
          "prep-events": [showPage, event(":target-mode/toggle-panel", { "open?": false })],
          cursor: at("sprint-button", ":top", ":right"),
          event: event(":target-mode/toggle-panel"),
        },
        {
          "card-items": [info("Choose how long, or how many words, you want to write.")],
          cursor: at("target-goals", ":top", ":right"),
          event: event(":target-mode/start", { words: 100 }),
          "skip-only-advances?": true,
        },
        {
          "card-items": [
            info("Your sprint is running, and its counter has taken the clock's place. Click there again."),
          ],
          "prep-events": [event(":target-mode/toggle-panel", { "open?": false })],
          cursor: at("sprint-button", ":top", ":right"),
          event: event(":target-mode/toggle-panel"),
        },
        {
          "card-items": [info("You can stop whenever you like. Click *Stop*.")],
          cursor: at("target-stop-button", ":top", ":right"),
          event: event(":target-mode/stop"),
        },
      ],
    },
    {
      id: ":focus-mode",
      label: "Turn on focus-mode",
      subtitle: "Hide everything except your words.",
      clicks: 2,
      "search-terms": "focus mode,zen mode,hide UI",
      prerequisites: features,
      steps: [
        {
          "card-items": [info("Click this icon to turn *focus mode* on."), icon(":sidebar/focus")],
          "prep-events": [showPage],
          cursor: at("focus-mode-btn", ":top", ":right"),
          event: event(":focus-mode/toggle", {}),
        },
        {
          "card-items": [
            info("Only the page is left. Click the icon again to get everything back."),
            icon(":sidebar/unfocus"),
          ],
          cursor: at("focus-mode-btn", ":top", ":right"),
          event: event(":focus-mode/toggle", {}),
        },
      ],
    },
  ],
};
