/*
 * Runs one service with two accounts and checks status tables from outside: who may change them,
 * how outdated requests merge, what history keeps and who is notified. The service and both
 * clients are shared, so data stays from one test to the next, and each test makes projects or
 * scripts of its own. Requests go through `ask`, `query` and `mutate`, while `next` waits for what
 * the service pushes to Eve's window.
 */
import { dict } from "@model/data";
import type { Notification } from "@model/notifications/kinds";
import { plainSentence } from "@model/notifications/sentence";
import { findStatus, type Statuses, statusList } from "@model/statuses/statuses";
import { textIn } from "@model/texts/texts";
import { field, newScript, share, signedUp, type TestClient, testService } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let eve: TestClient;

beforeAll(async () => {
  service = await testService();
  [ada, eve] = [await signedUp(service, "Ada"), await signedUp(service, "Eve")];
  // The tests wait for pushes with `eve.next`, so her connection has to stand before the first of
  // them runs.
  await eve.connected();
});
afterAll(async () => {
  eve.close();
  await service.close();
});

/**
 * Turns the current notifications into sentences and keeps the order in which they came, on which
 * the last test relies.
 */
const notificationsOf = async (client: TestClient) =>
  ((await client.ask([":notifications/current"]))["notifications"] as Notification[]).map(({ action }) =>
    plainSentence(action, textIn()),
  );

/**
 * Ada makes a project with one script in it. `inProject` and `of` are pieces of parameters, to be
 * spread into a mutation depending on whether it names the project or the script.
 */
async function episode() {
  const { body } = await ada.mutate(":projects/create", { name: "Saltmarsh" });
  const project = field(field(body, "then-params"), "project-id") as string;
  const { script, draft } = await newScript(ada, { "project-id": project });
  // Asks for the script but picks out the entry of the project's statuses, so it also works for
  // somebody without a role in the project.
  const statuses = async (client: TestClient) =>
    (await client.ask([":scripts", script], [":desk/state", ":statuses", ":projects", project])) as Statuses;
  return { inProject: { "project-id": project }, of: { "script-id": script }, script, draft, statuses };
}

test("a project's statuses reach somebody who has only one script, who can't change them", async () => {
  const { inProject, of, statuses } = await episode();
  // Eve becomes admin of the script alone; in the project she still has no role.
  await share(ada, eve, of, "admin");
  const done = { kind: ":beat", "status-id": ":done" };
  // The label is a space and 150 letters. The space goes and 100 letters stay.
  await ada.mutate(":status/change-attribute", { ...inProject, ...done, label: ` ${"x".repeat(150)}` });
  const pushed = (await eve.next(":statuses/changed"))["statuses"] as Statuses;
  expect(findStatus(pushed, ":beat", ":done")?.label).toBe("x".repeat(100));
  // Each kind has a table of its own: the `:done` of scripts keeps its label, a pair of keyword
  // and text, though the `:done` of beats was renamed.
  expect(findStatus(pushed, ":script", ":done")?.label).toEqual([":status/done", "Done"]);

  const own = (await eve.mutate(":projects/create", { name: "Mine" })).body;
  const elsewhere = field(own, "then-params") as object;
  // Eve sends the id of her own project along with that of Ada's script. The script decides which
  // project is meant, so her role in "Mine" doesn't help her.
  expect((await eve.mutate(":status/remove", { ...elsewhere, ...of, ...done })).status).toBe(422);
  expect(await statuses(eve)).toEqual(pushed);
});

test("an order from a window that is behind loses no status and brings none back", async () => {
  const { inProject, statuses } = await episode();
  const change = (id: string, fields: object) => ada.mutate(id, { ...inProject, kind: ":draft", ...fields });
  await change(":status/add", { "status-id": ":status-1" });
  await change(":status/remove", { "status-id": ":in-progress" });
  // This order still names `:in-progress`, which is gone, and doesn't know `:status-1`. The first
  // is dropped and the second goes to the end.
  await change(":statuses/set-order", { "new-order": [":needs-review", ":in-progress", ":needs-revision"] });
  expect((await statuses(ada))["draft-order"]).toEqual([":needs-review", ":needs-revision", ":status-1"]);
  expect((await change(":status/change-attribute", { "status-id": ":in-progress", label: "x" })).status).toBe(
    422,
  );
});

test("a script's status is checked, and its history outlives a removed step", async () => {
  const { inProject, of, script, draft } = await episode();
  const idOf = async (client: TestClient) => (await client.ask([":current-account"]))["id"];
  const [adaId, eveId] = [await idOf(ada), await idOf(eve)];
  const set = async (fields: object) =>
    (await ada.mutate(":scripts/set-status", { ...of, ...fields })).status;
  // The first two requests are well formed but refused with 422. The 30th of February is no date,
  // which makes the request itself wrong: 400.
  expect(await set({ step: ":not-started" })).toBe(422);
  expect(await set({ assigned: [eveId] })).toBe(422);
  expect(await set({ deadline: { year: 2027, month: 2, day: 30 } })).toBe(400);

  // Only now can Eve be assigned; before she had a share in the draft, the same was refused.
  await share(ada, eve, { "draft-id": draft });
  await set({ step: ":writing", assigned: [eveId], message: "Go" });
  expect(await eve.next(":scripts/status-changed")).toMatchObject({ "current-status": { step: ":writing" } });
  await set({ step: ":done" });
  // A window that knows nothing of Eve takes somebody off.
  await set({ assigned: [], "assigned-from": [adaId] });
  await ada.mutate(":status/remove", { ...inProject, kind: ":script", "status-id": ":writing" });
  // The newest change comes first. Taking Ada off leaves Eve assigned, since Ada wasn't on the
  // list, and the oldest entry still has the color of `:writing` although that step has left the
  // table.
  expect((await ada.ask([":scripts/status-history", script]))["changes"]).toMatchObject([
    { step: ":done", assigned: [eveId] },
    { step: ":done", assigned: [eveId] },
    { message: "Go", "step-entry": { color: ":yellow" } },
  ]);
  // A share in the draft is not enough to read the history of the script.
  expect((await eve.query(":scripts/status-history", script)).status).toBe(404);
});

test("a new project has the statuses of its first script, and no later one changes them", async () => {
  // Gives a new script a beat table with a single status, moves it into the project and returns
  // the beat labels that then hold there.
  const moved = async (label: string, id: string, project: string) => {
    const { script } = await newScript(ada);
    const renamed = { status: id, label, color: ":green" };
    const statuses = { beat: dict([[id, renamed]]), "beat-order": [id] };
    await ada.mutate(":scripts/update", { "script-id": script, "info-changes": { statuses } });
    await ada.mutate(":scripts/move-to-project", { "script-id": script, "project-id": project });
    const entries = await ada.ask([":scripts", script], [":desk/state", ":statuses", ":projects", project]);
    return statusList(entries as Statuses, ":beat").map((status) => status.label);
  };
  const { body } = await ada.mutate(":projects/create", { name: "Breakdown" });
  const project = field(field(body, "then-params"), "project-id") as string;
  expect(await moved("Shot", ":done", project)).toEqual(["Shot"]);
  // The project took "Shot" from the first script, so "Filmed" gives way to it.
  expect(await moved("Filmed", ":done", project)).toEqual(["Shot"]);
});

test("a script's info takes no statuses that couldn't be drawn", async () => {
  const { script } = await newScript(ada);
  // The label is neither a text nor a pair of keyword and text.
  const statuses = { beat: { done: { status: ":done", label: {} } } };
  expect(
    (await ada.mutate(":scripts/update", { "script-id": script, "info-changes": { statuses } })).status,
  ).toBe(400);
});

test("who is newly assigned hears that, and the others what has become of the script", async () => {
  const { of, script } = await episode();
  await ada.mutate(":scripts/update", { "script-id": script, fields: { title: "Pilot" } });
  const [ben, cleo] = [await signedUp(service, "Ben"), await signedUp(service, "Cleo")];
  for (const client of [ben, cleo]) await share(ada, client, of);
  const benId = (await ben.ask([":current-account"]))["id"];
  const heard = async (fields: object) => {
    // Being given a share may already have left notifications, so only what is added between the
    // two readings counts.
    const before = await Promise.all([ben, cleo].map(notificationsOf));
    await ada.mutate(":scripts/set-status", { ...of, ...fields });
    const after = await Promise.all([ben, cleo].map(notificationsOf));
    // New ones stand in front: with one before and three after, the first two are returned.
    return after.map((all, index) => all.slice(0, all.length - before[index]!.length));
  };
  const deadline = { year: 2027, month: 2, day: 3 };
  const writing = "Ada changed Main Draft's (Pilot) status to Writing";
  const updated = "Ada updated the status of Pilot";
  expect(await heard({ step: ":writing" })).toEqual([[writing], [writing]]);
  // Ben hears only of his assignment, though the deadline changed as well; Cleo gets the general
  // sentence.
  expect(await heard({ assigned: [benId], deadline, message: "The dialogue pass" })).toEqual([
    ['Ada assigned Pilot to you: "The dialogue pass"'],
    [`${updated}: "The dialogue pass"`],
  ]);
  expect(await heard({ assigned: [] })).toEqual([[], []]);
  // Taking Ben off told nobody. Putting him back tells him alone, since nothing else changed.
  expect(await heard({ assigned: [benId] })).toEqual([["Ada assigned Pilot to you"], []]);
  expect(await heard({ deadline: null })).toEqual([[updated], [updated]]);
});
