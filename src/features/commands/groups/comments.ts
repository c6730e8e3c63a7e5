import { event } from "@client/core/loop/events";
import { type CommandEntry, keys } from "../command-entry";

export const commentEntries: readonly CommandEntry[] = [
  {
    ...keys("Mod+m"),
    // A schedule lists only the comments on its rows.
    "required-contexts": [":may-comment", ":text"],
    event: event(":comments/start-thread", { "idea?": true }),
    descs: ["New global comment", "New Idea"],
    "shortcut-id": ":comments/global",
  },
  {
    ...keys("Mod+Alt+m"),
    "required-contexts": [":may-comment"],
    contexts: [":macro-selection", ":focused", ":micro-selection"],
    event: event(":comments/start-focused"),
    descs: ["Start a comment", "Add comment", "Start a comment for selection"],
    "no-focus-recovery?": true,
    "shortcut-id": ":format/comment",
  },
  // No situation calls for this one yet.
  { ...keys("Mod+m"), event: event(":comments/start-thread"), "match-fn": () => false, "hide?": true },
];
