import { event } from "@client/core/loop/events";
import { type CommandEntry, keys } from "../command-entry";

const editsMainDraft = {
  "required-contexts": [":drafts", ":text", ":ai-features?", ":main-draft?"],
  "feature-flag": ":ai-edits",
} as const;

const placeholder = "Select prompt...";

export const assistantEntries: readonly CommandEntry[] = [
  {
    // Without a model nobody proofreads, and the rest works.
    "required-contexts": [":drafts", ":main-draft?", ":editing"],
    event: event(":drunk-mode/start"),
    descs: ["Write drunk", "Drunk mode"],
    icon: ":phosphor/martini",
    apps: ["plumetta"],
    "shortcut-id": ":ai/drunk-mode",
  },
  {
    ...editsMainDraft,
    event: event(":commands.step/ai-edits", {
      mode: ":ai.edits.mode/branch",
      "step-info": { label: "AI Edit", placeholder },
    }),
    descs: ["Edit with AI in branch", "AI edits in branch copy"],
    icon: ":ui/magic_wand",
    apps: ["plumetta"],
    "shortcut-id": ":ai.edits/edit-in-branch",
  },
  {
    ...editsMainDraft,
    event: event(":commands.step/ai-edits", {
      mode: ":ai.edits.mode/live",
      "step-info": { label: "AI Edit - Live", placeholder },
    }),
    descs: ["Edit with AI while I write", "Live AI edits"],
    icon: ":ui/magic_wand",
    "shortcut-id": ":ai.edits/live",
  },
  {
    ...keys("Mod+l"),
    "required-contexts": [":drafts", ":text"],
    "excluded-contexts": [":develop", ":narrow"],
    event: event(":ai.tasks/open-sidebar"),
    descs: ["AI Tasks", "Open tasks sidebar"],
    icon: ":phosphor/sparkle",
    "feature-flag": ":ai-tasks",
    "shortcut-id": ":ai.tasks/sidebar",
  },
];
