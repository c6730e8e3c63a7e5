import { type AppEvent, event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { focusedId } from "@client/editing/focus/focus-ops";
import type { Direction } from "@client/richtext/editor/caret-moves";
import { type CommandEntry, keys } from "../command-entry";
import { isActive } from "../contexts";
import { phrases } from "../phrases";

/** Other screens leave these keys to the browser, which scrolls with them. */
const showsPage = (state: State) => isActive(state, ":page");

const hasCaretToRestore = (state: State) =>
  showsPage(state) && (state.edit?.selection?.blurred || focusedId(state));

function reloadDraft({ topic: open }: State): AppEvent | undefined {
  if (open?.[0] !== ":drafts") return undefined;
  const reload = event(":transition", { topic: open, "force?": true, "no-cache?": true });
  return event(":when-all-sent", { then: reload, "on-stored-work": reload });
}

const inText = { "required-contexts": [":editing", ":focused"], "hide?": true } as const;

const revisedSection = (which: string): CommandEntry => ({
  "required-contexts": [":editing", ":revisions"],
  descs: phrases([`Jump to ${which}`], ["revised", "changed", "edited"], ["section"]),
  icon: which === "next" ? ":caret/down" : ":caret/up",
  "icon-size": 12,
  "no-focus-recovery?": true,
});

const arrows: readonly (readonly [string, Direction])[] = [
  ["ArrowUp", ":up"],
  ["ArrowDown", ":down"],
  ["ArrowLeft", ":left"],
  ["ArrowRight", ":right"],
];

function arrowEntries([key, direction]: readonly [string, Direction]): readonly CommandEntry[] {
  const toward = direction === ":up" || direction === ":left" ? ":up" : ":down";
  const selecting = (modifiers: string, how: { "mod?"?: true; "alt?"?: true }): CommandEntry => ({
    ...keys(`${modifiers}+${key}`),
    event: event(":selection/shift-move", { ...how, direction }),
    "match-fn": showsPage,
  });
  const entries: readonly CommandEntry[] = [
    { key, contexts: [":macro?"], event: event(":selection/clear-shift", { direction }) },
    {
      key,
      events: [
        event(":focus/restore", { "scroll?": true }),
        event(":focus/move-to-adjacent", { direction: toward }),
      ],
      "match-fn": hasCaretToRestore,
    },
    selecting("Shift", {}),
    selecting("Shift+Mod", { "mod?": true }),
    selecting("Shift+Alt", { "alt?": true }),
  ];
  return entries.map((entry) => ({ ...entry, "on-body?": true, "hide?": true }));
}

export const navigationEntries: readonly CommandEntry[] = [
  {
    ...keys("Mod+Alt+e"),
    contexts: [":admin?"],
    event: reloadDraft,
    "on-body?": true,
    "hide?": true,
  },
  {
    ...keys("Mod+k"),
    "required-contexts": [":!palette"],
    event: event(":commands.palette/open"),
    descs: ["Command palette"],
    "from-inputs": ":all",
  },
  {
    ...keys("Mod+g"),
    event: event(":ui/toggle", { flag: ":page/go-to" }),
    descs: ["Go to..."],
    "match-fn": showsPage,
    apps: ["kestranepro"],
  },
  {
    ...keys("Mod+g"),
    contexts: [":document"],
    "excluded-contexts": [":beat-focused-branch"],
    event: event(":commands.step/go-to-beat"),
    descs: phrases(["Go to", "Jump to"], ["beat...", "chapter..."]),
    apps: ["plumetta"],
  },
  {
    ...keys("Mod+Alt+k"),
    ...revisedSection("previous"),
    event: event(":drafts/step-hunk", { "prev?": true }),
  },
  { ...keys("Mod+Alt+j"), ...revisedSection("next"), event: event(":drafts/step-hunk") },
  { key: "PageDown", event: event(":focus/scroll-by", {}), "match-fn": showsPage, "hide?": true },
  { key: "PageUp", event: event(":focus/scroll-by", { "up?": true }), "match-fn": showsPage, "hide?": true },
  {
    ...keys("Mod+a"),
    contexts: [":macro?"],
    event: event(":selection/all"),
    descs: ["Select all"],
    "on-body?": true,
    "hide?": true,
  },
  { ...keys("Meta+Meta"), event: event(":keyboard/meta-held"), "hold-count": 750, "hide?": true },
  { ...keys("Mod+ArrowUp"), ...inText, event: event(":selection/jump-to-edge", { "top?": true }) },
  {
    ...keys("Mod+Shift+ArrowUp"),
    ...inText,
    event: event(":selection/jump-to-edge", { "top?": true, "shift?": true }),
  },
  { ...keys("Mod+ArrowDown"), ...inText, event: event(":selection/jump-to-edge", {}) },
  { ...keys("Mod+Shift+ArrowDown"), ...inText, event: event(":selection/jump-to-edge", { "shift?": true }) },
  {
    ...keys("Mod+Shift+ArrowLeft"),
    ...inText,
    event: event(":selection/shift-move", { "mod?": true, direction: ":left" }),
    "on-body?": true,
  },
  {
    ...keys("Mod+Shift+ArrowRight"),
    ...inText,
    event: event(":selection/shift-move", { "mod?": true, direction: ":right" }),
    "on-body?": true,
  },
  ...arrows.flatMap(arrowEntries),
];
