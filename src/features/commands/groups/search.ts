import { type AppEvent, event } from "@client/core/loop/events";
import { isUiToggled } from "@client/core/state/accessors";
import { type CommandEntry, keys } from "../command-entry";

const searching = (chord: string, run: AppEvent, ...descs: readonly string[]): CommandEntry => ({
  ...keys(chord),
  contexts: [":searching"],
  event: run,
  descs,
  "from-inputs": ["search-input", "replace-input"],
});

const replacing = (chord: string, run: AppEvent, desc: string): CommandEntry => ({
  ...keys(chord),
  contexts: [":searching"],
  event: run,
  descs: [desc],
  "only-from-inputs": ["replace-input"],
});

const next = event(":search/next-result");
const previous = event(":search/next-result", { "prev?": true });

/** It doesn't name the open search: plain keys that do are dead in the text beside it. */
const stepping = (chord: string, run: AppEvent): CommandEntry => ({
  ...keys(chord),
  "required-contexts": [":document"],
  "from-inputs": ["search-input", "replace-input"],
  event: (state) => (isUiToggled(state, ":search/open?") ? run : event(":search/open")),
  "hide?": true,
});

export const searchEntries: readonly CommandEntry[] = [
  stepping("F3", next),
  stepping("Shift+F3", previous),
  {
    ...keys("Mod+f"),
    // It finds the comments of a schedule, too.
    contexts: [":palette", ":document"],
    "required-contexts": [":document"],
    event: event(":search/open"),
    descs: ["Search document..."],
    "from-inputs": ["replace-input", "search-input", "command-input"],
  },
  searching("Escape", event(":search/close"), "Close search"),
  searching(
    "Tab",
    event(":search/next-tab"),
    "Next search result group",
    "Filter search result by next group",
  ),
  searching(
    "Shift+Tab",
    event(":search/next-tab", { "prev?": true }),
    "Previous search result group",
    "Filter search result by previous group",
  ),
  searching("Mod+g", next, "Next search result"),
  searching("ArrowDown", next, "Next search result", "Scroll to next search result"),
  searching("ArrowUp", previous, "Previous search result", "Scroll to previous search result"),
  searching("Mod+Shift+g", previous, "Previous search result"),
  searching("Mod+r", event(":search/toggle-replace"), "Open replace field"),
  searching(
    "Mod+p",
    event(":settings/toggle", { path: [":search", ":hide-results?"] }),
    "Toggle search result preview",
  ),
  replacing("Shift+Enter", event(":search/replace-all"), "Replace all"),
  replacing("Enter", event(":search/replace-one"), "Replace one"),
  {
    "required-contexts": [":editing", ":text"],
    "match-fn": (state) => state.edit?.spellcheck?.["begun?"],
    event: event(":spellcheck.tour/toggle", { "force?": true }),
    descs: ["Spellcheck document", "Check spelling"],
    "hide?": true,
  },
  {
    "required-contexts": [":editing", ":text"],
    event: event(":spellcheck/select-language", { dict: "add-dict" }),
    descs: ["Add new language...", "Add spelling dictionary"],
    "hide?": true,
  },
];
