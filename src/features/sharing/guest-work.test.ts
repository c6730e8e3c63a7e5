import { event } from "@client/core/loop/events";
import { topic as topicOf } from "@client/core/routes/topics";
import { openDraftLocks } from "@client/core/storage/draft-lock";
import { TestBrowser, TestWindow } from "@client/sync/test-window";
import { print } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { newScript, signedUp, testService } from "@service/test-client";
import { expect, onTestFinished, test } from "vitest";
import "./guest-work";

test("work that is handed over for somebody else is in no report, and stays here when the service has no room", async () => {
  const service = await testService({ maxKeptReportBytes: 1 });
  onTestFinished(service.close);
  const ada = await signedUp(service, "Ada");
  const browser = await TestBrowser.of(ada);
  const first = await browser.open((await newScript(ada)).draft);
  await first.settled();
  first.disconnect();
  const id = first.state.document!["paragraph-order"].at(-1)!;
  first.write([":change-content", { "paragraph-id": id, change: [{ p: 0, i: "for my eyes" }] }]);
  await first.stored();
  first.crash();

  const next = new TestWindow(await browser.usedBy(await signedUp(service, "Eve")), false);
  onTestFinished(() => next.crash());
  await next.until(() => next.app.system[":channel"].isOpen());
  const guest = { "account-id": browser.account.id, "guest-token": "open sesame" };
  for (const times of [1, 2]) {
    next.app.dispatch(event(":sharing/list-work-of-guest", { guest }));
    await next.until(() => next.notices.length === times);
    expect(next.notices.at(-1)).toMatch(/stay on this device/);
  }
  const trail = print(next.app.system[":editor.system/!breadcrumbs"].events());
  expect(trail).toContain(":sharing/work-of-guest-read");
  expect(trail).not.toMatch(/for my eyes|open sesame/);
});

test("a draft that is opened while its guest's work is read hears that another window took its lock", async () => {
  const service = await testService();
  onTestFinished(service.close);
  const ada = await signedUp(service, "Ada");
  const browser = await TestBrowser.of(ada);
  const draft = (await newScript(ada)).draft as DraftId;
  const window = new TestWindow(browser, false);
  onTestFinished(() => window.crash());
  await window.until(() => window.state["env-info"]?.db?.["db-open?"]);
  browser.disk.state = "stuck";
  const guest = { "account-id": "guest", "guest-token": "open sesame" };
  window.app.dispatch(event(":sharing/lock-work-of-guest", { guest, topic: topicOf(":drafts", draft) }));
  await window.until(() => window.app.events().some(([id]) => id === ":sharing/work-of-guest-locked"));
  window.enter(draft);
  await window.until(() => window.state.edit?.wip?.lock === ":held");
  openDraftLocks(browser.locks(new Promise(() => {})), async () => {}, 0).take(draft, () => {});
  await window.until(() => window.state.edit?.wip?.lock === ":waiting");
});
