import { type Dict, dict, lookup, type Path } from "@model/data";
import { field, newScript, share, signedUp, type TestClient, testService } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;

beforeAll(async () => {
  service = await testService({ flavour: "kestranepro", featuresOff: [":breakdown-mode"] });
  ada = await signedUp(service, "Ada");
});
afterAll(() => service.close());

const made = async (name: string, ...mutation: readonly unknown[]) =>
  field(field((await ada.mutate(...mutation)).body, "then-params"), name) as string;

test("a duplicated series has the same tree, its own bible, and none of the people", async () => {
  const source = {
    "project-id": await made("project-id", ":projects/create", { name: "A", kind: ":bible" }),
  };
  const outer = await made("folder-id", ":folders/add", { ...source, label: "Outer" });
  const inner = await made("folder-id", ":folders/add", { ...source, label: "Inner", "parent-id": outer });
  const pilot = await newScript(ada, { ...source, "folder-id": inner, title: "Pilot" });
  await ada.mutate(":scripts/set-episode-order", { "episode-indexes": dict([[pilot.script, 2]]) });
  const bible = (await ada.ask([":projects", source["project-id"]]))["bible-id"];
  const safetyCopies = [pilot.script, bible].map((script) =>
    newScript(ada, { "project-id": source["project-id"], "script-id": script, title: "Copy" }),
  );
  await Promise.all(safetyCopies);
  await ada.mutate(":scripts/archive", { "script-id": (await newScript(ada, source)).script });
  await ada.mutate(":status/remove", { ...source, kind: ":draft", "status-id": ":in-progress" });
  const eve = await signedUp(service, "Eve");
  await share(ada, eve, source);
  const asked = { name: "B", "duplicate-of": source["project-id"] };
  expect((await eve.mutate(":projects/create", asked)).status).toBe(422);
  expect((await eve.ask([":desk"]))["project-ids"]).toHaveLength(1);

  const id = await made("project-id", ":projects/create", asked);
  const desk = (await ada.query(":desk")).body as Dict<Path, Readonly<Record<string, string>>>;
  const at = (...path: readonly (string | undefined)[]) => lookup(desk, path as Path)!;
  const copy = await ada.ask([":projects", id]);
  const scripts = (copy["scripts"] as string[]).map((each) => at(":scripts", each));
  expect(scripts.map((script) => script["title"]).sort()).toEqual([
    "Copy",
    "Copy",
    "Pilot",
    "Season Outline & Bible",
  ]);
  const numbered = scripts.filter(({ info }) => field(info, "episode"));
  expect(numbered.map(({ title }) => title)).toEqual(["Pilot"]);
  expect(at(":scripts", copy["bible-id"] as string)).toMatchObject({
    title: "Season Outline & Bible",
    "project-id": id,
    info: { "bible?": true },
  });
  const folder = at(":folders", scripts.find((script) => script["title"] === "Pilot")?.["folder-id"]);
  expect([folder, at(":folders", folder["parent-id"])]).toMatchObject([
    { label: "Inner", "project-id": id },
    { label: "Outer", "project-id": id },
  ]);
  expect(at(":desk/state", ":statuses", ":projects", id)["draft-order"]).toHaveLength(2);
  expect(copy["member-ids"]).toHaveLength(1);
});

test("a writer can turn the production features on for themselves", async () => {
  const flags = async () => [
    ...((await ada.ask([":current-account"]))["feature-whitelist"] as Iterable<string>),
  ];
  expect(await flags()).not.toContain(":breakdown-mode");
  await ada.mutate(":production/activate");
  expect(await flags()).toContain(":breakdown-mode");
});

test("a project's log tells what was copied out of it, in whichever way", async () => {
  const project = { "project-id": await made("project-id", ":projects/create", { name: "Harbour" }) };
  const { script, draft } = await newScript(ada, project);
  await ada.mutate(":projects/enable-audit-log", project);
  await newScript(ada, { "script-id": script, title: "Pilot (copy)" });
  await made("project-id", ":projects/create", { name: "Quay", "duplicate-of": project["project-id"] });
  await share(ada, await signedUp(service, "Kim"), { "script-id": script, "copy?": true });
  const entries = (await ada.ask([":audit-logs/for-draft", draft]))["entries"] as object[];
  expect(entries.map((entry) => [field(entry, "action"), field(entry, "description")])).toEqual([
    ["copy", "By invitation"],
    ["copy", "Quay"],
    ["copy", "Pilot (copy)"],
  ]);
});
