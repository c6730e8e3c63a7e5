/*
 * Declares the skills of the writing challenge: a tour, and two videos that require it. After the
 * intro, the first step brings up the board and waits for `:board/open-all-beats`, which is also
 * what earns the skill. The second step awaits no event, so its own button leads on. Its
 * preparations unpin both sidebars, because the last step waits for a toggle, which would close a
 * sidebar that was already open.
 */
import { event } from "@client/core/loop/events";
import { at, icon, info, onward, type SkillGroup } from "../skill";

/**
 * The id of the tour below, required by both videos. `automaticTour` starts the tour by this same
 * id and stops offering it once it is acquired, so the three places have to change together.
 */
const opened = [":kest-month/open-all-beats"] as const;

/** The monthly writing challenge: a story that its writers finish. */
export const challenge: SkillGroup = {
  label: "Kest Month",
  icon: ":phosphor/calendar",
  color: "green",
  skills: [
    {
      id: ":kest-month/open-all-beats",
      label: "Start by opening all beats!",
      clicks: 1,
      "completed-by": [":board/open-all-beats"],
      intro: {
        "card-items": [
          info("Welcome to *Kest Month*!"),
          info("This guide shows you how to add beats that finish the story."),
          onward("Let's go!"),
        ],
      },
      steps: [
        {
          "card-items": [
            info("Click this icon to open all beats and read the story so far."),
            icon(":arrow/expand"),
          ],
          "prep-events": [event(":outline/show-board", {})],
          cursor: at("tfm-open-all-beats", ":top", ":right"),
          event: event(":board/open-all-beats"),
        },
        {
          "card-items": [
            info("Read the beats of each column from top to bottom. Then go on here."),
            onward("Next"),
          ],
          "prep-events": [event(":sidebar/-unpin"), event(":sidebar-right/-unpin", { tab: ":skills" })],
        },
        {
          "card-items": [
            info("Open the *Skills* sidebar on the right. It explains the exercise in two steps."),
            icon(":ui/inspector"),
          ],
          cursor: at("sidebar-right-btn", ":bottom", ":left"),
          event: event(":sidebar-right/toggle-pin"),
        },
      ],
    },
    {
      id: ":kest-month.video/add-beats",
      label: "Video 1: Finish the Story By Adding Beats",
      time: 170,
      prerequisites: opened,
      video: { id: "finish-the-story", title: "Finish the Story By Adding Beats" },
      article: ["outline", "rearrange"],
    },
    {
      id: ":kest-month.video/write-with-beats",
      label: "Video 2: Write the Script With Beats As Your Guide",
      subtitle: "Turn the finished beats into scenes, one after the other.",
      time: 207,
      prerequisites: opened,
      "expanded?": true,
      video: { id: "write-with-beats", title: "Write the Script With Beats As Your Guide" },
      article: ["outline", "contents"],
    },
  ],
};
