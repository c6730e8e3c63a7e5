/*
 * Runs the analyzer and the window's client in one thread and checks what the window's state holds
 * after edits. Messages go straight into the analyzer, but its answers lie in a queue until a test
 * calls `wait`, which also moves the fake clock. A test thus edits, waits and then reads
 * `analysis`; with too short a wait it sees the older state. The random test compares an analysis
 * kept up through many edits with a newly opened one, while the others use small documents whose
 * words and pages can be counted by hand.
 */
import { runnerOf } from "@client/core/loop/effects";
import { type AppEvent, event, handle, receivedEvent } from "@client/core/loop/events";
import { applyToState } from "@client/core/state/app-state";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import "@client/core/channels/worker-channel";
import type { WorkerMessage } from "@client/core/channels/worker-channel";
import { decode, dict, dictById, encode, entries, equal, getIn, lookup, setOf, values } from "@model/data";
import { pageBreaks, pageEntriesOf } from "@model/document/analysis/analysis-readers";
import { makeDocument, makeScript, SeededRandom } from "@model/document/fixtures";
import { difference } from "@model/document/fixtures/difference";
import { newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  type Document,
  mainOrder,
  type OrderPath,
  orderIds,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { type Field, splitRichText } from "@model/document/rich-text";
import { deletionOf, insertionOf } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import { inverseOf } from "@model/operations/undoing/inverse";
import "./client";
import { type AnalyzerResult, analyzerCommand } from "./messages";
import { Analyzer } from "./worker/analyzer";

// The fake clock has to be in place before `open`, because `wait` moves only timers that were set
// on it.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const inter = {
  font: "Inter",
  "proportional?": true,
  "default-font": "",
  "char-ratio": 0.6,
  "font-class": "",
};

/** A window and its analyzer, with every message written and read as between threads. */
function open(document: Document, app = "kestranepro", orders: readonly OrderPath[] = []) {
  // Answers stay here until `wait` hands them over, so an edit can reach the window while an
  // answer about an older text is still under way.
  const onTheWay: AppEvent[] = [];
  const answers: AppEvent[] = [];
  const analyzer = new Analyzer(app, (answer) => onTheWay.push(receivedEvent(decode(encode(answer)))!));
  const post = (message: WorkerMessage) => analyzer.take(decode(encode(message)) as WorkerMessage);
  const edit = app === "plumetta" ? { "view-font": inter } : {};
  const client = testSystem({
    state: { document, edit, "env-info": { app } } as State,
    run: ["analyzer"],
    given: { ":analyzer": { post } },
  });
  const wait = (ms = 1000) => {
    // The clock moves first, so that answers from timers due within `ms` are delivered by the same
    // call. `wait(0)` still delivers what is queued.
    vi.advanceTimersByTime(ms);
    // `splice(0)` empties the queue before the first dispatch, so an answer that a dispatch brings
    // about waits for the next call.
    for (const answer of onTheWay.splice(0)) {
      answers.push(answer);
      if (answer[0] !== ":notes/apply-filters") client.dispatch(answer);
    }
  };
  // The first event has the draft loaded. Those for `orders` only name a path in it, so they come
  // after.
  client.dispatch(event(":analyzer/init-order-path", { "load-draft?": true }));
  for (const path of orders) client.dispatch(event(":analyzer/init-order-path", { "order-path": path }));
  wait();
  // Emptied in place, because `wait` and the returned object must go on sharing this one array.
  // From here on it holds only what came after the opening.
  answers.length = 0;
  return {
    client,
    post,
    wait,
    answers,
    // Answers without `changes` don't count as a run, so the typing test can expect none although
    // new lines and words have arrived.
    runs: () =>
      answers.filter(([id, result]) => id === ":analyzer/result" && (result as AnalyzerResult).changes),
    get analysis() {
      return client.state.edit!.analysis!;
    },
    edit(
      operations: readonly DocumentOperation[],
      topic: ":analyzer/ops" | ":analyzer/remote-ops" = ":analyzer/ops",
    ) {
      // The window and the analyzer each have a document of their own, so the same operations go
      // to both. If one were left out, the positions and ids in later operations would no longer
      // fit.
      runnerOf("document-ops")!(operations as never, client.system);
      post(analyzerCommand(topic, operations));
    },
  };
}

const p = (kind: Paragraph["kind"], t: string, fields: Partial<Paragraph> = {}) =>
  newParagraph(kind, { content: { t }, ...fields });
const actions = (count: number) => Array.from({ length: count }, () => p(":action", "He waits."));
/**
 * Only `main` gets into the paragraph order. `others` are merely in the dictionary, and `fields`
 * has to name them, as the notes and the outline of the board do.
 */
const documentOf = (
  main: readonly Paragraph[],
  others: readonly Paragraph[] = [],
  fields = {},
): Document => ({
  paragraphs: dictById([...main, ...others]),
  "paragraph-order": main.map(({ id }) => id),
  ...fields,
});
/**
 * The text goes in before the first character: "Now " makes "He waits." into "Now He waits."
 */
const type = ({ id }: Paragraph, i: string): DocumentOperation => [
  ":change-content",
  { "paragraph-id": id, change: [{ p: 0, i }] },
];
const insert = (paragraphs: readonly Paragraph[]): DocumentOperation => [
  ":insert-paragraphs-after",
  { paragraphs },
];
/**
 * An undefined `id` means a field of the document itself, such as its page format. An old value
 * that is absent is written as null, so `from` has the field either way.
 */
const setField = (id: string | undefined, field: Field, from: unknown, to: unknown): DocumentOperation => [
  ":set-fields",
  { "paragraph-id": id, from: dict([[field, from ?? null]]), to: dict([[field, to]]) },
];

const words = "The quick brown fox jumps over the lazy dog. ";

const kinds = [
  ":scene",
  ":action",
  ":character",
  ":dialogue",
  ":general",
  ":heading-1",
  ":list-numbered",
] as const;

/**
 * Draws one operation that fits `state` as it stands, since ids, old values and cut positions are
 * read from it. It has to be applied before the next is drawn. All chance comes from `random`, new
 * ids included, so a failing seed can be run again.
 */
function randomEdit(state: State, random: SeededRandom, orders: readonly OrderPath[]): DocumentOperation {
  const path = random.chance(0.75) ? mainOrder : random.pick(orders);
  const ids = orderIds(state, path);
  // In an empty order this is 0 and finds no paragraph, which leads to the insertion below. At 0
  // there is also no `before`, and null then stands for the start of the order.
  const at = random.between(0, Math.max(0, ids.length - 1));
  const paragraph = paragraphById(state, ids[at]);
  const before = paragraphById(state, ids[at - 1]);
  const kind = () => random.pick(kinds);
  const fresh = (t: string) => newParagraph(kind(), { "force-id": random.id(), content: { t } });
  const place = { path, "after-paragraph-id": before?.id ?? null };
  const choice = random.between(0, 12);
  if (!paragraph?.content || choice === 0) {
    // The bounds of 80 paragraphs and six sentences, or 270 characters, for each let one insertion
    // run over several pages.
    const paragraphs = Array.from({ length: random.between(1, 80) }, () =>
      fresh(words.repeat(random.between(0, 6))),
    );
    return [":insert-paragraphs-after", { ...place, paragraphs }];
  }
  const { id, content } = paragraph;
  const block = ids.slice(at, at + random.between(1, 30));
  const cut = random.between(0, content.t.length);
  if (choice === 1)
    return [
      ":remove-paragraphs-after",
      { ...place, paragraphs: block.map((one) => paragraphById(state, one)!) },
    ];
  if (choice < 4) {
    const target = random.pick([mainOrder, ...orders]);
    // The target can be the order the block comes from, so the block's own ids are passed over: it
    // can't be put after a part of itself. An empty target gives null.
    const toId =
      orderIds(state, target)
        .filter((one) => !block.includes(one))
        .at(-1) ?? null;
    const from = { "from-path": path, "from-id": before?.id ?? null };
    return [":paragraphs/move", { "paragraph-ids": block, ...from, "to-path": target, "to-id": toId }];
  }
  if (choice === 4) return setField(id, ":kind", paragraph.kind, kind());
  // A new page size can move line ends and page breaks throughout the document, not just near one
  // paragraph.
  if (choice === 5) {
    const field = [":format", ":page", random.pick([":lines", ":max-chars"] as const)] as const;
    return setField(undefined, field, getIn(state.document, field), random.between(45, 60));
  }
  // `rest` carries the text from `cut` on and `deletion` takes it off the first half, so both need
  // the same `cut`. A text with a line break falls through and ends as typing.
  if (choice === 6 && !content.t.includes("\n")) {
    const rest = { ...fresh(""), content: splitRichText(content, cut)[1] };
    return [
      ":split",
      { "paragraph-id": id, "order-path": path, paragraph: rest, deletion: deletionOf(content, cut) },
    ];
  }
  if (choice === 7 && before?.content && !content.t.includes("\n")) {
    // The text is added at the end of the paragraph before: at position 9 after "He waits."
    const insertion = insertionOf(content, before.content.t.length);
    return [":merge", { "base-id": before.id, "order-path": path, paragraph, insertion }];
  }
  if (choice === 8) return [":change-content", { "paragraph-id": id, change: deletionOf(content, cut) }];
  // Only choice 9 links to a note. The other draws that come this far, among them splits and
  // merges that weren't possible, insert plain text.
  const m = choice === 9 ? { "paragraph-link": random.pick(state.document!.notes!) } : undefined;
  return [
    ":change-content",
    { "paragraph-id": id, change: [{ p: 0, i: words.slice(0, random.between(1, 45)), m }] },
  ];
}

describe("after edits from all sides the window holds what a fresh analysis gives", {
  timeout: 60_000,
}, () => {
  test.each([
    ["kestranepro", 1],
    ["kestranepro", 2],
    ["plumetta", 3],
    ["plumetta", 4],
  ])("%s, seed %i", (app, seed) => {
    const random = new SeededRandom(seed + 500);
    const { document } = (app === "plumetta" ? makeDocument : makeScript)({ seed, pages: 8 });
    const orders = [...document.notes!.slice(0, 2), ...(document.stash ?? [])].map((id) => childOrder(id));
    const window = open(document, app, orders);
    for (let round = 0; round < 12; round++) {
      for (let step = random.between(1, 10); step > 0; step--) {
        const operation = randomEdit(window.client.state, random, orders);
        window.edit([operation], random.chance(0.3) ? ":analyzer/remote-ops" : ":analyzer/ops");
        // Half of these waits are zero, so edits often pile up before the analyzer's pauses have
        // run out.
        window.wait(random.pick([0, 0, 20, 300]));
        // Undone before another edit is drawn, while the positions in `operation` still fit the
        // text.
        if (random.chance(0.2)) window.edit(inverseOf([operation]));
        if (random.chance(0.03))
          window.client.dispatch(
            event(":analyzer/init-order-path", { "load-draft?": true, "no-clean?": random.chance(0.5) }),
          );
      }
      window.wait();
      // `reported` is left out on both sides, so it may differ. The window itself is kept for the
      // next round, and a mistake it picks up is carried along.
      const { reported: _, ...held } = window.analysis;
      const { reported: __, ...cold } = open(window.client.state.document!, app, orders).analysis;
      expect(difference(held, cold), `round ${round}`).toBeUndefined();
    }
  });
});

describe("work while somebody writes", () => {
  test("a burst of insertions is analysed at once and once more after the pause", () => {
    const window = open(documentOf(actions(20)));
    for (let i = 0; i < 10; i++) {
      window.edit([insert(actions(1))]);
      window.wait(10);
    }
    // The first insertion gives this run. The other nine, 10 ms apart, are gathered into the
    // second.
    expect(window.runs()).toHaveLength(1);
    window.wait();
    expect(window.runs()).toHaveLength(2);
    // `pages` counts from 0. Thirty short actions need a second page, since 27 fill the first.
    expect(window.analysis.pages).toBe(1);
  });

  test("typing within a line gives lines and words at once, and never holds back a new page", () => {
    const main = actions(27);
    const window = open(documentOf(main));
    window.edit([type(main[0]!, "Now ")]);
    window.wait(1);
    expect(window.runs()).toHaveLength(0);
    expect(lookup(window.analysis.lines, main[0]!.id)).toEqual(["Now He waits."]);
    // 27 paragraphs of two words make 54, and "Now" is one more.
    expect(window.analysis["word-count"]).toBe(55);
    window.wait(260);
    // These 135 characters lengthen the first paragraph by whole lines, which pushes the last of
    // the 27 onto a new page.
    window.edit([type(main[0]!, words.repeat(3))]);
    window.wait(1);
    expect(pageBreaks(window.analysis)).toEqual([main[0]!.id, main[26]!.id]);
  });

  test("while changes are marked, the lines that were written in say so", () => {
    const [line, added] = actions(2);
    const window = open(documentOf([line!]));
    applyToState(window.client.system, [{ p: [":edit", ":draft"], set: { "tracking-base-id": "base" } }]);
    window.client.dispatch(event(":analyzer/init-order-path", { "load-draft?": true }));
    // The 60 typed characters fill the first line and push "He waits." onto a second, which holds
    // nothing new: hence true, then false.
    window.edit([type(line!, "x".repeat(59).concat(" ")), insert([added!])]);
    window.wait();
    const flags = [line!, added!].map(({ id }) => lookup(window.analysis["edited-lines"], id));
    expect(flags).toEqual([[true, false], [true]]);
  });

  test("a new paragraph that goes on overleaf is marked at each of its lines", () => {
    const main = actions(24);
    const long = p(":action", "She waits at the old pier, and he never comes. ".repeat(11));
    const window = open(documentOf(main));
    applyToState(window.client.system, [{ p: [":edit", ":draft"], set: { "tracking-base-id": "base" } }]);
    window.client.dispatch(event(":analyzer/init-order-path", { "load-draft?": true }));
    window.edit([[":insert-paragraphs-after", { "after-paragraph-id": main[23]!.id, paragraphs: [long] }]]);
    window.wait();
    const { lines, "edited-lines": flags } = window.analysis;
    expect(pageBreaks(window.analysis)).toEqual([main[0]!.id, long.id]);
    expect(lookup(flags, long.id)).toEqual(lookup(lines, long.id)?.map(() => true));
  });

  test("in a comparison deleted text keeps its lines, and is neither counted nor found", () => {
    const line = p(":action", words.repeat(2));
    const gone = p(":action", words);
    const window = open(documentOf([p(":scene", "INT. HALL"), line, gone]));
    const { document } = window.client.state;
    // The comparison has to be on before the edits, as it is the deletions that follow whose text
    // must be kept.
    window.post(
      analyzerCommand(":analyzer/load-draft", {
        document: document!,
        "init?": true,
        "diff-paragraphs?": true,
      }),
    );
    window.edit([
      [":change-content", { "paragraph-id": line.id, change: [{ p: 0, d: words }] }],
      type(line, "So "),
      [":remove-paragraphs-after", { paragraphs: [gone], "after-paragraph-id": line.id }],
    ]);
    window.post(analyzerCommand(":analyzer.search/start", { id: "s", term: words.slice(0, 5) }));
    window.wait();
    expect(lookup(window.analysis.lines, line.id)?.join("")).toBe(`${words}So ${words}`);
    expect(lookup(window.analysis.lines, gone.id)?.join("")).toBe(words);
    const [scene] = values(window.analysis["nav-items"]);
    // Two words of the heading, "So" and nine of the remaining sentence make 12. The two deleted
    // sentences would add 18.
    expect([window.analysis["word-count"], scene?.["line-count"]]).toEqual([12, 3]);
    const found = window.answers.filter(([id]) => id === ":analyzer.search/results");
    // The match is at 3, right after "So ". With the deleted 45 characters counted it would be at
    // 48.
    expect(found).toMatchObject([[":analyzer.search/results", { results: [[line.id, { content: [3] }]] }]]);
  });

  test("the first pages of a long script come ahead, without the counts of a part", () => {
    const main = actions(500);
    const window = open(documentOf(main));
    // Taken before closing, because `analysis` is read anew at each access and would later give
    // the reopened one.
    const [whole, answers] = [window.analysis, window.answers];
    const close = () => applyToState(window.client.system, [{ p: [":edit", ":analysis"], set: null }]);
    close();
    window.client.dispatch(event(":analyzer/init-order-path", { "load-draft?": true }));
    window.wait();
    expect(difference(window.analysis, whole)).toBeUndefined();
    close();
    // The first answer since the reopening, given alone to a closed draft, shows what it carries
    // by itself.
    window.client.dispatch(answers[0]!);
    expect(pageEntriesOf(window.analysis, main[27]!.id)).toMatchObject([{ page: 1 }]);
    for (const key of ["pages", "total-lines", "word-count"]) expect(window.analysis).not.toHaveProperty(key);
  });

  test("results for a draft that was closed are dropped, and what waits for the next one runs once", () => {
    const window = open(documentOf(actions(3)));
    window.edit([insert(actions(1))]);
    const then = event(":analyzer/bible");
    // The answer to the insertion is still under way and must leave this waiting event as it is.
    applyToState(window.client.system, [{ p: [":edit", ":analysis"], set: { then } }]);
    window.wait();
    expect(window.analysis).toEqual({ then });
    window.client.dispatch(event(":analyzer/init-order-path", { "load-draft?": true }));
    window.wait();
    // Four paragraphs of two words: the insertion stayed in the document though its result was
    // dropped.
    expect(window.analysis["word-count"]).toBe(8);
    expect(window.analysis.then).toBeUndefined();
    expect(window.client.events().filter(([id]) => id === then[0])).toHaveLength(1);
  });
});

describe("the board and the notes", () => {
  const line = p(":general", "");
  const note = newParagraph(":document/note", {
    title: { t: "Ideas" },
    color: ":blue",
    "paragraph-order": [line.id],
  });
  const plot = newParagraph(":outline/plot", { color: ":red" });
  const anna = newParagraph(":outline/character", { title: { t: "Anna" }, color: ":green" });
  const refs = dict([plot, note, anna].map(({ id }) => [id, true] as const));
  const beat = newParagraph(":outline/beat", { title: { t: "Start" }, refs });
  const cue = p(":character", "BEN");
  const document = documentOf([cue], [note, line, plot, anna, beat], {
    notes: [note.id],
    outline: { beats: [beat.id], plots: [plot.id], characters: [anna.id] },
  });

  test("cards know their colours and each other, and add their names to those of the text", () => {
    const window = open(document);
    const card = (id: string) => lookup(window.analysis.paragraphs, id);
    // The note's blue and the plot's red count as storylines; the green of the character doesn't.
    expect(card(beat.id)?.["storyline-colors"]).toEqual([":blue", ":red"]);
    expect(equal(card(plot.id), { "referenced-by": setOf([beat.id]) })).toBe(true);
    expect([...window.analysis.parts["character/name"]!].sort()).toEqual(["anna", "ben"]);
    expect([...entries(window.analysis["character-colors"])]).toEqual([["anna", ":green"]]);
    // No paragraph names the beat yet. Once the cue below has it as `:beat-id`, it leaves the
    // inbox.
    expect(window.analysis["inbox-order"]).toEqual([beat.id]);

    window.edit([setField(beat.id, ":refs", refs, null), setField(cue.id, ":beat-id", null, beat.id)]);
    window.wait();
    expect(card(plot.id)).toBeUndefined();
    expect(window.analysis["inbox-order"]).toEqual([]);
  });

  test("the characters of the series bible are offered too, and its colours win", () => {
    const window = open(document);
    const people = ["Anna", "Cleo"].map((t) =>
      newParagraph(":outline/character", { title: { t }, color: ":red" }),
    );
    const bible = documentOf([], people, { outline: { characters: people.map(({ id }) => id) } });
    window.post(analyzerCommand(":analyzer/bible", { bible: { document: bible } }));
    window.wait();
    // Anna is in both documents and is offered once.
    expect([...window.analysis.parts["character/name"]!].sort()).toEqual(["anna", "ben", "cleo"]);
    expect(lookup(window.analysis["character-colors"], "anna")).toBe(":red");
  });

  test("a link is known until it is removed, also the last one", () => {
    const window = open({ ...document, outline: {} });
    const link: DocumentOperation = [
      ":change-content",
      { "paragraph-id": line.id, change: [{ p: 0, i: "@", m: { "paragraph-link": cue.id } }] },
    ];
    window.edit([link], ":analyzer/remote-ops");
    window.wait();
    // The link stands in a paragraph of the note, so the entry names both the note and that
    // paragraph.
    expect([...lookup(window.analysis["notes/refs"], cue.id)!]).toEqual([
      { "backref-id": note.id, "paragraph-id": line.id, kind: note.kind, title: note.title },
    ]);
    window.edit(inverseOf([link]));
    window.wait();
    expect([...entries(window.analysis["notes/refs"])]).toEqual([]);
  });
});

test.each([
  ["a script too long gets a line more on each page", "3", [[[":page", ":lines"], 55]], 2],
  ["a script at its target stays as it is", 4, [], 3],
  ["a script far too short gets all there is", 9, expect.arrayContaining([[[":page", ":lines"], 52]]), 3],
])("layout for a number of pages: %s", (_, target, changes, pages) => {
  // At 27 to a page, 82 actions leave one for a fourth page; one line more makes room for 28, and
  // three pages do. As `pages` counts from 0, a target of 3 gives 2.
  const window = open(documentOf(actions(82)));
  window.post(analyzerCommand(":analyzer.cheat/calculate", { target }));
  window.wait();
  expect([...entries(window.analysis.cheats?.changes)]).toEqual(changes);
  expect(window.analysis.cheats?.pages).toBe(pages);
});

test.each([
  [{ message: " " }, "analyzer--empty-message", "Connection error"],
  [{ name: "NetworkError", message: "Load failed" }, "analyzer--network-error", "Connection error"],
  [{ message: "NetworkError: importScripts failed to load" }, "analyzer--network-error", "Connection error"],
  [{ message: "NetworkError: other" }, "analyzer--error", undefined],
])("a failure %o is reported as %s", (failure, kind, title) => {
  const client = testSystem();
  // Keeps the crash in the state, where its title can be read. An ordinary error brings no title.
  handle(":crashed", (_, crash) => ({ "apply-ops": [{ p: [":crash"], set: crash }] }));
  client.dispatch(event(":analyzer/error", failure));
  expect(client.effect("error-tracker")).toMatchObject({ "error-msg": kind });
  expect(client.state.crash?.title).toBe(title);
});
