// Two writers name the blocks of a document while they move, remove and bring them back. A longer run:
// SEEDS=200 npx vitest run src/service/outline/names.test.ts
import { type AppEvent, event } from "@client/core/loop/events";
import { applyToState } from "@client/core/state/app-state";
import { oneWriter, storedDraft, TestBrowser, type TestWindow } from "@client/sync/test-window";
import { dict, type Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import {
  type DraftId,
  mainOrder,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { randomOf } from "@model/operations/random";
import { newBeatsForParagraphs } from "@model/outline/beat-ops";
import { beatsPath } from "@model/outline/cards";
import { linkedParagraph } from "@model/outline/outline";
import { newScript, testService, thenOf } from "@service/test-client";
import { afterAll, expect, test, vi } from "vitest";
import "../../features";
import "../../late";

vi.setConfig({ testTimeout: 120_000 });

const { service, client } = await oneWriter(testService());
afterAll(() => service.close());

const chapters = ["Alpha", "Bravo", "Charlie", "Delta"];

async function start() {
  const { draft } = await newScript(client);
  const browsers = await Promise.all([1, 2].map(() => TestBrowser.of(client)));
  const windows = await Promise.all(browsers.map((browser) => browser.open(draft)));
  const [window] = windows as [TestWindow];
  for (const each of windows) applyToState(each.app.system, [{ p: [":env-info", ":app"], set: "plumetta" }]);
  const first = orderParagraphs(window.state);
  const paragraphs = chapters.flatMap((t) => [
    newParagraph(":heading-2", { content: { t } }),
    newParagraph(":general", { content: { t: `On ${t}` } }),
  ]);
  window.write(
    [":insert-paragraphs-after", { path: mainOrder, "after-paragraph-id": null, paragraphs }],
    [":remove-paragraphs-after", { path: mainOrder, paragraphs: first }],
  );
  window.write(
    ...newBeatsForParagraphs(
      window.state,
      paragraphs.filter((_, k) => k % 2 === 0).map(({ id }) => id),
    ),
  );
  for (const each of windows) {
    await each.settled();
    await each.until(() => orderIds(each.state, beatsPath).length === chapters.length);
  }
  return { draft, windows };
}

const seeds = Array.from({ length: Number(process.env["SEEDS"] ?? 4) }, (_, k) => k + 1);

test.each(seeds)("a block and its heading keep one name, whatever two do to them (%i)", async (seed) => {
  const { draft, windows } = await start();
  const random = randomOf(seed);
  const done: string[] = [];
  const named = (window: TestWindow, id: ParagraphId) => paragraphById(window.state, id)?.title?.t;
  const write = (window: TestWindow, id: ParagraphId, field: ":title" | ":content", length: number) => {
    const p = random.below(length + 1);
    const change = [{ p, i: random.pick([..."xyzuvw"]) }];
    window.write([":change-content", { "paragraph-id": id, field, change }]);
  };
  const deeds: Readonly<
    Record<string, (window: TestWindow, beat: Paragraph, other: ParagraphId | undefined) => void>
  > = {
    "types on the board": (window, { id, title }) => write(window, id, ":title", title?.t.length ?? 0),
    "types in the text": (window, { id }) => {
      const heading = linkedParagraph(window.state, id);
      if (heading) write(window, heading.id, ":content", heading.content?.t.length ?? 0);
    },
    "puts away": (window, { id }) =>
      window.app.dispatch(event(":board/drop-beat", { "from-id": id, "inbox?": true })),
    "moves or brings back": (window, { id }, other) =>
      window.app.dispatch(event(":board/drop-beat", { "from-id": id, "to-id": other })),
    removes: (window, { id }) => window.app.dispatch(event(":outline.beats/remove", { "beat-id": id })),
    undoes: (window) => window.app.dispatch(event(":undo")),
    redoes: (window) => window.app.dispatch(event(":redo")),
  };
  try {
    for (let turn = 0; turn < 50; turn++) {
      const at = random.below(2);
      const window = windows[at]!;
      const beats = orderIds(window.state, beatsPath);
      const beat = paragraphById(window.state, random.pick(beats));
      const name = random.pick([...Object.keys(deeds), "types on the board", "types in the text", "waits"]);
      if (name === "waits") await new Promise((resolve) => setTimeout(resolve, random.below(30)));
      else if (beat) {
        done.push(`${at}: ${name} ${named(window, beat.id)}`);
        deeds[name]!(window, beat, random.pick([...beats, undefined]));
      }
    }
    for (const window of windows) await window.settled();
    const parted = async () => {
      const state = await storedDraft(client, draft);
      return orderParagraphs(state, beatsPath).flatMap(({ id, title }) => {
        const heading = linkedParagraph(state, id);
        return heading && heading.content?.t !== title?.t
          ? [[title?.t, heading.content?.t, heading.kind]]
          : [];
      });
    };
    await expect.poll(parted).toEqual([]);
    expect(windows.flatMap((window) => window.problems)).toEqual([]);
  } catch (error) {
    throw new Error([`Seed ${seed}`, ...done].join("\n"), { cause: error });
  } finally {
    for (const window of windows) window.crash();
  }
});

/** What stands in the text, and what the blocks are called. */
async function shown(draft: DraftId) {
  const state = await storedDraft(client, draft);
  return [undefined, beatsPath].map((path) =>
    orderParagraphs(state, path).map(({ content, title }) => (path ? title : content)?.t),
  );
}

const settle = async (draft: DraftId, windows: readonly TestWindow[]) => {
  for (const window of windows) await window.settled();
  const head = (await storedDraft(client, draft))["change-id"];
  for (const window of windows) await window.until(() => window.state.outbox?.["base-id"] === head);
};
const inText = (id: ParagraphId) => ({ "paragraph-id": id, "order-path": mainOrder });
const setKind = (id: ParagraphId, kind: Keyword) =>
  event(":paragraphs/set-kind", { "paragraph-id": id, kind });
const typing = (id: ParagraphId, field: ":title" | ":content", p: number, i: string) =>
  event(":change-content", { "paragraph-id": id, field, change: [{ p, i }] });
const select = (from: ParagraphId, to = from) =>
  event(":selection/select-paragraphs", { "anchor-id": from, "focus-id": to, "order-path": mainOrder });
function cutAndPaste(window: TestWindow, id: ParagraphId, below: ParagraphId): void {
  window.app.dispatch(select(id));
  window.app.dispatch(event(":clipboard/copy-paragraphs", { "cut?": true }));
  const { paragraphs, text } = window.state.edit!.clipboard!;
  const place = { ...inText(below), field: ":content", selection: { offset: 8, length: 0 } } as const;
  window.app.dispatch(event(":paste", { ...place, text, paragraphs, topic: window.state.topic }));
}
const rest = ["On Alpha", "Bravo", "On Bravo", "Charlie", "On Charlie", "Delta", "On Delta"];

type Deed = (ids: { readonly heading: ParagraphId; readonly beat: ParagraphId }) => AppEvent;
const plain: Deed = ({ heading }) => setKind(heading, ":general");
const renamed: Deed = ({ beat }) => typing(beat, ":title", 5, " Ray");

test.each<[string, Deed, Deed | readonly Deed[], Deed, string]>([
  [
    "an Enter at which another has written is undone",
    ({ heading }) => event(":split-paragraph-at", { ...inText(heading), offset: 2 }),
    ({ heading }) => typing(heading, ":content", 2, " and "),
    () => event(":undo"),
    "Al and pha",
  ],
  ["it was renamed without a heading and that is undone", plain, renamed, () => event(":undo"), "Alpha Ray"],
  [
    "it was renamed without a heading and gets that again",
    plain,
    renamed,
    ({ heading }) => setKind(heading, ":heading-2"),
    "Alpha Ray",
  ],
  [
    "its line was written in without being a heading",
    plain,
    ({ heading }) => typing(heading, ":content", 5, " and sea"),
    ({ heading }) => setKind(heading, ":heading-2"),
    "Alpha and sea",
  ],
  [
    "it was renamed and its line written in without being a heading",
    plain,
    [({ heading }) => typing(heading, ":content", 5, " and sea"), renamed],
    ({ heading }) => setKind(heading, ":heading-2"),
    "Alpha Ray and sea",
  ],
])("a block keeps its name when %s", async (_, first, others, last, name) => {
  const { draft, windows } = await start();
  const [heading = ""] = orderIds(windows[0]!.state);
  const ids = { heading, beat: paragraphById(windows[0]!.state, heading)!["beat-id"]! };
  for (const [k, deeds] of [[first], [others].flat(), [last]].entries()) {
    for (const deed of deeds) windows[k % 2]!.app.dispatch(deed(ids));
    await settle(draft, windows);
  }
  await expect
    .poll(async () => (await shown(draft)).map((names) => names.toSorted()))
    .toEqual([[name, ...rest].toSorted(), [name, "Bravo", "Charlie", "Delta"].toSorted()]);
  for (const window of windows) window.crash();
});

test("a heading whose cut and paste are undone has its words, and not those of a stashed one", async () => {
  const { draft, windows } = await start();
  const [{ app, state }] = windows as [TestWindow];
  const [alpha = "", onAlpha, bravo = "", onBravo = "", , , , onDelta = ""] = orderIds(state);
  const steps = (...events: AppEvent[]) => {
    for (const each of events) app.dispatch(each);
    return settle(draft, windows);
  };
  const beatId = paragraphById(state, bravo)!["beat-id"]!;
  await steps(event(":outline.beats/remove", { "beat-id": beatId, "keep-script?": true }));
  await steps(select(onBravo), event(":selection/delete", { direction: ":up" }));
  // The next heading takes over the block.
  await steps(select(alpha, onAlpha), event(":stash/selection"));
  const before = await shown(draft);
  cutAndPaste(windows[0]!, bravo, onDelta);
  await settle(draft, windows);
  const pasted = await shown(draft);
  expect(pasted[0]).toEqual([...before[0]!.slice(1), "Bravo"]);
  await steps(event(":undo"), event(":undo"));
  expect((await shown(draft))[0]).toEqual(before[0]);
  await steps(event(":redo"), event(":redo"));
  expect((await shown(draft))[0]).toEqual(pasted[0]);
  for (const window of windows) window.crash();
});

test("a block stays with all that another has called it, on its card and in the text, when its maker undoes it", async () => {
  const { draft, windows } = await start();
  const [maker, other] = windows as [TestWindow, TestWindow];
  const old = orderIds(maker.state, beatsPath);
  maker.app.dispatch(event(":outline/add-beat", { "beat-id": old.at(-1), "force-connect?": true }));
  await settle(draft, windows);
  const id = orderIds(other.state, beatsPath).find((each) => !old.includes(each))!;
  other.app.dispatch(typing(id, ":title", 0, "Ray"));
  other.app.dispatch(typing(linkedParagraph(other.state, id)!.id, ":content", 3, "mond"));
  await settle(draft, windows);
  maker.app.dispatch(event(":undo"));
  await settle(draft, windows);
  expect((await shown(draft)).map((names) => names.includes("Raymond"))).toEqual([true, true]);
  for (const window of windows) window.crash();
});

test("a block that is removed, brought back and removed again leaves its heading all words", async () => {
  const { draft, windows } = await start();
  const [one, other] = windows as [TestWindow, TestWindow];
  const [alpha = ""] = orderIds(one.state);
  const beatId = paragraphById(one.state, alpha)!["beat-id"]!;
  one.app.dispatch(event(":outline.beats/remove", { "beat-id": beatId, "keep-script?": true }));
  await settle(draft, windows);
  one.app.dispatch(event(":undo"));
  await settle(draft, windows);
  other.app.dispatch(typing(alpha, ":content", 5, "!"));
  await settle(draft, windows);
  one.app.dispatch(event(":redo"));
  await settle(draft, windows);
  expect((await shown(draft))[0]?.[0]).toBe("Alpha!");
  for (const window of windows) window.crash();
});

test("a heading in which one writes while another undoes its block has each letter once when that is redone", async () => {
  const { draft, windows } = await start();
  const [maker, writer] = windows as [TestWindow, TestWindow];
  const [alpha = ""] = orderIds(maker.state);
  const beatId = paragraphById(maker.state, alpha)!["beat-id"]!;
  maker.app.dispatch(event(":outline.beats/remove", { "beat-id": beatId, "keep-script?": true }));
  maker.app.dispatch(event(":outline.beats/add-missing-scene-beats"));
  await settle(draft, windows);
  writer.app.dispatch(typing(alpha, ":content", 2, "x"));
  await settle(draft, windows);
  maker.app.dispatch(event(":undo"));
  writer.app.dispatch(typing(alpha, ":content", 3, "yz"));
  await settle(draft, windows);
  maker.app.dispatch(event(":redo"));
  await settle(draft, windows);
  expect((await shown(draft)).map((names) => names[0])).toEqual(["Alxyzpha", "Alxyzpha"]);
  for (const window of windows) window.crash();
});

test("a heading that one cuts and pastes while another splits it is whole when that is undone", async () => {
  const { draft, windows } = await start();
  const [one, other] = windows as [TestWindow, TestWindow];
  const before = await shown(draft);
  const [alpha = "", , , , , , , last = ""] = orderIds(one.state);
  other.disconnect();
  other.app.dispatch(event(":split-paragraph-at", { ...inText(alpha), offset: 2 }));
  cutAndPaste(one, alpha, last);
  await one.settled();
  other.reconnect();
  await settle(draft, windows);
  for (const _ of [1, 2]) one.app.dispatch(event(":undo"));
  await settle(draft, windows);
  expect((await shown(draft))[0]?.join("")).toBe(before[0]?.join(""));
  for (const window of windows) window.crash();
});

test.each([0, 1])(
  "a heading comes back with its own words after another has given its block to the next one (%i)",
  async (late) => {
    const { draft, windows } = await start();
    const [one, other] = windows as [TestWindow, TestWindow];
    const [alpha = "", onAlpha, bravo = ""] = orderIds(one.state);
    const beatId = paragraphById(one.state, bravo)!["beat-id"]!;
    one.app.dispatch(event(":outline.beats/remove", { "beat-id": beatId, "keep-script?": true }));
    await settle(draft, windows);
    const before = await shown(draft);
    windows[late]!.disconnect();
    other.app.dispatch(select(alpha, onAlpha));
    other.app.dispatch(event(":selection/delete", { direction: ":up" }));
    one.app.dispatch(select(alpha, bravo));
    one.app.dispatch(event(":selection/delete", { direction: ":up" }));
    await windows[1 - late]!.settled();
    windows[late]!.reconnect();
    await settle(draft, windows);
    one.app.dispatch(event(":undo"));
    await settle(draft, windows);
    expect(await shown(draft)).toEqual(before);
    for (const window of windows) window.crash();
  },
);

test.each([
  ["once, where nobody wrote in what the board had made", "", []],
  ["beside what another has written meanwhile", " Ray", ["Alpha Ray"]],
])(
  "a chapter that one brings back from its card and another by undoing stands there %s",
  async (_, text, more) => {
    const { draft, windows } = await start();
    const [one, other] = windows as [TestWindow, TestWindow];
    await client.connected();
    // Then the page marks what is new.
    client.send(":snapshots/create", { topic: [":drafts", draft], "tracking-base?": true });
    await client.next(":snapshots/added");
    const [alpha = "", onAlpha, bravo = ""] = orderIds(one.state);
    const [from, to] = [alpha, bravo].map((id) => paragraphById(one.state, id)!["beat-id"]!);
    const [before] = await shown(draft);
    one.app.dispatch(select(alpha, onAlpha));
    one.app.dispatch(event(":selection/delete", { direction: ":up" }));
    await settle(draft, windows);
    other.app.dispatch(event(":board/drop-beat", { "from-id": from!, "to-id": to! }));
    if (text) other.app.dispatch(typing(linkedParagraph(other.state, from)!.id, ":content", 5, text));
    await settle(draft, windows);
    const [between] = await shown(draft);
    for (const [deed, expected] of [
      [":undo", [...before!, ...more]],
      [":redo", between!],
    ] as const) {
      one.app.dispatch(event(deed));
      await settle(draft, windows);
      expect((await shown(draft))[0]?.toSorted()).toEqual(expected.toSorted());
    }
    for (const window of windows) window.crash();
  },
);

test("a block keeps the name that another has given it before its heading went, whatever is undone", async () => {
  const { draft, windows } = await start();
  const [one, other] = windows as [TestWindow, TestWindow];
  const [alpha = "", onAlpha, bravo = "", , , , , last = ""] = orderIds(one.state);
  const [block, next] = [alpha, bravo].map((id) => paragraphById(one.state, id)!["beat-id"]!);
  one.app.dispatch(event(":outline.beats/remove", { "beat-id": next!, "keep-script?": true }));
  one.app.dispatch(select(onAlpha!));
  one.app.dispatch(event(":selection/delete", { direction: ":up" }));
  await settle(draft, windows);
  // The next heading takes over the block, and gives it back.
  cutAndPaste(one, alpha, last);
  await settle(draft, windows);
  other.app.dispatch(typing(block!, ":title", 5, " Ray"));
  other.app.dispatch(select(alpha));
  other.app.dispatch(event(":selection/delete", { direction: ":up" }));
  await settle(draft, windows);
  const names = (await shown(draft))[1];
  expect(names).toContain("Alpha Ray");
  for (const _ of [1, 2]) {
    one.app.dispatch(event(":undo"));
    await settle(draft, windows);
    expect((await shown(draft))[1]).toEqual(names);
  }
  for (const window of windows) window.crash();
});

test("a merge calls a block as its heading, whatever was decided about its card", async () => {
  const { draft, windows } = await start();
  const [heading = "", , other = ""] = orderIds(windows[0]!.state);
  const beatOf = (id: ParagraphId) => paragraphById(windows[0]!.state, id)!["beat-id"]!;
  const copy = String(
    thenOf(await client.mutate(":drafts/fork", { "draft-id": draft }))["copy-id"],
  ) as DraftId;
  const window = await (await TestBrowser.of(client)).open(copy);
  applyToState(window.app.system, [{ p: [":env-info", ":app"], set: "plumetta" }]);
  for (const id of [heading, other]) window.app.dispatch(typing(id, ":content", 5, "!"));
  await window.settled();
  window.crash();
  await client.connected();
  const head = async (id: DraftId) => (await storedDraft(client, id))["change-id"];
  client.send(":merge/run", {
    topic: [":drafts", draft],
    "branch-id": copy,
    "change-ids": { master: await head(draft), branch: await head(copy) },
    strategy: { conflicts: ":keep", changes: ":accept" },
    decisions: dict([
      [[heading, ":change"], { action: ":drop" }],
      [[beatOf(heading), ":change"], { action: ":keep" }],
      [[other, ":change"], { action: ":keep" }],
      [[beatOf(other), ":change"], { action: ":drop" }],
    ]),
  });
  await client.next(":backend/merge-done");
  const [text, names] = await shown(draft);
  expect([text?.[0], text?.[2], names?.toSorted()]).toEqual([
    "Alpha",
    "Bravo!",
    ["Alpha", "Bravo!", "Charlie", "Delta"],
  ]);
  for (const each of windows) each.crash();
});
