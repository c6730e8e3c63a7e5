// @vitest-environment happy-dom
// A story has the same paragraphs whichever way it comes in, and what can't stand there is noted.
import { htmlToParagraphs } from "@client/clipboard/html-reader";
import { paragraphsToHtml } from "@client/clipboard/html-writer";
import "@client/clipboard/paste";
import { event } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import "@client/editing/paragraphs/operation-events";
import { mainOrder, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { deskExportText, plainTextFile } from "@model/files/draft-text";
import type { ReadFile } from "@model/files/import/read-file";
import { documentToMarkdown } from "@model/files/markdown-writer";
import { documentOf, line, shown } from "@model/files/test-script";
import { bookOf } from "@service/exports/book";
import { wordFile } from "@service/exports/word-writer";
import { documentOf as importedDocument } from "@service/imports/imported-document";
import { readAnyFile } from "@service/imports/read-any-file";
import { GIF } from "@service/imports/test-files";
import * as word from "docx";
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { expect, test } from "vitest";

const run = (text: string, options: word.IRunOptions = {}) => new word.TextRun({ text, ...options });
const paragraph = (...children: word.ParagraphChild[]) => new word.Paragraph({ children });
/**
 * Spread into the deleted run of the suggested cut, since a tracked change in a docx file carries
 * an id, an author and a date.
 */
const change = { id: 1, author: "Ann", date: "2026-01-01T00:00:00Z" };

type Comments = word.IPropertiesOptions["comments"];
/**
 * Packs the blocks into one section of a real docx file and gives a promise of its bytes.
 * Numbering is declared for each document, but it takes effect just where a paragraph refers to
 * it, as in heading(). The levels are a constant further down; that works because docx() is first
 * called from the table, when the constant has its value.
 */
const docx = (children: readonly word.FileChild[], comments?: Comments) =>
  word.Packer.toBuffer(
    new word.Document({
      sections: [{ children }],
      numbering: { config: [{ reference: "headings", levels: headings }] },
      ...(comments && { comments }),
    }),
  );

const picture = () =>
  new word.ImageRun({ type: "gif", data: GIF, transformation: { width: 144, height: 72 } });
/**
 * The library counts levels from 0, the templates from 1: %1 is the number of the first level, %2
 * that of the second. Tides, Ebb and the empty heading in the table so get "1.", "1.1" and "2.".
 */
const headings = [1, 2].map((level) => ({
  level: level - 1,
  format: word.LevelFormat.DECIMAL,
  text: level === 1 ? "%1." : "%1.%2",
}));
/**
 * One level picks both the style and the numbering, so the two can't disagree: 0 is falsy and
 * gives HEADING_1 with "%1.", 1 gives HEADING_2 with "%1.%2". The number isn't in the text; a
 * reader has to work it out.
 */
const heading = (text: string, level: 0 | 1) =>
  new word.Paragraph({
    heading: level ? word.HeadingLevel.HEADING_2 : word.HeadingLevel.HEADING_1,
    numbering: { reference: "headings", level },
    children: [run(text)],
  });

/** As Word copies it. */
const headingNumber = (text: string) =>
  `<span style='mso-list:Ignore'>${text}<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp; </span></span>`;

/** Has a chart in the place of the picture, as Word writes it. */
async function withChart(file: Promise<Uint8Array>): Promise<Uint8Array> {
  // A docx file is a zip of XML parts, so it can be opened, changed in three places and packed
  // again. The id rId99 ties them together: the drawing names it, the relationship maps it to a
  // path, and the new part lies at that path, seen from the folder "word".
  const parts = unzipSync(await file);
  // Replaces text within a part that has to exist already. The new text is given to replace() as a
  // string, so a dollar sign in it could be read as a reference to the match.
  const put = (name: string, pattern: RegExp, text: string) => {
    parts[name] = strToU8(strFromU8(parts[name]!).replace(pattern, text));
  };
  const space = "http://schemas.openxmlformats.org/drawingml/2006/chart";
  const chart = `<a:graphicData uri="${space}"><c:chart xmlns:c="${space}" r:id="rId99"/></a:graphicData>`;
  // Greedy, so it reaches from the first opening tag to the last closing one on a line; with a
  // single picture in the document that is just its own graphic. The frame around it stays, and
  // with it the size.
  put("word/document.xml", /<a:graphicData.*<\/a:graphicData>/, chart);
  // The lookahead matches the empty place before the closing tag, so the relationship is inserted
  // and nothing is taken out.
  put(
    "word/_rels/document.xml.rels",
    /(?=<\/Relationships>)/,
    '<Relationship Id="rId99" Type="chart" Target="charts/chart1.xml"/>',
  );
  return zipSync({ ...parts, "word/charts/chart1.xml": strToU8("<c:chartSpace/>") });
}

/**
 * Touches bare paragraph tags alone, so a sample with a class already, such as MsoCaption or
 * MsoTitle, keeps it.
 */
const fromWord = (html: string) => html.replaceAll("<p>", "<p class=MsoNormal>");
/**
 * Google Docs wraps what it copies in a b element of normal weight with such an id. The table
 * holds the inner HTML, and the wrapper is added here.
 */
const fromDocs = (html: string) =>
  `<b style="font-weight:normal" id="docs-internal-guid-1">${html.replaceAll("<p>", '<p dir="ltr">')}</b>`;

/**
 * The names stand in the titles of the tests and also steer arrived(). Those that start with "a."
 * are file names, whose extension tells the format; "a web page" has a space after its first
 * letter and so goes the way of the clipboard.
 */
type Way = "a.docx" | "a.md" | "a.txt" | "Word" | "Google Docs" | "a web page" | "plain text";
type Given = string | Uint8Array | Promise<Uint8Array>;

/** Over an empty line. */
function pasted(text: string): readonly Paragraph[] {
  // The same line is the whole document and the target of the paste, so the event has to carry its
  // id.
  const empty = line(":general", "");
  const { system, dispatch } = testSystem({
    state: { document: documentOf([empty]), topic: [":drafts", "a"], "env-info": { app: "plumetta" } },
  });
  // The state is read right after this call, so the paste has to take effect within the dispatch.
  dispatch(event(":paste", { text, "paragraph-id": empty.id, "order-path": mainOrder, "recalled?": true }));
  return orderParagraphs(system[":app-state"].value);
}

async function arrived(way: Way, given: Given): Promise<ReadFile> {
  if (way.startsWith("a.")) {
    // Buffer.from takes a string as UTF-8 and copies bytes as they are; the cast just satisfies
    // its overloads. Awaiting a plain string gives the string back, so texts and promised docx
    // bytes share this line.
    const file = await readAnyFile(way, Buffer.from((await given) as string), true);
    const importer = { flavour: "plumetta", accountId: "ann", title: "a" } as const;
    // A file goes through the import into a document and comes back as its paragraphs in order. A
    // first paragraph whose text is exactly "a" is the title given above and is dropped; a title
    // from the file itself, such as Tides, stays and is expected in its row.
    const [first, ...others] = orderParagraphs({ document: importedDocument(file, importer) });
    // Without a title of its own a document is called like its file.
    return { ...file, paragraphs: first?.content?.t === "a" ? others : [first!, ...others] };
  }
  // Plain text takes the road of a paste event, while the HTML ways below call the reader
  // directly. Neither fills in cuts or comments, so their rows name nothing that must be noted.
  if (way === "plain text") return { paragraphs: pasted(String(given)) };
  const html = String(given);
  return {
    paragraphs: htmlToParagraphs(
      way === "Word" ? fromWord(html) : way === "Google Docs" ? fromDocs(html) : html,
    ),
  };
}

/** With an arrow where more space stands above than elsewhere, and with the size of pictures. */
function linesOf(paragraphs: readonly Paragraph[]): string[] {
  const tops = paragraphs.map(({ format }) => format?.top ?? 1);
  // The first paragraph is left out, as nothing stands above it. The difference counts, not the
  // value: tops of 1, 1, 2 and 1 give a least of 1 and an arrow on the third, while 2 throughout
  // gives none. With a single paragraph the least is Infinity, but index 0 gets no arrow anyway.
  const least = Math.min(...tops.slice(1));
  return shown(paragraphs).map((text, index) => {
    const size = paragraphs[index]!["dims-px"]?.join("x");
    return [index > 0 && tops[index]! > least && "↑", size, text].filter(Boolean).join(" ");
  });
}

/**
 * Goes out through our own writers and is read back, so it holds what is easily lost: a centred
 * sign, a raised number and an emoji. The rows expect shown(story), so a change here changes both
 * sides.
 */
const story = [
  line(":general", "She left."),
  line(":general", "* * *", { format: { align: ":center" } }),
  line(":general", "It cost 10⁶ crowns 😀."),
  line(":general", "The end."),
];

const spaced = ["One.", "Two.", "Three.", "Four."].map((text, index) =>
  line(":general", text, index === 2 ? { format: { top: 2 } } : {}),
);

/**
 * The rule inside the note looks in Markdown like a break between scenes. Its row expects the
 * story unchanged and "Spring tides." among what is noted, so the words behind the rule have to
 * stay with the note.
 */
const note = line(":note", "Ebb.\n\n---\n\nSpring tides.", { title: { t: "Tides" } });
/**
 * documentOf gets the note too, so its paragraph exists, but the order then names the lines of the
 * story alone. The spread has to come first, or it could overwrite the two keys below it.
 */
const withNote = {
  ...documentOf([...story, note]),
  "paragraph-order": story.map(({ id }) => id),
  notes: [note.id],
};

/**
 * 2 letters, 80 times 7 and a full stop make 563 characters. Below a text of this length a title
 * line is expected to become a heading in its place, whereas below a few short words it moves to
 * the top as the title.
 */
const long = `On${" and on".repeat(80)}.`;

/**
 * Both signs are expected centred and as typed, the stars with their four spaces, and not turned
 * into the usual "* * *".
 */
const signs = "One.\n\n#\n\nTwo.\n\n*    *    *\n\nThree.";

/**
 * The lines of 56 and 57 characters are full and most go on in the next one; "agrees with any
 * other." has 22 and ends a paragraph. The address has 75 and must be joined on both sides, though
 * it is longer than the margin. The keeper's sentence fills its line with 57, yet the stars below
 * are a sign and must not be drawn into it.
 */
const wrapped = `Forty clocks tick in the harbour house, and none of them
agrees with any other.
Nobody has wound them since it was closed, as is told on
https://example.org/the/clocks/of/the/harbour/house/and/who/wound/them.html
and elsewhere.
The keeper says that the tide does it, and not any other.
***
On Sundays all of them strike at once, and then the gulls
leave the roof.`;

/** A way is missing where it has no means to say the thing. */
const things: readonly (readonly [string, readonly string[], Partial<Record<Way, Given>>, noted?: string])[] =
  [
    [
      "an empty line between scenes",
      ["general: One.", "general: Two.", "↑ general: Three.", "general: Four."],
      {
        "a.docx": docx(["One.", "Two.", "", "Three.", "Four."].map((text) => paragraph(run(text)))),
        "a.txt": "One.\nTwo.\n\nThree.\nFour.",
        "plain text": "One.\nTwo.\n\nThree.\nFour.",
        Word: "<p>One.</p><p>Two.</p><p><o:p>&nbsp;</o:p></p><p>Three.</p><p>Four.</p>",
        "Google Docs": "<p>One.</p><p>Two.</p><br><p>Three.</p><p>Four.</p>",
        "a web page": "<p>One.</p><p>Two.</p><p>&nbsp;</p><p>Three.</p><p>Four.</p>",
      },
    ],
    [
      "a rule between scenes",
      ["general: One.", "general center: * * *", "general: Two."],
      {
        "a.docx": docx([
          paragraph(run("One.")),
          new word.Paragraph({ thematicBreak: true }),
          paragraph(run("Two.")),
        ]),
        "a.md": "One.\n\n---\n\nTwo.",
        "a.txt": "One.\n\n* * *\n\nTwo.",
        "plain text": "One.\n\n* * *\n\nTwo.",
        Word: '<p>One.</p><div align=center><hr size=2 width="100%"></div><p>Two.</p>',
        "Google Docs": "<p>One.</p><hr><p>Two.</p>",
        "a web page": "<p>One.</p><hr><p>Two.</p>",
      },
    ],
    [
      "a sign between scenes",
      [
        "general: One.",
        "general center: #",
        "general: Two.",
        "general center: *    *    *",
        "general: Three.",
      ],
      { "a.txt": signs, "plain text": signs },
    ],
    [
      "a text that was broken at a margin, but for a long address and a sign below a full line,",
      [
        "general: Forty clocks tick in the harbour house, and none of them agrees with any other.",
        "general: Nobody has wound them since it was closed, as is told on https://example.org/the/clocks/of/the/harbour/house/and/who/wound/them.html and elsewhere.",
        "general: The keeper says that the tide does it, and not any other.",
        "general center: ***",
        "general: On Sundays all of them strike at once, and then the gulls leave the roof.",
      ],
      { "a.txt": wrapped, "plain text": wrapped },
    ],
    [
      "a raised number and an emoji",
      ["general: It cost 10⁶ crowns 😀."],
      {
        "a.docx": docx([paragraph(run("It cost 10"), run("6", { superScript: true }), run(" crowns 😀."))]),
        "a.md": "It cost 10<sup>6</sup> crowns 😀.",
        "a.txt": "It cost 10⁶ crowns 😀.",
        "plain text": "It cost 10⁶ crowns 😀.",
        Word: "<p>It cost 10<sup>6</sup> crowns <span style='font-family:Emoji'>&#128512;</span>.</p>",
        "Google Docs": '<p>It cost 10<span style="vertical-align:super">6</span><span> crowns 😀.</span></p>',
        "a web page": '<p>It cost 10<sup>6</sup> crowns <img src="https://a.b/c.svg" alt="😀">.</p>',
      },
    ],
    [
      "a raised number with a minus as in print",
      ["general: 10⁻⁶ m or 10⁻³ mm."],
      {
        "a.docx": docx([
          paragraph(
            run("10"),
            run("−6", { superScript: true }),
            run(" m or 10"),
            run("–3", { superScript: true }),
            run(" mm."),
          ),
        ]),
        "a.md": "10<sup>−6</sup> m or 10<sup>–3</sup> mm.",
        Word: "<p>10<sup>−6</sup> m or 10<sup>–3</sup> mm.</p>",
        "Google Docs":
          '<p>10<span style="vertical-align:super">−6</span> m or 10<span style="vertical-align:super">–3</span> mm.</p>',
        "a web page": "<p>10<sup>−6</sup> m or 10<sup>–3</sup> mm.</p>",
      },
    ],
    [
      "the numbers of two footnotes behind a year",
      ["general: Built in 2019¹,² or ³, ⁴."],
      {
        "a.docx": docx([
          paragraph(
            run("Built in 2019"),
            run("1,2", { superScript: true }),
            run(" or "),
            run("3, 4", { superScript: true }),
            run("."),
          ),
        ]),
        "a.md": "Built in 2019<sup>1,2</sup> or <sup>3, 4</sup>.",
        "a web page": "<p>Built in 2019<sup>1,2</sup> or <sup>3, 4</sup>.</p>",
      },
    ],
    [
      "a picture with its caption and size",
      ["general: One.", "144x72 image: A gull", "general: Two."],
      {
        "a.docx": docx([
          paragraph(run("One.")),
          paragraph(picture()),
          new word.Paragraph({ style: "Caption", children: [run("A gull")] }),
          paragraph(run("Two.")),
        ]),
        "a.md": 'One.\n\n![A gull](https://a.b/c.png){width="2in" height="1in"}\n\nTwo.',
        Word: '<p>One.</p><p><img width=144 height=72 src="file:///C:/a.png" alt="Bird"></p><p class=MsoCaption>A gull</p><p>Two.</p>',
        "Google Docs":
          '<p>One.</p><p><span><img src="https://a.b/c" width="144" height="72" alt="A gull"></span></p><p>Two.</p>',
        "a web page":
          '<p>One.</p><figure><img src="https://a.b/c" width="144" height="72" alt="Bird"><figcaption>A gull</figcaption></figure><p>Two.</p>',
      },
    ],
    [
      "a picture with its caption and its source",
      ["general: One.", "144x72 image: A gull", "general: By Ann"],
      {
        "a.docx": docx([
          paragraph(run("One.")),
          paragraph(picture()),
          new word.Paragraph({ style: "Caption", children: [run("A gull")] }),
          new word.Paragraph({ style: "Caption", children: [run("By Ann")] }),
        ]),
        Word: '<p>One.</p><p><img width=144 height=72 src="file:///C:/a.png"></p><p class=MsoCaption>A gull</p><p class=MsoCaption>By Ann</p>',
        "a web page":
          '<p>One.</p><figure><figure><img src="https://a.b/c" width="144" height="72"><figcaption>A gull</figcaption></figure><figcaption>By Ann</figcaption></figure>',
      },
    ],
    [
      "a chart",
      ["general: One.", "144x72 image: Rain by month"],
      {
        "a.docx": withChart(
          docx([
            paragraph(run("One.")),
            paragraph(picture()),
            new word.Paragraph({ style: "Caption", children: [run("Rain by month")] }),
          ]),
        ),
      },
    ],
    [
      "two pictures side by side",
      ["general: One.", "144x72 image: ", "144x72 image: "],
      {
        "a.docx": docx([
          paragraph(run("One.")),
          new word.Table({
            rows: [
              new word.TableRow({
                children: [1, 2].map(() => new word.TableCell({ children: [paragraph(picture())] })),
              }),
            ],
          }),
        ]),
        "a web page":
          '<p>One.</p><table><tr><td><img src="https://a.b/c" width="144" height="72"></td><td><img src="https://a.b/d" width="144" height="72"></td></tr></table>',
      },
    ],
    [
      "a list of figures, whose captions come in themselves,",
      ["general: One."],
      {
        "a.docx": docx([
          new word.Paragraph({ style: "TableofFigures", children: [run("Figure 1: A gull\t7")] }),
          paragraph(run("One.")),
        ]),
      },
    ],
    [
      "numbered headings",
      ["heading-1: 1. Tides", "heading-2: 1.1 Ebb", "general: One.", "heading-1: 2.", "general: Two."],
      {
        "a.docx": docx([
          heading("Tides", 0),
          heading("Ebb", 1),
          paragraph(run("One.")),
          heading("", 0),
          paragraph(run("Two.")),
        ]),
        Word: [
          `<h1>${headingNumber("1.")}Tides</h1><h2>${headingNumber("1.1")}Ebb</h2><p>One.</p>`,
          `<h1>${headingNumber("2.")}</h1><p>Two.</p>`,
        ].join(""),
      },
    ],
    [
      "a title below other words",
      ["title: Tides", "general: University of Oslo", "heading-1: Ebb", "general: One."],
      {
        "a.docx": docx([
          paragraph(run("University of Oslo")),
          new word.Paragraph({ heading: word.HeadingLevel.TITLE, children: [run("Tides")] }),
          new word.Paragraph({ heading: word.HeadingLevel.HEADING_1, children: [run("Ebb")] }),
          paragraph(run("One.")),
        ]),
      },
    ],
    [
      "a title line below a text",
      [`general: ${long}`, "heading-1: Tides", "general: Two."],
      {
        "a.docx": docx([
          paragraph(run(long)),
          new word.Paragraph({ heading: word.HeadingLevel.TITLE, children: [run("Tides")] }),
          paragraph(run("Two.")),
        ]),
        Word: `<p>${long}</p><p class=MsoTitle>Tides</p><p>Two.</p>`,
      },
    ],
    [
      "a suggested cut",
      ["general: He went home."],
      {
        "a.docx": docx([
          paragraph(run("He went "), new word.DeletedTextRun({ text: "slowly ", ...change }), run("home.")),
        ]),
      },
      "slowly",
    ],
    [
      "a comment",
      ["general: He went home."],
      {
        "a.docx": docx(
          [
            paragraph(
              run("He went "),
              new word.CommentRangeStart(0),
              run("home."),
              new word.CommentRangeEnd(0),
              new word.TextRun({ children: [new word.CommentReference(0)] }),
            ),
          ],
          { children: [{ id: 0, author: "Ann", date: new Date(0), children: [paragraph(run("Why?"))] }] },
        ),
        "a.md": "He went <!-- Why? -->home.",
      },
      "Why?",
    ],
    [
      "a comment that is copied along",
      ["general: He went home."],
      {
        Word: `<p>He went home.<span class=MsoCommentReference><a href="#_msocom_1">[A1]</a></span></p>
        <div style='mso-element:comment-list'><div style='mso-element:comment'><p>Why?</p></div></div>`,
      },
    ],
    [
      "our own export",
      shown(story),
      {
        "a.docx": bookOf(documentOf(story), {}, async () => undefined).then(wordFile),
        "a.md": documentToMarkdown({ document: documentOf(story) }, story),
        "a.txt": plainTextFile({ document: documentOf(story) }, story),
        "plain text": plainTextFile({ document: documentOf(story) }, story),
        "a web page": paragraphsToHtml(story, {
          imageFolder: "",
          citationStyle: undefined,
          elements: undefined,
        }),
      },
    ],
    [
      "the space between scenes in our own export",
      ["general: One.", "general: Two.", "↑ general: Three.", "general: Four."],
      {
        "a.docx": bookOf(documentOf(spaced), {}, async () => undefined).then(wordFile),
      },
    ],
    [
      "our own export with its notes",
      shown(story),
      { "a.md": deskExportText({ document: withNote }) },
      "Spring tides.",
    ],
    [
      "an outline of somebody else, with characters before its chapters,",
      [
        "general: A keeper.",
        "general center: * * *",
        "heading-2: Characters",
        "general: Ann",
        "general center: * * *",
        "heading-2: One",
        "general: She left.",
      ],
      {
        "a.md": "A keeper.\n\n---\n\n## Characters\n\n**Ann**\n\n---\n\n## One\n\nShe left.",
      },
    ],
  ];

// Each way of a thing becomes a test of its own. The title takes the first two values of the
// tuple, so the thing and the way have to lead. Promises in the table are passed on as they are
// and awaited in arrived().
test.each(
  things.flatMap(([thing, expected, ways, noted]) =>
    Object.entries(ways).map(([way, given]) => [thing, way as Way, given, expected, noted] as const),
  ),
)("%s comes in whole from %s", async (_, way, given, expected, noted) => {
  const { paragraphs, ...aside } = await arrived(way, given);
  // Of the content the text alone is kept, with "" where there is none, so the rows compare words,
  // kinds, space and size, but not the marks within a line.
  const plain = paragraphs.map(({ content, ...each }) => ({ ...each, content: { t: content?.t ?? "" } }));
  expect(linesOf(plain)).toEqual(expected);
  // A row without such a text claims nothing about what is noted. Otherwise the words may stand in
  // any of the three fields, which are searched as one string of JSON; a quote or line break in
  // them would be escaped there.
  if (noted) expect(JSON.stringify([aside.cuts, aside.comments, aside.unprinted])).toContain(noted);
});

// Shows where the line is drawn between headings and text. "Part II: The Mill" is a heading, but
// "Part of me wanted to run." is a sentence with the same first word. The "Chapter One" that opens
// the document, right before "Chapter Two", is expected to stay general, while "CHAPTER ONE" above
// its sentence is a heading.
test("a novel whose chapters were typed as lines has them for headings", async () => {
  const typed = [
    ...["Chapter One", "Chapter Two"],
    ...["Prologue", "The sea was calm.", "CHAPTER ONE", "Part of me wanted to run.", "Part II: The Mill"],
  ];
  const { paragraphs } = await arrived("a.docx", docx(typed.map((text) => paragraph(run(text)))));
  expect(shown(paragraphs)).toEqual([
    "general: Chapter One",
    "heading-1: Chapter Two",
    "heading-1: Prologue",
    "general: The sea was calm.",
    "heading-1: CHAPTER ONE",
    "general: Part of me wanted to run.",
    "heading-1: Part II: The Mill",
  ]);
});
