import { type AppEvent, event } from "@client/core/loop/events";
import { type Topic, topic } from "@client/core/routes/topics";
import { isUiToggled, uiSetting } from "@client/core/state/accessors";
import { oneWriter, TestBrowser, type TestWindow } from "@client/sync/test-window";
import { chosenPeople } from "@features/sharing/invite";
import { equal, type Keyword } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { newScript, testService } from "@service/test-client";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import "../../features";
import "../../late";

const { service, client } = await oneWriter(testService());
await client.connected();
const drafts = [await newScript(client), await newScript(client)].map(({ draft }) => draft as DraftId);
const [here, there] = drafts.map((id) => topic(":drafts", id)) as [Topic, Topic];
client.send(":snapshots/create", { topic: here });
const { "snapshot-record": snapshot } = await client.next(":snapshots/added");
const version = topic(":snapshots", (snapshot as { id: never }).id, drafts[0]!);
const browser = await TestBrowser.of(client);
let window: TestWindow;
beforeEach(async () => {
  window = await browser.open(drafts[0]!);
  await window.settled();
});
afterEach(() => window.close());
afterAll(() => service.close());

async function go(to: Topic, how?: { readonly then?: AppEvent; readonly "force?"?: boolean }) {
  window.app.dispatch(event(":transition", { topic: to, ...how }));
  await window.until(() => equal(window.state.topic, to));
  if (to[0] === ":drafts") await window.settled();
}

const isOpen = (flag: Keyword) => isUiToggled(window.state, flag);
const toggle = (flag: Keyword) => event(":ui/toggle-on", { flag });
const shareFlag = ":share-modal/open?";

test.each<[dialog: string, flag: Keyword, opening?: AppEvent]>([
  ["Share", shareFlag, event(":share-modal/toggle", {})],
  ["the settings", ":settings/modal-open?", event(":settings/open", { tab: ":page", "open?": true })],
  ["Create template", ":templates/modal-open?", event(":outline.templates/start")],
  ["a template's data", ":script/template-data-prompt?"],
  ["AI edits", ":ai.edits/prompt-modal?", event(":ai.edits/open", { mode: ":ai.edits.mode/branch" })],
  ["a shared copy", ":drafts/alt-draft-modal?"],
  ["an assignment", ":assignment/modal-open?"],
  ["the advanced format", ":format/advanced-options?"],
  [
    "a draft's notifications",
    ":notifications.settings/open?",
    event(":notifications.settings/open", { "draft-id": drafts[0]! }),
  ],
  ["a context menu", ":context-menu?", event(":ui/context-menu", { position: [0, 0] })],
  ["attachments for a note", ":sources/import-zotero?"],
  ["a beat for the research", ":research-mode/block-picker?", event(":research-mode/start-block-picker")],
  ["elements for a scene", ":breakdown-add-tagging/open?"],
  ["elements to merge", ":breakdown-taggings/merge-popover"],
  ["the schedule's inspector", ":schedule/narrow-inspector"],
  ["the access that support gets to a script", ":support/grant-access?"],
])("%s closes with the draft or version it was opened for", async (_, flag, opening = toggle(flag)) => {
  const found: boolean[] = [];
  for (const [from, to] of [
    [here, there],
    [version, there],
    [here, version],
    [topic(":desk"), there],
  ] as const) {
    await go(from);
    window.app.dispatch(from === here ? opening : toggle(flag));
    found.push(isOpen(flag));
    await go(to);
    found.push(isOpen(flag));
  }
  expect(found).toEqual([true, false, true, false, true, false, true, false]);
});

const link = topic(":reviews-pre", "token");

test.each([
  ["a version", version],
  ["a review's link", link],
])("a question about %s can't be answered in the draft that follows it", async (_, from) => {
  await go(from);
  window.app.dispatch(
    event(":ui.prompt/open", { message: "Revert?", then: event(":share-modal/toggle", {}) }),
  );
  await go(there);
  const { edit, "desk/state": desk } = window.state;
  expect([edit?.ui?.prompt, desk?.["main-modal"]?.["open?"]]).toEqual([null, false]);
});

test("whoever begins a review at its link keeps what is open there", async () => {
  await go(link);
  window.app.dispatch(toggle(":settings/modal-open?"));
  await go(topic(":reviews", "review" as never, drafts[0]!));
  expect(isOpen(":settings/modal-open?")).toBe(true);
});

test("what opens with a draft is there, and stays when that is loaded anew, as the palette always does", async () => {
  const opened = [shareFlag, ":settings/modal-open?", ":ui.commands/modal"] as const;
  window.app.dispatch(event(":share-modal/toggle", {}));
  window.app.dispatch(event(":commands.palette/open", {}));
  await go(there, { then: event(":settings/open", { "open?": true }) });
  expect(opened.map(isOpen)).toEqual([false, true, true]);
  await go(there, { "force?": true });
  expect(opened.map(isOpen)).toEqual([false, true, true]);
});

test("whoever was about to share a script finds the people and the link's name there again, and in no other", async () => {
  const item = { email: "b@example.org" };
  const share = event(":share-modal/toggle", { "open?": true });
  const typed = () => [
    chosenPeople(window.state).map(({ email }) => email),
    uiSetting(window.state, ":share-modal/link-description"),
    isOpen(":share-modal/link-form-open?"),
  ];
  window.app.dispatch(share);
  window.app.dispatch(event(":ui/add", { setting: ":share-modal/invitees", item }));
  window.app.dispatch(event(":share-modal/open-link-form"));
  window.app.dispatch(event(":ui/set-value", { setting: ":share-modal/link-description", value: "Crew" }));
  await go(there);
  await go(here);
  window.app.dispatch(share);
  expect(typed()).toEqual([[item.email], "Crew", true]);
  await go(there);
  window.app.dispatch(share);
  expect(typed()).toEqual([[], null, false]);
});
