/*
 * Writes down all menus of the application as plain data, from which `menu.ts` builds what a
 * window gets and in which it finds a chosen item again by its path. What an entry does stands in
 * its `events`, its `role` or its `onClick`. When it is there or enabled depends on lists of
 * topics, elements, flavours and systems, most of them shared constants that are spread into the
 * entries. The small functions below make entries that differ only in name and key.
 */
import { windowEvent } from "@desktop-host/loop/window-events";
import type { Keyword } from "@model/data";
import { capitalised } from "@model/document/text-patterns";
import { appName } from "@model/product/build";
import { showAbout } from "./about";
import type { MenuItem } from "./item";

/**
 * The base of the two lists that follow. A view added here gets Export and the View menu, and at
 * the same time loses Undo, Redo and Paste.
 */
const snapshotViews: readonly Keyword[] = [":snapshots", ":snapshots/compare", ":snapshots/compare-current"];
const documentViews = [...snapshotViews, ":drafts"] as const;
/**
 * Used as `disabledTopics`: the entries stay in the menu, but can't be chosen. Cut, Copy and
 * Select all don't use it.
 */
const viewsWithoutUndo = [...snapshotViews, ":desk", ":revisions/hub"] as const;
/**
 * Used as `topics`, so whatever carries it is missing from the menu everywhere else, not just
 * disabled.
 */
const draftsOnly = [":drafts"] as const;
/** Before somebody has signed in there is no desk. */
const visitorViews = [":login", ":signup", ":welcome", ":password-reset", ":session/oauth"] as const;

/**
 * Spread into an entry, this ties it to one flavour. An entry can take this or `documents`, not
 * both: they set the same key, and the later one would win.
 */
const screenplays = { flavours: ["kestranepro"] } as const;
const documents = { flavours: ["plumetta"] } as const;

/**
 * One object for all plain separators. Where a separator must disappear together with its
 * neighbours, a copy with their condition is used, as in `{ ...separator, topics: draftsOnly }`.
 */
const separator: MenuItem = { type: "separator" };

/**
 * Stands in two menus: in the application's own on a Mac, and as a copy with `isNeverMac` under
 * Help on the other systems.
 */
const checkForUpdates: MenuItem = {
  label: ["menu.help/check-for-updates", "Check for updates"],
  events: [windowEvent(":app.updates/check")],
};

const openSettings: MenuItem = {
  label: "Settings",
  accelerator: "CmdOrCtrl+,",
  events: [windowEvent(":ui/toggle-on", { flag: ":settings/modal-open?" })],
};

/**
 * About and the check for updates are repeated under Help for the other systems, so a change to
 * them usually belongs in both places. Quit has a role instead of events, which `menu.ts` passes
 * to the shell.
 */
const application: MenuItem = {
  label: appName,
  isMacOnly: true,
  submenu: [
    { label: `About ${appName}`, onClick: showAbout },
    separator,
    openSettings,
    checkForUpdates,
    separator,
    { label: `Quit ${appName}`, role: "quit", accelerator: "Cmd+Q" },
  ],
};

/**
 * Without a view the topic is `[":desk"]` alone, with one it is for example `[":desk",
 * ":documents"]`. The case is kept apart so that no undefined second part gets into the topic.
 */
const toDesk = (view?: string) =>
  windowEvent(":transition", { topic: view === undefined ? [":desk"] : [":desk", view] });

/**
 * New and Import list the change to the desk before the event that concerns the script, and differ
 * only in the `import?` flag. The second separator belongs to "Save as snapshot...": in
 * `:snapshots` that entry is missing, and an unconditional separator would follow directly on the
 * first one.
 */
const file: MenuItem = {
  label: ["menu.file/main", "File"],
  submenu: [
    {
      label: ["menu.file/open", "Open..."],
      disabledTopics: visitorViews,
      events: [toDesk(":documents")],
    },
    {
      label: ["menu.file/new", "New script..."],
      disabledTopics: visitorViews,
      events: [toDesk(), windowEvent(":scripts/new", {})],
    },
    {
      label: ["menu.file/import", "Import..."],
      disabledTopics: visitorViews,
      events: [toDesk(), windowEvent(":scripts/new", { "import?": true })],
    },
    separator,
    {
      label: ["menu.file/save-as", "Save as snapshot..."],
      accelerator: "CmdOrCtrl+Shift+S",
      topics: draftsOnly,
      events: [windowEvent(":snapshots/prepare-adding", { intent: ":create" })],
    },
    { ...separator, topics: draftsOnly },
    {
      label: ["menu.file/export", "Export..."],
      accelerator: "CmdOrCtrl+E",
      topics: documentViews,
      events: [windowEvent(":export-dialog/toggle", {})],
    },
  ],
};

/**
 * Undo and Redo have both a role and events, while the other entries have a role only. The topic
 * in `menu.ts` acts on the role and doesn't read the events. Redo needs two accelerators because
 * its key differs in more than Cmd or Ctrl.
 */
const edit: MenuItem = {
  label: ["menu.edit/main", "Edit"],
  isForText: true,
  submenu: [
    {
      label: ["menu.edit/undo", "Undo"],
      role: "undo",
      accelerator: "CmdOrCtrl+Z",
      disabledTopics: viewsWithoutUndo,
      events: [windowEvent(":undo")],
    },
    {
      label: ["menu.edit/redo", "Redo"],
      role: "redo",
      macAccelerator: "Cmd+Shift+Z",
      otherAccelerator: "Ctrl+Y",
      disabledTopics: viewsWithoutUndo,
      events: [windowEvent(":redo")],
    },
    separator,
    { label: ["menu.edit/cut", "Cut"], role: "cut", accelerator: "CmdOrCtrl+X" },
    { label: ["menu.edit/copy", "Copy"], role: "copy", accelerator: "CmdOrCtrl+C" },
    {
      label: ["menu.edit/paste", "Paste"],
      role: "paste",
      accelerator: "CmdOrCtrl+V",
      disabledTopics: viewsWithoutUndo,
    },
    { label: ["menu.edit/select-all", "Select all"], role: "selectAll", accelerator: "CmdOrCtrl+A" },
  ],
};

/**
 * The condition stands on the top menu, so the zoom entries need none of their own.
 */
const view: MenuItem = {
  label: ["menu.view/main", "View"],
  topics: documentViews,
  submenu: [
    {
      label: ["menu.view/zoom-in", "Zoom in"],
      accelerator: "CmdOrCtrl+=",
      events: [windowEvent(":settings/zoom-page", { direction: ":in" })],
    },
    {
      label: ["menu.view/zoom-out", "Zoom out"],
      accelerator: "CmdOrCtrl+-",
      events: [windowEvent(":settings/zoom-page", { direction: ":out" })],
    },
  ],
};

/**
 * The name serves three times: `element("character", 3)` gives the text key `element/character`
 * with the label "Character", the key CmdOrCtrl+3 and the kind `:character`. The position comes
 * from the order of the list in `format`, counted from 1, so moving a name there changes the keys
 * of others.
 */
const element = (name: string, position: number): MenuItem => ({
  label: [`element/${name}`, capitalised(name)],
  accelerator: `CmdOrCtrl+${position}`,
  // The writer may have given the key to another kind.
  events: [windowEvent(":paragraphs/set-kind-num", { "use-focus?": true, kind: `:${name}` })],
});

/**
 * Label and digit are passed in here, since "heading-1" can't be turned into "Heading 1" by a
 * capital alone, and "general" is shown as "Text" with the key 0. The digits are the same as those
 * of `element`, which is possible because the two submenus belong to different flavours.
 */
const paragraphType = (name: string, label: string, digit: number): MenuItem => ({
  label: [`element/${name}`, label],
  accelerator: `CmdOrCtrl+${digit}`,
  events: [windowEvent(":focus/format", { kind: `:${name}` })],
});

/**
 * Make and Break can share one key because their element conditions exclude each other. With the
 * caret in `:dual` only Break exists; in any other paragraph only Make does, enabled in
 * `:dialogue` and `:character`.
 */
const dualKeys = { accelerator: "CmdOrCtrl+Alt+U", ...screenplays } as const;

/**
 * Character formats and paragraph kinds use the same event with different fields. Each highlight
 * is made from its color's name: "red" becomes the label "Red" and the value `:red`, so a new
 * color needs only its name in the list.
 */
const format: MenuItem = {
  label: ["menu.format/main", "Format"],
  topics: draftsOnly,
  submenu: [
    {
      label: ["menu.format/document", "Document format..."],
      ...screenplays,
      events: [windowEvent(":doc-menu/open-panel", { kind: ":page" })],
    },
    {
      label: ["menu.format/customize", "Customize Elements..."],
      ...screenplays,
      events: [windowEvent(":doc-menu/open-panel", { kind: ":scene" })],
    },
    {
      label: ["menu.format/element", "Element"],
      ...screenplays,
      submenu: ["scene", "action", "character", "parens", "dialogue", "shot", "transition"].map(
        (name, index) => element(name, index + 1),
      ),
    },
    {
      label: ["menu.format/paragraph-type", "Paragraph Type"],
      ...documents,
      submenu: [
        paragraphType("heading-1", "Heading 1", 1),
        paragraphType("heading-2", "Heading 2", 2),
        paragraphType("heading-3", "Heading 3", 3),
        paragraphType("heading-4", "Heading 4", 4),
        paragraphType("list", "Bullet List", 5),
        paragraphType("list-numbered", "Numbered List", 6),
        paragraphType("list-check", "Checklist", 7),
        paragraphType("quote", "Quote", 8),
        paragraphType("general", "Text", 0),
      ],
    },
    {
      label: "Make dual dialog",
      ...dualKeys,
      hiddenElements: [":dual"],
      enabledElements: [":dialogue", ":character"],
      events: [windowEvent(":dual/create", { "from-menu?": true })],
    },
    {
      label: "Break dual dialog",
      ...dualKeys,
      elements: [":dual"],
      events: [windowEvent(":dual/break", {})],
    },
    separator,
    {
      label: "Bold",
      accelerator: "CmdOrCtrl+B",
      events: [windowEvent(":focus/format", { format: [":b"] })],
    },
    {
      label: "Underline",
      accelerator: "CmdOrCtrl+U",
      events: [windowEvent(":focus/format", { format: [":u"] })],
    },
    {
      label: "Italic",
      accelerator: "CmdOrCtrl+I",
      events: [windowEvent(":focus/format", { format: [":i"] })],
    },
    {
      label: "Strike-through",
      accelerator: "CmdOrCtrl+Shift+X",
      events: [windowEvent(":focus/format", { format: [":s"] })],
    },
    {
      label: "Upper-case",
      accelerator: "CmdOrCtrl+Shift+U",
      events: [windowEvent(":focus/format", { format: [":upper-case"] })],
    },
    {
      label: "Highlight",
      submenu: [
        ...["red", "orange", "yellow", "lime", "green", "teal", "blue", "cyan"],
        ...["indigo", "grape", "pink", "purple", "gray"],
      ].map((color) => ({
        label: capitalised(color),
        events: [windowEvent(":focus/format", { highlight: `:${color}` })],
      })),
    },
  ],
};

/**
 * The separators here carry the flavour of the groups that they divide. With the other flavour
 * just "Layout..." and "Manage collaborators..." are left, and plain separators would pile up
 * below them. In this module the name hides the global `document`.
 */
const document: MenuItem = {
  label: ["menu.document/main", "Document"],
  topics: draftsOnly,
  submenu: [
    {
      label: "Document info...",
      ...screenplays,
      accelerator: "CmdOrCtrl+Shift+I",
      events: [windowEvent(":doc-menu/open-panel", { kind: ":info" })],
    },
    {
      label: "Layout...",
      ...documents,
      events: [windowEvent(":settings/open", { tab: ":document/layout", "open?": true })],
    },
    {
      label: "Manage collaborators...",
      accelerator: "CmdOrCtrl+Shift+C",
      events: [windowEvent(":share-modal/toggle", {})],
    },
    { ...separator, ...screenplays },
    {
      label: "Basic format...",
      ...screenplays,
      accelerator: "CmdOrCtrl+Shift+F",
      events: [windowEvent(":doc-menu/open-panel", { kind: ":page" })],
    },
    {
      label: "Customize elements...",
      ...screenplays,
      events: [windowEvent(":doc-menu/open-panel", { kind: ":scene" })],
    },
    { ...separator, ...screenplays },
    { label: "Title page...", ...screenplays, events: [windowEvent(":doc-menu/edit-title-page")] },
    {
      label: "Page Layout...",
      ...screenplays,
      events: [windowEvent(":doc-menu/open-panel", { kind: ":page" })],
    },
    {
      label: "Page headers & footers...",
      ...screenplays,
      events: [windowEvent(":doc-menu/toggle-headers")],
    },
    { ...separator, ...screenplays },
    {
      label: "Suggest layout tweaks...",
      ...screenplays,
      events: [windowEvent(":doc-menu/toggle-cheat", {})],
    },
    {
      label: "Check spelling...",
      ...screenplays,
      events: [windowEvent(":spellcheck.tour/toggle", { "force?": true })],
    },
  ],
};

/**
 * Flavour and topic are both set on the top menu, so its entry needs no condition.
 */
const production: MenuItem = {
  label: ["menu.prod/main", "Production"],
  ...screenplays,
  topics: draftsOnly,
  submenu: [
    {
      label: "[Beta] Start tracking changes...",
      events: [windowEvent(":drafts/start-revision-tracking")],
    },
  ],
};

/**
 * Minimize has no events: its role leads through `menu.ts` to `minimise()` of the window that the
 * choice came from. The name hides the global `window` in this module.
 */
const window: MenuItem = {
  label: ["menu.win/main", "Window"],
  submenu: [{ label: ["menu.win/minimize", "Minimize"], role: "minimize" }],
};

/**
 * The top menu and its first entry share a text key, so one translation changes both. The last
 * three entries carry `isNeverMac`, the separator included, so that on a Mac the menu ends with
 * "Contact support" and not with a line.
 */
const help: MenuItem = {
  label: ["menu/help", "Help"],
  submenu: [
    { label: ["menu/help", "Help"], events: [windowEvent(":support/open")] },
    {
      label: ["menu.help/knowledge-base", "Knowledge Base"],
      events: [
        windowEvent(":commands.step/search-in-knowledge-base", {
          "step-info": { label: "Search in knowledge base", placeholder: "What you are trying to do?" },
        }),
      ],
    },
    { label: "Guides", events: [windowEvent(":support/open-help-guides")] },
    separator,
    { label: "Contact support", events: [windowEvent(":support/contact", {})] },
    { ...separator, isNeverMac: true },
    { ...checkForUpdates, isNeverMac: true },
    { label: "About", isNeverMac: true, onClick: showAbout },
  ],
};

/** The top menus in their order. */
export const menus: readonly MenuItem[] = [
  application,
  file,
  edit,
  view,
  format,
  document,
  production,
  window,
  help,
];
