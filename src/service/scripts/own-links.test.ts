import { newParagraph } from "@model/document/new-paragraph";
import { orderParagraphs } from "@model/document/paragraph";
import type { DocumentOperation } from "@model/operations/types";
import { newScript, signedUp, testService } from "@service/test-client";
import { TestWriter } from "@service/test-writer";
import { afterAll, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
beforeAll(async () => {
  service = await testService();
});
afterAll(() => service.close());

test("the cross-references of a duplicate lead to its own lines, and other links where they led", async () => {
  const ada = await signedUp(service, "Ada");
  const { script, draft } = await newScript(ada, { title: "Handbook" });
  const writer = new TestWriter(ada, draft);
  const settled = (each: TestWriter) => expect.poll(() => each.isSettled).toBe(true);
  ada.connect();
  await settled(writer);
  const linked = (link: string) =>
    newParagraph(":general", { content: { t: "See", ms: [{ start: 0, end: 3, marks: { link } }] } });
  const paragraphs = [draft, "other"].map((id) => linked(`https://a.example/drafts/${id}?paragraph-id=p1`));
  const insertion = { paragraphs, "after-paragraph-id": null };
  writer.write([":insert-paragraphs-after", insertion] as unknown as DocumentOperation);
  await settled(writer);
  ada.close();

  const { body } = await ada.post("/scripts", { "script-id": script, title: "Second edition" });
  const copy = new TestWriter(ada, String((body as unknown as Record<string, unknown>)["hash-id"]));
  ada.connect();
  await settled(copy);
  const links = orderParagraphs({ document: copy.document }).flatMap(
    ({ content }) => content?.ms?.map(({ marks }) => marks.link) ?? [],
  );
  expect(links).toEqual([copy.draft, "other"].map((id) => `https://a.example/drafts/${id}?paragraph-id=p1`));
  ada.close();
});
