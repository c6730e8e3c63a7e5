/*
 * Declares the skills about versions and copies of a document: videos, and two tours. The tour
 * through the history depends on its order. Its preparations unpin the left sidebar and set the
 * drafts list, so that the first toggle opens the sidebar, and later cards point at controls
 * inside it, going to the history and back. The tour on tracking changes awaits no events at all:
 * an eye marks each control, and the button on the card leads on, so the writer's document needn't
 * be changed to finish it.
 */
import { event } from "@client/core/loop/events";
import { at, icon, info, look, onward, type SkillGroup } from "../skill";

/**
 * Required by the videos on sharing drafts and on private drafts.
 */
const branches = [":videos.drafts/branch-merge"] as const;
/**
 * Required by the history tour and by the videos on tracking changes and on reverting. The tour on
 * tracking changes has no prerequisite.
 */
const saving = [":videos.drafts/saving"] as const;

/**
 * Two pairs here are easily mixed up. `:videos.drafts/track-changes` is the video and
 * `:drafts/track-changes` the tour, each acquired under its own id. `:sidebar/set-tab` chooses the
 * tab of the sidebar, while `:drafts-sidebar/set-tab` switches between `:drafts` and `:history`.
 * Cards with `look` carry an `onward` button, since they have no event to end them; cards with
 * `at` name the event of the control that they point at.
 */
export const drafts: SkillGroup = {
  label: "Drafts",
  icon: ":sidebar/drafts",
  color: "blue",
  skills: [
    {
      id: ":videos.drafts/branch-merge",
      label: "Intro to Branch & Merge",
      subtitle: "Work on a copy and bring back what was good.",
      time: 40,
      video: { id: "branch-and-merge", title: "Intro to Branch & Merge" },
      article: ["copies"],
    },
    {
      id: ":videos.drafts/sharing-drafts",
      label: "How to Create Sharing Drafts",
      subtitle: "Show others one copy and keep the rest to yourself.",
      time: 120,
      prerequisites: branches,
      video: { id: "sharing-drafts", title: "How to Create Sharing Drafts" },
      article: ["copies", "make-a-copy"],
    },
    {
      id: ":videos.drafts/private-drafts",
      label: "How to Create Private Drafts",
      subtitle: "Try something out before the others see it.",
      time: 80,
      prerequisites: branches,
      video: { id: "private-drafts", title: "How to Create Private Drafts" },
      article: ["copies", "make-a-copy"],
    },
    {
      id: ":videos.drafts/saving",
      label: "Saving Your Document and Filing Drafts",
      subtitle: "Why nothing gets lost, and how to name a version.",
      time: 50,
      video: { id: "saving", title: "Saving Your Document and Filing Drafts" },
      article: ["snapshots", "take-a-snapshot"],
    },
    {
      id: ":drafts/save-and-history",
      label: "Save and access previous drafts",
      subtitle: "Name a version, and find every earlier one.",
      clicks: 3,
      prerequisites: saving,
      steps: [
        {
          "card-items": [
            info("Open the left sidebar with the icon at the top left."),
            icon(":sidebar/sidebar"),
          ],
          "prep-events": [
            event(":sidebar/-unpin", { tab: ":nav" }),
            event(":drafts-sidebar/set-tab", { tab: ":drafts" }),
          ],
          cursor: at("sidebar-btn", ":bottom", ":right"),
          event: event(":sidebar/toggle-pin"),
        },
        {
          "card-items": [info("Open the *Drafts* tab.")],
          cursor: at("sidebar-tab-drafts-btn", ":bottom", ":right"),
          event: event(":sidebar/set-tab", { tab: ":drafts" }),
        },
        {
          "card-items": [
            info("Your document is always saved by itself. *Snapshot* keeps a version with a name."),
            onward("Next Step"),
          ],
          cursor: look("drafts--add-snapshot-btn"),
        },
        {
          "card-items": [info("Click *Full history* to see everything that was saved by itself.")],
          cursor: at("drafts--history-btn", ":top", ":right"),
          event: event(":drafts-sidebar/set-tab", { tab: ":history" }),
        },
        {
          "card-items": [
            info("Your earlier versions are listed here. Click the arrow to go back to the drafts."),
            icon(":arrow/left"),
          ],
          cursor: at("drafts--history-back-btn", ":bottom", ":right"),
          event: event(":drafts-sidebar/set-tab", { tab: ":drafts" }),
        },
      ],
    },
    {
      id: ":videos.drafts/track-changes",
      label: "How to Track Changes",
      subtitle: "See what has changed since a version of your choice.",
      time: 60,
      prerequisites: saving,
      video: { id: "tracking-changes", title: "How to Track Changes" },
      article: ["snapshots", "see-what-has-changed"],
    },
    {
      id: ":drafts/track-changes",
      label: "How to start tracking changes",
      subtitle: "Have every new word marked from now on.",
      clicks: 3,
      steps: [
        {
          "card-items": [info("Changes are tracked up here."), onward("Next Step")],
          "prep-events": [event(":skills/show-page", {})],
          cursor: look("drafts--track-btn"),
        },
        {
          "card-items": [
            info("Under *Changes* you choose the earlier version to compare with."),
            onward("Next Step"),
          ],
          cursor: look("drafts--track-changes-btn"),
        },
        {
          "card-items": [
            info("This switch turns tracking on: from then on, new words are marked in the text."),
            onward("Got it!"),
          ],
          cursor: look("drafts--track-toggle"),
        },
      ],
    },
    {
      id: ":videos.drafts/revert-mode",
      label: "Working With Old Drafts & Revert Mode",
      subtitle: "Bring back a passage, or all of an earlier version.",
      time: 60,
      prerequisites: saving,
      video: { id: "reverting", title: "Working With Old Drafts & Revert Mode" },
      article: ["snapshots", "go-back"],
    },
  ],
};
