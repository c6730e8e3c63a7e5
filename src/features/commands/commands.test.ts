import { type EventId, event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { question } from "@client/core/views/queries";
import { afterEach, expect, test, vi } from "vitest";
import "@client/core/views/system-queries";
import { testSystem } from "@client/core/test-system";
import { type KeyDescriptor, keyDescriptor } from "@client/core/window/pressed-key";
import type { KeyPlace } from "@client/richtext/keys/key-listeners";
import { placeSidebarTab } from "@client/shell/sidebar/panels";
import { dict, type Path, setIn } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import french from "@model/texts/french.json";
import { textsOf } from "@model/texts/texts";
import { shortcutList } from "./applicable-commands";
import { eventsOf } from "./command-entry";
import { commandGroups } from "./command-groups";
import "./key-events";
import { matchShortcut } from "./match-shortcut";
import "./palette/events";
import { paletteResults } from "./palette/results";
import "./shortcut-query";

afterEach(() => vi.useRealTimers());

const toggle = (flag: string): Fact => [[":edit", ":ui", ":toggles", flag], true];
type Fact = readonly [Path, unknown];
const facts = {
  desk: [[":topic"], [":desk"]],
  folder: [[":topic"], [":desk/project-folder", "p", "f"]],
  mac: [[":env-info", ":platform"], ":mac"],
  desktop: [[":env-info", ":desktop?"], true],
  linux: [[":env-info", ":platform"], ":other"],
  documents: [[":env-info", ":app"], "plumetta"],
  guest: [[":current-account", ":guest?"], true],
  readonly: [[":edit", ":readonly?"], true],
  author: [[":edit", ":my-role"], "author"],
  reader: [[":edit", ":my-role"], "readonly"],
  caret: [[":edit", ":selection", ":focus-id"], "p1"],
  note: [[":edit", ":selection", ":focus-id"], "n1"],
  selected: [[":edit", ":selection", ":focused", "p1"], { length: 3 }],
  blocks: [[":edit", ":selection", ":macro?"], true],
  choosing: [[":edit", ":element-mode", ":active?"], true],
  changes: [[":edit", ":sidebar-right", ":tab"], ":changes"],
  checking: [[":edit", ":format-check", ":enabled?"], true],
  schedule: [[":edit", ":schedule?"], true],
  exporting: [[":edit", ":doc-menu", ":export-open?"], true],
  palette: toggle(":ui.commands/modal"),
  shots: [[":edit", ":history", ":workplace"], "Shot List"],
  support: [[":edit", ":sidebar", ":support-open?"], true],
  searching: toggle(":search/open?"),
  learning: [[":ui", ":skills", ":current", ":id"], ":cmd-k"],
  marking: [[":edit", ":draft", ":tracking-base-id"], "s1"],
  main: [[":edit", ":draft"], { master: true, "script-id": "s1" }],
  member: [[":projects"], dict([["p1", { role: "author" }]])],
  draftOnly: [[":scripts", "s1", ":role"], null],
  projectless: [[":scripts", "s1", ":project-id"], null],
  scheduled: [[":projects"], dict([["p1", { "schedule-script-id": "s2" }]])],
  text: [
    [":edit", ":selection", ":order-path"],
    [":document", ":paragraph-order"],
  ],
  merge: [[":topic"], [":merge", "d2"]],
  develop: [[":edit", ":research-mode", ":open?"], true],
  narrow: [[":env-info", ":window", ":narrow?"], true],
  board: toggle(":outline/board?"),
  arc: [[":edit", ":ui", ":settings", ":board-layout"], ":arc"],
  scriptless: [[":edit", ":draft", ":info", ":excerpt-config"], { "script?": false }],
  outline: [[":edit", ":ui", ":settings", ":board-layout"], ":treatment"],
} as const satisfies Record<string, Fact>;

const places: Record<string, KeyPlace> = {
  body: {},
  button: { "on-button?": true },
  choice: { "on-button?": true, "on-choice?": true },
  menu: { "in-list?": true },
  text: { "in-text?": true },
  dialog: { "in-dialog?": true },
  replaced: { "in-input?": true, "input-id": "replace-input", "is-stored?": true },
};

/** A screenplay's draft on Windows, and what the situation's words add. */
function windowIn(situation: string) {
  const draft = {
    topic: [":drafts", "d1"],
    "env-info": { platform: ":win", app: "kestranepro" },
    scripts: dict([["s1", { id: "s1", "project-id": "p1", role: "author" }]]),
    document: {
      paragraphs: dict([
        ["p1", newParagraph(":action")],
        ["n1", newParagraph(":document/note")],
      ]),
    },
  } as unknown as State;
  const words = situation.split(" ").filter(Boolean) as (keyof typeof facts)[];
  const system = testSystem({
    state: words.reduce((state, word) => setIn(state, facts[word][0], facts[word][1]), draft),
  });
  system.dispatch(event(":keyboard/compile-shortcut-table"));
  return system;
}

/** "Ctrl+Alt+™#50": modifiers, the key and its code. */
function descriptor(chord: string, where = "body"): KeyDescriptor {
  const [key = "", code = 0] = chord.split("+").at(-1)!.split("#");
  const has = (name: string) => chord.includes(`${name}+`);
  const held = { metaKey: has("Meta"), ctrlKey: has("Ctrl"), shiftKey: has("Shift"), altKey: has("Alt") };
  const pressed = { key, code: "", keyCode: Number(code), ...held, getModifierState: () => false };
  // Safe: nothing else of the event is read.
  const meant = keyDescriptor(pressed as unknown as KeyboardEvent, false);
  return { ...meant, "body-target?": where === "body" };
}

function runs(situation: string, chord: string, where = "body") {
  const { state } = windowIn(situation);
  const place = places[where] ?? { "in-input?": true, "input-id": where };
  const entry = matchShortcut(state, descriptor(chord, where), place);
  return entry && eventsOf(state, entry)[0]?.[0];
}

test("a schedule offers nothing that only a text has, but finds its comments", () => {
  const chords = [
    ...[
      "Ctrl+f",
      "Ctrl+g",
      "Ctrl+Alt+b#66",
      "Ctrl+Shift+f",
      "Ctrl+Shift+i",
      "Ctrl+Shift+s",
      "Ctrl+Alt+n#78",
      "Ctrl+Alt+e#69",
      "Ctrl+l",
    ],
    ...["Ctrl+z", "Ctrl+e"],
  ];
  expect(chords.map((chord) => runs("schedule", chord))).toEqual([
    ":search/open",
    ...Array(8).fill(undefined),
    ":undo",
    ":export-dialog/toggle",
  ]);
});

test("every group is whole", () => {
  const sizes = commandGroups.map(({ entries }) => entries.length);
  expect(sizes).toEqual([18, 23, 19, 36, 190, 30, 16, 24, 4, 13, 3, 13, 2, 8]);
});

// The last column says whether the event runs.
const cases: readonly (readonly [string, string, string, EventId, boolean])[] = [
  ["", "Ctrl+z", "text", ":undo", true],
  ["", "Ctrl+Z", "text", ":undo", true],
  ["", "Ctrl+я#90", "text", ":undo", true],
  ["", "Ctrl+Alt+z", "text", ":undo", false],
  ["", "Ctrl+z", "title", ":undo", false],
  ["", "Ctrl+z", "replace-input", ":undo", false],
  ["", "Ctrl+z", "replaced", ":undo", true],
  ["readonly", "Ctrl+z", "body", ":undo", false],
  ["", "Ctrl+p", "text", ":export-dialog/toggle", true],
  ["", "Ctrl+/", "dialog", ":support/toggle", false],
  ["support", "Ctrl+/", "dialog", ":support/toggle", true],
  ["support", "Ctrl+/", "support-search", ":support/toggle", true],
  ["mac", "Ctrl+z", "text", ":undo", false],
  ["mac", "Meta+Shift+z", "text", ":redo", true],
  ["mac", "Meta+y", "text", ":redo", false],
  ["linux", "Ctrl+Shift+Z", "text", ":redo", true],
  ["", "Ctrl+y", "text", ":redo", true],
  ["", "Ctrl+Shift+Z", "text", ":redo", true],
  ["", "Ctrl+h", "text", ":search/open", true],
  ["searching", "Ctrl+h", "search-input", ":search/open", true],
  ["mac", "Meta+h", "text", ":search/open", false],
  ["mac main", "Meta+Alt+ß#83", "text", ":snapshots/prepare-adding", true],
  ["mac", "Meta+Alt+ß#83", "text", ":snapshots/prepare-adding", false],
  ["caret", "Ctrl+2", "text", ":paragraphs/set-kind-num", true],
  ["note", "Ctrl+2", "text", ":paragraphs/set-kind-num", true],
  ["", "Ctrl+2", "text", ":paragraphs/set-kind-num", false],
  ["palette", "Ctrl+f", "command-input", ":search/open", true],
  ["desk palette", "Ctrl+f", "command-input", ":search/open", false],
  ["caret", "Ctrl+Alt+a#65", "text", ":alts/create", true],
  ["caret documents", "Ctrl+Alt+a#65", "text", ":alts/create", false],
  ["caret", "Ctrl+Alt+h#72", "text", ":history/open", true],
  ["caret author", "Ctrl+Alt+m#77", "text", ":comments/start-focused", true],
  ["caret reader", "Ctrl+Alt+m#77", "body", ":comments/start-focused", false],
  ["caret choosing", "Ctrl+2", "text", ":element-mode/key", true],
  ["desk", "Ctrl+2", "body", ":paragraphs/set-kind-num", false],
  ["", "Ctrl+d", "text", ":focus-mode/toggle", true],
  ["checking", "Ctrl+d", "text", ":format-check/next-issue", true],
  ["changes", "j", "body", ":snapshots/step-change", true],
  ["changes", "j", "text", ":snapshots/step-change", false],
  ["changes", "Shift+J", "body", ":snapshots/step-snapshot", true],
  ["blocks", "Shift+J", "body", ":selection/delete", true],
  ["blocks", "j", "button", ":selection/delete", false],
  ["blocks", "Enter", "text", ":selection/delete", true],
  ["blocks", "Enter", "dialog", ":selection/delete", false],
  ["", "Ctrl+z", "dialog", ":undo", false],
  ["shots", "Ctrl+z", "dialog", ":undo", true],
  ["folder", "n", "button", ":scripts/new", true],
  ["desk", "n", "menu", ":scripts/new", false],
  ["blocks", "Enter", "button", ":selection/delete", false],
  ["exporting", "Enter", "button", ":scripts/export", false],
  ["exporting", "Enter", "choice", ":scripts/export", true],
  ["blocks", "Enter", "choice", ":selection/delete", false],
  ["desk", "n", "script-search", ":scripts/new", false],
  ["desk", "n", "dialog", ":scripts/new", false],
  ["desk", "PageDown", "body", ":focus/scroll-by", false],
  ["", "PageDown", "text", ":focus/scroll-by", true],
  ["desk", "Ctrl+g", "body", ":desk/open-last-script", true],
  ["documents", "Ctrl+g", "text", ":commands.step/go-to-beat", true],
  ["documents main", "Ctrl+Shift+I", "text", ":scripts/start-rename", true],
  ["documents main draftOnly", "Ctrl+Shift+I", "text", ":scripts/start-rename", false],
  ["searching", "Ctrl+g", "search-input", ":search/next-result", true],
  ["", "F3", "text", ":search/open", true],
  ["searching", "F3", "text", ":search/next-result", true],
  ["searching", "Shift+F3", "search-input", ":search/next-result", true],
  ["searching", "Enter", "replace-input", ":search/replace-one", true],
  ["searching", "Enter", "text", ":search/replace-one", false],
  ["searching", "Tab", "search-input", ":search/next-tab", true],
  ["searching", "Tab", "button", ":search/next-tab", false],
  ["", "Ctrl+k", "title", ":commands.palette/open", true],
  ["palette", "Ctrl+k", "command-input", ":commands.palette/close", true],
  ["palette caret selected", "Ctrl+k", "command-input", ":ui/toggle-on", true],
  ["palette caret selected readonly", "Ctrl+k", "command-input", ":commands.palette/close", true],
  ["palette", "Ctrl+z", "body", ":undo", false],
  ["", "Ctrl+w", "body", ":transition", true],
  ["guest", "Ctrl+w", "body", ":transition", false],
];

test.each(cases)("in a window with [%s], %s from the %s: %s is %s", (situation, chord, where, id, isRun) => {
  expect(runs(situation, chord, where)).toBe(isRun ? id : undefined);
});

const tabKeys = ["Ctrl+Alt+1#49", "Ctrl+Alt+2#50", "Ctrl+Alt+3#51", "Ctrl+Alt+4#52", "Ctrl+Alt+5#53"];
const columnKeys = ["Ctrl+Shift+B", "Ctrl+Shift+M", "Ctrl+Shift+K"];

// What the keys lead to is in sight there, or else they do nothing.
test.each<[string, readonly string[], EventId | undefined]>([
  ["merge", ["Ctrl+e", "Ctrl+p", "Ctrl+Alt+e#69", "Ctrl+Alt+o#79", ...tabKeys], undefined],
  ["merge documents", ["Ctrl+p"], undefined],
  ["merge caret", ["Ctrl+Alt+h#72", "Ctrl+Alt+f#70", "Ctrl+Alt+a#65"], undefined],
  ["merge", ["Ctrl+g"], ":ui/toggle"],
  ["merge", ["Ctrl+Alt+b#66"], ":outline/show-board"],
  ["develop", ["Ctrl+l", "Ctrl+Alt+5#53"], undefined],
  ["develop", ["Ctrl+Alt+4#52"], ":sidebar/open"],
  ["narrow board", ["Ctrl+l", "Ctrl+Alt+b#66", "Ctrl+Alt+Shift+b#66", "Ctrl+Alt+1#49"], undefined],
  ["narrow board", tabKeys.slice(1), ":ui.mobile/set-editor-tab"],
  ["narrow board", ["Ctrl+="], ":settings/zoom-page"],
  ["narrow board caret", ["Ctrl+Shift+E"], ":selection/center-paragraph"],
  ["board", ["Ctrl+Alt+b#66"], ":outline/hide-board"],
  ["board scriptless", ["Ctrl+Alt+b#66"], undefined],
  ["board arc", columnKeys, undefined],
  ["board outline", columnKeys, undefined],
  ["board arc", ["Ctrl+="], ":outline.arc/zoom-in"],
  ["board", columnKeys.slice(0, 1), ":board/toggle-birds-eye"],
  ["merge board outline", columnKeys.slice(1), ":settings/toggle"],
  ["board caret", ["Ctrl+Alt+f#70"], undefined],
])("in a window with [%s], %j all run %s", (situation, chords, id) => {
  for (const tab of [":drafts", ":nav", ":comments", ":notes", ":stash"] as const)
    placeSidebarTab(tab, { useFace: () => ({ label: tab }), view: () => null });
  expect(chords.map((chord) => runs(situation, chord, "text"))).toEqual(chords.map(() => id));
});

test("the list shows what applies, without hidden entries and empty groups", () => {
  const list = shortcutList({ state: windowIn("").state, text: (_, english) => english });
  expect(list.map(({ name }) => name)).not.toContain("Table Read");
  const entries = list.flatMap((group) => group.entries);
  expect(entries.filter((entry) => entry["hide?"])).toEqual([]);
  expect(entries.find(({ descs }) => descs?.[0] === "Return to desk")?.["dimmed?"]).toBe(true);
});

test("a button shows the keys of its platform", () => {
  const redo = (situation: string) => windowIn(situation).ask(question(":commands/shortcut", ":format/redo"));
  expect([redo(""), redo("mac")]).toMatchObject([{ key: "y" }, { key: "z", "shift?": true }]);
});

test.each(["theme dark", "follow system"])(
  "the tour of the palette finds %j first, also when it is set",
  (typed) => {
    const first = (situation: string, mode: string) => {
      const state = setIn(
        windowIn(situation).state,
        [":current-account", ":settings", ":view", ":display-mode"],
        mode,
      );
      const asked = setIn(state, [":commands"], { query: typed });
      return paletteResults({ state: asked, text: (_, english) => english })[0]?.event;
    };
    const mode = typed === "theme dark" ? "night" : "system";
    for (const set of ["night", "system"] as const)
      expect(first("documents learning", set)).toEqual([":settings/display-mode", { mode }]);
  },
);

test('who types "backup" in the desktop application is led to those on the computer', () => {
  const state = setIn(windowIn("desktop").state, [":commands"], { query: "backup" });
  const [first] = paletteResults({ state, text: (_, english) => english });
  expect(first?.events?.at(-1)).toEqual([":settings/open", { tab: ":account/debug", "open?": true }]);
});

test.each<[string, string, EventId, string?]>([
  ["", "breakdown", ":nav-bar/production-mode"],
  ["", "storyboard", ":nav-bar/production-mode"],
  ["main member", "schedule", ":production/publish"],
  ["main scheduled", "stripboard", ":breakdown-mode/open-schedule"],
  ["", "reports", ":reports/toggle"],
  ["author", "chat", ":chat/open-active"],
  ["", "import", ":scripts/new"],
  ["", "blue pages", ":drafts/start-revision-tracking"],
  ["documents", "line spacing", ":doc-menu/open-doc-settings"],
  ["caret text", "page break", ":paragraphs/page-break"],
  ["marking", "accept all changes", ":drafts/set-tracking-base"],
  ["caret author", "add comment", ":comments/start-focused"],
  ["", "suivi des modifications", ":drafts/start-tracking", "French"],
  ["", "barre latérale", ":focus-mode/toggle", "French"],
  ["", "plein écran", ":focus-mode/toggle", "French"],
])("in a window with [%s], %j finds %s", (situation, query, id, language) => {
  const state = setIn(windowIn(situation).state, [":commands"], { query });
  const texts = textsOf(language ? french : {});
  const [first] = paletteResults({ state, text: (key, english) => texts.get(key) ?? english });
  expect(eventsOf(state, first!).at(-1)?.[0]).toBe(id);
});

test.each([
  ["offers a meeting", true, 1],
  ["knows of no meetings where the service has none", false, 0],
])("the palette of a draft %s", (_, hasMeetings, count) => {
  const facts = setIn(windowIn("").state, [":extra-data"], { "meetings?": hasMeetings });
  const state = setIn(facts, [":commands"], { query: "video meeting" });
  const found = paletteResults({ state, text: (_key, english) => english });
  const asking = found.filter((entry) => eventsOf(state, entry)[0]?.[0] === ":drafts.zoom/request-meeting");
  expect(asking).toHaveLength(count);
});

test.each([
  ["main", 0],
  ["main member", 1],
  ["main projectless", 1],
])("in a window with [%s], the palette offers %i times to publish the schedule", (situation, count) => {
  const state = setIn(windowIn(situation).state, [":commands"], { query: "publish schedule" });
  const found = paletteResults({ state, text: (_key, english) => english });
  const publishing = found.filter((entry) => eventsOf(state, entry)[0]?.[0] === ":production/publish");
  expect(publishing).toHaveLength(count);
});

test("the palette begins with what was used last, and has one row for each command", () => {
  const { state } = windowIn("caret palette");
  const names = (from: State) =>
    paletteResults({ state: from, text: (_, english) => english }).map(({ descs }) => descs[0]!);
  const typed = setIn(state, [":commands"], { query: "redo" });
  const idx = names(typed).indexOf("Redo");
  const system = testSystem({ state: typed });
  system.dispatch(event(":commands.palette/run-index", { idx }));
  const first = names(setIn(system.state, [":commands", ":query"], ""));
  expect(first[0]).toBe("Redo");
  expect(first).toHaveLength(10);
  expect(new Set(first).size).toBe(10);
  for (const noise of ["Close palette", "Confetti"]) expect(first).not.toContain(noise);
});

test("a key that has to be held runs only if it stays down", () => {
  vi.useFakeTimers();
  const { dispatch } = windowIn("");
  const held = vi.fn();
  handle(":keyboard/meta-held", held);
  const meta = descriptor("Meta+Meta");
  const command = { events: [event(":keyboard/meta-held")], "hold-count": 750 };
  dispatch(event(":keyboard/run-command", { ...meta, command }));
  vi.advanceTimersByTime(500);
  dispatch(event(":keyboard/keyup", meta));
  dispatch(event(":keyboard/run-command", { ...meta, command }));
  vi.advanceTimersByTime(500);
  expect(held).not.toHaveBeenCalled();
  vi.advanceTimersByTime(250);
  expect(held).toHaveBeenCalledOnce();
});
