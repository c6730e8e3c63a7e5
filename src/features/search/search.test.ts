import { runSearch } from "@client/analyzer/worker/search-run";
import type { WorkerMessage } from "@client/core/channels/worker-channel";
import type { System } from "@client/core/loop/components";
import { type AppEvent, event } from "@client/core/loop/events";
import { editorView } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/core/channels/worker-channel";
import "@client/editing/paragraphs/operation-events";
import "@client/editing/scrolling/scroll";
import "@client/sync/undo";
import "@client/ui/interface-state";
import { dict, dictById, equal, setOf } from "@model/data";
import {
  childOrder,
  type HoldsDocument,
  type OrderPath,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { documentTaggings, taggingTitle } from "@model/production/taggings";
import { taggedScript, testTags } from "@model/schedule/test-schedule";
import { beforeEach, expect, test, vi } from "vitest";
import "@features/notes/research/mode-events";
import "@features/outline/board-switch";
import "@features/outline/elements/rename-together";
import "./events";
import "./replace";
import { revealEffects } from "./reveal";
import type { Place } from "./search-index";
import { REPLACE_TEXT, searchOf } from "./state";

beforeEach(() => void vi.useFakeTimers());

const action = (id: string, t: string): Paragraph => ({ id, kind: ":action", content: { t } });

/** A draft in which this has been searched. */
function searchingIn(state: State, term: string, replacement: string) {
  const post = ([topic, request]: WorkerMessage) => {
    if (topic === ":analyzer.search/start")
      runSearch(request as never, app.state, app.state["env-info"]?.app ?? "kestranepro", app.dispatch);
  };
  const app = testSystem({
    state,
    run: ["analyzer"],
    given: { ":analyzer": { post } } satisfies Partial<System>,
  });
  app.dispatch(event(":search/open", { term }));
  app.dispatch(event(":ui/set-value", { setting: REPLACE_TEXT, value: replacement }));
  vi.runAllTimers();
  return app;
}

/** One with this text, a note and a comment, in which "cat" has been searched. */
function searching(text: string, replacement: string, edit: State["edit"] = {}) {
  const note: Paragraph = { id: "note", kind: ":document/note", "paragraph-order": ["n"] };
  const paragraphs = dictById([action("a", text), action("b", "none"), note, action("n", "a noted cat")]);
  const state = {
    document: { paragraphs, "paragraph-order": ["a", "b"], notes: ["note"] },
    comments: dict([["c", { id: "c", content: { t: "which cat?" } } as never]]),
    edit,
  };
  const app = searchingIn(state, "cat", replacement);
  return {
    app,
    text: (id: string) => paragraphById(app.state, id)?.content?.t,
    counter: () =>
      `${(searchOf(app.state).selected ?? 0) + 1} of ${searchOf(app.state).filtered?.["hit-count"]}`,
    type: (id: string, p: number, i: string) =>
      app.dispatch(event(":change-content", { "paragraph-id": id, change: [{ p, i }] })),
  };
}

const one = event(":search/replace-one");
const all = event(":search/replace-all");
const next = event(":search/next-result");
const inScript = event(":search/set-tab", { tab: ":main-doc" });

const [open, close] = [event(":search/open"), event(":search/close")];
const caretIn = (id: string, order?: OrderPath) =>
  event(":focus/set", { "paragraph-id": id, "order-path": order, offset: 8 });
const left = { selection: { blurred: { "paragraph-id": "a", pos: { offset: 8 }, "scrolled?": true } } };
const elsewhere = { "page/window": { "top-paragraph-id": "b", "rendered-ids": [] } };

test.each<[string, string, State["edit"], ...AppEvent[]]>([
  ["at the caret", "4 of 5", {}, caretIn("a")],
  ["behind the last hit with the first one of the text", "2 of 5", {}, caretIn("b")],
  ["in the note that has the caret", "5 of 5", {}, caretIn("n", childOrder("note"))],
  ["on a page without the caret", "2 of 5", { ...left, ...elsewhere }],
  ["on the board", "1 of 5", { ...left, ui: { toggles: dict([[":outline/board?", true] as const]) } }],
])("a search begins %s, and both ways lead to all hits", (_, first, edit, ...caret) => {
  const { app, counter } = searching("cat cat cat", "", edit);
  for (const each of [close, ...caret, open]) app.dispatch(each);
  vi.runAllTimers();
  expect(counter()).toBe(first);
  for (const step of [next, event(":search/next-result", { "prev?": true })]) {
    const counted = [...caret, step, step, step, step, step].map((each) => {
      app.dispatch(each);
      return counter();
    });
    expect(new Set(counted.slice(-5)).size).toBe(5);
  }
});

test("whoever finds nothing goes on where they were, whatever other terms have shown", () => {
  const { app } = searching("cat", "");
  for (const each of [close, caretIn("b"), open, event(":search/set-term", { term: "zebra" }), close]) {
    app.dispatch(each);
    vi.runAllTimers();
  }
  expect(app.state.edit?.selection?.["focus-id"]).toBe("b");
});

test("replacing goes on with the next hit, and never finds its own words", () => {
  const { app, text, counter } = searching("cat cat cat cat cat", "cats");
  for (const each of [inScript, next, next, one, one]) app.dispatch(each);
  expect([text("a"), counter()]).toEqual(["cat cat cats cats cat", "3 of 3"]);
  for (const each of [one, one, one, one]) app.dispatch(each);
  expect(text("a")).toBe("cats cats cats cats cats");
});

test.each([
  ["once all is undone", [one, event(":undo")], "dog dogs dog"],
  ["and not while one stands", [one, all, event(":undo")], "cats cats dog"],
])("what stood there like a replacement is found again for another one, %s", (_, steps, expected) => {
  const { app, text } = searching("cat cats cat", "cats");
  for (const each of [inScript, ...steps]) app.dispatch(each);
  app.dispatch(event(":ui/set-value", { setting: REPLACE_TEXT, value: "dog" }));
  vi.runAllTimers();
  app.dispatch(all);
  expect(text("a")).toBe(expected);
});

test("the caret that the search has left waits at its word", () => {
  const { app, text, type } = searching("cat and cat sit", "panther");
  const caret = () => app.state.edit?.selection?.blurred?.pos?.offset;
  for (const each of [
    event(":focus/set", { "paragraph-id": "a", "main-order?": true }),
    event(":focus/blur"),
    all,
  ])
    app.dispatch(each);
  expect(text("a")?.slice(0, Number(caret()))).toBe("panther and panther sit");
  type("a", 0, "A ");
  expect(caret()).toBe(text("a")?.length);
});

test("a replacement may begin like the next hit", () => {
  const { app, text } = searching("a    b", " ");
  app.dispatch(event(":search/set-term", { term: "  " }));
  vi.runAllTimers();
  for (const each of [one, one]) app.dispatch(each);
  expect(text("a")).toBe("a  b");
});

test("the current hit stays on its word while others come", () => {
  const { app, counter, type } = searching("cat cat", "");
  for (const each of [inScript, next]) app.dispatch(each);
  type("a", 0, "cat, ");
  type("b", 0, "cat ");
  vi.runAllTimers();
  expect([counter(), searchOf(app.state).current?.offset]).toEqual(["3 of 4", 9]);
});

test("all of a tab is replaced, then all the rest but the comment; the button undoes only that", () => {
  const { app, text, type } = searching("Cat", "dog");
  for (const each of [event(":search/set-tab", { tab: ":notes" }), all]) app.dispatch(each);
  expect([text("a"), text("n")]).toEqual(["Cat", "a noted dog"]);
  type("a", 0, "x");
  app.dispatch(event(":search/undo-replace-all"));
  for (const each of [event(":search/set-tab", { tab: null }), all]) app.dispatch(each);
  expect([text("a"), searchOf(app.state)["replaced-count"]]).toEqual(["xDog", 1]);
  app.dispatch(event(":search/undo-replace-all"));
  vi.runAllTimers();
  expect([text("a"), text("n"), searchOf(app.state).filtered?.["hit-count"]]).toEqual([
    "xCat",
    "a noted dog",
    2,
  ]);
});

test("with a comment as the current hit, replacing goes on to the text first", () => {
  const { app, text, counter } = searching("cat", "dog");
  app.dispatch(one);
  expect([text("a"), counter()]).toEqual(["cat", "2 of 3"]);
  app.dispatch(one);
  expect(text("a")).toBe("dog");
});

test("an imported source keeps its words, and replacing leads on behind it", () => {
  const notes = ["source", "note"].map((id): Paragraph => {
    const type = id === "source" && ({ "note-type": ":source-content" } as const);
    return { id, kind: ":document/note", "paragraph-order": [`${id}-line`], ...type };
  });
  const lines = [action("a", "cat"), action("source-line", "cat"), action("note-line", "cat")];
  const document = {
    paragraphs: dictById([...notes, ...lines]),
    "paragraph-order": ["a"],
    notes: notes.map(({ id }) => id),
  };
  const words = (...events: readonly AppEvent[]) => {
    const app = searchingIn({ document, edit: {} }, "cat", "dog");
    for (const each of events) app.dispatch(each);
    return lines.map(({ id }) => paragraphById(app.state, id)?.content?.t);
  };
  expect(words(next, one)).toEqual(["cat", "cat", "cat"]);
  expect(words(next, one, one)).toEqual(["cat", "cat", "dog"]);
  expect(words(all)).toEqual(["dog", "cat", "dog"]);
});

test.each([
  ["everywhere", null, "Jon Berg", "Jon", "PETER", "Peter"],
  ["on the board", ":board", "Jon", undefined, "JON", "Jon"],
] as const)("a card finds its cues after a name was replaced %s", (_, tab, title, own, spoken, name) => {
  const card: Paragraph = { id: "jon", kind: ":outline/character", title: { t: title } };
  const cue: Paragraph = { id: "cue", kind: ":character", content: { t: "JON" } };
  const document = {
    paragraphs: dictById([own ? { ...card, "script-name": own } : card, cue]),
    "paragraph-order": ["cue"],
    outline: { characters: ["jon"] },
  };
  const edit = { analysis: { characters: dict([["jon", {}]]) } };
  const state = { document, edit, "env-info": { app: "kestranepro" } } as unknown as State;
  const app = searchingIn(state, "jon", "Peter");
  for (const each of [event(":search/set-tab", { tab }), all]) app.dispatch(each);
  expect(["cue", "jon"].map((id) => paragraphById(app.state, id))).toMatchObject([
    { content: { t: spoken } },
    { title: { t: title.replace("Jon", "Peter") }, "script-name": name },
  ]);
});

test("whoever gets another name everywhere has it in the breakdown, too, until that is undone", () => {
  const script = taggedScript([
    ["", "JON", "MARY"],
    ["", "JON"],
  ]);
  const production = { tags: dictById(testTags) };
  const app = searchingIn(
    {
      document: script,
      scripts: dict([["s", { id: "s", "project-production": production }]]),
      edit: { draft: { id: "d", "script-id": "s" } },
      "env-info": { app: "kestranepro" },
    } as unknown as State,
    "jon",
    "Jack",
  );
  const cast = () =>
    documentTaggings(app.state as HoldsDocument)
      .map(taggingTitle)
      .sort();
  app.dispatch(all);
  expect(cast()).toEqual(["Jack", "Mary"]);
  app.dispatch(event(":undo"));
  expect(cast()).toEqual(["Jon", "Mary"]);
});

test("a selected word is searched in place of the last one", () => {
  const { app } = searching("cat and dog", "");
  app.dispatch(close);
  app.dispatch(event(":focus/set", { "paragraph-id": "a", offset: 8, length: 3 }));
  app.dispatch(open);
  expect(searchOf(app.state)).toMatchObject({ "starting-soon": "dog", "focus-request": { "select?": true } });
});

test("a replacement that is undone by its key is there to be found again", () => {
  const { app, counter } = searching("cat", "dog");
  for (const each of [all, event(":undo")]) app.dispatch(each);
  vi.runAllTimers();
  expect([counter(), searchOf(app.state)["replaced-count"]]).toEqual(["2 of 3", null]);
});

test.each([
  ["one by one", [one, one, one]],
  ["one, then all", [one, all]],
])("what differs from its replacement only in capitals holds nothing up, replaced %s", (_, steps) => {
  const document = { paragraphs: dictById(["cat", "Cat", "cat"].map((t, i) => action(`${i}`, t))) };
  const state = { document: { ...document, "paragraph-order": ["0", "1", "2"] }, edit: {} };
  const app = searchingIn(state, "cat", "Cat");
  for (const each of [inScript, ...steps]) app.dispatch(each);
  expect(["0", "1", "2"].map((id) => paragraphById(app.state, id)?.content?.t)).toEqual([
    "Cat",
    "Cat",
    "Cat",
  ]);
  expect(searchOf(app.state).filtered?.["hit-count"]).toBe(0);
});

test("what is pressed before the hits are there waits for them", () => {
  const { app, text } = searching("cow cow", "dog");
  app.dispatch(event(":search/set-term", { term: "cow" }));
  app.dispatch(all);
  expect(text("a")).toBe("cow cow");
  vi.runAllTimers();
  expect(text("a")).toBe("dog dog");
});

test("while the page shows one section, the others keep their words, also in their alternates", () => {
  const ids = ["shown", "hidden"];
  const lines = ids.map((id) => ({ ...action(id, "cat"), alts: [`${id}-alt`] }));
  const alternates = ids.map((id) => action(`${id}-alt`, "cat"));
  const document = { paragraphs: dictById([...lines, ...alternates]), "paragraph-order": ids };
  const mask = {
    "active?": true,
    "beginning?": true,
    "end?": true,
    "nav-item-id": "shown",
    active: setOf(["shown"]),
    hidden: setOf(["hidden"]),
  };
  const app = searchingIn({ document, edit: { "page/mask": mask } }, "cat", "dog");
  app.dispatch(all);
  const texts = [...lines, ...alternates].map(({ id }) => paragraphById(app.state, id)?.content?.t);
  expect(texts).toEqual(["dog", "cat", "dog", "cat"]);
});

test("a refused replacement leaves the hits alone", () => {
  const { app, text, counter } = searching("cat", "dog", { "readonly?": true });
  for (const each of [next, one, all]) app.dispatch(each);
  vi.runAllTimers();
  expect([text("a"), counter(), searchOf(app.state)["replaced-count"]]).toEqual(["cat", "2 of 3", null]);
});

const named = { h: "Anna's house", i: "Anna and Anna" };
const texts = { ...named, p: "Anna sings, and Anna waits.", "h-block": "Anna moves in", "i-block": "" };

/** A document with two headings and their blocks, of which one has a description. */
function documentOfAnna(): State {
  const paragraphs = Object.entries(texts).map(([id, t]): Paragraph => {
    if (id === "p") return { id, kind: ":general", content: { t } };
    const title = named[id[0] as keyof typeof named];
    return id in named
      ? { id, kind: ":heading-1", content: { t }, "beat-id": `${id}-block` }
      : { id, kind: ":outline/beat", title: { t: title }, content: { t } };
  });
  const document = {
    paragraphs: dictById(paragraphs),
    "paragraph-order": ["h", "p", "i"],
    outline: { beats: ["h-block", "i-block"] },
  };
  return { document, edit: {}, "env-info": { app: "plumetta" } } as State;
}

const ways = { "one by one": Array(12).fill(one), "one, then all": [one, all], "all at once": [all] };
const tabs = { all: null, Script: ":main-doc", Blocks: ":board" } as const;

test.each(
  Object.keys(tabs).flatMap((tab) =>
    Object.keys(ways).flatMap((way) => ["Annabel", "Marta", ""].map((name) => [tab, way, name] as const)),
  ),
)("in the tab %s, replaced %s by %j, a name is the same in a heading and its block", (tab, way, name) => {
  const app = searchingIn(documentOfAnna(), "Anna", name);
  const shown = () =>
    Object.keys(texts).map((id) => {
      const { title, content } = paragraphById(app.state, id)!;
      return title ? [title.t, content?.t] : content?.t;
    });
  app.dispatch(event(":search/set-tab", { tab: tabs[tab as keyof typeof tabs] }));
  const steps = [shown()];
  for (const each of ways[way as keyof typeof ways]) {
    app.dispatch(each);
    vi.runAllTimers();
    if (!equal(shown(), steps.at(-1))) steps.push(shown());
  }
  const replaced = (text: string, ...left: readonly string[]) =>
    left.includes(tab) ? text : text.replaceAll("Anna", name);
  const names = [replaced(named.h), replaced(named.i)] as const;
  const last = [
    ...names,
    replaced(texts.p, "Blocks"),
    [names[0], replaced(texts["h-block"], "Script")],
    [names[1], ""],
  ];
  expect(steps.at(-1)).toEqual(last);
  app.dispatch(event(":undo"));
  expect(shown()).toEqual(steps.at(-2));
  app.dispatch(event(":redo"));
  expect(shown()).toEqual(last);
  vi.runAllTimers();
  for (const each of [one, all]) app.dispatch(each);
  expect(shown()).toEqual(last);
});

test.each([
  ["the text", {}, ":script"],
  ["the board, where a copy has no script", { "script?": false }, ":board"],
])("from a note that is being developed, a hit in a character's card leads to %s", (_, parts, view) => {
  const draft = { info: { "excerpt-config": parts } };
  const state = {
    topic: [":drafts", "d"],
    document: {},
    edit: { draft, "research-mode": { "open?": true } },
  };
  const window = testSystem({ state: state as unknown as State });
  const place = { hit: { id: "ada" }, row: { parent: { "container-type": ":board" } } } as unknown as Place;
  for (const each of revealEffects(window.state, place).dispatch ?? []) window.dispatch(each as AppEvent);
  expect(editorView(window.state)).toBe(view);
});
