/*
 * Holds the lessons about notes as data: videos with an article to fall back on, and two tours
 * that begin with the same way into the *Notes* tab. That way is spread into the `steps` of both,
 * so a change to it changes both tours and moves the positions of their later cards.
 */
import { event } from "@client/core/loop/events";
import { at, type Card, icon, info, type SkillGroup, type Tour } from "../skill";

/**
 * The id of the intro video below; creating a note is the one tour here that does not ask for it.
 */
const howTo = [":videos.notes/how-to"] as const;

/**
 * Takes positions 0 and 1, so a tour's own cards start at 2. The sidebar is unpinned first because
 * the card waits for a toggle, which would close a pinned one. A toggle with `close?` does not
 * count, nor does a tab other than `:notes`.
 */
const toNotes: readonly Card[] = [
  {
    "card-items": [info("Open the left sidebar with the icon at the top left."), icon(":sidebar/sidebar")],
    "prep-events": [event(":notes/select", { id: null }), event(":sidebar/-unpin")],
    cursor: at("sidebar-btn", ":bottom", ":right"),
    event: event(":sidebar/toggle-pin"),
  },
  {
    "card-items": [info("Open the *Notes* tab.")],
    cursor: at("sidebar-tab-notes-btn", ":bottom", ":right"),
    event: event(":sidebar/set-tab", { tab: ":notes" }),
  },
];

/**
 * The template card compares the flag too, since hovering a lesson also sends `:ui/toggle`. The
 * last card has no `cursor`, so the pointer is taken away there.
 */
export const readme: Tour = {
  id: ":notes/readme",
  label: "Add a README to your document",
  subtitle: "Greet everybody who opens your document with what they should know.",
  clicks: 4,
  prerequisites: howTo,
  steps: [
    ...toNotes,
    {
      "card-items": [info("Click the small triangle to start from a template."), icon(":caret/down")],
      cursor: at("notes--from-template-btn", ":bottom", ":right"),
      event: event(":ui/toggle", { flag: ":notes/from-template-popover" }),
    },
    {
      "card-items": [info("Choose *Add a README note*. It opens by itself whenever the document is opened.")],
      event: event(":notes/open-or-create-readme"),
    },
  ],
};

export const notes: SkillGroup = {
  label: "Notes",
  icon: ":sidebar/note",
  color: "yellow",
  skills: [
    {
      id: ":videos.notes/how-to",
      label: "Intro to Notes",
      subtitle: "Everything that belongs to your document but not into it.",
      time: 45,
      video: { id: "notes", title: "Intro to Notes" },
      article: ["notes", "write-a-note"],
    },
    {
      id: ":notes/create-note",
      label: "How to create Notes",
      subtitle: "Write your first note beside the text.",
      clicks: 3,
      steps: [
        ...toNotes,
        {
          "card-items": [info("Click the plus sign to create a note."), icon(":ui/plus")],
          cursor: at("notes--add-note-btn", ":bottom", ":right"),
          event: event(":notes/create", {}),
        },
      ],
    },
    readme,
    {
      id: ":videos.notes/notes-links",
      label: "Organizing Your Notes with Links",
      subtitle: "Lead from one note to the next.",
      time: 45,
      prerequisites: howTo,
      video: { id: "linking-notes", title: "Organizing Your Notes with Links" },
      article: ["notes", "link-notes"],
    },
    {
      id: ":videos.notes/block-notes",
      label: "How to Use Block Notes",
      subtitle: "Keep thoughts with the block that they belong to.",
      time: 35,
      prerequisites: howTo,
      video: { id: "block-notes", title: "How to Use Block Notes" },
      article: ["outline", "what-a-card-holds"],
    },
  ],
};
