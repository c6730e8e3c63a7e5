import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { type Keyword, lookup, values } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { type CommandEntry, keys } from "../command-entry";
import { phrases } from "../phrases";

const savesItself = (what: string): CommandEntry => ({
  ...keys("Mod+s"),
  contexts: [":editing"],
  event: event(":notifications/show", {
    "flash?": true,
    emoji: "😎",
    "disappear-after": 2000,
    message: `We save your ${what} automatically`,
    "text-key": `commands/saves-${what}`,
  }),
  "hide?": true,
});

const stopMarking = ({ topic: open }: State) =>
  open?.[0] === ":drafts" ? event(":drafts/set-tracking-base", { "draft-id": open[1] }) : undefined;

const inHistory = { "required-contexts": [":history", ":!commenting"] } as const;
const reverting = { "required-contexts": [":!commenting", ":revert-mode"] } as const;
const inChangesTab = { contexts: [":sidebar/changes"], "icon-size": 12 } as const;

const changesMenu = ":snapshots/changes-menu-open";

const compared = (key: string, value: Keyword, desc: string): CommandEntry => ({
  key,
  contexts: [":changes-menu"],
  event: event(":snapshots/set-changes-menu-option", { option: ":snapshots/changes-menu-key", value }),
  descs: [`Highlight changes: ${desc}`],
});

const colored = (key: string, value: Keyword | null, desc: string): CommandEntry => ({
  key,
  "required-contexts": [":changes-menu"],
  event: event(":snapshots/set-changes-menu-option", { option: ":highlight-changes", value }),
  descs: [`Highlight changes: ${desc}`],
});

function shownSnapshots(state: State) {
  const [, id, draftId] = state.topic ?? [];
  if (typeof id !== "string" || typeof draftId !== "string") return {};
  return { id, all: lookup(state.snapshots?.drafts, draftId as DraftId)?.["by-id"] };
}

function isRevision(state: State) {
  const { id, all } = shownSnapshots(state);
  return id && lookup(all, id)?.["revision-color"];
}

const hasRevisions = (state: State) =>
  Array.from(values(shownSnapshots(state).all)).some((snapshot) => snapshot["revision-color"]);

const hasActiveChange = (state: State) => state.edit?.snapshots?.["current-hunk-id"];
const isConfirming = (state: State) => state.edit?.snapshots?.["confirming-id"];
const revertNow = event(":revert-mode/revert-active", { "force?": true });

export const snapshotEntries: readonly CommandEntry[] = [
  { ...savesItself("script"), "excluded-apps": ["plumetta"] },
  { ...savesItself("document"), "excluded-apps": ["kestranepro"] },
  {
    ...keys("Mod+Shift+s"),
    "required-contexts": [":editing", ":text"],
    event: event(":snapshots/prepare-adding", { intent: ":create" }),
    descs: [
      "Create Snapshot",
      "Create Version",
      "Save as",
      "Create historic draft",
      "Save historic draft",
      "Create historic snapshot",
      "Save historic snapshot",
    ],
  },
  {
    "required-contexts": [":editing", ":text", ":!tracking?"],
    "excluded-contexts": [":merge"],
    event: event(":drafts/start-tracking"),
    descs: [
      "Start marking changes",
      "Start change marking",
      "Start change marks",
      "Start tracking changes",
      "Start change tracking",
    ],
  },
  {
    "required-contexts": [":tracking?", ":editing"],
    event: stopMarking,
    descs: [
      "Stop marking changes",
      "Accept all changes",
      "Stop change marking",
      "Stop tracking changes",
      "Stop change tracking",
    ],
  },
  {
    ...keys("Mod+Alt+s"),
    // There are no copies of a copy.
    "required-contexts": [":editing", ":text", ":main-draft?"],
    event: event(":snapshots/prepare-adding", { intent: ":working-copy" }),
    descs: phrases(["Create", "New", "Start", "Add"], ["branch copy", "alternate version", "working copy"]),
  },
  {
    ...keys("Mod+Shift+h"),
    contexts: [":history", ":drafts"],
    "required-contexts": [":text"],
    event: event(":commands.step/open-snapshot", {
      "step-info": { label: "Open snapshot", placeholder: "Search snapshots" },
    }),
    descs: [
      "Open snapshot...",
      "Open version...",
      "Open older version...",
      "Open historic version...",
      "Open older draft...",
      "Open older branch...",
    ],
  },
  {
    ...keys("Mod+Alt+ArrowUp"),
    contexts: [":history"],
    event: event(":snapshots/back-to-draft"),
    descs: [
      "Return to latest version",
      "Return to current version",
      "Return to editable draft",
      "Return to editable branch",
      "Back to editable version",
      "Back to current version",
      "Back to editable draft",
      "Back to editable branch",
      "Continue editing",
      "Continue writing",
    ],
    "shortcut-id": ":versions/back-to-current",
  },
  {
    ...keys("Mod+ArrowUp"),
    contexts: [":history"],
    event: event(":snapshots/step-version"),
    descs: [
      "Move to next snapshot",
      "Move to next version",
      "Move to next newer version",
      "Move to later version",
    ],
  },
  {
    ...keys("Mod+ArrowDown"),
    contexts: [":history"],
    event: event(":snapshots/step-version", { "previous?": true }),
    descs: [
      "Move to previous snapshot",
      "Move to previous version",
      "Move to next older version",
      "Move to earlier version",
    ],
  },
  {
    key: "j",
    ...inHistory,
    event: event(":snapshots/next-hunk"),
    descs: ["Next changed section"],
    icon: ":caret/down",
    "icon-size": 12,
  },
  {
    key: "k",
    ...inHistory,
    event: event(":snapshots/next-hunk", { "prev?": true }),
    descs: ["Previous changed section"],
    icon: ":caret/up",
    "icon-size": 12,
  },
  {
    key: "c",
    ...inHistory,
    event: event(":ui/toggle", { flag: changesMenu }),
    descs: ["Show change highlight options", "Show change highlight menu"],
  },
  compared("n", ":none", "none"),
  compared("v", ":this-version", "in this snapshot"),
  { ...compared("r", ":this-revision", "in this revision"), "match-fn": isRevision },
  compared("s", ":since-version", "since this snapshot"),
  colored("t", null, "by type"),
  colored("a", ":by-writer", "by writer"),
  { ...colored("e", ":by-revision", "by revision color"), "match-fn": hasRevisions },
  {
    key: "Escape",
    contexts: [":changes-menu"],
    event: event(":ui/toggle", { flag: changesMenu, "close?": true }),
    descs: ["Cancel and close change highlight options"],
  },
  {
    key: "Enter",
    contexts: [":changes-menu"],
    event: event(":snapshots/apply-changes-menu"),
    descs: ["Apply change highlighting options"],
  },
  {
    key: "j",
    ...inChangesTab,
    event: event(":snapshots/step-change", { "previous?": false, "wrap-snapshot?": true }),
    descs: ["Next change"],
    icon: ":caret/down",
  },
  {
    key: "k",
    ...inChangesTab,
    event: event(":snapshots/step-change", { "previous?": true, "wrap-snapshot?": true }),
    descs: ["Previous change"],
    icon: ":caret/up",
  },
  {
    ...keys("Shift+j"),
    ...inChangesTab,
    event: event(":snapshots/step-snapshot", { "next?": true }),
    descs: ["Next snapshot"],
    icon: ":caret/down",
  },
  {
    ...keys("Shift+k"),
    ...inChangesTab,
    event: event(":snapshots/step-snapshot", { "next?": false }),
    descs: ["Previous snapshot"],
    icon: ":caret/up",
  },
  { ...keys("Shift+R"), ...inHistory, event: event(":snapshots/enable-revert-mode") },
  {
    key: "u",
    ...reverting,
    event: event(":revert-mode/revert-active"),
    descs: ["Revert active change...", "Undo active change..."],
    "match-fn": (state) => hasActiveChange(state) && !isConfirming(state),
  },
  {
    ...keys("Mod+Shift+u"),
    ...reverting,
    event: revertNow,
    descs: ["Revert active change (no confirmation)", "Undo active change (no confirmation)"],
    "match-fn": hasActiveChange,
  },
  {
    key: "Enter",
    ...reverting,
    event: revertNow,
    descs: ["Confirm reverting active change"],
    "match-fn": isConfirming,
  },
];
