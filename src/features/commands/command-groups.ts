import type { CommandEntry, CommandGroup } from "./command-entry";
import { assistantEntries } from "./groups/assistant";
import { boardEntries } from "./groups/board";
import { commentEntries } from "./groups/comments";
import { documentSettingEntries } from "./groups/document-settings";
import { dualDialogueEntries, editEntries } from "./groups/edit";
import { fileEntries } from "./groups/files";
import { furtherEntries } from "./groups/further";
import { generalEntries } from "./groups/general";
import { navigationEntries } from "./groups/navigation";
import { noteEntries } from "./groups/notes";
import { paletteEntries } from "./groups/palette";
import { searchEntries } from "./groups/search";
import { snapshotEntries } from "./groups/snapshots";
import { tableReadEntries } from "./groups/table-read";
import { viewEntries } from "./groups/view";

/** The order is that of the shortcut list, and decides between entries with the same keys and priority. */
export const commandGroups: readonly CommandGroup[] = [
  { name: "General", entries: generalEntries },
  { name: "Files", entries: fileEntries },
  { name: "Command Palette", entries: paletteEntries },
  { name: "Navigation & Selection", entries: navigationEntries },
  { name: "Edit & Formatting", entries: editEntries },
  { name: "Snapshots", entries: snapshotEntries },
  { name: "Search", entries: searchEntries },
  { name: "View", entries: viewEntries },
  { name: "AI Assistant", entries: assistantEntries },
  { name: "Board", entries: boardEntries },
  { name: "Comments", entries: commentEntries },
  { name: "Notes", entries: noteEntries },
  { name: "Table Read", entries: tableReadEntries },
  { name: "Document settings", entries: documentSettingEntries },
];

export const allEntries: readonly CommandEntry[] = [
  ...commandGroups.flatMap(({ entries }) => entries),
  ...dualDialogueEntries,
  ...furtherEntries,
];
