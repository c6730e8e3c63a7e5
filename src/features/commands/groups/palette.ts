import { type AppEvent, event } from "@client/core/loop/events";
import { menuFlags } from "@client/editing/format-events";
import { type CommandEntry, keys } from "../command-entry";

const inPalette = (chord: string, run: AppEvent): CommandEntry => ({
  ...keys(chord),
  contexts: [":palette"],
  event: run,
  "from-inputs": ["command-input"],
  "hide?": true,
});

const close = event(":commands.palette/close");
const previous = event(":commands.palette/previous");
const next = event(":commands.palette/next");

export const paletteEntries: readonly CommandEntry[] = [
  {
    ...keys("Mod+k"),
    "required-contexts": [":palette", ":editing", ":micro-selection"],
    events: [event(":ui/toggle-on", { flag: menuFlags.link }), close],
    descs: ["Add Link"],
    "from-inputs": ["command-input"],
    icon: ":ui/link",
    "icon-size": 14,
  },
  { ...inPalette("Mod+k", close), descs: ["Close palette"] },
  inPalette("ArrowUp", previous),
  inPalette("Shift+Tab", previous),
  inPalette("ArrowDown", next),
  inPalette("Tab", next),
  inPalette("Enter", event(":commands/run-selected")),
  inPalette("Escape", close),
  { key: "1", contexts: [":palette"], event: next, "hide?": true },
  { contexts: [":palette"], event: event(":ui/confetti"), descs: ["Confetti"], "hide?": true },
  ...Array.from({ length: 9 }, (_, idx) =>
    inPalette(`Mod+${idx + 1}`, event(":commands.palette/run-index", { idx })),
  ),
];
