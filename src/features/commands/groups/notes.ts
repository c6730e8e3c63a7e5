import { type AppEvent, event } from "@client/core/loop/events";
import { type CommandEntry, keys } from "../command-entry";

const inList = (chord: string, run: AppEvent, desc: string): CommandEntry => ({
  ...keys(chord),
  contexts: [":notes-list"],
  event: run,
  descs: [desc],
  "only-from-inputs": ["notes-list-search"],
});

const openSelected = event(":notes.list/open-selected");
const cursor = { setting: ":notes.list/cursor" } as const;

const onSelectionInNote = {
  "required-contexts": [":editing", ":ai-features?", ":typing/notes", ":micro-selection"],
  apps: ["plumetta"],
} as const;

export const noteEntries: readonly CommandEntry[] = [
  {
    ...keys("Mod+Alt+o"),
    contexts: [":text"],
    "excluded-contexts": [":review", ":merge"],
    event: event(":notes/show-list", { "focus?": true }),
    descs: ["Open note..."],
    "no-focus-recovery?": true,
  },
  {
    ...keys("Mod+Alt+n"),
    "required-contexts": [":text"],
    "excluded-contexts": [":readonly?"],
    event: event(":notes/create"),
    descs: ["Start new note...", "Create note", "Insert note"],
    "no-focus-recovery?": true,
  },
  {
    ...keys("Mod+o"),
    contexts: [":typing/notes"],
    event: event(":notes/show-list", { "focus?": true }),
    descs: ["Show notes list", "Back to notes list", "Open note..."],
  },
  inList("Enter", openSelected, "Select active note"),
  {
    ...inList("Escape", event(":notes.list/reset-filter"), "Reset note search filter"),
    "shortcut-id": ":notes.list/reset",
  },
  {
    ...inList("Shift+Enter", event(":notes.list/create-from-search-input"), "Create named note"),
    "shortcut-id": ":notes.list/create",
  },
  inList("ArrowRight", openSelected, "Select active note"),
  inList("ArrowUp", event(":ui/dec", cursor), "Previous note"),
  inList("ArrowDown", event(":ui/inc", cursor), "Next note"),
  {
    ...keys("Mod+r"),
    "required-contexts": [":palette", ":ai-features?", ":drafts"],
    event: event(":commands.palette/research"),
    "only-from-inputs": ["command-input"],
  },
  {
    ...keys("Mod+r"),
    ...onSelectionInNote,
    event: event(":research/delve-deeper"),
    descs: ["Delve deeper", "Continue research", "Continue developing"],
    "shortcut-id": ":ai/research",
  },
  {
    ...keys("Mod+Shift+r"),
    ...onSelectionInNote,
    event: event(":research/delve-deeper", { "open?": true }),
  },
  {
    ...keys("Mod+r"),
    "required-contexts": [":!micro-selection", ":editing", ":ai-features?", ":typing/notes"],
    event: event(":research/continue-note"),
  },
];
