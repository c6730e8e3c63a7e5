import { event } from "@client/core/loop/events";
import { type Topic, topic } from "@client/core/routes/topics";
import { uiSetting } from "@client/core/state/accessors";
import { applyToState } from "@client/core/state/app-state";
import { editorView } from "@client/core/state/editor-view";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { pageWindowPath } from "@client/editing/scrolling/page-window-state";
import { oneWriter, TestBrowser } from "@client/sync/test-window";
import { equal } from "@model/data";
import { childOrder, type DraftId, mainOrder } from "@model/document/paragraph";
import { newNoteOps, noteById } from "@model/notes/note-ops";
import { newScript, testService, thenOf } from "@service/test-client";
import { afterAll, expect, test } from "vitest";
import "../../features";
import "../../late";

const { service, client } = await oneWriter(testService());
await client.connected();
const { draft } = await newScript(client);
const copy = thenOf(await client.mutate(":drafts/fork", { "draft-id": draft }))["copy-id"];
client.send(":snapshots/create", { topic: [":drafts", draft] });
const { "snapshot-record": snapshot } = await client.next(":snapshots/added");
const browser = await TestBrowser.of(client);
afterAll(() => service.close());

const [tides, readme] = ["Tides", "README"].map((t) => newNoteOps({ title: { t } }));
const { id } = tides!.note;

const visits: readonly Topic[] = [
  topic(":desk"),
  topic(":snapshots", (snapshot as { id: never }).id, draft as DraftId),
  topic(":drafts", copy as DraftId),
];

function shown(state: State) {
  const view = editorView(state);
  const isBeside = state.edit?.["aux-view"]?.mode === ":notes";
  return [
    view === ":board" ? uiSetting(state, ":board-layout") : view,
    isBeside && uiSetting(state, ":notes/selected"),
  ];
}

test.each([
  ["the outline", event(":nav-bar/set-view", { view: ":treatment" }), [":treatment", readme!.note.id]],
  ["the arc", event(":nav-bar/set-view", { view: ":board", layout: ":arc" }), [":arc", readme!.note.id]],
  ["a note beside the script", event(":notes/select", { id }), [":script", id]],
  [
    "a note that was developed, now beside the script",
    event(":research-mode/open", { "note-id": id }),
    [":script", id],
  ],
])("after a look elsewhere a draft shows %s", async (_, opened, wanted) => {
  const window = await browser.open(draft);
  if (!noteById(window.state, id)) window.write(...tides!.ops, ...readme!.ops);
  const found: unknown[] = [];
  for (const visit of visits) {
    // Nothing is drawn here that would tell where the page stands.
    const topId = window.state.document!["paragraph-order"][0];
    applyToState(window.app.system, [setAt([...pageWindowPath, ":top-paragraph-id"], topId)]);
    window.app.dispatch(event(":nav-bar/set-view", { view: ":script" }));
    window.app.dispatch(opened);
    await window.settled();
    window.app.dispatch(event(":main-modal/open", { component: ":reports" }));
    window.app.dispatch(event(":transition", { topic: visit }));
    await window.until(() => equal(window.state.topic, visit));
    // It is empty elsewhere.
    expect(window.state["desk/state"]?.["main-modal"]?.["open?"]).toBe(false);
    window.enter(draft);
    await window.settled();
    found.push(shown(window.state));
  }
  window.close();
  expect(found).toEqual(visits.map(() => wanted));
});

test("whoever writes in a note beside the one that is developed goes on there after a look elsewhere", async () => {
  const window = await browser.open(draft);
  const [developed, written] = ["Plan", "Names"].map((t) => newNoteOps({ title: { t } }));
  window.write(...developed!.ops, ...written!.ops);
  window.app.dispatch(event(":research-mode/open", { "note-id": developed!.note.id }));
  window.app.dispatch(event(":notes/select", { id: written!.note.id, focus: ":content" }));
  await window.settled();
  window.enter(copy as string);
  await window.until(() => window.isOpen && equal(window.state.topic, topic(":drafts", copy as DraftId)));
  window.enter(draft);
  await window.settled();
  expect(shown(window.state)).toEqual([":script", written!.note.id]);
  // What is typed next would go into the script.
  expect(window.state.edit?.selection?.["order-path"]).toEqual(childOrder(written!.note.id));
  window.close();
});

test("whoever writes in a note goes on there in the private copy that they make", async () => {
  const window = await browser.open(draft);
  const written = newNoteOps({ title: { t: "Cast" } });
  window.write(...written.ops);
  window.app.dispatch(event(":notes/select", { id: written.note.id, focus: ":content" }));
  await window.settled();
  window.app.dispatch(event(":drafts/private-copy", { "draft-id": draft as DraftId, "force?": true }));
  await window.until(() => window.isOpen && window.state.topic?.[1] !== draft);
  await window.settled();
  expect(window.state.edit?.selection?.["order-path"]).toEqual(childOrder(written.note.id));
  window.close();
});

test("whoever writes in a note of a copy comes back to the text of the draft, where they were", async () => {
  const window = await browser.open(draft);
  const written = newNoteOps({ title: { t: "Doubts" } });
  window.write(...written.ops);
  await window.settled();
  const [first] = window.state.document!["paragraph-order"];
  window.app.dispatch(event(":focus/set", { "paragraph-id": first, "order-path": mainOrder, offset: 0 }));
  const made = thenOf(await client.mutate(":drafts/fork", { "draft-id": draft }))["copy-id"] as DraftId;
  window.enter(made);
  await window.until(() => window.isOpen && equal(window.state.topic, topic(":drafts", made)));
  window.app.dispatch(event(":notes/select", { id: written.note.id, focus: ":content" }));
  await window.settled();
  window.enter(draft);
  await window.settled();
  expect(shown(window.state)[1]).not.toBe(written.note.id);
  expect(window.state.edit?.selection).toMatchObject({ "focus-id": first, "order-path": mainOrder });
  window.close();
});

test("whoever writes in a note beside the board goes on there after a look at the desk", async () => {
  const window = await browser.open(draft);
  const written = newNoteOps({ title: { t: "Beside" } });
  window.write(...written.ops);
  window.app.dispatch(event(":nav-bar/set-view", { view: ":board" }));
  window.app.dispatch(event(":notes/select", { id: written.note.id, focus: ":content" }));
  await window.settled();
  window.app.dispatch(event(":transition", { topic: topic(":desk") }));
  await window.until(() => equal(window.state.topic, topic(":desk")));
  window.enter(draft);
  await window.settled();
  expect(window.state.edit?.selection?.["order-path"]).toEqual(childOrder(written.note.id));
  window.close();
});
