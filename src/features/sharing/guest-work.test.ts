import { event } from "@client/core/loop/events";
import { TestBrowser, TestWindow } from "@client/sync/test-window";
import { print } from "@model/data";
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
