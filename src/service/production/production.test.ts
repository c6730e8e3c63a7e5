import { randomUUID } from "node:crypto";
import { type Dict, encode, lookup, type Path, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document } from "@model/document/paragraph";
import type { DocumentOperation } from "@model/operations/types";
import { beatsPath } from "@model/outline/cards";
import { taggingsByScene } from "@model/production/breakdown";
import { documentTaggings, taggingTitle, titleKey } from "@model/production/taggings";
import { sortProductionTags } from "@model/production/tags";
import { taggingsOrder } from "@model/production/types";
import { findStatus, type Statuses } from "@model/statuses/statuses";
import { testModel } from "@service/ai/test-model";
import {
  field,
  newScript,
  share,
  signedUp,
  type TestClient,
  testService,
  thenOf,
} from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

let model: Awaited<ReturnType<typeof testModel>>;
let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let reader: TestClient;
let eve: TestClient;

beforeAll(async () => {
  const elements = ["lantern", "helicopter"].map((words) => ({ category: "Props", words }));
  model = await testModel(({ messages }) =>
    messages.at(-1)?.content.includes("murder") ? 400 : JSON.stringify({ elements }),
  );
  service = await testService({ model: model.settings });
  [ada, reader, eve] = [
    await signedUp(service, "Ada"),
    await signedUp(service, "Rea"),
    await signedUp(service, "Eve"),
  ];
  await Promise.all([ada.connected(), reader.connected()]);
});
afterAll(async () => {
  for (const each of [ada, reader, model]) each.close();
  await service.close();
});

async function head(draft: string) {
  const topic = [":drafts", draft];
  ada.send(":editor/open", { topic, "open-id": randomUUID() });
  const { data } = await ada.next(":backend/opened");
  return lookup(data as Dict<Path, unknown>, topic) as { document: Document; "change-id": number };
}

async function edit(draft: string, ...operations: readonly DocumentOperation[]): Promise<void> {
  ada.send(":editor/opss", {
    topic: [":drafts", draft],
    "envelope-id": randomUUID(),
    "base-id": (await head(draft))["change-id"],
    opss: [operations],
    "join?": true,
  });
  await ada.next(":backend/ack");
}

async function addScene(draft: string, title: string, action: string): Promise<string> {
  const paragraphs = [
    newParagraph(":scene", { content: { t: title } }),
    newParagraph(":action", { content: { t: action } }),
  ];
  await edit(draft, [":insert-paragraphs-after", { paragraphs, "after-paragraph-id": null }]);
  return paragraphs[0]!.id;
}

async function newEpisode() {
  const project = String(thenOf(await ada.mutate(":projects/create", { name: "Harbor" }))["project-id"]);
  const made = await newScript(ada, { "project-id": project });
  await share(ada, reader, { "script-id": made.script }, "readonly");
  return { ...made, project, scene: await addScene(made.draft, "EXT. PIER - DAY", "A lantern swings.") };
}

test("categories and revisions are made once, and only by writers", async () => {
  const { script } = await newEpisode();
  const addTag = (client: TestClient) =>
    client.mutate(":production/add-tag", {
      "script-id": script,
      "tag-id": randomUUID(),
      "info-changes": { label: "Boats" },
    });
  const initRevisions = (client: TestClient) =>
    client.mutate(":production/init-revision-order", { "script-id": script });
  const seen = () => reader.ask([":scripts", script]);
  for (const client of [reader, eve])
    for (const act of [addTag, initRevisions]) expect((await act(client)).status).not.toBe(200);

  await Promise.all([addTag(ada), addTag(ada), initRevisions(ada)]);
  const first = await seen();
  const labels = sortProductionTags(first["project-production"] ?? {}).map(({ label }) => label);
  expect(labels.filter((label) => label === "Cast" || label === "Boats")).toEqual(["Cast", "Boats", "Boats"]);
  expect(field(field(first["info"], "production"), "revision-order")).toHaveLength(24);
  await initRevisions(ada);
  expect((await seen())["info"]).toEqual(first["info"]);
});

test("a script that comes to another project keeps its breakdown, under the categories there", async () => {
  const { draft, script } = await newEpisode();
  const tagsOf = async (id: string) =>
    sortProductionTags((await ada.ask([":scripts", id]))["project-production"] ?? {});
  const addTag = (id: string, label: string) =>
    ada.mutate(":production/add-tag", { "script-id": id, "tag-id": randomUUID(), "info-changes": { label } });
  await addTag(script, "Boats");
  const own = await tagsOf(script);
  const tags = own.filter(({ label }) => label === "Cast" || label === "Boats");
  const set = own.find(({ kind }) => kind === ":tag/set")!;
  const paragraphs = tags.map((tag) => ({
    ...newParagraph(":production/tagging", { content: { t: String(tag.label) } }),
    "tag-id": tag.id,
    // By this name the heading finds it, whatever it is called and wherever it was put.
    ...(tag.label === "Boats" && { "script-names": setOf([titleKey(set.id, "PIER")]) }),
  }));
  await edit(draft, [":insert-paragraphs-after", { path: taggingsOrder, paragraphs }]);

  ada.send(":snapshots/create", { topic: [":drafts", draft] });
  const { "snapshot-record": before } = await ada.next(":snapshots/added");

  const other = await newEpisode();
  await addTag(other.script, "Props");
  const place = { "project-id": other.project };
  const copy = await newScript(ada, { ...place, "script-id": script });
  // A recovered backup belongs to no project at first.
  const backup = { "draft-id": draft, data: encode((await head(draft)).document), title: "Backup" };
  const recovered = thenOf(await ada.mutate(":backups/recover", backup));
  for (const id of [script, recovered["script-id"]])
    await ada.mutate(":scripts/move-to-project", { ...place, "script-id": id });
  const { status } = await ada.mutate(":revert-mode/reset", {
    "draft-id": draft,
    "snapshot-id": field(before, "id"),
  });
  expect(status).toBe(200);
  const there = await tagsOf(other.script);
  for (const id of [draft, copy.draft, String(recovered["draft-id"])]) {
    const found = documentTaggings(await head(id)).map(
      (tagging) => there.find((tag) => tag.id === tagging["tag-id"])?.label,
    );
    expect(found).toEqual(["Cast", "Boats"]);
    const { taggings } = taggingsByScene(there, await head(id));
    expect([...taggings.values()].map((each) => each["scene-ids"].size)).toEqual([0, 1]);
  }
  expect(there.filter(({ label }) => label === "Cast" || label === "Boats")).toHaveLength(2);
});

test("a script that gets a project brings the statuses of its cards along", async () => {
  const { script, draft } = await newScript(ada);
  const of = { "script-id": script };
  const rehearsed = { kind: ":beat", "status-id": ":status-1" };
  await ada.mutate(":status/add", { ...of, ...rehearsed });
  await ada.mutate(":status/add", { ...of, ...rehearsed, "status-id": ":status-2" });
  await ada.mutate(":status/change-attribute", { ...of, ...rehearsed, label: "Rehearsed" });
  const beat = newParagraph(":outline/beat", { status: ":status-1" });
  await edit(draft, [":insert-paragraphs-after", { path: beatsPath, paragraphs: [beat] }]);
  const { project } = await newEpisode();
  await ada.mutate(":scripts/move-to-project", { "project-id": project, ...of });
  const there = (await ada.ask(
    [":scripts", script],
    [":desk/state", ":statuses", ":projects", project],
  )) as Statuses;
  expect(findStatus(there, ":beat", ":status-1")?.label).toBe("Rehearsed");
  expect(findStatus(there, ":beat", ":status-2")).toBeUndefined();

  // So does a copy outside of the project.
  const shot = { kind: ":beat", "status-id": ":status-3" };
  await ada.mutate(":status/add", { ...of, ...shot });
  await ada.mutate(":status/change-attribute", { ...of, ...shot, label: "Shot" });
  const later = newParagraph(":outline/beat", { status: ":status-3" });
  await edit(draft, [":insert-paragraphs-after", { path: beatsPath, paragraphs: [later] }]);
  const copy = await newScript(ada, of);
  const info = field(await ada.ask([":scripts", copy.script]), "info");
  expect(findStatus(field(info, "statuses") as Statuses, ":beat", ":status-3")?.label).toBe("Shot");
});

test("the model's findings are tagged where the scene has their words, and a reader starts no run", async () => {
  const { draft, scene } = await newEpisode();
  const topic = [":drafts", draft];
  for (const client of [ada, reader])
    await client.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  const run = (client: TestClient) => {
    client.send(":breakdown-mode/ai-tag-scene", { topic, "scene-id": scene });
    return client.next(":breakdown-mode/ai-finished");
  };
  ada.send(":breakdown-mode/create-production-tags", { topic });
  await ada.next(":breakdown-mode/production-tags-created");
  expect(await run(reader)).toHaveProperty("error");
  expect(model.asked).toEqual([]);
  expect(await run(ada)).not.toHaveProperty("error");
  expect(
    documentTaggings(await head(draft))
      .map(taggingTitle)
      .sort(),
  ).toEqual(["Pier", "lantern"]);
});

test("all scenes of a script are tagged once at a time", async () => {
  const { draft } = await newEpisode();
  const topic = [":drafts", draft];
  await ada.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: false }] });
  ada.send(":breakdown-mode/create-production-tags", { topic });
  await ada.next(":breakdown-mode/production-tags-created");
  for (let k = 0; k < 2; k++) ada.send(":breakdown-mode/ai-tag-script", { topic });
  expect(await ada.next(":breakdown-mode/ai-finished")).toHaveProperty("error");
  expect(await ada.next(":breakdown-mode/ai-finished")).not.toHaveProperty("error");
  expect(documentTaggings(await head(draft)).map(taggingTitle)).toContain("Pier");
});

test("a scene that the model refuses keeps no other from being tagged, and only it is asked about again", async () => {
  const { draft } = await newEpisode();
  await addScene(draft, "INT. SHED - NIGHT", "A murder.");
  const topic = [":drafts", draft];
  await ada.mutate(":account/update-settings", { changes: [{ p: [":ai-features?"], v: true }] });
  ada.send(":breakdown-mode/create-production-tags", { topic });
  await ada.next(":breakdown-mode/production-tags-created");
  for (const subjects of [["murder", "lantern"], ["murder"]]) {
    const before = model.asked.length;
    ada.send(":breakdown-mode/ai-tag-script", { topic });
    const finished = await ada.next(":breakdown-mode/ai-finished");
    expect(finished).toMatchObject({ note: expect.stringContaining("could not read 1 scene.") });
    expect(documentTaggings(await head(draft)).map(taggingTitle)).toContain("lantern");
    const asked = model.asked
      .slice(before)
      .map(({ messages }) => /murder|lantern/.exec(messages[1]!.content)?.[0]);
    expect([...new Set(asked)]).toEqual(subjects);
  }
});

test("the report of a series holds the scenes of all its scripts", async () => {
  const { project } = await newEpisode();
  await addScene((await newScript(ada, { "project-id": project })).draft, "INT. SHED - NIGHT", "Dust.");
  const report = await ada.ask([":reports/bible", project]);
  expect(JSON.stringify(report["locations"])).toMatch(/pier.*shed|shed.*pier/i);
  expect((await eve.query(":reports/bible", project)).status).not.toBe(200);
});
