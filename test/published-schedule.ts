/*
 * Prepares a schedule for browser tests by mixing two routes. Requests through the owner's client
 * create the project and its script and swap in the wanted paragraphs; a browser page then
 * assigns, locks and publishes through the production menu. The schedule is created after that
 * publication, and one edit gives it its settings and its board.
 */
import { orderParagraphs } from "@model/document/paragraph";
import { settingsPath } from "@model/schedule/document";
import { keyPath, setDocumentPathsOps } from "@model/schedule/operations/basics";
import { appendBoardOps } from "@model/schedule/operations/versions";
import { type SceneSketch, taggedScript, testSettings } from "@model/schedule/test-schedule";
import { field, newScript } from "@service/test-client";
import type { Page } from "playwright-core";
import { button, patient, sees } from "./gestures";
import { paragraphsOf, type Writer } from "./writer";

async function publishFromMenu(page: Page): Promise<void> {
  await button(page, "Production menu").click(patient);
  await page.getByRole("menuitem", { name: "Publish Schedule" }).click(patient);
  await button(page, "Assign").click(patient);
  await button(page, "Lock all").click(patient);
  // Locking has to show its result before the version is published, so the click below waits for
  // this text.
  await sees(page, "All pages are locked");
  await button(page, "Publish version").click(patient);
  await sees(page, "Current snapshot was published to schedule");
  await page.close();
}

/** The draft of a schedule whose board starts on 15 March 2027 and has one day and all strips in its inbox. */
export async function publishedSchedule(owner: Writer, scenes: readonly SceneSketch[]) {
  const answer = async (id: `:${string}`, params: object) =>
    field((await owner.client.mutate(id, params)).body, "then-params");
  const project = { "project-id": field(await answer(":projects/create", { name: "Harbor" }), "project-id") };
  const { draft } = await newScript(owner.client, { ...project, title: "Low Tide" });
  const first = paragraphsOf(await owner.document(draft));
  const paragraphs = orderParagraphs({ document: taggedScript(scenes) });
  // The new paragraphs hang on the last old one, so they go in before the old ones are removed;
  // the other way round their anchor would be gone.
  await owner.edit(
    draft,
    [":insert-paragraphs-after", { paragraphs, "after-paragraph-id": first.at(-1)!.id }],
    [":remove-paragraphs-after", { paragraphs: first, "after-paragraph-id": null }],
  );
  await publishFromMenu(await owner.open(`/drafts/${draft}`));
  const schedule = String(field(await answer(":projects/create-schedule", project), "schedule-master-id"));
  const document = await owner.document(schedule);
  // Both lists of operations are worked out from the document read above and sent as one edit.
  await owner.edit(
    schedule,
    ...setDocumentPathsOps({ document }, [[keyPath(...settingsPath, ":settings-done?"), true]]),
    ...appendBoardOps({ document }, { settings: testSettings }, new Date()).ops,
  );
  return { project, schedule };
}
