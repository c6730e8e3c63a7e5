import { randomBytes, randomUUID } from "node:crypto";
import { cpSync, renameSync, rmSync } from "node:fs";
import { IDBDatabase } from "fake-indexeddb";
import Database from "libsql";
import { afterAll, afterEach, expect, onTestFinished, test, vi } from "vitest";
import "@features/drafts/kept-caret";
import "@client/core/records/mutate";
import "@features/account/logout";
import "@features/drafts/set-back";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { onTopic, topic as topicOf } from "@client/core/routes/topics";
import { isChannelConnected } from "@client/core/state/accessors";
import { applyToState } from "@client/core/state/app-state";
import { focusOps } from "@client/editing/focus/focus-ops";
import { type Dict, dict, entries, equal, getIn, lookup, type Path, print, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  type Document,
  type DraftId,
  mainOrder,
  orderIds,
  orderParagraphs,
} from "@model/document/paragraph";
import { markSegments, type ParagraphId } from "@model/document/rich-text";
import "@client/editing/paragraphs/dual-events";
import { joinOps } from "@model/operations/making/paragraph-ops";
import type { DocumentOperation, TextEdit } from "@model/operations/types";
import { newScript, share, signedUp, testService, thenOf } from "@service/test-client";
import "@client/ui/overlays/notices";
import { isRecordInHand } from "./stored-work";
import { oneWriter, storedDraft, TestBrowser, TestWindow } from "./test-window";

onTopic(":login", { transition: () => ({}) });

/** The paragraphs that were given the caret. */
const focused: unknown[] = [];
handle(":focus/set", (_, place) => {
  focused.push(place["paragraph-id"]);
});

const { service, client } = await oneWriter(testService());
const windows: TestWindow[] = [];

afterEach(() => {
  for (const window of windows.splice(0)) window.crash();
});
afterAll(() => service.close());

const bodyId = (document: Document) => document["paragraph-order"].at(-1)!;
const body = (document: Document | undefined) =>
  document && lookup(document.paragraphs, bodyId(document))?.content?.t;
const shown = (window: TestWindow) => body(window.state.document);
const saved = async (draft: string) => body((await storedDraft(client, draft)).document);

const change = (window: TestWindow, edit: TextEdit): DocumentOperation => [
  ":change-content",
  { "paragraph-id": bodyId(window.state.document!), change: [edit] },
];

function type(window: TestWindow, text: string, at = shown(window)!.length): void {
  for (const [k, i] of [...text].entries()) window.write(change(window, { p: at + k, i }));
}

function newWindow(browser: TestBrowser, isOffline = false): TestWindow {
  const window = new TestWindow(browser, isOffline);
  windows.push(window);
  return window;
}

/** Whenever the window is about to send its database this command, `happens` sends it, and does more. */
function whenAsking(window: TestWindow, command: string, happens: (send: () => void) => void): void {
  const ask = window.app.system[":editor.system/persist-buffer"];
  const hooked = (message: Parameters<typeof ask>[0]) => {
    const send = () => ask(message);
    if ("event" in message && message.event[0] === command) happens(send);
    else send();
  };
  Object.assign(window.app.system, {
    ":editor.system/persist-buffer": Object.assign(hooked, { isBusy: ask.isBusy, giveUp: ask.giveUp }),
  });
}

async function open(browser: TestBrowser, draft: string, options?: { isOffline: boolean }) {
  const window = await browser.open(draft, options);
  windows.push(window);
  if (!options) await window.settled();
  return window;
}

async function start() {
  const { draft } = await newScript(client);
  const browser = await TestBrowser.of(client);
  return { draft, browser, window: await open(browser, draft) };
}

/** Most of "one two" never reached the service before the window crashed. */
async function writtenOffline() {
  const { draft, browser, window } = await start();
  window.line = "deaf";
  type(window, "one ");
  await expect.poll(() => saved(draft)).toBe("o");
  window.disconnect();
  type(window, "two");
  await window.stored();
  window.crash();
  return { draft, browser };
}

/** Without a line. "one" is stored by then, and " two" only waits for it. */
async function writeWhileDiskSticks(browser: TestBrowser, window: TestWindow) {
  window.disconnect();
  type(window, "one");
  await window.stored();
  browser.disk.state = "stuck";
  type(window, " two");
}

const agree = (text: string, ...all: readonly TestWindow[]) =>
  Promise.all(all.map((window) => window.until(() => window.isSettled && shown(window) === text)));

test("a draft whose last two paragraphs are removed by two writers gets a line to write in", async () => {
  const { draft, window } = await start();
  window.write([":insert-paragraphs-after", { paragraphs: [newParagraph(":general")] }]);
  await window.settled();
  const other = await open(await TestBrowser.of(client), draft);
  const [first, ...rest] = orderParagraphs(window.state);
  window.write([":remove-paragraphs-after", { paragraphs: [first!] }]);
  other.write([":remove-paragraphs-after", { paragraphs: rest }]);
  await window.until(() => orderIds(window.state).some((id) => !rest.some((gone) => gone.id === id)));
  type(window, "again");
  await other.until(() => orderParagraphs(other.state).some(({ content }) => content?.t === "again"));
});

test("undo takes back a run of typing in one step and leaves what a co-writer typed inside it", async () => {
  const { draft, window } = await start();
  const other = await open(await TestBrowser.of(client), draft);
  type(window, "hello");
  await agree("hello", window, other);
  type(other, "X", 2);
  await agree("heXllo", window, other);
  window.app.dispatch(event(":undo"));
  await agree("X", window, other);
  window.app.dispatch(event(":redo"));
  await agree("heXllo", window, other);
  other.app.dispatch(event(":undo"));
  await agree("hello", window, other);
});

test("a word that two delete and bring back before they know of each other is there once", async () => {
  const { draft, window } = await start();
  const other = await open(await TestBrowser.of(client), draft);
  type(window, "one two");
  await agree("one two", window, other);
  for (const each of [window, other]) {
    each.line = "deaf";
    each.write(change(each, { p: 3, d: " two" }));
    each.app.dispatch(event(":undo"));
    expect(shown(each)).toBe("one two");
  }
  for (const each of [window, other]) each.reconnect();
  await agree("one two", window, other);
});

test("a word that is undone and redone before the service has answered stays around what others write in it", async () => {
  const { draft, window } = await start();
  const other = await open(await TestBrowser.of(client), draft);
  window.line = "deaf";
  window.write(change(window, { p: 0, i: "hello" }));
  await other.until(() => shown(other) === "hello");
  type(other, "X", 2);
  await other.settled();
  for (const id of [":undo", ":redo"] as const) window.app.dispatch(event(id));
  window.reconnect();
  await agree("heXllo", window, other);
});

test("while changes are marked, own and co-writers' edits reach the marked document and are saved plain", async () => {
  const { draft, window } = await start();
  const other = await open(await TestBrowser.of(client), draft);
  type(window, "one two");
  await agree("one two", window, other);
  const diff: Path = [":edit", ":diff", ":document"];
  applyToState(window.app.system, [
    { p: [":edit", ":draft", ":tracking-base-id"], set: "base" },
    { p: diff, set: window.state.document },
  ]);
  const marked = () => {
    const document = getIn(window.state, diff) as Document;
    const { content } = lookup(document.paragraphs, bodyId(document))!;
    return markSegments(
      (text, { ins, del }) => (del ? `[${text}]` : ins ? `<${text}>` : text),
      content!,
    ).join("");
  };
  type(other, "!");
  await agree("one two!", window, other);
  window.write(change(window, { p: 0, d: "one" }));
  expect(marked()).toBe("[one] two<!>");
  window.app.dispatch(event(":undo"));
  expect(marked()).toBe("one two<!>");
  type(window, "X", 3);
  await agree("oneX two!", window, other);
  expect(marked()).toBe("one<X> two<!>");
  const { document } = await storedDraft(client, draft);
  expect(lookup(document.paragraphs, bodyId(document))?.content).toEqual({ t: "oneX two!" });
  expect(window.problems).toEqual([]);
});

test("while changes are marked, too, what is typed beside a co-writer is one step", async () => {
  const { draft, window } = await start();
  const other = await open(await TestBrowser.of(client), draft);
  applyToState(window.app.system, [{ p: [":edit", ":draft", ":tracking-base-id"], set: "base" }]);
  for (const text of ["one", " two", " three"]) {
    type(window, text);
    await window.settled();
    type(other, "X", 0);
    await window.until(() => shown(window) === shown(other));
  }
  window.app.dispatch(event(":undo"));
  await agree("XXX", window, other);
  window.app.dispatch(event(":redo"));
  await agree("XXXone two three", window, other);
});

test("while changes are marked, a line that comes back for who writes in it isn't new", async () => {
  const { draft, window } = await start();
  const other = await open(await TestBrowser.of(client), draft);
  const line = newParagraph(":action", { content: { t: "Rain" } });
  const place = { path: mainOrder, "after-paragraph-id": null, paragraphs: [line] };
  window.write([":insert-paragraphs-after", place]);
  await other.until(() => lookup(other.state.document!.paragraphs, line.id));
  await other.settled();
  applyToState(window.app.system, [{ p: [":edit", ":draft", ":tracking-base-id"], set: "base" }]);
  other.disconnect();
  other.write([":change-content", { "paragraph-id": line.id, change: [{ p: 4, i: "s" }] }]);
  window.write([":remove-paragraphs-after", place]);
  await window.settled();
  other.reconnect();
  const shownLine = () => lookup(window.state.document!.paragraphs, line.id);
  await window.until(() => shownLine()?.content?.t === "Rains");
  expect(shownLine()).not.toHaveProperty("ins");
});

test.each([
  ["after a rest", async (window: TestWindow) => window.settled()],
  ["before the service has it", async () => {}],
])("what was written before a look elsewhere can be undone afterwards; left %s", async (_, rest) => {
  const { draft, browser, window } = await start();
  type(window, "one");
  await rest(window);
  window.leave();
  await expect.poll(() => saved(draft)).toBe("one");
  window.enter(draft);
  await window.settled();
  window.leave();
  const other = await open(browser, draft);
  type(other, "two ", 0);
  await other.settled();
  window.enter(draft);
  await window.settled();
  await expect.poll(() => shown(window)).toBe("two one");
  window.app.dispatch(event(":undo"));
  await agree("two ", window, other);
  window.app.dispatch(event(":redo"));
  await agree("two one", window, other);
});

test("an undo that is refused leaves its step on the stack", async () => {
  const { window } = await start();
  const setReadonly = (set: boolean) =>
    applyToState(window.app.system, [{ p: [":edit", ":readonly?"], set }]);
  type(window, "abc");
  setReadonly(true);
  window.app.dispatch(event(":undo"));
  setReadonly(false);
  window.app.dispatch(event(":redo"));
  expect(shown(window)).toBe("abc");
  window.app.dispatch(event(":undo"));
  await agree("", window);
});

test("undoing a change of a record beside the text leaves the caret where it is", async () => {
  const { window } = await start();
  const id = randomUUID();
  const tagging = { id, kind: ":production/tagging", content: { t: "knife" } } as const;
  window.write([
    ":insert-paragraphs-after",
    { path: [":document", ":production", ":taggings"], "after-paragraph-id": null, paragraphs: [tagging] },
  ]);
  type(window, "a");
  window.write([":set-fields", { "paragraph-id": id, to: dict([[":tag-id", "props"]]) }]);
  focused.length = 0;
  window.app.dispatch(event(":undo"));
  expect(lookup(window.state.document?.paragraphs, id)).not.toHaveProperty("tag-id", "props");
  expect(focused).toEqual([]);
  window.app.dispatch(event(":undo"));
  expect(focused).toEqual([bodyId(window.state.document!)]);
});

test("offline work survives a power cut, opens offline, and arrives once", async () => {
  const { draft, browser } = await writtenOffline();
  const next = await open(browser, draft, { isOffline: true });
  expect(shown(next)).toBe("one two");
  type(next, "!");
  next.reconnect();
  await agree("one two!", next);
  expect(await saved(draft)).toBe("one two!");
});

test.each(["the desk", "another draft"])(
  "offline work of a draft that nobody opens again arrives from %s, once",
  async (where) => {
    const { draft, browser } = await writtenOffline();
    const next = newWindow(browser, where === "the desk");
    if (where === "the desk") next.leave();
    else {
      next.enter((await newScript(client)).draft);
      await next.settled();
      next.disconnect();
    }
    next.reconnect();
    await expect.poll(() => saved(draft)).toBe("one two");
    await agree("one two", await open(browser, draft));
  },
);

test("what is typed on a line that only looks open gets stored", async () => {
  const { draft, browser, window } = await start();
  window.line = "dead";
  type(window, "silence");
  await window.stored();
  window.crash();
  await agree("silence", await open(browser, draft));
});

test("a second window takes stored work over from the first", async () => {
  const { draft, browser, window } = await start();
  window.disconnect();
  type(window, "first");
  await window.stored();
  const second = await open(browser, draft, { isOffline: true });
  expect(window.state.topic).toEqual([":desk"]);
  type(second, " second");
  window.reconnect();
  second.reconnect();
  await agree("first second", second);
  expect(await saved(draft)).toBe("first second");
});

test("stored work that another window takes by force from one that still opens it arrives once", async () => {
  const { draft, browser } = await writtenOffline();
  const sleeper = newWindow(browser);
  await sleeper.until(() => sleeper.state["env-info"]?.db?.["db-open?"]);
  browser.disk.state = "stuck";
  sleeper.enter(draft);
  await sleeper.until(() => {
    if (!sleeper.state.outbox) browser.disk.doNext();
    return sleeper.state.outbox;
  });
  const next = browser.open(draft);
  sleeper.app.system[":draft-locks"].release(draft as DraftId);
  sleeper.app.dispatch(event(":db.wip/lock-lost", { topic: sleeper.state.topic! }));
  browser.disk.state = "sound";
  windows.push(await next);
  await agree("one two", await next);
  expect(sleeper.state.topic).toEqual([":desk"]);
  expect(await saved(draft)).toBe("one two");
});

test("stored work that another window takes by force from one that passes it on arrives once", async () => {
  const { draft, browser } = await writtenOffline();
  const sleeper = newWindow(browser, true);
  await sleeper.until(() => sleeper.state["env-info"]?.db?.["db-open?"]);
  sleeper.leave();
  browser.disk.state = "stuck";
  sleeper.reconnect();
  const isInHand = () => isRecordInHand(sleeper.state, topicOf(":drafts", draft as DraftId));
  await sleeper.until(() => {
    if (!isInHand()) browser.disk.doNext();
    return isInHand();
  });
  const next = newWindow(browser);
  next.enter(draft);
  sleeper.app.system[":draft-locks"].release(draft as DraftId);
  sleeper.app.dispatch(event(":db.wip/lock-lost", { topic: topicOf(":drafts", draft as DraftId) }));
  await next.until(() => next.state.edit?.wip?.lock === ":held");
  browser.disk.state = "sound";
  await agree("one two", next);
  await sleeper.until(() => !isInHand());
  await next.settled();
  expect(await saved(draft)).toBe("one two");
});

test("a window that only waits for the disk is given the time to store its last words", async () => {
  const { draft } = await newScript(client);
  const browser = await TestBrowser.of(client);
  browser.delay = () => 10;
  const window = await open(browser, draft);
  await writeWhileDiskSticks(browser, window);
  Object.assign(browser, { delay: () => 0, patience: 100 });
  const next = newWindow(browser);
  next.enter(draft);
  await new Promise((resolve) => setTimeout(resolve, 3 * browser.patience));
  browser.disk.state = "sound";
  await agree("one two", next);
  expect(await saved(draft)).toBe("one two");
});

test.each(["hangs", "found the disk full"])(
  "the last words of a window that %s when another one takes its lock are in a copy",
  async (trouble) => {
    const { draft, script } = await newScript(client);
    const browser = await TestBrowser.of(client);
    let delay = 0;
    browser.delay = () => delay;
    const window = await open(browser, draft);
    window.disconnect();
    type(window, "one");
    await window.stored();
    if (trouble === "hangs") delay = 1500;
    else browser.disk.state = "full";
    type(window, " two");
    if (trouble !== "hangs") await window.until(() => window.state.edit?.wip?.["outdated?"]);
    browser.disk.state = "sound";
    Object.assign(browser, { delay: () => 0, patience: 100 });
    const next = await open(browser, draft);
    await agree("one", next);
    await window.until(() => window.state.topic?.[0] === ":desk");
    delay = 0;
    window.reconnect();
    const drafts = async () => (await client.ask([":scripts", script]))["draft-ids"] as string[];
    await expect.poll(drafts).toHaveLength(2);
    expect(await saved((await drafts()).find((id) => id !== draft)!)).toBe("one two");
    expect(await saved(draft)).toBe("one");
  },
);

test("what is typed while a record is written anew goes into the copy alone when the lock is lost", async () => {
  const { draft, script } = await newScript(client);
  const browser = await TestBrowser.of(client);
  const window = await open(browser, draft);
  window.disconnect();
  type(window, "one");
  await window.stored();
  browser.disk.state = "stuck";
  const topic = window.state.topic!;
  window.app.dispatch(event(":db.wip/init", { topic }));
  type(window, " two");
  window.app.system[":draft-locks"].release(draft as DraftId);
  window.app.dispatch(event(":db.wip/lock-lost", { topic, "edits-missing?": true }));
  browser.disk.state = "sound";
  await agree("one", await open(browser, draft));
  window.reconnect();
  const drafts = async () => (await client.ask([":scripts", script]))["draft-ids"] as string[];
  await expect.poll(drafts).toHaveLength(2);
  expect(await saved((await drafts()).find((id) => id !== draft)!)).toBe("one two");
  expect(await saved(draft)).toBe("one");
});

test("a draft that was left keeps its lock until the last words are on disk", async () => {
  const { draft } = await newScript(client);
  const browser = await TestBrowser.of(client);
  browser.delay = () => 10;
  const window = await open(browser, draft);
  await writeWhileDiskSticks(browser, window);
  window.leave();
  // Asked for before, and answered late.
  window.app.dispatch(event(":db.wip/unlock", { topic: topicOf(":drafts", draft as DraftId) }));
  browser.delay = () => 0;
  const next = newWindow(browser);
  next.enter(draft);
  await new Promise((resolve) => setTimeout(resolve, 100));
  browser.disk.state = "sound";
  await agree("one two", next);
});

test("what a closing window leaves comes once when the disk is full just before another one writes its record", async () => {
  const { draft, browser, window } = await start();
  const next = await open(browser, draft);
  window.line = next.line = "dead";
  type(window, "one");
  await window.stored();
  browser.disk.state = "stuck";
  type(window, " two");
  type(next, "X");
  next.app.dispatch(event(":db.wip/init", { topic: next.state.topic! }));
  const take = browser.disk.take.bind(browser.disk);
  let isFull = true;
  browser.disk.take = (run, refuse) => {
    if (!refuse || !isFull) return take(run, refuse);
    isFull = false;
    refuse();
  };
  window.close();
  browser.disk.state = "sound";
  await next.stored();
  next.disconnect();
  next.reconnect();
  await next.settled();
  next.enter(draft);
  await expect.poll(() => next.isSettled && [...(shown(next) ?? "")].sort().join("")).toBe(" Xenootw");
});

test("edits that a full disk refuses while their draft is opened anew arrive once", async () => {
  const { draft, browser, window } = await start();
  await writeWhileDiskSticks(browser, window);
  window.enter(draft);
  browser.disk.state = "full";
  await window.until(() => window.state.edit?.wip?.lock !== ":waiting");
  await new Promise((resolve) => setTimeout(resolve, 100));
  browser.disk.state = "sound";
  window.reconnect();
  await window.settled();
  window.enter(draft);
  await agree("one two", window);
});

test("when two windows lose the line, the one that has to leave loses nothing", async () => {
  const { draft, browser, window } = await start();
  const leader = await open(browser, draft);
  await window.until(() => !window.state.edit?.["leader?"]);
  window.line = leader.line = "dead";
  type(window, "aa");
  type(leader, "bb");
  leader.disconnect();
  window.disconnect();
  await window.until(() => window.state.topic?.[0] === ":desk");
  await leader.stored();
  leader.reconnect();
  await leader.until(() => leader.isSettled && /^(aabb|bbaa)$/.test(shown(leader)!));
});

test("on a line that only looks open neither of two windows sends the other away", async () => {
  const { draft, browser, window } = await start();
  const other = await open(browser, draft);
  window.line = other.line = "dead";
  type(window, "aa");
  await window.stored();
  type(other, "bb");
  await other.until(() => other.state.edit?.wip?.lock === ":waiting");
  await other.until(() => !other.state.edit?.wip?.lock);
  expect([window.isOpen, other.isOpen]).toEqual([true, true]);
  window.line = other.line = "sound";
  for (const each of [window, other]) each.app.dispatch(event(":rejoin"));
  await other.until(() => other.isSettled && /^(aabb|bbaa)$/.test(shown(other)!));
  await agree(shown(other)!, window);
});

test("a draft that was left opens from the cache without the service, and catches up in bulk", async () => {
  const { draft, browser, window } = await start();
  type(window, "kept");
  await window.settled();
  window.leave();
  const other = await open(await TestBrowser.of(client), draft);
  other.write(...Array.from({ length: 200 }, () => change(other, { p: 0, i: "x" })));
  await other.settled();
  const offline = await open(browser, draft, { isOffline: true });
  expect(shown(offline)).toBe("kept");
  offline.reconnect();
  await agree(`${"x".repeat(200)}kept`, offline);
  expect(offline.problems).toEqual([]);
});

test("a draft that was left in the middle of a word opens from an older copy when the line turns out to be gone", async () => {
  const { draft, window } = await start();
  type(window, "kept");
  await window.settled();
  window.leave();
  window.enter(draft);
  await window.settled();
  window.line = "dead";
  type(window, " word");
  window.leave();
  window.enter(draft);
  // The older copy may be there before the service is asked.
  await window.until(() => window.state.edit?.["open-id"] || window.isOpen);
  window.disconnect();
  await window.until(() => window.isOpen);
  expect(shown(window)).toBe("kept");
  window.reconnect();
  await agree("kept word", window);
});

test("a window whose text isn't the service's loads the draft anew", async () => {
  const { draft, window } = await start();
  const content: Path = [":paragraphs", bodyId(window.state.document!), ":content"];
  applyToState(window.app.system, [
    { p: [":document", ...content], set: { t: "wrong" } },
    { p: [":edit", ":base-document", ...content], set: { t: "wrong" } },
  ]);
  type(await open(await TestBrowser.of(client), draft), "r");
  await agree("r", window);
  expect(window.problems).toEqual(["sync--hash-mismatch"]);
});

test("edits that fit nowhere become one copy, also when the answer is lost, and leave the draft alone", async () => {
  const { draft, window } = await start();
  window.disconnect();
  type(window, "mine");
  await window.stored();
  window.app.dispatch(event(":backend/request-fork", {}));
  window.write(change(window, { p: 0, i: "too late" }));
  window.reconnect();
  await window.until(() => window.isSettled && window.state.topic?.[1] !== draft);
  expect(shown(window)).toBe("mine");
  expect(window.notices.at(-1)).toMatch(/^Could not auto-resolve conflict/);
  const copy = window.state.topic?.[1];
  window.enter(draft);
  await agree("", window);
  expect(window.state.topic?.[1]).toBe(draft);
  // Who goes back at once may have seen no notice.
  expect(window.app.events()).toContainEqual([":sharing/words-kept", { "draft-id": copy, "copy?": true }]);
});

async function copiesOf(draft: string) {
  const { "script-id": script } = await client.ask([":draft-infos", draft]);
  const ids = (await client.ask([":scripts", script]))["draft-ids"] as readonly string[];
  return Promise.all(ids.filter((id) => id !== draft).map(saved));
}

/** Keeps the service's data as they are; the answer puts them back. */
async function backUp() {
  const backup = `${service.dataDir}-backup`;
  await service.restart(() => cpSync(service.dataDir, backup, { recursive: true }));
  return (meanwhile = () => {}) =>
    service.restart(() => {
      meanwhile();
      rmSync(service.dataDir, { recursive: true });
      renameSync(backup, service.dataDir);
    });
}

test("when a backup is restored, every window brings the words that are lost into a copy", async () => {
  const { draft, browser, window } = await start();
  const [late, visitor] = [await open(await TestBrowser.of(client), draft), await TestBrowser.of(client)];
  type(window, "old.");
  await agree("old.", window, late);
  const restore = await backUp();
  type(window, " Saved.");
  await agree("old. Saved.", window, late);
  const left = await open(visitor, draft);
  left.leave();
  late.disconnect();
  type(late, " Late.");
  await restore(() => type(window, " Unsent."));
  await window.until(() => window.isSettled && window.state.topic?.[1] !== draft);
  expect(shown(window)).toBe("old. Saved. Unsent.");
  expect(window.notices.at(-1)).toMatch(/^Your newer one is safe/);

  // Others go on in the draft, beyond where the late ones left it.
  const next = await open(browser, draft);
  expect(shown(next)).toBe("old.");
  type(next, " Something entirely new.");
  await agree("old. Something entirely new.", next);
  late.reconnect();
  await late.until(() => late.isSettled && late.state.topic?.[1] !== draft);
  expect(shown(late)).toBe("old. Saved. Late.");
  left.enter(draft);
  await left.until(() => left.isSettled && left.state.topic?.[1] !== draft);
  expect(shown(left)).toBe("old. Saved.");
  await agree("old. Something entirely new.", next);
});

test("when a backup is restored, so do edits that a closed page has left, and a lost draft becomes a script", async () => {
  const { draft, browser, window } = await start();
  type(window, "old.");
  await window.settled();
  const restore = await backUp();
  type(window, " Saved.");
  await window.settled();
  window.disconnect();
  type(window, " Left.");
  await window.stored();
  window.close();
  const { window: made } = await start();
  type(made, "All new.");
  await made.settled();
  const lost = made.state.topic;
  await restore();
  await made.until(() => made.isSettled && !equal(made.state.topic, lost));
  expect(shown(made)).toBe("All new.");

  const next = newWindow(browser);
  next.leave();
  await expect.poll(() => copiesOf(draft)).toEqual(["old. Saved. Left."]);
  expect(await saved(draft)).toBe("old.");
});

test("when a backup is restored, words outlive a login that it lacks", async () => {
  const { draft, browser } = await start();
  const restore = await backUp();
  // Ada signs in once more.
  const window = await open(await browser.usedBy(await signedUp(service, "Ada")), draft);
  type(window, "Saved.");
  await window.settled();
  await restore();
  await window.until(() => window.state.topic?.[0] === ":login");
  await window.until(() => !window.app.system[":editor.system/persist-buffer"].isBusy());
  window.close();

  const next = newWindow(await browser.usedBy(await signedUp(service, "Ada")));
  next.leave();
  await expect.poll(() => copiesOf(draft)).toEqual(["Saved."]);
  expect(await saved(draft)).toBe("");
});

test("when a backup is restored, words of an account that it lacks go to who confirms the same address", async () => {
  const restore = await backUp();
  const lost = await signedUp(service, "Lou");
  const browser = await TestBrowser.of(lost);
  const { draft } = await newScript(lost, { title: "Tides" });
  const window = await open(browser, draft);
  type(window, "Saved.");
  await window.settled();
  await restore();
  await window.until(() => window.state.topic?.[0] === ":login");
  await window.until(() => !window.app.system[":editor.system/persist-buffer"].isBusy());
  window.close();

  const recovered = (next: TestWindow) =>
    next.app
      .events()
      .flatMap(([id, made]) => (id === ":drafts/recovered" ? [String(getIn(made, [":draft-id"]))] : []));
  const stranger = newWindow(await browser.usedBy(await signedUp(service, "Stranger")));
  stranger.leave();
  await stranger.until(() => !stranger.app.system[":editor.system/persist-buffer"].isBusy());
  stranger.close();
  const again = await signedUp(service, "Lou");
  const next = newWindow(await browser.usedBy(again));
  next.leave();
  // The line comes while the desk opens, and both send the work.
  await next.until(() => isChannelConnected(next.state));
  for (let time = 0; time < 2; time++)
    next.app.dispatch(event(":sync/send-left-work", { topic: topicOf(":drafts", draft as DraftId) }));
  await next.until(() => recovered(next).length > 0);
  await next.until(() => !next.app.system[":editor.system/persist-buffer"].isBusy());
  const [made, ...others] = new Set(recovered(next));
  expect(others).toEqual([]);
  expect(body((await storedDraft(again, made!)).document)).toBe("Saved.");
  expect(print((await again.query(":desk")).body)).toContain("Tides");
  expect(recovered(stranger)).toEqual([]);
});

test("a copy that was asked for twice opens once", async () => {
  const { draft, window } = await start();
  type(window, "mine");
  for (let times = 0; times < 2; times++) window.app.dispatch(event(":backend/request-fork", {}));
  await window.until(() => window.state.topic?.[1] !== draft);
  window.leave();
  await window.until(() => !window.app.system[":editor.system/persist-buffer"].isBusy());
  expect(window.state.topic?.[0]).toBe(":desk");
});

test("whoever has left for another draft before their copy is ready stays there, and is told of the copy", async () => {
  const { browser, draft, window } = await start();
  const other = (await newScript(client)).draft;
  type(window, "mine");
  window.app.dispatch(event(":backend/request-fork", {}));
  browser.disk.state = "stuck";
  await window.until(() => !window.state.outbox);
  window.enter(other);
  browser.disk.state = "sound";
  await window.settled();
  expect(window.state.topic?.[1]).toBe(other);
  const [kept] = window.app.events().flatMap(([id, told]) => (id === ":sharing/words-kept" ? [told] : []));
  expect(kept).toMatchObject({ "copy?": true });
  expect(await copiesOf(draft)).toEqual(["mine"]);
});

test("stored work that can't be loaded is kept, uploaded and told of", async () => {
  const { draft, browser, window } = await start();
  window.disconnect();
  await window.stored();
  const { topic } = window.state;
  window.app.system[":editor.system/persist-buffer"]({
    topic: topic!,
    ops: [change(window, { p: 99, i: "lost?" })],
  });
  await window.stored();
  window.crash();
  const next = await open(browser, draft);
  expect(shown(next)).toBe("");
  expect(next.notices).toEqual([expect.stringContaining(`reference: ${draft}`)]);
  const wanted = { topic: topic!, "account-id": browser.account.id };
  const left = () =>
    new Promise((resolve) => next.app.system[":indexed-db"]([":db/read-left-wips", wanted], resolve));
  await expect
    .poll(left)
    .toMatchObject([{ "uploaded?": true, outbox: { buffer: [[[":change-content", {}]]] } }]);
});

test("a draft that the account may not see sends the writer back to the desk", async () => {
  const { draft } = await newScript(client);
  const window = newWindow(await TestBrowser.of(await signedUp(service, "Eve")));
  window.enter(draft);
  await window.until(() => window.state.topic?.[0] === ":desk");
  expect(window.notices).toEqual([expect.stringContaining("isn't shared with")]);
});

test("a step waits until all is sent, and is not run past another window's stored work", async () => {
  const { draft, browser, window } = await start();
  const wait = (name: string, ids: readonly string[] = []) => {
    const [then, stored] = [event(":no-op", name), event(":no-op", `${name} has stored work`)];
    window.app.dispatch(event(":when-all-sent", { then, "on-stored-work": stored, "draft-ids": ids }));
  };
  const steps = () => window.app.events().flatMap(([id, name]) => (id === ":no-op" ? [name] : []));
  window.disconnect();
  type(window, "a");
  wait("snapshot");
  await window.stored();
  expect(steps()).toEqual([]);
  window.reconnect();
  await window.until(() => steps().length === 1);
  expect(await saved(draft)).toBe("a");

  window.disconnect();
  type(window, "b");
  await window.stored();
  window.enter((await newScript(client)).draft);
  window.reconnect();
  wait("merge", [draft]);
  await window.until(() => steps().length === 2);
  expect(await saved(draft)).toBe("ab");

  const other = await open(browser, draft);
  other.disconnect();
  type(other, "c");
  await other.stored();
  wait("copy", [draft]);
  await window.until(() => steps().length === 3);
  expect(steps()).toEqual(["snapshot", "merge", "copy has stored work"]);
});

test("without any acknowledgement the window reconnects, then stops and uploads its state without secrets", async () => {
  const { window } = await start();
  applyToState(window.app.system, [{ p: [":auth-token"], set: "open sesame" }]);
  const bodies = vi.spyOn(globalThis, "fetch");
  window.line = "dead";
  type(window, "unheard");
  window.runTimers();
  expect(window.app.effect("connect")).toBe(true);
  expect(window.state.edit?.standby).toBeUndefined();
  await window.stored();
  window.runTimers();
  expect(window.state.edit?.standby).toMatchObject({ "active?": true, message: "Sync error" });
  await window.until(() => getIn(window.state, [":edit", ":report-status"]) === ":done");
  const sent = String(
    bodies.mock.calls.find(([address]) => String(address).endsWith("/debug/state"))?.[1]?.body,
  );
  expect(sent).toContain("unheard");
  expect(sent).not.toContain("open sesame");
  const notices = getIn(window.state, [":edit", ":notifications"]) as Dict<string, { message: string }>;
  expect(Array.from(values(notices), ({ message }) => message)).toEqual(["Report sent."]);
});

test("while the service's disk is full the window stays open and says so, and the words follow by themselves", async () => {
  const { window, draft } = await start();
  const run = Database.prototype.exec;
  const disk = vi.spyOn(Database.prototype, "exec").mockImplementation(function (
    this: Database.Database,
    sql,
  ) {
    if (sql === "COMMIT") throw Object.assign(new Error("database or disk is full"), { code: "SQLITE_FULL" });
    return run.call(this, sql);
  });
  const refusals = () => window.app.events().filter(([id]) => id === ":backend/not-stored").length;
  type(window, "rain");
  for (let k = 0; k < 4; k++) {
    const before = refusals();
    await window.until(() => refusals() > before && isChannelConnected(window.state));
    window.runTimers();
  }
  expect(window.state.edit?.standby).toBeUndefined();
  // Each time the timers have also taken the notice away.
  expect([...new Set(window.notices)]).toEqual([expect.stringContaining("can't store anything now")]);
  disk.mockRestore();
  await window.settled();
  expect(await saved(draft)).toBe("rain");
  window.runTimers();
  expect(Array.from(entries(window.state.edit?.notifications))).toEqual([]);
});

test("a text for which the account has no room follows by itself when there is some", async () => {
  const other = await oneWriter(testService({ maxAccountFileBytes: 1_000_000 }));
  onTestFinished(other.service.close);
  const { draft } = await newScript(other.client);
  const window = await open(await TestBrowser.of(other.client), draft);
  onTestFinished(() => window.crash());
  const keep = (v: string | null) =>
    other.client.mutate(":account/update-settings", { changes: [{ p: [":notes"], v }] });
  await keep("word ".repeat(180_000));
  const text = randomBytes(150_000).toString("base64");
  window.write(change(window, { p: 0, i: text }));
  await window.until(() => window.notices.some((notice) => String(notice).includes("all the room")));
  await keep(null);
  await window.settled();
  expect(body((await storedDraft(other.client, draft)).document)).toBe(text);
});

test("the service takes a dual dialogue with alternates, its undoing and its breaking", async () => {
  const { draft, window } = await start();
  const other = await open(await TestBrowser.of(client), draft);
  const lines = ["A", "a", "B", "b"].map((t, k) =>
    newParagraph(k % 2 ? ":dialogue" : ":character", { content: { t } }),
  );
  window.write([":insert-paragraphs-after", { paragraphs: lines }]);
  for (const { id, kind, content } of lines) {
    const paragraphs = [
      newParagraph(kind, { content: { t: `${content!.t}2` }, "alt?": true, "parent-id": id }),
    ];
    window.write([":insert-paragraphs-after", { path: childOrder(id, ":alts"), paragraphs }]);
  }
  await window.settled();
  window.enter(draft);
  await window.settled();
  const alternates = () =>
    orderParagraphs(other.state)
      .filter(({ alts }) => alts?.length)
      .map(({ id }) => orderParagraphs(other.state, childOrder(id, ":alts")).map(({ content }) => content?.t))
      .join("|");
  const step = async (next: AppEvent, seen: string) => {
    window.app.dispatch(next);
    await expect.poll(alternates).toBe(seen);
  };
  await step(event(":dual/create", { "paragraph-id": lines[0]!.id, "order-path": mainOrder }), "A2,a2,B2,b2");
  await step(event(":undo"), "A2|a2|B2|b2");
  await step(event(":redo"), "A2,a2,B2,b2");
  const dual = orderParagraphs(window.state).find(({ kind }) => kind === ":dual")!;
  await step(event(":dual/break", { "paragraph-id": dual.id, "order-path": mainOrder }), "A2|a2|B2|b2");
  expect([...window.problems, ...other.problems]).toEqual([]);
});

test("a paste far larger than a frame arrives whole, and before what is typed after it", async () => {
  const { draft, window } = await start();
  const long = 'Ünï 😀 "q" '.repeat(300_000);
  window.write(change(window, { p: 0, i: long }));
  type(window, "!");
  await window.settled();
  expect((await saved(draft)) === `${long}!`).toBe(true);
});

test("a window whose long envelope is still getting through isn't taken for stuck", async () => {
  const { window } = await start();
  window.line = "dead";
  type(window, "a");
  window.app.dispatch(event(":backend/piece-received"));
  window.runTimers();
  window.runTimers();
  expect([window.app.effect("connect"), window.state.edit?.standby]).toEqual([undefined, undefined]);
});

test.each([
  ["is asked for again on a new line when nothing comes", [], true],
  ["is waited for while it is getting through", [event(":backend/piece-received")], undefined],
])("a draft that is long in coming %s", async (_, come, connects) => {
  const window = newWindow(await TestBrowser.of(client));
  await window.until(() => isChannelConnected(window.state));
  window.line = "dead";
  window.enter((await newScript(client)).draft);
  await window.until(() => window.state.edit?.["open-id"]);
  for (const each of come) window.app.dispatch(each);
  window.runTimers();
  expect(window.app.effect("connect")).toBe(connects);
});

test.each(["stored", "in memory only"])(
  "work that is %s when the login ends waits for its writer, and no other account gets or deletes it",
  async (where) => {
    const { draft, browser, window } = await start();
    const bea = await signedUp(service, `Bea${where.length}`);
    await share(client, bea, { "draft-id": draft });
    window.line = "dead";
    type(window, "pri");
    if (where === "stored") await window.stored();
    type(window, "vate");
    const uploaded = vi.spyOn(globalThis, "fetch");
    window.app.dispatch(event(":logout", { "force?": true }));
    await window.until(() => uploaded.mock.calls.some(([address]) => String(address).endsWith("/wips")));
    window.close();

    const other = await open(await browser.usedBy(bea), draft);
    expect(shown(other)).toBe("");
    other.app.dispatch(event(":logout", {}));
    await other.until(() => other.state.topic?.[0] === ":login");
    await other.until(() => !other.app.system[":editor.system/persist-buffer"].isBusy());
    other.close();
    expect(await saved(draft)).toBe("");

    await agree("private", await open(browser, draft));
  },
);

test.each(["stored while the first tab asks", "refused by a full disk"])(
  "who signs out in one tab loses nothing that is %s in another",
  async (where) => {
    const { draft, browser, window } = await start();
    const other = await browser.open(draft, { run: ["forget-login"] });
    windows.push(other);
    window.app.dispatch(event(":logout", { "prompt?": true }));
    const question = () => window.app.events().find(([id]) => id === ":ui.prompt/open")?.[1];
    await window.until(question);
    other.disconnect();
    type(other, "wo");
    await other.stored();
    if (where === "refused by a full disk") browser.disk.state = "full";
    type(other, "rd");
    await other.until(() => !other.app.system[":editor.system/persist-buffer"].isBusy());
    window.app.dispatch(getIn(question(), [":then"]) as AppEvent);
    other.app.dispatch(event(":logout", { "force?": true }));
    await other.until(() => other.state.topic?.[0] === ":login");
    browser.disk.state = "sound";
    for (const tab of [window, other])
      await tab.until(() => !tab.app.system[":editor.system/persist-buffer"].isBusy());
    other.crash();
    await agree("word", await open(browser, draft));
  },
);

test.each([
  ["the first record", "closing the tab"],
  ["the first record", "the line's return"],
  ["a later edit", "closing the tab"],
  ["a later edit", "leaving the draft"],
  ["a later edit", "the line's return"],
])("when %s can't be written the words outlive %s", async (what, how) => {
  const { draft, browser, window } = await start();
  if (what === "the first record") browser.disk.state = "full";
  window.disconnect();
  type(window, "one");
  if (browser.disk.state === "sound") await window.stored();
  browser.disk.state = "full";
  type(window, " two");
  await window.until(() => !window.state.edit?.wip?.["init-id"]);
  if (how === "the line's return") {
    window.reconnect();
    await expect.poll(() => saved(draft)).toBe("one two");
    type(window, "!");
    await expect.poll(() => saved(draft)).toBe("one two!");
    browser.disk.state = "sound";
    window.close();
    await agree("one two!", await open(browser, draft));
    return;
  }
  if (how === "leaving the draft") window.leave();
  window.close();
  browser.disk.state = "sound";
  await agree("one two", await open(browser, draft));
  expect(await saved(draft)).toBe("one two");
});

test.each([
  ["before a record was there", "and goes on later"],
  ["before a record was there", "until the browser is killed"],
  ["before a record was there", "and has just written when the browser is killed"],
  ["with a record there", "and goes on later"],
  ["with a record there", "until the browser is killed"],
  ["with a record there", "and has just written when the browser is killed"],
])("a disk that is stuck %s, %s, holds up no words and doubles none", async (when, end) => {
  const { draft, browser, window } = await start();
  const writes = () => window.until(() => window.state.edit?.wip?.["init-id"]);
  window.line = "dead";
  type(window, "one");
  if (when === "with a record there") {
    await window.stored();
    browser.disk.state = "stuck";
    window.app.dispatch(event(":db.wip/init", { topic: window.state.topic! }));
  } else browser.disk.state = "stuck";
  await writes();
  type(window, " two");
  window.line = "sound";
  window.runTimers();
  await expect.poll(() => saved(draft)).toBe("one two");
  expect(window.state.edit?.standby).toBeUndefined();
  if (end === "and goes on later") {
    browser.disk.state = "sound";
    type(window, "!");
    await agree("one two!", window);
    window.close();
    await agree("one two!", await open(browser, draft));
    return;
  }
  if (end !== "until the browser is killed") {
    browser.disk.doNext();
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  window.crash();
  browser.disk.state = "sound";
  await agree("one two", await open(browser, draft));
  expect(await saved(draft)).toBe("one two");
});

test("a draft that was left while the disk was stuck keeps its words when the page closes on the desk", async () => {
  const { draft, browser, window } = await start();
  await writeWhileDiskSticks(browser, window);
  window.leave();
  window.close();
  browser.disk.state = "sound";
  await agree("one two", await open(browser, draft));
  expect(await saved(draft)).toBe("one two");
});

test.each(["closes", "has sent past it", "has sent past it and the disk refuses it"])(
  "a first record that isn't written when the page %s takes no other tab's place",
  async (what) => {
    const { draft, browser, window } = await start();
    const other = await open(browser, draft);
    other.disconnect();
    type(other, "one");
    await other.stored();
    other.crash();
    browser.disk.state = "stuck";
    window.line = "dead";
    type(window, "X");
    window.app.dispatch(event(":db.wip/init", { topic: window.state.topic! }));
    await window.until(() => window.state.edit?.wip?.["init-id"]);
    if (what !== "closes") {
      window.line = "sound";
      window.runTimers();
      await expect.poll(() => saved(draft)).toBe("X");
    }
    if (what.endsWith("refuses it")) {
      browser.disk.state = "full";
      await window.until(() => !window.app.system[":editor.system/persist-buffer"].isBusy());
    }
    window.close();
    browser.disk.state = "sound";
    const next = await open(browser, draft);
    await next.until(() => next.isSettled && /^(Xone|oneX)$/.test(shown(next)!));
  },
);

test("a page that closes while another one lets go of a replaced record loses nothing", async () => {
  const { draft, browser, window } = await start();
  const writer = await open(browser, draft);
  writer.disconnect();
  type(writer, "one");
  await writer.stored();
  browser.disk.state = "full";
  type(writer, " two");
  await writer.until(() => writer.state.edit?.wip?.["outdated?"]);
  writer.close();
  const next = newWindow(browser);
  whenAsking(next, ":db/drop-replaced", (send) => {
    if (window.isOpen) {
      window.line = "dead";
      type(window, "X");
      window.close();
      window.leave();
    }
    send();
  });
  next.enter(draft);
  await next.until(() => /^(Xone two|one twoX)$/.test(shown(next) ?? ""));
});

test("a window that closes while another one reads its record, with the lock taken from it, sends its edits once", async () => {
  const { draft } = await newScript(client);
  const browser = await TestBrowser.of(client);
  const writer = await open(browser, draft);
  writer.disconnect();
  type(writer, "one");
  await writer.stored();
  // It hangs, and doesn't hear that its lock is gone.
  const { dispatch } = writer.app;
  Object.assign(writer.app, {
    dispatch: (queued: AppEvent) => queued[0] === ":db.wip/lock-lost" || dispatch(queued),
  });
  const next = newWindow(Object.assign(browser, { patience: 100 }));
  whenAsking(next, ":db/read-wip", (send) => {
    send();
    if (!writer.isOpen) return;
    type(writer, " two");
    writer.close();
    writer.leave();
  });
  next.enter(draft);
  await agree("one two", next);
});

test("rescued edits arrive once, also past a database that reads their older record but takes no write", async () => {
  const { draft, browser, window } = await start();
  window.disconnect();
  type(window, "one");
  await window.stored();
  type(window, " two");
  window.close();

  const { transaction } = IDBDatabase.prototype;
  const readsOnly = vi.spyOn(IDBDatabase.prototype, "transaction");
  readsOnly.mockImplementation(function (this: IDBDatabase, stores, mode) {
    const begun = transaction.call(this, stores, mode);
    if (mode === "readwrite") queueMicrotask(() => begun.abort());
    return begun;
  });
  const next = await open(browser, draft).finally(() => readsOnly.mockRestore());
  next.app.dispatch(event(":db/re-open"));
  await next.until(() => next.state["env-info"]?.db?.["db-open?"]);
  next.enter(draft);
  await agree("one two", next);
  expect(await saved(draft)).toBe("one two");
});

test.each(["revert", "reset"])(
  "no undo brings words twice that somebody's %s has brought back",
  async (way) => {
    const { draft, window } = await start();
    const topic = topicOf(":drafts", draft);
    type(window, "The boat");
    await window.settled();
    await client.connected();
    client.send(":snapshots/create", { topic });
    const { "snapshot-record": snapshot } = await client.next(":snapshots/added");
    window.write(change(window, { p: 3, d: " boat" }));
    await window.settled();
    if (way === "reset") {
      const reset = { "draft-id": draft, "snapshot-id": getIn(snapshot, [":id"]), description: "Before" };
      await client.mutate(":revert-mode/reset", reset);
    } else {
      const named = [":set-fields", { "paragraph-id": newParagraph(":general").id }];
      const opss = [[change(window, { p: 3, i: " boat" }), named]];
      client.send(":revert-mode/revert!", { topic, opss, "base-id": window.state.outbox!["base-id"] });
      await client.next(":revert-mode/reverted");
    }
    client.close();
    await agree("The boat", window);
    window.app.dispatch(event(":undo"));
    await agree("The boat", window);
    expect(window.notices.at(-1)).toMatch(/^Others have worked on this/);
  },
);

const removeLast = (window: TestWindow): DocumentOperation => [
  ":remove-paragraphs-after",
  { paragraphs: orderParagraphs(window.state).slice(-1) },
];
const reword = (window: TestWindow) => [
  change(window, { p: 4, d: "boat" }),
  change(window, { p: 4, i: "ship" }),
];
const joinLast = ({ state }: TestWindow) => {
  const [first, second] = orderParagraphs(state).slice(-2);
  return joinOps(state, mainOrder, first!, second!);
};

test.each([
  ["words", (window: TestWindow) => change(window, { p: 0, d: "The " }), reword, "The ship"],
  ["a line", removeLast, reword, "The ship"],
  ["a line that was joined to another", removeLast, joinLast, "The boat"],
])("no undo brings %s twice that a merge has brought back", async (_, removal, editing, merged) => {
  const { draft, browser, window } = await start();
  const other = await open(await TestBrowser.of(client), draft);
  window.write([":insert-paragraphs-after", { paragraphs: [newParagraph(":general")] }]);
  type(window, "The boat");
  await agree("The boat", window, other);
  const forked = thenOf(await client.mutate(":drafts/fork", { "draft-id": draft }));
  const copy = await open(browser, String(forked["copy-id"]));
  copy.write(...editing(copy));
  await copy.settled();
  window.write(removal(window));
  await window.settled();
  await client.connected();
  client.send(":merge/run", {
    topic: topicOf(":drafts", draft),
    "branch-id": forked["copy-id"],
    "change-ids": { master: window.state.outbox!["base-id"], branch: copy.state.outbox!["base-id"] },
    strategy: { conflicts: ":keep", changes: ":accept" },
  });
  await client.next(":backend/merge-done");
  client.close();
  await agree(merged, window, other);
  const order = orderIds(window.state);
  window.app.dispatch(event(":undo"));
  await agree(merged, window, other);
  expect(orderIds(other.state)).toEqual(order);
  expect(window.notices.at(-1)).toMatch(/^Others have worked on this/);
});

test("letters that are on their way when somebody resets the draft come into nothing of its new text", async () => {
  const { draft, window } = await start();
  const topic = topicOf(":drafts", draft);
  const order = () => orderParagraphs(window.state).map(({ content }) => content?.t ?? "");
  type(window, "Old");
  await window.settled();
  await client.connected();
  client.send(":snapshots/create", { topic });
  const { "snapshot-record": snapshot } = await client.next(":snapshots/added");
  client.close();
  const before = order();
  const added = newParagraph(":general", { content: { t: "New" } });
  const last = bodyId(window.state.document!);
  window.write([":insert-paragraphs-after", { paragraphs: [added], "after-paragraph-id": last }]);
  await window.settled();
  window.line = "dead";
  type(window, " line");
  window.write([":change-content", { "paragraph-id": last, change: [{ p: 1, i: "x" }] }]);
  const reset = { "draft-id": draft, "snapshot-id": getIn(snapshot, [":id"]), description: "Before" };
  expect((await client.mutate(":revert-mode/reset", reset)).status).toBe(200);
  window.app.dispatch(event(":backend/text-moved", { topic, name: "Bea" }));
  expect(window.app.effect("drop-typing")).toEqual({ after: " linex" });
  window.disconnect();
  window.reconnect();
  await window.settled();
  expect(order()).toEqual(before);
});

test("windows know who else is in the draft, also after a lost line", async () => {
  const { draft, window } = await start();
  const bob = await signedUp(service, "Bob");
  await share(client, bob, { "draft-id": draft });
  const browser = await TestBrowser.of(bob);
  const present = () =>
    Array.from(getIn(window.state, [":edit", ":collab", ":sessions"]) as Iterable<string[]>, ([id]) => id);
  const other = await open(browser, draft);
  await expect.poll(present).toEqual([browser.account.id]);
  await window.until(() => lookup(window.state.edit?.collabs?.["by-account"], browser.account.id!));
  other.disconnect();
  await expect.poll(present).toEqual([]);
  window.disconnect();
  type(window, "a");
  other.reconnect();
  await other.settled();
  window.reconnect();
  await expect.poll(present).toEqual([browser.account.id]);
  const caret = () => {
    const writers = window.state.edit?.["collab-state"]?.["remote-selections"]?.accounts;
    return lookup(writers, browser.account.id!)?.offset;
  };
  type(other, "b");
  await expect.poll(caret).toBeDefined();
  window.disconnect();
  other.leave();
  window.reconnect();
  await expect.poll(present).toEqual([]);
  expect(caret()).toBeUndefined();
});

test("what a co-writer does to the script while a window has no line is there with the line", async () => {
  const { script, draft } = await newScript(client, { title: "Pilot" });
  const title = ({ state }: TestWindow) => lookup(state.scripts, script)?.title;
  const [window, other] = [newWindow(await TestBrowser.of(client)), newWindow(await TestBrowser.of(client))];
  for (const each of [window, other]) {
    each.enter(draft);
    await each.settled();
  }
  window.disconnect();
  await client.mutate(":scripts/update", { "script-id": script, fields: { title: "Finale" } });
  await other.until(() => title(other) === "Finale");
  window.reconnect();
  await window.until(() => title(window) === "Finale");
});

test("the caret of a co-writer who writes at the same time comes with their text", async () => {
  const { draft, window } = await start();
  const other = await open(await TestBrowser.of(client), draft);
  // Then the service tells that neither of them is there.
  const carets = () =>
    window.app
      .events()
      .flatMap(([id, payload]) => (id === ":collab/cursor" && getIn(payload, [":cursor"]) ? [payload] : []));
  type(window, "ebb tide");
  await agree("ebb tide", window, other);
  window.line = "dead";
  type(window, "An ", 0);
  type(window, " rises");
  type(other, " and neap", 3);
  await other.settled();
  const { state } = window;
  const id = bodyId(state.document!);
  const at = state.outbox!["base-id"]!;
  const line = newParagraph(":general", { content: { t: "A line" } });
  const written: [string, DocumentOperation][] = [
    ["ben", change(window, { p: 3, i: " and neap" })],
    ["cem", [":insert-paragraphs-after", { paragraphs: [line], "after-paragraph-id": id }]],
  ];
  for (const [index, [account, operation]] of written.entries()) {
    const ids = { "base-id": at + index, "change-id": at + index + 1 };
    const remote = { topic: state.topic!, account, opss: [[operation]], ...ids };
    window.app.dispatch(event(":backend/remote-ops", remote));
  }
  expect(carets()).toEqual([]);
  window.disconnect();
  window.reconnect();
  await expect.poll(carets).toMatchObject([
    { account: "ben", cursor: { "paragraph-id": id, offset: 15 } },
    { account: "cem", cursor: { "paragraph-id": line.id, offset: ":end" } },
  ]);
});

test("a draft that is left remembers the last caret, also when a link had led past the one before", async () => {
  const { draft, window } = await start();
  type(window, "one two");
  for (const offset of [3, 7]) {
    const id = bodyId(window.state.document!);
    applyToState(window.app.system, focusOps(window.state, mainOrder, id, offset));
    window.leave();
    expect(lookup(window.state["kept-carets"], draft)).toMatchObject({ offset });
    window.enter(draft);
    await window.settled();
  }
  applyToState(window.app.system, focusOps(window.state, mainOrder, bodyId(window.state.document!), 5));
  window.enter(draft);
  expect(lookup(window.state["kept-carets"], draft)).toMatchObject({ offset: 5 });
});

test.each(["nothing", "an undo", "a record is written", "the line breaks", "the page closes"])(
  "a word that is replaced in 1200 texts comes in parts to who writes meanwhile; in between: %s",
  async (between) => {
    const { draft, window } = await start();
    const paragraphs = Array.from({ length: 1200 }, () => newParagraph(":action", { content: { t: "old" } }));
    window.write([":insert-paragraphs-after", { "after-paragraph-id": null, paragraphs }]);
    await window.settled();
    const browser = await TestBrowser.of(client);
    const other = await open(browser, draft);
    const queue = other.app.system[":server-events"];
    const { put } = queue;
    const parts: unknown[] = [];
    queue.put = (received) => {
      put(received);
      const lists = getIn(received, [1, ":opss"]) as readonly unknown[][] | undefined;
      if (received[0] !== ":backend/remote-ops" || !getIn(received, [1, ":envelope-id"])) return;
      parts.push(lists!.flat().length);
      if (parts.length > 1) return;
      type(other, "!");
      if (between === "an undo") other.app.dispatch(event(":undo"));
      if (between === "a record is written")
        other.app.dispatch(event(":db.wip/init", { topic: other.state.topic! }));
      if (between === "the line breaks") other.disconnect();
      if (between === "the page closes") other.close();
    };

    other.line = "deaf";
    const replaced = ({ id }: { readonly id: ParagraphId }, edit: TextEdit): DocumentOperation => [
      ":change-content",
      { "paragraph-id": id, change: [edit] },
    ];
    window.write(...paragraphs.map((each) => replaced(each, { p: 0, i: "very " })));
    await window.settled();
    other.line = "sound";
    other.write(replaced(paragraphs[600]!, { p: 3, i: "er" }));
    type(other, "Yes");
    await other.until(() => parts.length > 0);
    if (between === "the line breaks") other.reconnect();
    const later = between === "the page closes" ? await open(browser, draft) : other;
    await agree(between === "an undo" ? "" : "Yes!", window, later);
    expect(lookup(later.state.document!.paragraphs, paragraphs[600]!.id)?.content?.t).toBe("very older");
    const isCut = /breaks|closes/.test(between);
    expect(parts).toEqual(isCut ? [500] : [500, 500, 200]);
    expect([...window.problems, ...other.problems]).toEqual([]);
  },
);

/** Keeps what the service sends from the window until the returned function is called. */
function holdBack(window: TestWindow, hears: (received: AppEvent) => void = () => {}): () => void {
  const queue = window.app.system[":server-events"];
  const { put } = queue;
  const held: AppEvent[] = [];
  queue.put = (received) => {
    held.push(received);
    hears(received);
  };
  return () => {
    queue.put = put;
    for (const received of held) put(received);
  };
}

test("a page that is still taking answers in when the line has come back hears its co-writers", async () => {
  const { draft, window } = await start();
  const other = await open(await TestBrowser.of(client), draft);
  // Nothing is stored, so no record sees to it either.
  applyToState(other.app.system, [{ p: [":env-info", ":storage", "use-session-storage"], set: true }]);
  const heard: string[] = [];
  const release = holdBack(other, ([id]) => heard.push(id));
  type(other, "a");
  await expect.poll(() => heard).toContain(":backend/ack");
  type(other, "b");
  other.disconnect();
  other.reconnect();
  await expect.poll(() => heard).toContain(":backend/connected");
  release();
  await agree("ab", window, other);
  type(window, "c");
  await agree("abc", window, other);
});

test("an answer that was given before parts of another one were taken in brings nothing twice", async () => {
  const { draft, window } = await start();
  const other = await open(await TestBrowser.of(client), draft);
  const answers: AppEvent[] = [];
  const release = holdBack(other, (received) => answers.push(received));
  type(window, "one ");
  await window.settled();
  const before = other.state.outbox!["base-id"]!;
  type(other, "two");
  await expect.poll(() => answers.map(([id]) => id)).toContain(":backend/ack");
  const sent = other.state.outbox!["in-flight"]!["envelope-id"];
  const { document, "change-id": head } = await storedDraft(client, draft);
  expect(body(document)).toMatch(/one/);
  other.app.dispatch(
    event(":backend/remote-ops", {
      topic: other.state.topic!,
      "envelope-id": sent,
      opss: [[change(other, { p: 0, i: "o" })]],
      "base-id": before,
      "change-id": before + 1,
    }),
  );
  expect(other.state.outbox!["base-id"]).toBe(before + 1);
  expect(head).toBeGreaterThan(before + 1);
  release();
  await window.until(() => window.isSettled && other.isSettled && shown(window) === shown(other));
  expect(shown(window)).toHaveLength("one two".length);
  expect(other.problems).toEqual([]);
});
