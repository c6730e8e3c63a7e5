// A finished text has the same words, notes, numbers and references on paper and in every file.
import { paragraphsToHtml } from "@client/clipboard/html-writer";
import { dict, dictById, values } from "@model/data";
import { marked } from "@model/document/fixtures/marked";
import { newParagraph } from "@model/document/new-paragraph";
import { orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { markSegments } from "@model/document/rich-text";
import { plainTextFile } from "@model/files/draft-text";
import { documentToMarkdown } from "@model/files/markdown-writer";
import { documentOf, line } from "@model/files/test-script";
import { withEndnotes } from "@model/print/endnotes";
import { printedDocument } from "@model/print/printed-document";
import { bookOf } from "@service/exports/book";
import { epubFile } from "@service/exports/epub-writer";
import { wordFile } from "@service/exports/word-writer";
import { GIF } from "@service/imports/test-files";
import { readDocx } from "@service/imports/word-file";
import { strFromU8, unzipSync } from "fflate";
import { expect, test } from "vitest";

const work = {
  type: "article-journal",
  title: "Why tides",
  author: [{ family: "Ash", given: "Ann" }],
  issued: { "date-parts": [[2020]] },
  "container-title": "Coasts",
  page: "3-9",
};
const reference = newParagraph(":reference", { metadata: { csljson: work } });
const citation = newParagraph(":footnote", {
  "reference/kind": ":webpage",
  "paragraph-order": [reference.id],
});
const [first, second] = [
  line(":footnote", "Twice a day."),
  line(":footnote", marked("Or once*.", [7, 8, { footnote: citation.id }])),
];
const french = (t: string) => ({ translations: dict([["fr", { t }]]) });
const text = [
  line(":title", "Tides"),
  line(":general", "By Ann Ash"),
  line(":general", "For ben@example.org"),
  line(":heading-1", marked("Coasts*", [6, 7, { footnote: first.id }]), french("Les côtes")),
  line(":general", marked("It rises*.", [8, 9, { footnote: citation.id }]), french("Elle monte. ")),
  line(":quote", marked("Mud is patient.", [7, 14, { i: true }])),
  line(":general", "Later.", { format: { top: 2 }, ...french(" ") }),
  line(":list-check", "Read on"),
  line(":general", marked("Or not*.", [6, 7, { footnote: second.id }])),
  line(":general", marked("See above*.", [9, 10, { footnote: first.id }])),
];
const document = {
  ...documentOf([...text, first, second, citation, reference]),
  "paragraph-order": text.map(({ id }) => id),
};
const language = (id: string | undefined) => ({ "translation-id": id });

/** Of a page in HTML: a line for each paragraph, with stars around what is slanted. */
const linesOfHtml = (html: string): string[] =>
  html
    .replace(/<head>.*?<\/head>/gs, "")
    .replace(/<input type="checkbox">/g, "☐")
    .replace(/<sup><a [^>]*>(\d+)<\/a><\/sup>/g, "[$1]")
    .replace(/<aside [^>]*><p>(\d+)\./g, "[$1]")
    .replace(/<\/?(?:i|em)>/g, "*")
    .replace(/<\/(?:p|h1|li|blockquote)>/g, "\n")
    .replace(/<[^>]*>/g, "")
    .split("\n");

const linesOfWord = (paragraphs: readonly Partial<Paragraph>[], footnotes: readonly Paragraph[]) =>
  paragraphs.map(({ kind, content }) => {
    const words = markSegments((words, marks) => {
      const number = footnotes.findIndex(({ id }) => id === marks.footnote) + 1;
      return number > 0 ? `[${number}]` : marks.i ? `*${words}*` : words;
    }, content!);
    return (kind === ":list-check" ? "☐ " : "") + words.join("");
  });

const book = (id?: string) => bookOf(document, {}, async () => undefined, language(id));
const partOf = (file: Uint8Array, name: string) => strFromU8(unzipSync(file)[name]!);

const ways: Readonly<Record<string, (id?: string) => string[] | Promise<string[]>>> = {
  print(id) {
    const printed = withEndnotes(printedDocument(document, language(id)));
    const options = { imageFolder: "", citationStyle: undefined, elements: undefined };
    const html = paragraphsToHtml(orderParagraphs({ document: printed }), options);
    expect(html).toContain('<p style="margin-top:32pt">Later.');
    return linesOfHtml(html);
  },
  async Word(id) {
    const file = await wordFile(await book(id));
    expect(partOf(file, "word/document.xml")).toMatch(/w:before="640"(?:(?!<w:p>).)*Later\./);
    const { paragraphs, footnotes = [] } = await readDocx(file, true);
    const notes = footnotes.map(({ content }, k) => `[${k + 1}] ${content?.t}`);
    return [...linesOfWord(paragraphs, footnotes), ...notes];
  },
  async ePub(id) {
    const file = epubFile(await book(id), new Date(0));
    expect(partOf(file, "book/contents.xhtml")).toContain(id ? ">Les côtes</a>" : ">Coasts</a>");
    const pages = [1, 2, 3].map((number) => partOf(file, `book/chapter-${number}.xhtml`));
    expect(pages.join()).toContain('<p style="margin-top: 32pt">Later.');
    return linesOfHtml(pages.join(""));
  },
  Markdown: (id) =>
    documentToMarkdown({ document, ...language(id) }, text)
      .replace(/\[\^(\d)\]:?/g, "[$1]")
      .replace(/^- \[ \]/gm, "☐")
      .replace(/^[#>] /gm, "")
      .split("\n"),
  "plain text": (id) =>
    plainTextFile({ document, ...language(id) }, text)
      .replace(/^- \[ \]/gm, "☐")
      .split("\n"),
};

test("a picture that is smaller than its file is as large in every file as on the screen", async () => {
  const large = Buffer.from(GIF);
  large.writeUInt16LE(1200, 6);
  large.writeUInt16LE(600, 8);
  const sizes = [
    [[192, 96], "192x96"],
    [[900, 1296], "300x432"],
  ] as const;
  const pictures = sizes.map(([pixels]) => line(":image", "A gull", { "image-id": "a", "dims-px": pixels }));
  const file = await bookOf(documentOf(pictures), {}, async () => large);
  const { paragraphs } = await readDocx(await wordFile(file), true);
  const options = { imageFolder: "", citationStyle: undefined, elements: undefined };
  const pages = {
    print: paragraphsToHtml(pictures, options),
    ePub: partOf(epubFile(file, new Date(0)), "book/chapter-1.xhtml"),
  };
  const sizesOfHtml = (html: string) =>
    Array.from(html.matchAll(/<img [^>]*width="(\d+)" height="(\d+)"/g), ([, ...sides]) => sides.join("x"));
  const expected = sizes.map(([, shown]) => shown);
  expect({
    print: sizesOfHtml(pages.print),
    ePub: sizesOfHtml(pages.ePub),
    Word: paragraphs.map(({ "dims-px": pixels }) => pixels?.join("x")),
  }).toEqual({ print: expected, ePub: expected, Word: expected });
});

test("a heading that was made lighter is so in every file", async () => {
  const heading = line(":heading-1", marked("Coasts", [0, 3, { b: true }]), { "formatted?": true });
  const file = await bookOf(documentOf([heading]), {}, async () => undefined);
  const options = { imageFolder: "", citationStyle: undefined, elements: undefined };
  expect(partOf(await wordFile(file), "word/document.xml")).toContain('<w:b w:val="false"/>');
  expect(partOf(epubFile(file, new Date(0)), "book/chapter-1.xhtml")).toContain("font-weight: normal");
  expect(paragraphsToHtml([heading], options)).toContain("font-weight:normal");
});

const isHeading = (words: string) => words === "Footnotes" || words === "References";
const isNote = (words: string) => /^\[\d\] /.test(words);

test.each(Object.keys(ways))("a thesis is whole in %s, also half translated", async (way) => {
  for (const [id, heading, sentence] of [
    [undefined, "Coasts[1]", "It rises (Ash, 2020)."],
    ["fr", "Les côtes[1]", "Elle monte. (Ash, 2020)"],
  ] as const) {
    const lines = (await ways[way]!(id))
      .map((words) => words.trimEnd())
      .filter((words) => words && !isHeading(words));
    const expected = [
      ...[
        "Tides",
        "By Ann Ash",
        "For ben@example.org",
        heading,
        sentence,
        "Mud is *patient*.",
        "Later.",
        "☐ Read on",
      ],
      ...["Or not[2].", "See above[1].", "Ash, A. (2020). Why tides. *Coasts*, 3–9."],
      ...["[1] Twice a day.", "[2] Or once (Ash, 2020)."],
    ];
    expect([...lines.filter((words) => !isNote(words)), ...lines.filter(isNote)]).toEqual(
      way === "plain text" ? expected.map((words) => words.replaceAll("*", "")) : expected,
    );
  }
});

test("references stand below the heading that their writer has made for them, in every file", async () => {
  const own = [
    line(":heading-1", "3 References"),
    line(":heading-1", "Appendix"),
    line(":general", "Tables."),
  ];
  const long = {
    ...document,
    paragraphs: dictById([...values(document.paragraphs), ...own]),
    "paragraph-order": [...document["paragraph-order"], ...own.map(({ id }) => id)],
  };
  const paragraphs = orderParagraphs({ document: long });
  const book = await bookOf(long, {}, async () => undefined);
  const printed = withEndnotes(printedDocument(long, {}));
  const options = { imageFolder: "", citationStyle: undefined, elements: undefined };
  const epub = unzipSync(epubFile(book, new Date(0)));
  const files = {
    print: paragraphsToHtml(orderParagraphs({ document: printed }), options),
    Word: partOf(await wordFile(book), "word/document.xml"),
    ePub: Object.keys(epub)
      .filter((name) => name.includes("chapter"))
      .sort()
      .map((name) => strFromU8(epub[name]!))
      .join(),
    Markdown: documentToMarkdown({ document: long }, paragraphs),
    "plain text": plainTextFile({ document: long }, paragraphs),
  };
  for (const [way, text] of Object.entries(files)) {
    const places = ["3 References", "(2020). Why tides", "Appendix"].map((words) => text.lastIndexOf(words));
    expect([way, places.toSorted((a, b) => a - b)]).toEqual([way, places]);
    expect([way, text.match(/References/g)?.length]).toEqual([way, way === "ePub" ? expect.anything() : 1]);
  }
});
