import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { focusedId } from "@client/editing/focus/focus-ops";
import { type CommandEntry, keys } from "../command-entry";
import { phrases } from "../phrases";

const add = ["Add", "New", "Append", "Insert"];
const show = ["Show", "Toggle", "Display", "View", "Hide"];
const highlight = ["Show", "View", "Highlight"];

const addAct = {
  ...keys("Mod+Shift+a"),
  event: event(":outline.beats/add-act"),
  descs: phrases(add, ["act"]),
  "on-body?": true,
};

const headingLevel = {
  "required-contexts": [":outlining", ":drafts", ":beat-focused"],
  "on-body?": true,
  apps: ["plumetta"],
} as const;

function addBeatBelow(state: State) {
  const id = focusedId(state);
  return id && event(":outline/add-beat", { "beat-id": id });
}

export const boardEntries: readonly CommandEntry[] = [
  {
    ...keys("Mod+Shift+b"),
    "required-contexts": [":editing", ":focused"],
    "excluded-contexts": [":outlining", ":typing/notes", ":typing/stash"],
    event: event(":outline.beats/add-connected", { "focused-paragraph?": true }),
    descs: ["Add connected beat"],
  },
  {
    "required-contexts": [":editing", ":paragraph/has-beat"],
    event: event(":outline.beats/disconnect"),
    descs: ["Disconnect beat"],
  },
  { ...addAct, contexts: [":outlining"], "shortcut-id": ":board/add-act" },
  { ...addAct, "required-contexts": [":outlining", ":drafts", ":focused"], "shortcut-id": ":board/add" },
  {
    ...keys("Mod+Shift+e"),
    contexts: [":outlining"],
    event: event(":board/toggle-world-panel"),
    apps: ["kestranepro"],
    descs: phrases(show, ["story"], ["elements", "world"]),
    "on-body?": true,
    "shortcut-id": ":board/toggle-world-panel",
  },
  {
    ...keys("Mod+Shift+b"),
    "required-contexts": [":outlining", ":columns"],
    event: event(":board/toggle-birds-eye"),
    descs: ["Toggle Bird's Eye view", "Bird's Eye view"],
    "shortcut-id": ":board/toggle-birds-eye",
  },
  {
    "required-contexts": [":outlining", ":editing", ":!bible"],
    event: event(":outline.beats/add-missing-scene-beats"),
    descs: ["Add missing scene beats"],
  },
  {
    ...keys("Mod+Shift+f"),
    contexts: [":outlining"],
    event: event(":cards/open-autocompleter", { "filter?": true }),
    descs: phrases(show, ["Board Filter"]),
    icon: ":beats/filter",
    "icon-size": 16,
    "shortcut-id": ":board/toggle-filter",
  },
  {
    ...keys("Mod+Shift+m"),
    "required-contexts": [":outlining", ":columns"],
    event: event(":settings/toggle", { path: [":board", ":my-beats?"] }),
    descs: phrases(highlight, ["Beats Assigned to Me"]),
    icon: ":ui/user",
    "icon-size": 16,
    "shortcut-id": ":board/toggle-my-beats",
  },
  {
    ...keys("Mod+Shift+k"),
    "required-contexts": [":outlining", ":columns"],
    event: event(":settings/toggle", { path: [":board", ":key-beats?"] }),
    apps: ["kestranepro"],
    descs: phrases(highlight, ["Key Beats"]),
    icon: ":ui/star",
    "icon-size": 16,
    "shortcut-id": ":board/toggle-key-beats",
  },
  {
    ...keys("Shift+Enter"),
    "required-contexts": [":outlining", ":drafts", ":focused"],
    event: addBeatBelow,
    descs: phrases(add, ["beat"]),
    "on-body?": true,
    "shortcut-id": ":board/add",
  },
  {
    key: "Tab",
    ...headingLevel,
    event: event(":outline.beats/cycle-heading-level", { direction: ":next" }),
    descs: ["Increase beat heading level"],
    "shortcut-id": ":board/indent",
  },
  {
    ...keys("Shift+Tab"),
    ...headingLevel,
    event: event(":outline.beats/cycle-heading-level", { direction: ":prev" }),
    descs: ["Decrease beat heading level"],
    "shortcut-id": ":board/outdent",
  },
];
