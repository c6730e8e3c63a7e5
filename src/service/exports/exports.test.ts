import { randomUUID } from "node:crypto";
import { scriptPdf } from "@engines/pdf/script-pdf";
import type { CommentRecord } from "@model/comments/records";
import { dict, type Keyword, keys, newId, put } from "@model/data";
import type { ElementFormat } from "@model/document/element-kinds";
import { marked } from "@model/document/fixtures/marked";
import { newParagraph } from "@model/document/new-paragraph";
import { orderIds, orderParagraphs } from "@model/document/paragraph";
import { type FontId, fontNames } from "@model/files/export-form";
import { documentOf, line, shown } from "@model/files/test-script";
import { parseXml } from "@rgrove/parse-xml";
import { printedFile } from "@service/imports/pdf-text";
import { readAnyFile } from "@service/imports/read-any-file";
import { exported, GIF, imported, pagesOfPdf } from "@service/imports/test-files";
import { readDocx } from "@service/imports/word-file";
import { field, newScript, share, signedUp, type TestClient, testService } from "@service/test-client";
import { strFromU8, unzipSync } from "fflate";
import { afterAll, beforeAll, expect, test } from "vitest";
import { bookOf } from "./book";
import { epubFile } from "./epub-writer";
import { wordFile } from "./word-writer";

let service: Awaited<ReturnType<typeof testService>>;
let ann: TestClient;

beforeAll(async () => {
  service = await testService({ flavour: "kestranepro" });
  ann = await signedUp(service, "Ann");
});
afterAll(() => service.close());

const source = { app: "kestranepro", now: new Date(), "revision-name": {}, script: {} };
const noPictures = async () => undefined;

async function firstSnapshot(draft: string): Promise<string> {
  const index = await ann.ask([":snapshots/for-draft", draft], [":snapshots", ":drafts", draft]);
  return String([...keys(field(index, "by-id") as never)][0]);
}

test.each(Object.keys(fontNames) as FontId[])("every alphabet can be read back in %s", async (font) => {
  const document = documentOf([
    line(":action", "Привет, Łódź, Việt, 你好, 안녕, 😀, 👨‍👩‍👧, ☆, ①, はい〜"),
    line(":action", "𓀀"),
  ]);
  const { bytes, missing } = await scriptPdf({ ...source, document, settings: { font } }, noPictures);
  expect((await pagesOfPdf(bytes))[0]?.replace(/\s/g, "")).toBe(
    "Привет,Łódź,Việt,你好,안녕,😀,👨‍👩‍👧,☆,①,はい～□",
  );
  expect(missing).toEqual(["𓀀"]);
});

test("a PDF names its writer, whom others then cite", async () => {
  const document = documentOf([line(":action", "Waves.")]);
  const script = { title: "Tides", "written-by": "Zoë" };
  const settings = { "title-page?": true };
  const { bytes } = await scriptPdf({ ...source, script, document, settings }, noPictures);
  expect((await printedFile(bytes)).info).toMatchObject({ title: "Tides", author: "Zoë" });
});

test("without its title page a PDF doesn't tell who has written it", async () => {
  const document = documentOf([line(":action", "Waves.")]);
  const script = { title: "Tides", "written-by": "Zoë" };
  const { bytes } = await scriptPdf({ ...source, script, document, settings: {} }, noPictures);
  expect((await printedFile(bytes)).info.author).toBeFalsy();
});

const teaser = [
  "Nobody has seen the sea for forty years now.",
  "Then, one morning, it is at the door again.",
];
test.each([
  ["a teaser", "Low Water", teaser.map((t) => line(":action", t)), teaser],
  ["FADE IN:", "Low Water", [line(":transition", "FADE IN:")], ["FADE IN:"]],
  ["a title page", "Tag", undefined, []],
])("a PDF that begins with %s comes back whole", async (_, title, front, expected) => {
  const scene = line(":scene", "INT. HALL - DAY", { format: { "page-break?": true } });
  const document = documentOf([...(front ?? []), scene, line(":action", "Waves.")]);
  const script = { title, "written-by": "Zoë" };
  const settings = { "title-page?": !front };
  const { bytes } = await scriptPdf({ ...source, script, document, settings }, noPictures);
  const { fields, paragraphs } = await readAnyFile("a.pdf", bytes, false);
  const texts = paragraphs.map(({ content }) => content?.t);
  expect(texts).toEqual([...expected, "INT. HALL - DAY", "Waves."]);
  expect(fields?.title).toBe(front ? undefined : title.toUpperCase());
});

test("no style sheet of an ePub has what shops refuse, and a Hebrew book is turned from the right", async () => {
  const document = documentOf([line(":title", "שלום"), line(":general", "ים.")]);
  const parts = unzipSync(epubFile(await bookOf(document, {}, noPictures), new Date()));
  const all = Object.entries(parts).map(([name, bytes]) => (name.endsWith(".gif") ? "" : strFromU8(bytes)));
  expect(all.join()).not.toContain("unicode-bidi");
  expect(all.join()).toContain('page-progression-direction="rtl"');
});

test("the apostrophe of a PDF is the one that writers type, whatever sign stands for it there", async () => {
  const document = documentOf([line(":action", "Who\u02bcs there?")]);
  const { bytes } = await scriptPdf({ ...source, document, settings: {} }, noPictures);
  const pieces = (await printedFile(bytes)).pages.flatMap((page) => page.pieces);
  expect(pieces.map(({ text }) => text).join("")).toContain("Who’s there?");
});

test("Hebrew begins on the right, also in a line that begins with a name", async () => {
  const document = documentOf([line(":action", `${"שרה ".repeat(14)}John, שלום.`)]);
  const { bytes } = await scriptPdf({ ...source, document, settings: {} }, noPictures);
  const pieces = (await printedFile(bytes)).pages.flatMap((page) => page.pieces);
  const last = pieces.filter(({ y, text }) => text.trim() && y === pieces.at(-1)?.y);
  const fromRight = last.sort((a, b) => b.x - a.x).map(({ text }) => text.trim());
  expect(fromRight).toEqual([",John", "שלום", "."]);
  const word = strFromU8(
    unzipSync(await wordFile(await bookOf(document, {}, noPictures)))["word/document.xml"]!,
  );
  expect(word).toContain("<w:bidi/>");
});

/** With "<" before words whose runs say that they go from right to left, and ">" before others. */
const directionsIn = (xml: string): string =>
  Array.from(xml.matchAll(/<w:r>((?:(?!<\/w:r>).)*)<w:t [^>]*>([^<]*)/g))
    .map(([, properties, text]) => (properties!.includes("<w:rtl/>") ? "<" : ">") + text)
    .join("")
    .replace(/([<>])([^<>]*)(?:\1([^<>]*))?/g, "$1$2$3");

test.each([
  "<שרה קראה את >Low Water<.",
  "<הוא קרא: >Tides (2020), 3< פעמים!",
  ">She said <שלום, שרה>! And left.",
  ">Tides (2020) was read twice.",
])("the signs of a Word file go the way of their words: %s", async (expected) => {
  const text = expected.replace(/[<>]/g, "");
  const note = line(":footnote", text);
  // Words of one direction may be marked in part.
  const content = marked(
    `${text}*`,
    [0, 15, { i: true }],
    [text.length, text.length + 1, { footnote: note.id }],
  );
  const body = line(":general", content);
  const document = { ...documentOf([body, note]), "paragraph-order": [body.id] };
  const parts = unzipSync(await wordFile(await bookOf(document, {}, noPictures)));
  const shownIn = (name: string) => directionsIn(strFromU8(parts[`word/${name}.xml`]!));
  expect([shownIn("document"), shownIn("footnotes").replace(" ", "")]).toEqual([expected, expected]);
});

test("words set in capitals are so in their own language in Word, too", async () => {
  const text = marked("Kapı açılır, izmir yanar.", [13, 18, { "upper-case": true }]);
  const book = await bookOf(documentOf([newParagraph(":general", { content: text })]), {}, noPictures);
  const { paragraphs } = await readDocx(await wordFile(book), true);
  expect(paragraphs[0]?.content?.t).toBe("Kapı açılır, İZMİR yanar.");
});

test.each([
  ["as its first line says", ":title", "The Tide"],
  ["else as its document", ":general", "Draft"],
] as const)("a book is called %s", async (_, kind, title) => {
  const document = documentOf([newParagraph(kind, { content: { t: "The Tide" } })]);
  expect((await bookOf(document, { title: "Draft" }, noPictures)).title).toBe(title);
});

test("one changed word gives its page with one star", async () => {
  const paragraphs = Array.from({ length: 270 }, (_, k) => line(":action", `Line ${k} stays.`));
  const base = documentOf(paragraphs);
  const changed = { ...paragraphs[170]!, content: { t: "Line 170 changes." } };
  const document = { ...base, paragraphs: put(base.paragraphs, changed.id, changed) };
  const settings = {
    "export-area": "revisions",
    "revision-indicators?": true,
    "simple-marks?": true,
  } as const;
  const pages = await pagesOfPdf(
    (await scriptPdf({ ...source, document, base, settings }, noPictures)).bytes,
  );
  expect(pages).toEqual([expect.stringMatching(/^7\.\n[^*]*Line 170 changes\. \*[^*]*$/)]);
});

test("a GIF prints, and a broken picture is a frame", async () => {
  const picture = line(":image", "Caption", {
    "image-id": "broken",
    "dims-px": [10, 10],
    "dims-printed": { lines: 5 },
  });
  const script = { info: { "title-page": { "image-id": "gif" } } };
  const load = async (id: string) =>
    id === "gif" ? GIF : Buffer.from("\x89PNG\r\n\x1a\n and no more of it", "latin1");
  const { bytes } = await scriptPdf(
    { ...source, script, document: documentOf([picture]), settings: { "title-page?": true } },
    load,
  );
  expect(Buffer.from(bytes).toString("latin1")).toContain("/Subtype /Image");
  expect(await pagesOfPdf(bytes)).toEqual(["UNTITLED", "Caption"]);
});

test("a reader exports; a stranger, another draft's snapshot and unknown options are refused", async () => {
  const [bob, eve] = [await signedUp(service, "Bob"), await signedUp(service, "Eve")];
  const { draft, script } = await imported(ann, "a.fountain", "INT. HALL - DAY\n\nShe runs.");
  const foreign = await firstSnapshot((await imported(ann, "b.fountain", "Secret.")).draft);
  await share(ann, bob, { "script-id": script.id }, "readonly");
  const answer = await bob.post(`/drafts/${draft}/export`, { format: ":pdf", title: "Straße (1)" });
  const url = field(answer.body, "url") as string;
  expect((await fetch(url)).headers.get("content-disposition")).toBe(
    "inline; filename*=UTF-8''Stra%C3%9Fe%20%281%29.pdf",
  );
  expect((await fetch(url.replace(/pdf$/, "html"))).status).toBe(404);

  const sides = {
    "export-area": "schedule-scenes-sides",
    scenes: [{ "scene-id": "a", "snapshot-id": foreign }],
  };
  const refusals = [
    eve.post(`/drafts/${draft}/export`, {}),
    bob.post(`/drafts/${draft}/export`, sides),
    ann.post(`/drafts/${draft}/export`, { "tracking-base-id": foreign }),
    ann.post(`/drafts/${draft}/snapshots/${foreign}/export`, {}),
    ann.post(`/drafts/${draft}/snapshots/${await firstSnapshot(draft)}/compare/${foreign}/export`, {}),
    ann.post(`/drafts/${draft}/export`, { font: "../../etc/passwd" }),
    ann.post(`/drafts/${draft}/export`, { format: ":exe" }),
    ann.post(`/drafts/${draft}/export`, { "export-area": "sides", character: "nobody" }),
  ];
  expect((await Promise.all(refusals)).map(({ status }) => status)).toEqual([
    404, 422, 404, 404, 404, 422, 422, 422,
  ]);
});

test("a selection of a long script can be exported", async () => {
  const { draft, document } = await imported(ann, "a.fountain", "She runs.");
  const ids = [...orderIds({ document }), ...Array.from({ length: 10_000 }, newId)];
  const selection = { format: ":pdf", "export-area": "selection", "selection-ids": ids };
  expect(await ann.post(`/drafts/${draft}/export`, selection)).toMatchObject({ status: 200 });
});

test("a comment whose only tag was deleted is exported with the untagged ones", async () => {
  const { draft } = await newScript(ann);
  await ann.connected();
  for (const t of ["Tagged before.", "Tagged."]) {
    ann.send(":editor/comment-new", { id: randomUUID(), topic: [":drafts", draft], content: { t } });
    await ann.next(":comments/stored");
  }
  const answer = await ann.ask(
    [":comments/for-draft", { "draft-id": draft }],
    [":comments/for-draft", draft],
  );
  for (const comment of field(answer, "comments") as CommentRecord[]) {
    const label = comment.content.t;
    const made = await ann.mutate(":comments/create-tag", { "draft-id": draft, label });
    const tag = { "tag-id": field(field(made.body, "then-params"), "tag-id") };
    await ann.mutate(":comments/toggle-comment-tag", { "comment-id": comment.id, ...tag, "on?": true });
    if (label === "Tagged before.") await ann.mutate(":comments/delete-custom-tag", tag);
  }
  const settings = { format: ":pdf", "export-area": "comments", "tag-filter": { "untagged?": true } };
  const text = (await pagesOfPdf(await exported(ann, draft, settings))).join();
  expect([text.includes("Tagged before."), text.includes("Tagged.")]).toEqual([true, false]);
  ann.close();
});

test("the sides of a day come in the order given, each scene once", async () => {
  const read = await imported(ann, "a.fountain", "INT. ONE - DAY\n\nFirst.\n\nINT. TWO - DAY\n\nSecond.");
  const [one, , two] = orderParagraphs(read);
  const snapshot = await firstSnapshot(read.draft);
  const scenes = [two, one, two].map((scene) => ({ "scene-id": scene?.id, "snapshot-id": snapshot }));
  const pdf = await exported(ann, read.draft, { "export-area": "schedule-scenes-sides", scenes });
  expect(await pagesOfPdf(pdf)).toEqual(["1.\nINT. TWO - DAY\nSecond.", "1.\nINT. ONE - DAY\nFirst."]);
});

test("an episode that began as a copy of another has sides of its own", async () => {
  const read = await imported(ann, "a.fountain", "INT. ONE - DAY\n\nFirst.");
  const copy = await newScript(ann, { "script-id": read.script.id });
  const snapshots = [await firstSnapshot(read.draft), await firstSnapshot(copy.draft)];
  const scenes = snapshots.map((id) => ({ "scene-id": orderParagraphs(read)[0]?.id, "snapshot-id": id }));
  const pdf = await exported(ann, read.draft, { "export-area": "schedule-scenes-sides", scenes });
  expect(await pagesOfPdf(pdf)).toHaveLength(2);
});

test("an ePub begins with its type, and all its pages are sound XML", async () => {
  const { draft } = await imported(ann, "a.fountain", "INT. R&D <LAB> - DAY\n\nShe *runs*.");
  const bytes = await exported(ann, draft, { format: ":epub" });
  expect(Buffer.from(bytes).toString("latin1", 30, 58)).toBe("mimetypeapplication/epub+zip");
  const texts = Object.entries(unzipSync(bytes)).flatMap(([name, file]) =>
    /xml|xhtml|opf/.test(name) ? [parseXml(strFromU8(file)).text] : [],
  );
  expect(texts.join()).toContain("INT. R&D <LAB> - DAYShe runs.");
});

test("in an ePub cross-references lead to lines of the book, and other links where they led", async () => {
  const item = line(":list", "Oil the chain.");
  const links = [item.id, newId()].map((id) => `https://a.example/drafts/abc?paragraph-id=${id}`);
  const ms = links.map((link, k) => ({ start: 4 * k, end: 4 * k + 3, marks: { link } }));
  const document = documentOf([
    line(":heading-1", "One"),
    newParagraph(":general", { content: { t: "See and", ms } }),
    line(":heading-1", "Two"),
    item,
  ]);
  const files = unzipSync(epubFile(await bookOf(document, {}, noPictures), new Date()));
  const [one, two] = [1, 2].map((k) => strFromU8(files[`book/chapter-${k}.xhtml`]!));
  expect(one).toContain(`<a href="chapter-2.xhtml#h-${item.id}">See</a>`);
  expect(one).toContain(`<a href="${links[1]}">and</a>`);
  expect(two).toContain(`<li id="h-${item.id}">`);
});

test("Word and ePub follow the layout that the document has chosen, and Word's page breaks come back", async () => {
  const document = documentOf(
    [
      line(":heading-1", "One"),
      line(":general", "Text !"),
      line(":general", "Verse,"),
      line(":general", "two lines.", { format: { top: 0 } }),
      line(":heading-1", "Two", { format: { "page-break?": true } }),
    ],
    {
      format: {
        elements: dict<Keyword, ElementFormat>([
          [":heading-1", { align: ":center" }],
          [":general", { "indent-first": 0.5, "line-height": 2 }],
        ]),
      },
    },
  );
  const book = await bookOf(document, {}, noPictures);
  const word = await wordFile(book);
  expect(strFromU8(unzipSync(word)["word/document.xml"]!)).toMatch(
    /<w:jc w:val="center"\/>.*One.*w:line="480".*w:firstLine="284".*Text\u00a0!.*w:left="284".*Verse,.*<w:br\/>.*two lines\./,
  );
  expect(strFromU8(unzipSync(epubFile(book, new Date()))["book/chapter-1.xhtml"]!)).toMatch(
    /center">One.*text-indent: 0.5cm; line-height: 2">Text\u00a0!.*margin-left: 0.5cm; line-height: 2">Verse,<br\/>two lines\./s,
  );
  const { paragraphs } = await readDocx(word, true);
  expect(paragraphs.map(({ format }) => format?.["page-break?"] ?? false)).toEqual([
    false,
    false,
    false,
    false,
    true,
  ]);
});

test("a formula and a page break within a Word paragraph keep their words apart", async () => {
  const {
    Document,
    Math: Formula,
    MathFraction,
    MathRun,
    MathSuperScript,
    Packer,
    PageBreak,
    Paragraph,
    TextRun,
  } = await import("docx");
  const run = (text: string) => new MathRun(text);
  const formula = new Formula({
    children: [
      run("x="),
      new MathFraction({
        numerator: [run("a+b")],
        denominator: [new MathSuperScript({ children: [run("c")], superScript: [run("2")] })],
      }),
    ],
  });
  const children = [
    new Paragraph({ children: [formula, new TextRun(" end"), new PageBreak(), new TextRun("Next")] }),
  ];
  const { paragraphs } = await readDocx(
    await Packer.toBuffer(new Document({ sections: [{ children }] })),
    true,
  );
  expect(paragraphs.map(({ content, format }) => [content?.t, format?.["page-break?"]])).toEqual([
    ["x=(a+b)/(c^2) end", undefined],
    ["Next", true],
  ]);
});

test("a picture comes back from Word with its words, at the top of its page", async () => {
  const picture = line(":image", "A gull", { "image-id": "gull", format: { "page-break?": true } });
  const document = documentOf([line(":general", "Sea."), picture, line(":general", "Land.")]);
  const { paragraphs } = await readDocx(await wordFile(await bookOf(document, {}, async () => GIF)), true);
  expect(shown(paragraphs)).toEqual(["general: Sea.", "image break: A gull", "general: Land."]);
});

test("a numbered list under each bullet begins at 1 in Word", async () => {
  const item = (kind: Keyword, text: string, level = 0) => line(kind, text, { "indent-level": level });
  const document = documentOf([
    item(":list", "a"),
    item(":list-numbered", "a1", 1),
    item(":list-numbered", "a2", 1),
    item(":list", "b"),
    item(":list-numbered", "b1", 1),
  ]);
  const text = strFromU8(
    unzipSync(await wordFile(await bookOf(document, {}, noPictures)))["word/document.xml"]!,
  );
  const [a, a1, a2, b, b1] = Array.from(text.matchAll(/<w:numId w:val="(\d+)"/g), ([, id]) => id);
  expect([a === b, a1 === a2, a1 === b1]).toEqual([true, true, false]);
});

test("a quotation that stands in the text as it stood in a note keeps its words in every file", async () => {
  const words = line(":general", "Mud is patient.");
  const metadata = { csljson: { title: "Rivers", author: [{ family: "Reed" }] } };
  const quotation = line(":citation", "", { "paragraph-order": [words.id], metadata });
  const document = { ...documentOf([quotation, words]), "paragraph-order": [quotation.id] };
  const book = await bookOf(document, {}, noPictures);
  const { bytes } = await scriptPdf({ ...source, document, settings: {} }, noPictures);
  const printed = await pagesOfPdf(bytes);
  const { paragraphs } = await readDocx(await wordFile(book), true);
  for (const text of [paragraphs[0]?.content?.t, printed[0]]) expect(text).toMatch(/Mud is patient\..*Reed/);
});
