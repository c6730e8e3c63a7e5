/*
 * Builds Word files in memory, imports them through a running test service and asks that service
 * which comments the new draft has. The docx library writes the file; where it can't write what a
 * test needs, the zipped parts are opened, changed and packed again. The first two tests share one
 * service and one account, so each asks by the id of its own draft. The last one starts a small
 * service of its own, whose room it means to fill.
 */
import { randomBytes } from "node:crypto";
import { byArrival, type CommentRecord, LONGEST_COMMENT } from "@model/comments/records";
import { signedUp, testService } from "@service/test-client";
import * as word from "docx";
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { afterAll, expect, onTestFinished, test } from "vitest";
import { imported } from "./test-files";

const service = await testService({ flavour: "plumetta" });
const ada = await signedUp(service, "Ada");
await ada.connected();
afterAll(async () => {
  ada.close();
  await service.close();
});

const start = (id: number) => new word.CommentRangeStart(id);
/**
 * The mark of the comment comes after the end of its range. Without its first element, as in
 * end(3).slice(1), there is a mark but no range, so the comment lies on no words.
 */
const end = (id: number) => [
  new word.CommentRangeEnd(id),
  new word.TextRun({ children: [new word.CommentReference(id)] }),
];
const paragraph = (...children: (string | word.ParagraphChild)[]) =>
  new word.Paragraph({
    children: children.map((child) => (typeof child === "string" ? new word.TextRun(child) : child)),
  });
const comment = (id: number, text: string, author = "Tom Reed") => ({
  id,
  author,
  children: [paragraph(text)],
});

/** The library writes no threads. */
async function fileWithThreads(document: word.Document): Promise<Uint8Array> {
  const parts = unzipSync(await word.Packer.toBuffer(document));
  let count = 0;
  // Paragraphs are numbered through the whole part from P0. With one paragraph to a comment, the
  // number is also the comment's id.
  const comments = strFromU8(parts["word/comments.xml"]!).replace(
    /<w:p>/g,
    () => `<w:p w14:paraId="P${count++}">`,
  );
  // P1 answers P0 and P2 is resolved. P3 is left out, so comment 3 must come in with neither.
  const threads =
    '<w15:commentsEx><w15:commentEx w15:paraId="P1" w15:paraIdParent="P0" w15:done="0"/><w15:commentEx w15:paraId="P2" w15:done="1"/></w15:commentsEx>';
  return zipSync({
    ...parts,
    "word/comments.xml": strToU8(comments),
    "word/commentsExtended.xml": strToU8(threads),
  });
}

async function commentsOf(draft: string): Promise<CommentRecord[]> {
  const query = [":comments/for-draft", { "draft-id": draft }] as const;
  const answer = await ada.ask([...query], [":comments/for-draft", draft]);
  // Sorted, because the tests compare the comments by their place in the list.
  return (answer["comments"] as CommentRecord[]).toSorted(byArrival);
}

test("an editor's comments in a Word file are threads on their words, with the names of those who wrote them", async () => {
  // Comments 0 and 1 lie on the same word, 2 runs from one paragraph into the next and so has two
  // contexts, and 3 has no range and gets its whole paragraph.
  const children = [
    paragraph("The old ", start(0), start(1), "bed", ...end(0), ...end(1), " silts up."),
    paragraph("It ", start(2), "moves."),
    paragraph("Slowly", ...end(2), ", of course."),
    paragraph("Nobody sees it.", ...end(3).slice(1)),
  ];
  const comments = {
    children: [
      comment(0, "Which bed?"),
      comment(1, "The river's.", "Ines Maar"),
      comment(2, "Good"),
      comment(3, "Really?"),
    ],
  };
  const file = await fileWithThreads(new word.Document({ comments, sections: [{ children }] }));
  const { draft, document } = await imported(ada, "river.docx", file);
  const records = await commentsOf(draft);
  // The service gives the ids, so a reply's parent is found by its words.
  const idOf = (text: string) => records.find(({ content }) => content.t.includes(text))?.id;
  expect(
    records.map((each) => [
      each.content.t,
      each["paragraph-contexts"]?.map(({ context }) => context) ?? each["reply-to"],
      Boolean(each["resolved-at"]),
    ]),
  ).toEqual([
    ["Tom Reed: Which bed?", ["bed"], false],
    ["Ines Maar: The river's.", idOf("Which"), false],
    ["Tom Reed: Good", ["moves.", "Slowly"], true],
    ["Tom Reed: Really?", ["Nobody sees it."], false],
  ]);
  expect(document.stash).toEqual([]);
});

test("what is too long for one comment goes on in a reply", async () => {
  // 5000 times five characters, less the last space, makes 24,999: too long for one comment, but
  // not for two.
  const words = "word ".repeat(5000).trim();
  const children = [paragraph("The ", start(0), "bed", ...end(0))];
  const comments = { children: [comment(0, words)] };
  const file = await word.Packer.toBuffer(new word.Document({ comments, sections: [{ children }] }));
  const [first, second] = await commentsOf((await imported(ada, "long.docx", file)).draft);
  expect(second!["reply-to"]).toBe(first!.id);
  // Joining with one space gives back the exact text only if the cut falls between two words and
  // each part bears the name.
  expect([first!, second!].map(({ content }) => content.t.replace("Tom Reed: ", "")).join(" ")).toBe(words);
  expect(first!.content.t.length).toBeLessThanOrEqual(LONGEST_COMMENT);
});

test.each([
  ["long", 2000],
  ["short", 50],
])("an import whose %s comments find no room leaves nothing behind", async (_, words) => {
  const small = await testService({ flavour: "plumetta", maxAccountFileBytes: 200 * 1024 });
  onTestFinished(small.close);
  const eve = await signedUp(small, "Eve");
  // 50 comments of 2000 words or 2000 comments of 50: both make 500,000 characters, far above the
  // 204,800 bytes of room.
  const numbers = Array.from({ length: 100_000 / words }, (_, id) => id);
  const comments = { children: numbers.map((id) => comment(id, "word ".repeat(words))) };
  const children = numbers.map((id) => paragraph(start(id), `Line ${id}.`, ...end(id)));
  const file = await word.Packer.toBuffer(new word.Document({ comments, sections: [{ children }] }));
  await expect(imported(eve, "river.docx", file)).rejects.toThrow("all the room");
  expect(await eve.ask([":desk"])).toMatchObject({ "script-ids": [] });
  // 75 KiB become 102,400 characters in base64, half of the room. They fit only if the failed
  // import hasn't kept more than the other half.
  await imported(eve, "long.md", randomBytes(75 * 1024).toString("base64"));
});
