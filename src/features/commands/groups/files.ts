import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import type { ExportFormat } from "@model/files/export-form";
import { flavourId } from "@model/product/build";
import { type CommandEntry, keys } from "../command-entry";
import { phrases } from "../phrases";

const toDesk = (...view: [view?: string, id?: string]) =>
  event(":transition", { topic: topic(":desk", ...view) });

const exportAs = (key: string, format: ExportFormat, desc: string): CommandEntry => ({
  key,
  contexts: [":export-open"],
  event: event(":doc-menu.export/set-format", { format }),
  descs: [desc],
});

const show = ["Show", "Browse", "All"];
const create = ["New", "Add", "Create"];
const showScripts = phrases(show, ["Scripts", "Documents"]);

export const fileEntries: readonly CommandEntry[] = [
  {
    ...keys("Mod+w"),
    contexts: [":!desk"],
    "excluded-contexts": [":guest?"],
    event: toDesk(":back"),
    descs: ["Return to desk", "Home", "Overview"],
    "shortcut-id": ":desk/back",
    "dim-in-contexts": [":browser"],
  },
  {
    ...keys("Mod+o"),
    contexts: [":palette", ":typing/script"],
    event: event(":commands.script/?open"),
    descs: ["Open Script..."],
    "from-inputs": ["command-input"],
  },
  {
    contexts: [":document"],
    "excluded-contexts": [":review"],
    event: event(":scripts/toggle-pin", { "current?": true }),
    descs: ["Pin script", "Unpin script"],
  },
  {
    ...keys("Mod+e"),
    contexts: [":document"],
    "excluded-contexts": [":review", ":merge"],
    event: event(":export-dialog/toggle"),
    descs: flavourId === "plumetta" ? ["Export...", "Save as Word, ePub"] : ["Export..."],
    "shortcut-id": ":export/open",
  },
  {
    // The browser would print the window, with what happens to be drawn of the text.
    ...keys("Mod+p"),
    contexts: [":document"],
    "excluded-contexts": [":review", ":merge"],
    "from-inputs": ":all",
    event: event(":export-dialog/toggle"),
    descs: ["Print...", "Save as PDF..."],
    apps: ["kestranepro"],
  },
  {
    ...keys("Mod+p"),
    contexts: [":document"],
    "excluded-contexts": [":review", ":merge"],
    "from-inputs": ":all",
    event: event(":scripts/print"),
    descs: ["Print...", "Save as PDF..."],
    "shortcut-id": ":scripts/print",
    apps: ["plumetta"],
  },
  {
    ...keys("Mod+Alt+e"),
    contexts: [":text"],
    "excluded-contexts": [":review", ":merge"],
    event: event(":scripts/quick-export"),
    descs: flavourId === "plumetta" ? ["Quick export..."] : ["Quick export...", "Quick export as PDF..."],
  },
  { ...exportAs("p", ":pdf", "Export PDF..."), apps: ["kestranepro"] },
  exportAs("f", ":fountain", "Export Fountain..."),
  { ...exportAs("d", ":fdx", "Export Final Draft..."), apps: ["kestranepro"] },
  {
    key: "Enter",
    contexts: [":export-open"],
    "from-inputs": ":all",
    event: event(":scripts/export"),
    descs: ["Start export"],
  },
  {
    key: "Escape",
    contexts: [":export-open"],
    event: event(":export-dialog/toggle", { "close?": true }),
    descs: ["Cancel export"],
  },
  {
    ...keys("Shift+P"),
    contexts: [":desk"],
    event: event(":commands.step/open-project", {
      "step-info": { label: "Go to project", placeholder: "Search projects" },
    }),
    descs: ["Open Project..."],
  },
  { key: "d", contexts: [":desk"], event: toDesk(), descs: ["Show Dashboard"] },
  { contexts: [":!desk"], event: toDesk(), descs: ["Show Dashboard"] },
  { key: "s", contexts: [":desk"], event: toDesk(":documents"), descs: showScripts },
  { contexts: [":!desk"], event: toDesk(":scripts"), descs: showScripts },
  {
    ...keys("Mod+g"),
    contexts: [":desk"],
    event: event(":desk/open-last-script"),
    descs: phrases(
      ["Go to", "Return to", "Open", "Edit"],
      ["last", "previous", "last opened"],
      ["script", "branch", "draft"],
    ),
    "shortcut-id": ":desk/open-last-script",
  },
  {
    key: "p",
    contexts: [":desk"],
    event: toDesk(":projects"),
    descs: phrases(show, ["Projects", "Folders"]),
  },
  { contexts: [":!desk"], event: toDesk(":projects"), descs: phrases(show, ["projects"]) },
  {
    key: "n",
    "required-contexts": [":desk"],
    event: event(":scripts/new", {}),
    descs: phrases(create, ["script"]),
  },
  {
    ...keys("Mod+p"),
    "required-contexts": [":desk"],
    event: event(":projects/new"),
    descs: phrases(create, ["project"]),
  },
  { event: event(":scripts/new", {}), descs: phrases(create, ["document"]), apps: ["plumetta"] },
];
