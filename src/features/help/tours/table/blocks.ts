/*
 * Declares the skills about planning a document with blocks, as plain data whose events are built
 * on import. One of them is a tour of two steps; the others are videos, each with an article and a
 * heading to read instead. The tour relies on its order: the first card prepares the page and
 * waits for `:outline/show-board`, and only then does the second card point at the button that
 * leads back, waiting for `:outline/hide-board`.
 */
import { event } from "@client/core/loop/events";
import { at, info, type SkillGroup } from "../skill";

/**
 * The id of the first skill below, which all the others in this group require. The string is
 * written out in both places, so a change to one needs the same change to the other.
 */
const howTo = [":videos.outline/how-to"] as const;

/**
 * The tour's `completed-by` names the event that its first card awaits, so the skill counts as
 * shown before the second card is done. Labels, subtitles, video titles and card lines serve as
 * their own translation keys: rewording one calls for a new `lessons/` entry in the French texts,
 * or the test of the table fails.
 */
export const blocks: SkillGroup = {
  label: "Blocks",
  icon: ":beats/board",
  color: "teal",
  skills: [
    {
      id: ":videos.outline/how-to",
      label: "How to Use Blocks",
      subtitle: "Plan a document with cards before you write it.",
      time: 45,
      video: { id: "blocks", title: "How to Use Blocks" },
      article: ["outline", "start-an-outline"],
    },
    {
      id: ":outline/switch-to-board",
      label: "Switch to the outlining board",
      subtitle: "Go from your text to its plan, and back.",
      time: 30,
      "search-terms": "outlining,mind-map,story building",
      prerequisites: howTo,
      // The way back proves nothing: whoever enters a document is led to its text.
      "completed-by": [":outline/show-board"],
      steps: [
        {
          "card-items": [info("Click *Outline* at the top to see the board.")],
          "prep-events": [event(":skills/show-page", {})],
          cursor: at("top-bar--show-board-btn"),
          event: event(":outline/show-board", {}),
        },
        {
          "card-items": [
            info("Here your document is a row of columns with blocks. Click *Write* to go back."),
          ],
          cursor: at("top-bar--show-script-btn"),
          event: event(":outline/hide-board"),
        },
      ],
    },
    {
      id: ":videos.outline/blocks-columns",
      label: "Working With Blocks & Columns",
      subtitle: "Add them, name them and put them in order.",
      time: 60,
      prerequisites: howTo,
      video: { id: "blocks-and-columns", title: "Working With Blocks & Columns" },
      article: ["outline", "rearrange"],
    },
    {
      id: ":videos.outline/writing-blocks",
      label: "Writing With Blocks",
      subtitle: "Keep your plan in sight while you write.",
      time: 45,
      prerequisites: howTo,
      video: { id: "writing-with-blocks", title: "Writing With Blocks" },
      article: ["outline", "contents"],
    },
    {
      id: ":videos.outline/move-delete",
      label: "Moving and Deleting Blocks & Columns",
      subtitle: "Change the plan when the story changes.",
      time: 35,
      prerequisites: howTo,
      video: { id: "moving-blocks", title: "Moving and Deleting Blocks & Columns" },
      article: ["outline", "rearrange"],
    },
    {
      id: ":videos.outline/inbox",
      label: "The Block Inbox",
      subtitle: "Keep ideas that have no place yet.",
      time: 40,
      prerequisites: howTo,
      video: { id: "block-inbox", title: "The Block Inbox" },
      article: ["outline", "rearrange"],
    },
    {
      id: ":videos.outline/features",
      label: "Block Features",
      subtitle: "Colours, pictures, statuses and more on a block.",
      time: 40,
      prerequisites: howTo,
      video: { id: "block-features", title: "Block Features" },
      article: ["outline", "what-a-card-holds"],
    },
    {
      id: ":videos.outline/connect",
      label: "Connecting and Disconnecting Blocks to Your Document",
      subtitle: "Tie a block to its place in the text, or set it free.",
      time: 30,
      prerequisites: howTo,
      video: { id: "connecting-blocks", title: "Connecting and Disconnecting Blocks to Your Document" },
      article: ["outline", "blocks-and-your-text"],
    },
  ],
};
