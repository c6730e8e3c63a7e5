import { type AppEvent, event } from "@client/core/loop/events";
import { uiSetting } from "@client/core/state/accessors";
import { type CommandEntry, forApple, keys, notForApple } from "../command-entry";
import { isActive } from "../contexts";
import { phrases } from "../phrases";

const supportPage = (key: string, desc: string): CommandEntry => ({
  key,
  contexts: [":support"],
  "match-fn": (state) => !uiSetting(state, ":support/page"),
  descs: [desc],
});

const developerKey = (key: string, run: AppEvent): CommandEntry => ({
  ...keys(`Ctrl+Alt+Meta+${key}`),
  event: run,
  "hide?": true,
});

const showDebugSupport = event(":ui/toggle", { flag: ":support/debug-active?", "open?": true });

const searchInHelp: CommandEntry = {
  event: (state) =>
    event(":commands.step/search-in-knowledge-base", {
      "step-info": { label: "Search in knowledge base", placeholder: "What you are trying to do?" },
      typed: isActive(state, ":palette") ? state.commands?.query : undefined,
    }),
  "descs-fn": (query, text) => text("commands/search-help", "Search knowledge base for '%1'", [query]),
  label: "Search term in knowledge base",
  icon: ":phosphor/question",
};

export const generalEntries: readonly CommandEntry[] = [
  {
    ...keys("Mod+/"),
    event: event(":support/toggle"),
    descs: ["Support", "Help", "Contact support", "Question", "Feedback", "Problem", "Bug report"],
    "from-inputs": ":all",
  },
  // Only what is meant for an open dialog reacts to a key there.
  {
    ...keys("Mod+/"),
    contexts: [":support"],
    event: event(":support/toggle"),
    "from-inputs": ":all",
    "hide?": true,
  },
  {
    ...keys("Shift+!"),
    contexts: [":desk"],
    events: [
      showDebugSupport,
      event(":notifications/show", {
        kind: ":info",
        message: "Debug support active",
        "text-key": "support/debug-active",
        "disappear-after": 3000,
      }),
    ],
    "hide?": true,
  },
  {
    ...keys("Mod+,"),
    event: event(":ui/toggle-on", { flag: ":settings/modal-open?" }),
    descs: phrases(["Open", "Change", "Update"], ["settings", "all settings", "preferences"]),
    "shortcut-id": ":settings/open-modal",
  },
  {
    ...supportPage("q", "Support: Question"),
    event: event(":ui/set-value", { setting: ":support/page", value: ":search" }),
  },
  {
    ...supportPage("p", "Support: Problem"),
    event: event(":ui/set-value", { setting: ":support/page", value: ":problem" }),
  },
  {
    ...supportPage("f", "Support: Feedback"),
    event: event(":support/request-feature"),
  },
  {
    contexts: [":desktop?"],
    event: event(":app.updates/check"),
    descs: [
      "Check for app updates",
      "Update app",
      "Install app update",
      "Check for app upgrades",
      "Upgrade app",
    ],
  },
  {
    contexts: [":desktop?"],
    events: [
      showDebugSupport,
      event(":backup/fetch-list"),
      event(":settings/open", { tab: ":account/debug", "open?": true }),
    ],
    descs: phrases(["Recover", "Restore", "Open"], ["a local backup"]),
  },
  { ...keys("Ctrl+Alt+Mod+;"), event: event(":keyboard/compile-shortcut-table"), "hide?": true },
  { ...developerKey("s", event(":dev/inspect")), "from-inputs": ":all" },
  developerKey("d", event(":dev/inspect-breadcrumbs")),
  developerKey("a", event(":dev/download-state")),
  developerKey("r", event(":dev/reload-app")),
  developerKey("[", event(":dev/open-console")),
  developerKey("]", event(":dev/reset-session")),
  { ...searchInHelp, ...keys("Alt+Shift+/"), "key-label": "?", ...notForApple },
  { ...searchInHelp, ...keys("Mod+Alt+Shift+k"), ...forApple },
];
