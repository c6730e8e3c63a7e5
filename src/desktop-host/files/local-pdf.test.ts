import type { Tagged } from "@model/data";
import { documentOf, line } from "@model/files/test-script";
import { pagesOfPdf } from "@service/imports/test-files";
import { expect, test } from "vitest";
import { testHost } from "../test-host";

/** Nothing answers at the service's address. */
async function localPdf(params: object, context: object) {
  const { say, events } = testHost();
  const settings = { title: "Heat", format: ":pdf", "title-page?": false, watermark: null, ...params };
  await say([
    ":export/pdf",
    { "export-params": settings, "export-context": { script: {}, "revision-name": {}, ...context } },
  ]);
  await expect.poll(events).not.toEqual([]);
  return events();
}

const lines = Array.from({ length: 120 }, (_, k) => line(":action", `Line ${k}.`));
const document = documentOf(lines);

test("a PDF is made without the service, and of chosen paragraphs alone if asked", async () => {
  const [[id, file] = []] = await localPdf({}, { "doc-info": { document } });
  expect([id, file]).toMatchObject([":scripts/save-body", { ext: "pdf", format: ":pdf", title: "Heat" }]);
  const bytesOf = (payload: unknown) =>
    Buffer.from(String(((payload as { body: Tagged }).body as Tagged).rep), "base64");
  const pages = await pagesOfPdf(bytesOf(file));
  expect(pages.join("\n")).toMatch(/Line 0\..*Line 119\./s);
  expect(pages.length).toBeGreaterThan(1);

  const chosen = { "export-area": "selection", "selection-ids": [lines[7]!.id, lines[8]!.id] };
  const [[, part] = []] = await localPdf(chosen, { "doc-info": { document } });
  expect((await pagesOfPdf(bytesOf(part))).map((page) => page.match(/Line \d+/g))).toEqual([
    ["Line 7", "Line 8"],
  ]);
});

test("what can't be printed is answered once, with the reason", async () => {
  expect(await localPdf({}, { "doc-info": { document: { "paragraph-order": 7 } } })).toMatchObject([
    [":export/failed", { "local?": true }],
    [":track-warning", { "error-msg": "export--offline-export-error" }],
  ]);
  const empty = { "export-area": "pages", "pages-from": 99 };
  expect(await localPdf(empty, { "doc-info": { document } })).toMatchObject([
    [":export/failed", { "local?": true, reply: { response: { error: /no pages/ } } }],
  ]);
});
