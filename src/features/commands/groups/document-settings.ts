import { event } from "@client/core/loop/events";
import { mayAct } from "@client/core/records/rights";
import { editedScriptId } from "@client/core/records/script-records";
import { isDocumentFlavour } from "@client/core/state/accessors";
import type { Keyword } from "@model/data";
import { type CommandEntry, keys } from "../command-entry";
import { phrases } from "../phrases";

const panel = (kind: Keyword): CommandEntry => ({
  event: event(":doc-menu/open-panel", { kind }),
});

export const documentSettingEntries: readonly CommandEntry[] = [
  {
    ...keys("Mod+Shift+c"),
    // Readers find there how to leave.
    contexts: [":editing", ":drafts"],
    event: event(":share-modal/toggle", {}),
    descs: phrases(["Manage", "Add", "Invite", "Remove", "View", "Share with"], ["collaborators"]),
  },
  {
    ...keys("Mod+Shift+f"),
    "required-contexts": [":editing", ":text", ":!outlining"],
    ...panel(":page"),
    descs: ["Document Formatting"],
    apps: ["kestranepro"],
    icon: ":settings/layout",
    "icon-size": 16,
  },
  {
    ...keys("Mod+Shift+i"),
    "required-contexts": [":editing", ":text"],
    // A document has no more than its name there.
    event(state) {
      const id = isDocumentFlavour(state) && editedScriptId(state);
      if (!id) return event(":doc-menu/open-panel", { kind: ":info" });
      return mayAct(state, ":scripts/update") === false
        ? undefined
        : event(":scripts/start-rename", { "script-id": id });
    },
    descs: ["Document info", "Rename document"],
  },
  {
    "required-contexts": [":editing", ":text"],
    ...panel(":scene"),
    descs: ["Customize elements", "Customize element format", "Customize kinds", "Advanced formatting"],
    apps: ["kestranepro"],
  },
  {
    "required-contexts": [":editing", ":text"],
    ...panel(":page"),
    descs: [
      "Customize page layout",
      "Paper size",
      "(CONT'D)",
      "Page settings",
      "Page setup",
      "Page size: A4, Letter",
      "Page margins",
    ],
    apps: ["kestranepro"],
  },
  {
    "required-contexts": [":editing", ":text", ":main-draft?"],
    ...panel(":numbers"),
    descs: ["Production Settings", "Lock or unlock pages", "Scene / Dialog numbers"],
    apps: ["kestranepro"],
  },
  {
    "required-contexts": [":editing", ":text"],
    event: event(":doc-menu/toggle-headers"),
    descs: ["Customize page headers and footers"],
    apps: ["kestranepro"],
  },
  {
    "required-contexts": [":editing", ":text"],
    "excluded-contexts": [":merge"],
    event: event(":doc-menu/edit-title-page"),
    descs: [
      "Edit title page",
      ...phrases(["Edit"], ["script", "document"], ["title"]),
      ...phrases(["Change", "Update"], ["title", "script title", "document title"]),
    ],
    apps: ["kestranepro"],
  },
];
