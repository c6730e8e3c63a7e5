import { newId } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { documentTaggings, taggingTitle } from "@model/production/taggings";
import { sortProductionTags } from "@model/production/tags";
import { testModel } from "@service/ai/test-model";
import { publish } from "@service/drafts/editing";
import { newScript, share, signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";
import { projectProduction } from "./stored-tags";

let model: Awaited<ReturnType<typeof testModel>>;
let service: Awaited<ReturnType<typeof testService>>;
let [ada, reader, eve] = [] as unknown as [TestClient, TestClient, TestClient];

beforeAll(async () => {
  const elements = ["lantern", "helicopter"].map((words) => ({ category: "Props", words }));
  model = await testModel(() => JSON.stringify({ elements }));
  service = await testService({ model: model.settings });
  [ada, reader, eve] = [await signedUp(service, "Ada"), await signedUp(service, "Rea"), await signedUp(service, "Eve")];
});
afterAll(async () => {
  model.close();
  await service.close();
});

function addScene(draft: string, title: string, action: string): string {
  const paragraphs = [newParagraph(":scene", { content: { t: title } }), newParagraph(":action", { content: { t: action } })];
  const ops = [[":insert-paragraphs-after", { paragraphs, "after-paragraph-id": null }]] as const;
  publish(service, draft, { ops, account: ada.accountId, "envelope-id": null });
  return paragraphs[0]!.id;
}

async function newEpisode() {
  const project = String(thenOf(await ada.mutate(":projects/create", { name: "Harbor" }))["project-id"]);
  const made = await newScript(ada, { "project-id": project });
  await share(ada, reader, { "script-id": made.script }, "readonly");
  return { ...made, project, scene: addScene(made.draft, "EXT. PIER - DAY", "A lantern swings.") };
}

test("categories and revisions are made once, and only by writers", async () => {
  const { script, project } = await newEpisode();
  const addTag = (client: TestClient) =>
    client.mutate(":production/add-tag", { "script-id": script, "tag-id": newId(), "info-changes": { label: "Boats" } });
  const initRevisions = (client: TestClient) => client.mutate(":production/init-revision-order", { "script-id": script });
  for (const client of [reader, eve]) for (const act of [addTag, initRevisions]) expect((await act(client)).status).not.toBe(200);
  expect(projectProduction(service.store, project)).toBeUndefined();

  await Promise.all([addTag(ada), addTag(ada), initRevisions(ada)]);
  const labels = sortProductionTags(projectProduction(service.store, project)).map(({ label }) => label);
  expect(labels.filter((label) => label === "Cast" || label === "Boats")).toEqual(["Cast", "Boats", "Boats"]);
  const revisions = () => service.store.get(":scripts", script)?.info["production"];
  const first = revisions();
  await initRevisions(ada);
  expect(first).toMatchObject({ "revision-order": { length: 24 } });
  expect(revisions()).toEqual(first);
});

test("the model's findings are tagged where the scene has their words, and a reader starts no run", async () => {
  const { draft, scene } = await newEpisode();
  const topic = [":drafts", draft];
  const account = service.store.get(":accounts", ada.accountId)!;
  service.store.put(":accounts", account.id, { ...account, settings: { "ai-features?": true } });
  const run = (client: TestClient) => {
    client.send(":breakdown-mode/ai-tag-scene", { topic, "scene-id": scene });
    return client.next(":breakdown-mode/ai-finished");
  };
  await Promise.all([ada.connected(), reader.connected()]);
  ada.send(":breakdown-mode/create-production-tags", { topic });
  await ada.next(":breakdown-mode/production-tags-created");
  expect(await run(reader)).toHaveProperty("error");
  expect(model.asked).toEqual([]);
  expect(await run(ada)).not.toHaveProperty("error");
  expect(documentTaggings(service.documents.head(draft)).map(taggingTitle).sort()).toEqual(["Pier", "lantern"]);
});

test("the report of a series holds the scenes of all its scripts", async () => {
  const { project } = await newEpisode();
  addScene((await newScript(ada, { "project-id": project })).draft, "INT. SHED - NIGHT", "Dust.");
  expect(JSON.stringify((await ada.ask([":reports/bible", project]))["locations"])).toMatch(/pier.*shed|shed.*pier/i);
  expect(await eve.ask([":reports/bible", project]).catch(() => undefined)).toBeUndefined();
}, 60_000);
