import { event } from "@client/core/loop/events";
import { type CommandEntry, keys } from "../command-entry";

export const tableReadEntries: readonly CommandEntry[] = [
  {
    "required-contexts": [":table-read?", ":drafts", ":text"],
    "excluded-contexts": [":develop"],
    event: event(":table-read/toggle", { "open?": true }),
    descs: ["Enter table read mode"],
    "feature-flag": ":table-read",
    apps: ["kestranepro"],
    "shortcut-id": ":table-read/open",
  },
  {
    ...keys("Mod+Alt+r"),
    "required-contexts": [":table-read?", ":typing/script", ":drafts", ":focused"],
    event: event(":table-read/play-from", { "once?": true }),
    descs: ["Read current paragraph"],
    "feature-flag": ":table-read",
    apps: ["kestranepro"],
    "shortcut-id": ":table-read/read-paragraph",
  },
];
