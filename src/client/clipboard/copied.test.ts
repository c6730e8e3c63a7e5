// What belongs to a line goes with it to whichever window it is pasted in, and to no other program.

import { event } from "@client/core/loop/events";
import type { AccountId } from "@client/core/state/account";
import type { State } from "@client/core/state/state";
import { memoryStore, openLocalStorage } from "@client/core/storage/local-storage";
import { testSystem } from "@client/core/test-system";
import "@client/core/records/remote-data";
import "@client/editing/focus/focus-events";
import "@client/editing/paragraphs/operation-events";
import "@client/selection/delete-selection";
import "@client/selection/select-events";
import "@client/sync/undo";
import "@client/ui/interface-state";
import { decode, dict, dictById, getIn, isRecord, lookup, setIn } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, mainOrder, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { describe, expect, test } from "vitest";
import { isOfCopied } from "./copied";
import { type Contents, OWN_TYPE } from "./copy";
import "./paste";

const language = { id: "french", label: "French" };

function script(app: string): Document {
  const versions = [newParagraph(":general", { content: { t: "Waves crash." }, "alt?": true })];
  const kind = app === "plumetta" ? ":heading-1" : ":scene";
  const beat = newParagraph(":outline/beat");
  const heading = newParagraph(kind, {
    content: { t: "INT. BOAT" },
    "beat-id": beat.id,
    "scene-number": { base: 7 },
  });
  const plain = app === "plumetta" ? ":general" : ":action";
  const line = newParagraph(plain, {
    content: { t: "Waves roll.", ms: [{ start: 0, end: 5, marks: { "production-tagging": "sea" } }] },
    alts: versions.map(({ id }) => id),
    translations: dict([[language.id, { t: "Des vagues." }]]),
  });
  const lines = [
    newParagraph(plain, { content: { t: "Top." } }),
    { ...heading, synopsis: "At sea" },
    line,
    newParagraph(plain, { content: { t: "End." } }),
  ];
  return {
    paragraphs: dictById<Paragraph>([...lines, ...versions, beat]),
    "paragraph-order": lines.map(({ id }) => id),
    outline: { beats: [beat.id] },
    translations: dict([[language.id, language]]),
  };
}

function browser(app: string) {
  const storage = openLocalStorage(memoryStore(), memoryStore());
  return (draft: string, document: Document | null | undefined, account = "ada") => {
    const state = {
      document,
      topic: [":drafts", draft],
      "env-info": { app },
      "current-account": { id: account as AccountId },
    } as State;
    return testSystem({
      state,
      run: ["storage", "storage/show"],
      given: { ":editor.system/storage": storage },
    });
  };
}

type Window = ReturnType<ReturnType<typeof browser>>;

/** The two lines in the middle. */
function select(window: Window): void {
  const [, heading, line] = orderParagraphs(window.state);
  const place = { "order-path": mainOrder };
  window.dispatch(event(":selection/start", { ...place, "anchor-id": heading!.id, offset: 0 }));
  window.dispatch(
    event(":selection/extend", { ...place, "focus-id": line!.id, offset: line!.content!.t.length }),
  );
  window.dispatch(event(":selection/end"));
}

/** Gives what is on the system's clipboard then. */
function take(window: Window, cuts: boolean): Contents {
  select(window);
  window.dispatch(event(":clipboard/copy-paragraphs", { "cut?": cuts, "system-clipboard?": true }));
  return window.effects.findLast(([key]) => key === "write-clipboard")![1] as Contents;
}

function pasted(contents: Contents, isPlain = false) {
  const own = isPlain ? {} : decode(contents[OWN_TYPE]!);
  return { ...(isRecord(own) && own), text: contents["text/plain"]! };
}

function put(window: Window, contents: Contents, isPlain = false): void {
  const end = orderParagraphs(window.state).at(-1)!;
  const place = { "paragraph-id": end.id, "order-path": mainOrder, selection: { offset: 0, length: 0 } };
  window.dispatch(event(":paste", { ...pasted(contents, isPlain), ...place }));
}

/** Without what only this draft can have. */
const carried = ({ document }: State) =>
  orderParagraphs({ document }).map((line) => {
    const alternates = orderParagraphs({ document }, null, line.alts ?? []);
    const french = lookup(line.translations, language.id)?.t;
    return [
      line.content?.t,
      french,
      getIn(line, [":synopsis"]),
      ...alternates.map(({ content }) => content?.t),
    ];
  });

const tagsOf = ({ content }: Paragraph) =>
  content?.ms?.flatMap(({ marks }) => marks["production-tagging"] ?? []) ?? [];

const TOP = ["Top.", undefined, undefined];
const SCENE = [
  ["INT. BOAT", undefined, "At sea"],
  ["Waves roll.", "Des vagues.", undefined, "Waves crash."],
];
const END = ["End.", undefined, undefined];

describe.each(["kestranepro", "plumetta"])("in %s", (app) => {
  test.each([false, true])("cut lines come back whole in another window; as plain text: %s", (isPlain) => {
    const open = browser(app);
    const document = script(app);
    const first = open("draft", document);
    const contents = take(first, true);
    const second = open("draft", first.state.document);
    put(second, contents, isPlain);
    const own = (line: Paragraph) => [line["beat-id"] ?? null, line["scene-number"], tagsOf(line)];
    expect(orderParagraphs(second.state).map(own)).toEqual(orderParagraphs({ document }).map(own));
    expect(carried(second.state)).toEqual([TOP, ...SCENE, END]);
  });

  test.each(["at a caret", "over a selection"])("another draft takes what it can %s", (place) => {
    const open = browser(app);
    const contents = take(open("draft", script(app)), true);
    const lines = ["Top.", "One.", "Two.", "End."].map((t) => newParagraph(":general", { content: { t } }));
    const document = { paragraphs: dictById(lines), "paragraph-order": lines.map(({ id }) => id) };
    const other = open("other", document);
    if (place === "at a caret") put(other, contents);
    else {
      select(other);
      other.dispatch(event(":paste", { ...pasted(contents), "document-paste?": true }));
    }
    const rest = place === "at a caret" ? ["One.", "Two."].map((t) => [t, undefined, undefined]) : [];
    expect(carried(other.state)).toEqual([TOP, ...rest, ...SCENE, END]);
    expect(other.state.document?.translations).toEqual(dict([[language.id, language]]));
    expect(new Set(orderParagraphs(other.state).map((line) => line["beat-id"] ?? null))).toEqual(
      new Set([null]),
    );
    other.dispatch(event(":undo"));
    expect(orderParagraphs(other.state)).toEqual(lines);
    expect(other.state.edit?.history?.undos).toEqual([]);
  });
});

test("a scene that is cut in another window keeps all of it in the place of an empty heading", () => {
  const open = browser("kestranepro");
  const cut = open("draft", script("kestranepro"));
  const contents = take(cut, true);
  const { document } = cut.state;
  const empty = newParagraph(":scene");
  const place = { "after-paragraph-id": document!["paragraph-order"].at(-1)!, paragraphs: [empty] };
  const window = open(
    "draft",
    applyDocumentOperations({ document }, [[":insert-paragraphs-after", place]]).document,
  );
  put(window, contents);
  expect(carried(window.state)).toEqual([TOP, END, ...SCENE]);
});

test("lines that were cut in another window and pasted at a wrong place bring all of it to the right one", () => {
  const open = browser("kestranepro");
  const document = script("kestranepro");
  const first = open("draft", document);
  const contents = take(first, true);
  const second = open("draft", first.state.document);
  const own = (line: Paragraph) => [line["beat-id"] ?? null, line["scene-number"], tagsOf(line)];
  for (const _ of ["wrong", "right"]) {
    put(second, contents);
    expect(orderParagraphs(second.state).map(own)).toEqual(orderParagraphs({ document }).map(own));
    second.dispatch(event(":undo"));
  }
  second.dispatch(event(":redo"));
  put(second, contents);
  const cards = orderParagraphs(second.state).flatMap((line) => line["beat-id"] ?? []);
  expect(cards).toHaveLength(1);
});

test("lines are the same ones in the window that has cut them, also after a reload", () => {
  const open = browser("kestranepro");
  const document = script("kestranepro");
  const before = open("draft", document);
  const contents = take(before, true);
  const after = open("draft", before.state.document);
  after.dispatch(event(":clipboard/found", { ...before.state.edit!.clipboard, "cut?": false }));
  put(after, contents);
  expect(orderParagraphs(after.state)).toMatchObject(orderParagraphs({ document }));
});

test("lines that were copied again in another window are pasted in their new words", () => {
  const open = browser("kestranepro");
  const first = open("draft", script("kestranepro"));
  take(first, false);
  const [, , { id }] = orderParagraphs(first.state) as [Paragraph, Paragraph, Paragraph];
  const path = [":document", ":paragraphs", id, ":content", ":t"];
  const other = open("draft", setIn(first.state, path, "Waves rest.").document);
  put(first, take(other, false));
  expect(carried(first.state).map(([text]) => text)).toContain("Waves rest.");
});

test("a picture without words isn't taken for blank lines that were copied", () => {
  const { state } = browser("plumetta")("draft", script("plumetta"));
  const copied = { "account-id": "ada", text: "\n", paragraphs: [newParagraph(":general")] };
  expect([" \n", "", "\n"].filter((text) => isOfCopied(state, copied, { text }))).toEqual([]);
});

test("other programs and accounts get no more than one sees", () => {
  const open = browser("kestranepro");
  const contents = take(open("draft", script("kestranepro")), false);
  expect(JSON.stringify(contents)).not.toMatch(/vagues|crash|At sea|sea"/);
  const other = open("other", { ...script("kestranepro"), translations: dict([]) }, "bob");
  put(other, contents);
  expect(carried(other.state).slice(3)).toEqual([
    ["INT. BOAT", undefined, undefined],
    ["Waves roll.", undefined, undefined],
    END,
  ]);
});

test.each([
  ["copied behind another one, is a chapter", false, 1, ["Ferry", "# Lighthouse", "Waves."]],
  ["copied to the top, has its title there", false, 0, ["= Lighthouse", "Waves.", "Ferry", ""]],
  ["cut and brought back, has its title again", true, 1, ["Ferry", "= Lighthouse", "Waves."]],
])("a story, %s", (_, cuts, index, expected) => {
  const open = browser("plumetta");
  const story = [
    newParagraph(":title", { content: { t: "Lighthouse" } }),
    newParagraph(":general", { content: { t: "Waves." } }),
  ];
  const rest = ["Ferry", ""].map((t) => newParagraph(":general", { content: { t } }));
  const documentOf = (lines: readonly Paragraph[]): Document => ({
    paragraphs: dictById<Paragraph>(lines),
    "paragraph-order": lines.map(({ id }) => id),
  });
  const first = open("first", documentOf([...story, ...rest]));
  const place = { "order-path": mainOrder };
  first.dispatch(event(":selection/start", { ...place, "anchor-id": story[0]!.id, offset: 0 }));
  first.dispatch(event(":selection/extend", { ...place, "focus-id": story[1]!.id, offset: 6 }));
  first.dispatch(event(":selection/end"));
  first.dispatch(event(":clipboard/copy-paragraphs", { "cut?": cuts, "system-clipboard?": true }));
  const contents = first.effects.findLast(([key]) => key === "write-clipboard")![1] as Contents;
  const second = cuts ? first : open("second", documentOf(rest));
  const target = { "paragraph-id": rest[index]!.id, selection: { offset: 0, length: 0 } };
  second.dispatch(event(":paste", { ...pasted(contents), ...place, ...target }));
  const signs: Readonly<Record<string, string>> = { ":title": "= ", ":heading-1": "# " };
  const shown = orderParagraphs(second.state).map(({ kind, content }) => `${signs[kind] ?? ""}${content?.t}`);
  expect(shown).toEqual(expected);
});
