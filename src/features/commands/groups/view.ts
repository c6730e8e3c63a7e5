import { event } from "@client/core/loop/events";
import { isMergeTopic, isNarrowWindow } from "@client/core/state/accessors";
import { accountSetting } from "@client/core/state/account-settings";
import type { State } from "@client/core/state/state";
import { sidebarOf } from "@client/shell/layout/layout-state";
import type { MobileTab } from "@client/ui/interface-state";
import type { DisplayMode } from "@features/account/settings";
import type { Keyword } from "@model/data";
import { type CommandEntry, keys } from "../command-entry";
import { isActive } from "../contexts";
import { phrases } from "../phrases";

/** A tour asks for themes by their names, whichever the writer has. */
const isLearning = (state: State) => state.ui?.skills?.current?.id === ":cmd-k";

const theme = (mode: DisplayMode, ...descs: readonly string[]): CommandEntry => ({
  event: event(":settings/display-mode", { mode }),
  descs,
  "match-fn": (state) =>
    (accountSetting(state, [":view", ":display-mode"]) ?? "system") !== mode || isLearning(state),
});

/** What a narrow window has of the sidebars. */
const narrowTabs: Partial<Record<Keyword, MobileTab>> = {
  ":nav": ":contents",
  ":comments": ":comments",
  ":notes": ":notes",
  ":stash": ":stash",
};

const sidebarTab = (side: "sidebar" | "sidebar-right", tab: Keyword): CommandEntry => ({
  "excluded-contexts": side === "sidebar" ? [":merge"] : [":merge", ":develop"],
  event(state) {
    if (!isNarrowWindow(state)) return event(`:${side}/open`, { tab });
    // A review has no others.
    const isThere = tab === ":comments" || !isActive(state, ":review");
    const narrowTab = isThere && narrowTabs[tab];
    return narrowTab ? event(":ui.mobile/set-editor-tab", { tab: narrowTab }) : undefined;
  },
  "match-fn": (state) => sidebarOf(state, side).tabs?.includes(tab) ?? false,
});

/** In a narrow window a merge has no bar for them. */
const showPreferences = (state: State) =>
  isNarrowWindow(state) && isMergeTopic(state) ? undefined : event(":settings/show-popover", {});

export const viewEntries: readonly CommandEntry[] = [
  {
    ...keys("Mod+="),
    contexts: [":page"],
    event: event(":settings/zoom-page", { direction: ":in" }),
    descs: ["Zoom in"],
  },
  {
    ...keys("Mod+-"),
    contexts: [":page"],
    event: event(":settings/zoom-page", { direction: ":out" }),
    descs: ["Zoom out"],
  },
  { ...keys("Mod+="), contexts: [":graph-view"], event: event(":outline.arc/zoom-in"), descs: ["Zoom in"] },
  { ...keys("Mod+-"), contexts: [":graph-view"], event: event(":outline.arc/zoom-out"), descs: ["Zoom out"] },
  {
    ...keys("Mod+d"),
    contexts: [":page"],
    event: event(":focus-mode/toggle"),
    descs: [
      "Toggle Focus Mode",
      "Full screen",
      "Toggle sidebars",
      ...["sidebars", "toolbars"].flatMap((bars) => phrases(["Toggle", "Show", "Hide"], [bars])),
    ],
  },
  {
    ...keys("Mod+Alt+1"),
    "required-contexts": [":document", ":!bible"],
    ...sidebarTab("sidebar", ":drafts"),
    descs: ["Show Drafts sidebar", "Show Versions sidebar", "Open Drafts sidebar"],
    "shortcut-id": ":sidebar/drafts",
  },
  {
    ...keys("Mod+Alt+2"),
    "required-contexts": [":document", ":!bible"],
    ...sidebarTab("sidebar", ":nav"),
    descs: phrases(["Show", "Open"], ["Contents", "Outline"], ["sidebar"]),
    "shortcut-id": ":sidebar/navigation",
  },
  {
    ...keys("Mod+Alt+3"),
    contexts: [":document"],
    ...sidebarTab("sidebar", ":comments"),
    descs: ["Show Comments sidebar", "Open comments sidebar"],
    "shortcut-id": ":sidebar/comments",
  },
  {
    ...keys("Mod+Alt+4"),
    contexts: [":document"],
    ...sidebarTab("sidebar", ":notes"),
    descs: ["Show Notes sidebar", "Open Notes sidebar"],
    "shortcut-id": ":sidebar/note",
  },
  {
    ...keys("Mod+Alt+5"),
    contexts: [":document"],
    ...sidebarTab("sidebar-right", ":stash"),
    descs: ["Show Stash sidebar", "Open Stash sidebar"],
    "shortcut-id": ":sidebar/stash",
  },
  {
    ...keys("Mod+Alt+/"),
    "key-label": "?",
    contexts: [":document"],
    ...sidebarTab("sidebar-right", ":skills"),
    descs: ["Show Skills sidebar", "Open Skill Center"],
    "shortcut-id": ":sidebar/skills",
  },
  {
    ...keys("Mod+Alt+6"),
    contexts: [":document"],
    ...sidebarTab("sidebar-right", ":story-elements"),
    descs: ["Show Story Elements sidebar"],
    apps: ["kestranepro"],
    "shortcut-id": ":sidebar/story-elements",
  },
  {
    ...keys("Mod+Shift+d"),
    events: [event(":sidebar/toggle"), event(":sidebar/set-tab", { tab: ":dev" })],
    contexts: [":admin?"],
    "hide?": true,
    "shortcut-id": ":sidebar/toggle",
  },
  {
    ...keys("Mod+Alt+b"),
    contexts: [":page"],
    "excluded-contexts": [":narrow"],
    event: event(":outline/show-board", {}),
    descs: ["Open board", "Beats", "Index cards", "Open outline view", "Open white board"],
    "shortcut-id": ":outline/board",
  },
  {
    ...keys("Mod+Alt+Shift+b"),
    contexts: [":outlining", ":page"],
    "required-contexts": [":drafts"],
    "excluded-contexts": [":narrow"],
    event: event(":outline/show-board", { layout: ":treatment" }),
    descs: ["Open outline", "Open treatment"],
    "shortcut-id": ":outline/treatment",
  },
  {
    ...keys("Mod+Alt+b"),
    contexts: [":outlining"],
    "required-contexts": [":script?"],
    event: event(":outline/hide-board"),
    descs: ["Close board", "Close white board", "Close outline view", "Open document", "Open page"],
    "shortcut-id": ":outline/close-board",
  },
  theme("night", "Theme: Dark", "Dark Mode", "Night Mode", "Display mode"),
  theme("system", "Theme: follow system", "Day Mode / Night mode: follow system", "Display Mode"),
  theme("day", "Theme: Light", "Light Mode", "Dark Mode", "Day Mode", "Light Mode", "Display mode"),
  {
    ...keys("Mod+Alt+t"),
    "required-contexts": [":editing", ":text"],
    event: event(":target-mode/quick"),
    descs: ["Start 25min sprint timer", "Start pomodoro timer", "Quick-start timer"],
  },
  { event: event(":keyboard/toggle"), descs: ["Keyboard shortcuts"], icon: ":page/keyboard" },
  {
    contexts: [":editing"],
    event: showPreferences,
    descs: ["Writing Preferences", "Display Preferences", "Display Settings", "Preferences"],
  },
  {
    ...keys("Meta+Alt+ArrowRight"),
    "desktop?": true,
    event: event(":view/cycle-view", {}),
    descs: ["Next view", "Change view", "Cycle view"],
  },
  {
    ...keys("Meta+Alt+ArrowLeft"),
    "desktop?": true,
    event: event(":view/cycle-view", { "previous?": true }),
    descs: ["Previous view", "Change view", "Cycle view"],
  },
];
