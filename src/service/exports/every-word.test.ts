// Random scripts and documents in many alphabets: each word leaves once and in its place, and nothing that isn't shown.
import { paragraphsToHtml } from "@client/clipboard/html-writer";
import { dict, dictById, type Keyword } from "@model/data";
import { SeededRandom } from "@model/document/fixtures/random";
import { type NewFields, newParagraph } from "@model/document/new-paragraph";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { normaliseRichText, type RichText } from "@model/document/rich-text";
import { plainTextFile } from "@model/files/draft-text";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import { documentToMarkdown } from "@model/files/markdown-writer";
import { strFromU8, unzipSync } from "fflate";
import { expect, test } from "vitest";
import { bookOf } from "./book";
import { epubFile } from "./epub-writer";
import { wordFile } from "./word-writer";

/** A word is the first letter of one, and four others that count. */
const alphabets = [
  "kbcdfglmnp",
  "wäöüabdehi",
  "жбвгдклмнп",
  "שבגדהוזחטי",
  "كبتثجحخدرز",
  "水一二三四五六七八九",
];
const WORD = new RegExp(alphabets.map((all) => `${all[0]}[${all.slice(1)}]{4}`).join("|"), "gi");
const wordsOf = (text: string): readonly string[] =>
  (text.replace(/<[/a-z?][^<>]*>|[^\p{L}]/giu, "").match(WORD) ?? []).map((word) => word.toLowerCase());

function randomDocument(seed: number, kinds: readonly Keyword[]): Document {
  const random = new SeededRandom(seed);
  let count = 0;
  const word = (alphabet: string) => {
    const digits = (count++).toString(9).padStart(4, "0");
    return alphabet[0] + digits.replace(/\d/g, (digit) => alphabet[Number(digit) + 1]!);
  };
  const text = (most: number): RichText => {
    const alphabet = random.pick(alphabets);
    const words = Array.from({ length: random.between(1, most) }, () =>
      word(random.pick([alphabet, alphabets[0]!])),
    );
    const t = words.join(random.pick([" ", " ", ", ", " * ", "/", ". ", " _", "\\", " & ", " < ", " “"]));
    const [start, end] = [0, random.between(1, t.length)];
    return normaliseRichText(t, [
      { start, end, marks: random.pick([{}, { b: true }, { i: true, u: true }]) },
    ]);
  };
  const hidden: Paragraph[] = [];
  const paragraph = (): Paragraph => {
    const kind = random.pick(kinds);
    const alternate = newParagraph(kind, { content: text(3) });
    hidden.push(alternate);
    const speeches = { character: text(2), "right-character": text(2), "right-content": text(20) };
    const fields: NewFields = { alts: [alternate.id], translations: dict([["fr", text(3)]]) };
    return newParagraph(kind, {
      content: text(random.pick([4, 40, 200])),
      ...fields,
      ...(kind === ":dual" && speeches),
    });
  };
  const shown = Array.from({ length: 30 }, paragraph);
  return {
    paragraphs: dictById([...shown, ...hidden]),
    "paragraph-order": shown.map(({ id }) => id),
    stash: hidden.map(({ id }) => id),
  };
}

const book = (document: Document) => bookOf(document, {}, async () => undefined);
const unzipped = (file: Uint8Array, part: RegExp) =>
  Object.entries(unzipSync(file)).flatMap(([name, bytes]) => (part.test(name) ? strFromU8(bytes) : []));

const ways: Readonly<Record<string, (document: Document) => string | Promise<string>>> = {
  text: (document) => plainTextFile({ document }, orderParagraphs({ document })),
  "Markdown and Fountain": (document) => documentToMarkdown({ document }, orderParagraphs({ document })),
  HTML: (document) =>
    paragraphsToHtml(orderParagraphs({ document }), {
      imageFolder: "",
      citationStyle: undefined,
      elements: undefined,
    }),
  FDX: (document) => /<Content>(?:(?!<Content>).)*<PageLayout/s.exec(fdxXml(document, {}))![0],
  Word: async (document) => unzipped(await wordFile(await book(document)), /document\.xml$/).join(""),
  ePub: async (document) =>
    unzipped(epubFile(await book(document), new Date(0)), /chapter/)
      .join("")
      .replace(/<head>.*?<\/head>/gs, ""),
};

const flavours = [
  [
    "kestranepro",
    [":scene", ":action", ":character", ":parens", ":dialogue", ":shot", ":transition", ":dual"],
  ],
  ["plumetta", [":heading-1", ":heading-2", ":general", ":list", ":list-numbered", ":list-check", ":quote"]],
] as const;

test.each(flavours)("each word of a text is in every file once (%s)", async (app, kinds) => {
  for (let seed = 0; seed < 20; seed++) {
    const document = randomDocument(seed, kinds);
    const written = orderParagraphs({ document }).flatMap((each) =>
      [each.character, each.content, each["right-character"], each["right-content"]].flatMap((text) =>
        wordsOf(text?.t ?? ""),
      ),
    );
    for (const [name, textOf] of Object.entries(ways))
      if (name !== "FDX" || app !== "plumetta")
        expect(wordsOf(await textOf(document)), `${name}, ${seed}`).toEqual(written);
  }
});
