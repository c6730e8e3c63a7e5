/*
 * Checks which messages open windows get over the realtime channel once somebody has stored a
 * change. One service and three windows serve all the tests: two that share Ada's login, and one
 * of Bob's. `heard` waits until older news has passed, makes the change and returns the ids of
 * what one window then got. The tests build on each other: the draft that Bob opens in the first
 * one still counts in the last.
 */
import { dict } from "@model/data";
import { newScript, share, signedUp, TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, beforeAll, expect, test, vi } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let [ada, adasOther, bob] = [] as unknown as [TestClient, TestClient, TestClient];

beforeAll(async () => {
  vi.spyOn(console, "log").mockReturnValue();
  service = await testService();
  [ada, bob] = [await signedUp(service, "Ada"), await signedUp(service, "Bob")];
  adasOther = new TestClient(service.url);
  await adasOther.hello();
  // The login is set before `connected`, since the service reads it from the handshake to tell
  // whose window this is.
  adasOther.authToken = ada.authToken;
  for (const window of [ada, adasOther, bob]) await window.connected();
});

afterAll(async () => {
  for (const window of [ada, adasOther, bob]) window.close();
  await service.close();
});

async function open(draft: string, ...windows: readonly TestClient[]): Promise<void> {
  const { "change-id": head } = await ada.ask([":drafts", draft]);
  for (const window of windows) {
    window.send(":editor/join", { topic: [":drafts", draft], "base-id": head });
    await window.next(":backend/subscribed");
  }
}

/** All that has been stored is told after this, and every window has it. */
async function told(): Promise<void> {
  // Longer than the 500 ms for which the service may hold news back, so its timer has run by then.
  await new Promise((resolve) => setTimeout(resolve, 600));
  for (const window of [ada, adasOther, bob]) {
    const answer = () => window.received.findIndex(([id]) => id === ":backend/opened");
    // Serves as a marker: its answer comes behind the news already sent on that line. It is then
    // taken out, so that only news is counted.
    window.send(":editor/open", { topic: [":drafts", "none"] });
    await expect.poll(answer).toBeGreaterThanOrEqual(0);
    window.received.splice(answer(), 1);
  }
}

/** What the window hears of the change, at the least this. */
async function heard(window: TestClient, change: () => Promise<unknown>, least = 0) {
  await told();
  window.received.length = 0;
  await change();
  await told();
  // With `least` at 0 this passes at once, and silence is proven by `told` alone.
  await expect.poll(() => window.received.length).toBeGreaterThanOrEqual(least);
  return window.received.map(([id]) => id);
}

test("a typed title reaches all other windows of the script, and costs the one that it is typed in nothing", async () => {
  const { script, draft } = await newScript(ada, { title: "Old" });
  await share(ada, bob, { "script-id": script });
  await open(draft, ada, adasOther, bob);
  // They hear of the new script, too.
  await told();
  // `heard` empties only the list of the window that it is given, here Ada's.
  for (const window of [adasOther, bob]) window.received.length = 0;
  let took = 0;
  const own = await heard(ada, async () => {
    const start = performance.now();
    for (const title of ["N", "Ne", "New"])
      await ada.mutate(":scripts/update", { "script-id": script, fields: { title } });
    took = performance.now() - start;
  });
  expect(own).toEqual([]);
  for (const window of [adasOther, bob]) {
    const told = window.received.filter(([id]) => id === ":backend/script-updated");
    expect(told.length).toBeGreaterThan(0);
    // At once, and then twice a second at the most.
    expect(told.length).toBeLessThanOrEqual(2 + took / 500);
  }
  expect(await heard(adasOther, () => ada.mutate(":accounts/edit", { name: "Ada L." }), 2)).toEqual([
    ":desk/refresh-current-account",
    ":backend/draft-updated",
  ]);
});

test("whoever may have fetched a letter that was taken back at once fetches again", async () => {
  const { script, draft } = await newScript(ada, { title: "Old" });
  await open(draft, ada, adasOther);
  const type = async (...titles: readonly string[]) => {
    for (const title of titles)
      await ada.mutate(":scripts/update", { "script-id": script, fields: { title } });
  };
  // The first one is told at once, the others together.
  const news = await heard(adasOther, () => type("New", "Newt", "New"), 2);
  // "New" goes out alone. "Newt" and "New" then fall into one pause, which begins and ends with
  // "New"; the service compares with the replaced "Newt" instead, and so there is a second
  // message.
  expect(news.filter((id) => id === ":backend/script-updated")).toHaveLength(2);
});

test("a changed setting reaches the writer's other windows, but not where they were reading", async () => {
  const set = (...p: readonly unknown[]) =>
    heard(adasOther, () => ada.mutate(":account/update-settings", { changes: [{ p, v: "new" }] }));
  expect(await set(":drafts", "d1", ":hide-stars?")).toEqual([":desk/refresh-current-account"]);
  expect(await set(":drafts", "d1", ":focus")).toEqual([]);
  expect(await set(":last-draft-id")).toEqual([]);
});

test("members see at once what becomes of their project, but not while they write elsewhere", async () => {
  const made = await ada.mutate(":projects/create", { name: "Show" });
  const project = thenOf(made)["project-id"] as string;
  await share(ada, bob, { "project-id": project });
  const label = { "project-id": project, label: "Drafts" };
  // Bob's window still has the draft of the first test open.
  expect(await heard(bob, () => ada.mutate(":folders/add", label))).toEqual([]);
  // A new connection has joined no draft, so from here on Bob counts as not writing.
  bob.close();
  await bob.connected();
  expect(await heard(bob, () => ada.mutate(":folders/add", { ...label, label: "More" }), 1)).toEqual([
    ":backend/project-updated",
  ]);
  expect(await heard(bob, () => newScript(ada, { "project-id": project }), 1)).toEqual([
    ":backend/project-updated",
    ":backend/script-updated",
  ]);
  const scripts = await Promise.all(
    Array.from({ length: 9 }, () => newScript(ada, { "project-id": project })),
  );
  // Nine scripts change at once, more than the five that are still told singly, so one message
  // stands for them all.
  const order = { "episode-indexes": dict(scripts.map(({ script }, index) => [script, index + 1])) };
  expect(await heard(bob, () => ada.mutate(":scripts/set-episode-order", order), 1)).toEqual([":desk/fetch"]);
});
