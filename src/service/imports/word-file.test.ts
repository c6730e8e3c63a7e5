/*
 * Checks what becomes of a Word file's paragraphs, lists, pictures, notes and styles when it is
 * read. Most tests write a file with the docx library, give its bytes to readDocx and compare the
 * paragraphs as the short lines that shown makes of them. The second argument of readDocx tells a
 * document (true) from a screenplay (false), and the same file can give other kinds of paragraphs
 * for each. What the library can't write is put into the unzipped XML before it is packed again.
 * Some tests skip the file and call readStyledLines with plain lines, or openedArchive with raw
 * parts.
 */
import { readStyledLines } from "@model/files/import/styled-lines";
import { shown } from "@model/files/test-script";
import * as word from "docx";
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { expect, test } from "vitest";
import { GIF } from "./test-files";
import { openedArchive } from "./word-archive";
import { readDocx } from "./word-file";

const run = (text: string, options: word.IRunOptions = {}) => new word.TextRun({ text, ...options });
const paragraph = (...children: word.ParagraphChild[]) => new word.Paragraph({ children });
/**
 * A string makes a cell of one paragraph; a list of paragraphs makes a cell with just these.
 */
const row = (...cells: (string | word.Paragraph[])[]) =>
  new word.TableRow({
    children: cells.map(
      (cell) => new word.TableCell({ children: typeof cell === "string" ? [paragraph(run(cell))] : cell }),
    ),
  });

test("colours, rows, raised numbers and the words of the margins come in", async () => {
  // Black and white text lose their colours, as does the font, and the light yellow fill becomes a
  // yellow highlight. In the table, cells of one paragraph each are joined into a line, in which
  // the empty one keeps its place. The empty row is dropped, and the row with two paragraphs in a
  // cell is taken apart.
  const children = [
    paragraph(
      run("red", { color: "E03131" }),
      run(" black", { color: "000000", font: "Arial" }),
      run(" white", { color: "FFFFFF" }),
      run(" marked", { highlight: "green" }),
      run(" shaded", { shading: { fill: "FFF3BF" } }),
      run(" 10"),
      run("6", { superScript: true }),
    ),
    new word.Table({
      rows: [
        row("Ann", "", "Oslo"),
        row("", "", ""),
        row([paragraph(run("One.")), paragraph(run("Two."))], "Beside"),
      ],
    }),
  ];
  const headers = { default: new word.Header({ children: [paragraph(run("R&D"), run(" / Draft"))] }) };
  const file = new word.Document({ sections: [{ headers, children }] });
  const { paragraphs, unprinted } = await readDocx(await word.Packer.toBuffer(file), true);
  expect(shown(paragraphs)).toEqual([
    "general: text-color<red> black whitehighlight< marked>highlight< shaded> 10⁶",
    "general: Ann |  | Oslo",
    "general: One.",
    "general: Two.",
    "general: Beside",
  ]);
  // The lines above don't tell the exact colours, so the marks are compared too: text keeps its
  // own hex value, while a background is given by a name.
  const marks = paragraphs[0]?.content?.ms?.map((range) => range.marks);
  expect(marks).toEqual([{ "text-color": "#E03131" }, { highlight: "green" }, { highlight: "yellow" }]);
  expect(unprinted).toEqual(["R&D / Draft"]);
});

test("a further marker of a footnote leads to the same one, and a number in the text stays one", async () => {
  // The bookmark around the first marker is what the NOTEREF fields below point to by name.
  const marker = new word.Bookmark({ id: "_Ref1", children: [new word.FootnoteReferenceRun(1)] });
  const file = new word.Document({
    footnotes: { 1: { children: [paragraph(run("Twice a day."))] } },
    sections: [{ children: [paragraph(run("Tides"), marker), paragraph(run("Again[x] and see note [y]."))] }],
  });
  const parts = unzipSync(await word.Packer.toBuffer(file));
  // Stands in the middle of a run's text: it closes that text and run, writes each part of the
  // field in a run of its own, and opens a new run for the words that follow.
  const field = (code: string) =>
    `</w:t></w:r>${['<w:fldChar w:fldCharType="begin"/>', `<w:instrText>${code}</w:instrText>`, '<w:fldChar w:fldCharType="separate"/>', "<w:t>1</w:t>", '<w:fldChar w:fldCharType="end"/>'].map((part) => `<w:r>${part}</w:r>`).join("")}<w:r><w:t xml:space="preserve">`;
  // The \f switch gives the number the look of a footnote's marker, so this one becomes a second
  // marker. The field without it is a number in the sentence and stays "1".
  const text = strFromU8(parts["word/document.xml"]!)
    .replace("[x]", field(" NOTEREF _Ref1 \\f \\h "))
    .replace("[y]", field(" NOTEREF _Ref1 \\h "));
  const read = await readDocx(zipSync({ ...parts, "word/document.xml": strToU8(text) }), true);
  expect(shown(read.paragraphs)).toEqual([
    "general: Tidesfootnote<*>",
    "general: Againfootnote<*> and see note 1.",
  ]);
  // Both markers share one note; a second entry would print the same words twice.
  expect(read.footnotes).toHaveLength(1);
});

test("hundreds of tables in each other come in at once", async () => {
  let inner: word.Paragraph | word.Table = paragraph(run("Inside"));
  // Each turn wraps all that came before in a table of one cell. The 300 tables must add no
  // paragraphs of their own, and a reader whose work doubles with each level would never end.
  for (let depth = 0; depth < 300; depth++)
    inner = new word.Table({
      rows: [new word.TableRow({ children: [new word.TableCell({ children: [inner] })] })],
    });
  const file = new word.Document({ sections: [{ children: [inner] }] });
  const { paragraphs } = await readDocx(await word.Packer.toBuffer(file), true);
  expect(shown(paragraphs)).toEqual(["general: Inside"]);
});

test("a bare > in a picture's description tears nothing", async () => {
  const picture = new word.ImageRun({
    type: "gif",
    data: GIF,
    transformation: { width: 300, height: 200 },
    altText: { name: "", description: "Menu ARROW Save" },
  });
  const file = new word.Document({
    sections: [{ children: [paragraph(picture), paragraph(run("Below."))] }],
  });
  const parts = unzipSync(await word.Packer.toBuffer(file));
  // The sign is put in after writing, so that it stands there bare. XML allows this in an
  // attribute's value, so the first > after a tag's name needn't be the end of that tag.
  const text = strFromU8(parts["word/document.xml"]!).replaceAll("ARROW", ">");
  const { paragraphs } = await readDocx(zipSync({ ...parts, "word/document.xml": strToU8(text) }), true);
  expect(shown(paragraphs)).toEqual(["image: Menu > Save", "general: Below."]);
  // The size is told after the description in the XML, so it shows that the rest of the picture's
  // markup was read too.
  expect(paragraphs[0]?.["dims-px"]).toEqual([300, 200]);
});

test("a chapter that begins with a section begins a page, unless the section goes on in its own", async () => {
  const { CONTINUOUS, NEXT_PAGE } = word.SectionType;
  // A section's type says how that section itself begins, not the one after it. Without a type it
  // begins on a new page, as the last one does here. Section 0 has nothing before it to break
  // from.
  const sections = [CONTINUOUS, NEXT_PAGE, CONTINUOUS, undefined].map((type, index) => ({
    ...(type && { properties: { type } }),
    children: [paragraph(run(`${index}.`))],
  }));
  const { paragraphs } = await readDocx(await word.Packer.toBuffer(new word.Document({ sections })), true);
  expect(paragraphs.map(({ content, format }) => [content?.t, format?.["page-break?"]])).toEqual([
    ["0.", undefined],
    ["1.", true],
    ["2.", undefined],
    ["3.", true],
  ]);
});

// "|" parts paragraphs; "^" stands in the middle, and "/" begins a page.
test.each([
  ["its page", "^LOW WATER||^by|^Ada||12 Quay Road|She keeps all of the rights.|/She sings in the dark.", 1],
  ["a gap", "^LOW WATER||^by Ada||||OVER BLACK||She sings in the dark.", 2],
  ["an empty line", "^LOW WATER||^by Ada||She sings in the dark.", 1],
])("a screenplay's title page ends with %s, and not its first words", async (_, text, count) => {
  // Only the first character of a line can be a sign, and it is taken off. The scene heading at
  // the end makes each text a screenplay with something below its title page.
  const children = `${text}||INT. HALL - DAY`.split("|").map(
    (line) =>
      new word.Paragraph({
        text: line.replace(/^[/^]/, ""),
        pageBreakBefore: line.startsWith("/"),
        ...(line.startsWith("^") && { alignment: "center" }),
      }),
  );
  const file = await word.Packer.toBuffer(new word.Document({ sections: [{ children }] }));
  const { fields, paragraphs } = await readDocx(file, false);
  expect(fields).toMatchObject({ title: "LOW WATER", "written-by": "Ada" });
  // One more for the scene heading. In the first case the address and the line about rights belong
  // to the title page, so they aren't among the paragraphs; in the second, both OVER BLACK and the
  // sentence below it are text.
  expect(paragraphs).toHaveLength(count + 1);
});

test.each([
  [
    "has a subtitle",
    "LOW WATER|A tragicomedy in five parts.||by|ADA LUND",
    "LOW WATER A tragicomedy in five parts.",
  ],
  ["has an address", "LOW WATER||by||ADA LUND|12 Main St.|London", "LOW WATER"],
  ["has a date below its writer", "LOW WATER||WRITTEN BY ADA LUND|Revised on May 3.", "LOW WATER"],
  ["reads like an act's", "Last Act||by|ADA LUND", "Last Act"],
])("a screenplay keeps its title page when it %s", (_, front, title) => {
  // All lines of the front are centred, so their place on the page doesn't tell where it ends. The
  // scene heading alone has no alignment.
  const lines = front.split("|").map((t) => ({ content: { t }, align: ":center" as const }));
  const { fields, paragraphs } = readStyledLines([...lines, { content: { t: "INT. HALL - DAY" } }]);
  // A subtitle right below the title joins it with a space and leaves the field empty. The words
  // "by" and "WRITTEN BY" don't get into the writer's name, nor does the address or the date.
  expect(fields).toEqual({ title, subtitle: "", "written-by": "ADA LUND" });
  // What is left is the scene heading: the address and the date go with the title page and don't
  // turn into action.
  expect(paragraphs).toHaveLength(1);
});

// "/" begins a page.
test.each([
  [
    "sketches",
    "THE QUEUE|Ann stands behind a very tall man.|She can't see what is sold here.|/THE DOOR|Ben pushes a door that says pull.",
  ],
  [
    "an outline",
    "Low Water|Mara comes back to the house by the sea.|She finds that somebody has been living there.|/Act Two|The tide takes the road away.",
  ],
  [
    "a stage play",
    "SCENE 1|A kitchen, early in the morning. Ann is asleep.|Ben comes in and drops all of his keys.|/ANN|Who is it?",
  ],
])("the first page of %s is text, and no title page", (_, text) => {
  // The first line is centred and a later one begins a page, much as with a title page. The
  // sentences between them must keep it from being taken for one.
  const lines = text.split("|").map((t, index) => ({
    content: { t: t.replace("/", "") },
    align: index === 0 ? (":center" as const) : (":left" as const),
    "starts-page?": t.startsWith("/"),
  }));
  const { fields, paragraphs } = readStyledLines(lines);
  // No fields at all and an empty title are both right here.
  expect(fields?.title ?? "").toBe("");
  // Every line must still be there, in its order, with its first one too.
  expect(paragraphs.map(({ content }) => content?.t)).toEqual(lines.map(({ content }) => content.t));
});

test("the headings of a treatment are those of its scenes", () => {
  // None of the lines reads like INT. or EXT., so the style alone makes the scenes.
  const lines = [
    { content: { t: "The house" }, style: "heading 1" },
    { content: { t: "Mara comes back." } },
    { content: { t: "The road" }, style: "heading 1" },
  ];
  expect(readStyledLines(lines).paragraphs.map(({ kind }) => kind)).toEqual([":scene", ":action", ":scene"]);
});

test("what is shouted or read in the middle of a paragraph is no name", () => {
  // Capitals name a speaker at the start of a paragraph or after an empty line in it. NO ENTRY and
  // GET OUT stand right below other lines, so they stay action and dialogue, while BEN follows an
  // empty line and begins a new speech.
  const texts = [
    "INT. HALL - DAY",
    "A sign:\nNO ENTRY\nShe goes in.",
    "",
    "ANN\nI told you.\nGET OUT\nNow.\n\nBEN\nNo.",
  ];
  const { paragraphs } = readStyledLines(texts.map((t) => ({ content: { t } })));
  // The empty text gives no paragraph: one scene, three lines of the sign's paragraph, then ANN
  // with three lines and BEN with one.
  expect(paragraphs.map(({ kind }) => kind.slice(1)).join(" ")).toBe(
    "scene action action action character dialogue dialogue dialogue character dialogue",
  );
});

test("a screenplay may end with a row of stars", () => {
  // The tabs before the stars go. With no letters in it, the row must not be taken for a name in
  // capitals either.
  const lines = ["INT. HALL - DAY", "Dark.", "\t\t\t* * *"].map((t) => ({ content: { t } }));
  expect(shown(readStyledLines(lines).paragraphs).at(-1)).toBe("action: * * *");
});

test("a screenplay's pictures stay where they are", async () => {
  const transformation = { width: 10, height: 10 };
  const children = [
    paragraph(run("INT. HALL - DAY")),
    paragraph(
      new word.ImageRun({
        type: "gif",
        data: GIF,
        transformation,
        altText: { name: "", description: "Map" },
      }),
    ),
    paragraph(run("She runs.")),
  ];
  // The picture stands alone in its paragraph, between a heading and action, so a lost or moved
  // one would show in the order.
  const file = await word.Packer.toBuffer(new word.Document({ sections: [{ children }] }));
  const { paragraphs, pictures } = await readDocx(file, false);
  expect(shown(paragraphs)).toEqual(["scene: INT. HALL - DAY", "image: Map", "action: She runs."]);
  // Pictures are kept apart from the paragraphs, under the id of the paragraph that shows them,
  // and their bytes stay as they were.
  expect(Buffer.from(pictures!.get(paragraphs[1]!.id)!)).toEqual(GIF);
});

test.each([true, false])(
  "a picture has the words under it, and a block of text is quoted (a document: %s)",
  async (isDocument) => {
    const image = { type: "gif", data: GIF, transformation: { width: 10, height: 10 } } as const;
    const styled = (style: string, text: string) => new word.Paragraph({ style, children: [run(text)] });
    // Caption and description are the same words, which must come out once, on the picture, and
    // not again as a paragraph below it.
    const children = [
      paragraph(new word.ImageRun({ ...image, altText: { name: "", description: "The old bed" } })),
      styled("ImageCaption", "The old bed"),
      styled("BlockText", "Rivers move."),
    ];
    // The id has no space but the name does, and paragraphs refer to the id.
    const paragraphStyles = ["Image Caption", "Block Text"].map((name) => ({
      id: name.replace(" ", ""),
      name,
    }));
    const file = new word.Document({ styles: { paragraphStyles }, sections: [{ children }] });
    const { paragraphs } = await readDocx(await word.Packer.toBuffer(file), isDocument);
    // A screenplay has no quotes, so there the block becomes action.
    expect(shown(paragraphs)).toEqual([
      "image: The old bed",
      isDocument ? "quote: Rivers move." : "action: Rivers move.",
    ]);
  },
);

test("what is set by a style comes in, also through the styles that it is based on", async () => {
  // The border is set on the paragraph itself here; the style "Line" below brings its own. An
  // empty paragraph with a line under it is a break between scenes in both cases.
  const styled = (style: string, text: string, border = false) =>
    new word.Paragraph({
      style,
      children: [run(text)],
      ...(border && { border: { bottom: { style: "single", size: 6 } } }),
    });
  const children = [
    styled("Chapter", "Rivers"),
    styled("Letter", "Dear sea,"),
    paragraph(run("They "), run("bend", { style: "Loud" }), run(" far", { style: "Loud", italics: false })),
    styled("Steps", "Look."),
    styled("Body", "", true),
    styled("Body", "They end."),
    styled("Line", ""),
    styled("Chapter", "Seas"),
  ];
  // The library writes it, but its types don't know.
  const newPage: object = { pageBreakBefore: true };
  // Chapter is a heading through Heading1 and adds the page break. Steps is a list through
  // ListBullet2; its numbering says level 0, yet the paragraph comes in one level deeper, which
  // the 2 in "List Bullet 2" tells.
  const styles: word.IStylesOptions = {
    paragraphStyles: [
      { id: "Chapter", name: "Chapter", basedOn: "Heading1", paragraph: newPage },
      {
        id: "Letter",
        name: "Letter",
        paragraph: { alignment: "right" },
        run: { italics: true },
      },
      { id: "Line", name: "Line", paragraph: { border: { bottom: { style: "single", size: 6 } } } },
      { id: "Steps", name: "Steps", basedOn: "ListBullet2" },
      { id: "ListBullet2", name: "List Bullet 2", paragraph: { numbering: { reference: "a", level: 0 } } },
      { id: "Body", name: "Body" },
    ],
    characterStyles: [
      { id: "Loud", name: "Loud", basedOn: "Emphasis" },
      { id: "Emphasis", name: "Emphasis", run: { italics: true } },
    ],
  };
  const numbering = {
    config: [{ reference: "a", levels: [{ level: 0, format: word.LevelFormat.BULLET, text: "•" }] }],
  };
  const file = await word.Packer.toBuffer(new word.Document({ styles, numbering, sections: [{ children }] }));
  const { paragraphs } = await readDocx(file, true);
  // Both chapters have a page break in their style, but the first has no page before it, so just
  // the second shows one.
  expect(shown(paragraphs)).toEqual([
    "heading-1: Rivers",
    "general right: i<Dear sea,>",
    "general: They i<bend> far",
    "list 1: Look.",
    "general center: * * *",
    "general: They end.",
    "general center: * * *",
    "heading-1 break: Seas",
  ]);
});

test.each([true, false])("a large initial stays with its word (a document: %s)", async (isDocument) => {
  // Word keeps a large initial in a framed paragraph of its own, before the one with the rest of
  // the word.
  const frame = {
    type: "alignment",
    alignment: { x: "left", y: "top" },
    anchor: { horizontal: "text", vertical: "text" },
    dropCap: "drop",
  } as const;
  const children = [
    new word.Paragraph({ frame, children: [run("D")] }),
    paragraph(run("rop by drop.")),
    paragraph(run("It rains.")),
  ];
  const file = await word.Packer.toBuffer(new word.Document({ sections: [{ children }] }));
  const kind = isDocument ? "general" : "action";
  // The letter joins the next paragraph with no space between, and that paragraph stays apart from
  // the one after it.
  expect(shown((await readDocx(file, isDocument)).paragraphs)).toEqual([
    `${kind}: Drop by drop.`,
    `${kind}: It rains.`,
  ]);
});

test("headings come in, but not the table of contents that Word has made from them", async () => {
  const children = [
    new word.TableOfContents("Contents", { headingStyleRange: "1-3" }),
    new word.Paragraph({ heading: "Heading1", children: [run("Rivers")] }),
    paragraph(run("They bend.")),
  ];
  const file = await word.Packer.toBuffer(new word.Document({ sections: [{ children }] }));
  // Neither the table's name nor a second "Rivers" may come in as text.
  expect(shown((await readDocx(file, true)).paragraphs)).toEqual([
    "heading-1: Rivers",
    "general: They bend.",
  ]);
});

test("steps keep their numbers over the text between them", async () => {
  const levels = [{ level: 0, format: word.LevelFormat.DECIMAL, text: "%1." }];
  const item = (text: string, reference: string) =>
    new word.Paragraph({ numbering: { reference, level: 0 }, children: [run(text)] });
  // List a is broken by other paragraphs, so its numbers are written into the text: a numbered
  // list that began again after "Well." would count from 1. List b has no gap and stays a list.
  const children = [
    item("Mix.", "a"),
    paragraph(run("Well.")),
    // Some programs make the further paragraphs of an item so.
    item("Wait.", "none"),
    item("Bake.", "a"),
    item("x", "b"),
    item("y", "b"),
  ];
  // A bullet that is a space shows nothing. Its item comes in as plain text and takes no number,
  // so "Bake." is 2 and not 3.
  const none = [{ level: 0, format: word.LevelFormat.BULLET, text: " " }];
  const config = ["a", "b", "none"].map((reference) => ({
    reference,
    levels: reference === "none" ? none : levels,
  }));
  const numbering = { config };
  const file = await word.Packer.toBuffer(new word.Document({ numbering, sections: [{ children }] }));
  expect(shown((await readDocx(file, true)).paragraphs)).toEqual([
    "general: 1. Mix.",
    "general: Well.",
    "general: Wait.",
    "general: 2. Bake.",
    "list-numbered: x",
    "list-numbered: y",
  ]);
});

test("a list goes on with the numbers of another one that looks alike, unless it begins anew", async () => {
  const levels = [{ level: 0, format: word.LevelFormat.DECIMAL, text: "%1." }];
  const item = (text: string, instance: number) =>
    new word.Paragraph({ numbering: { reference: "a", level: 0, instance }, children: [run(text)] });
  // Both instances share one definition, so they look alike; whether the second counts on is told
  // by its own entry in numbering.xml.
  const children = [item("Mix.", 0), item("Bake.", 1), paragraph(run("Well.")), item("Eat.", 1)];
  const numbering = { config: [{ reference: "a", levels }] };
  const parts = unzipSync(
    await word.Packer.toBuffer(new word.Document({ numbering, sections: [{ children }] })),
  );
  const read = async (lists: string) => {
    const file = zipSync({ ...parts, "word/numbering.xml": strToU8(lists) });
    return shown((await readDocx(file, true)).paragraphs);
  };
  const lists = strFromU8(parts["word/numbering.xml"]!);
  // As the library writes it, instance 1 begins anew. "Mix." is then a whole list by itself, while
  // "Bake." and "Eat." are parted by text and have their numbers, 1 and 2, written out.
  expect(await read(lists)).toEqual([
    "list-numbered: Mix.",
    "general: 1. Bake.",
    "general: Well.",
    "general: 2. Eat.",
  ]);
  // Cuts from the last override to the end of the last list's entry, so that this list no longer
  // says where it begins. It then goes on after "Mix." with 2 and 3.
  const last = lists.lastIndexOf("<w:lvlOverride");
  expect(await read(lists.slice(0, last) + lists.slice(lists.lastIndexOf("</w:num>")))).toEqual([
    "general: 1. Mix.",
    "general: 2. Bake.",
    "general: Well.",
    "general: 3. Eat.",
  ]);
});

test("steps keep their numbers over the pictures in them", async () => {
  const picture = new word.ImageRun({ type: "gif", data: GIF, transformation: { width: 9, height: 9 } });
  const item = (...children: readonly word.ParagraphChild[]) =>
    new word.Paragraph({ numbering: { reference: "a", level: 0 }, children });
  const levels = [{ level: 0, format: word.LevelFormat.DECIMAL, text: "%1." }];
  const numbering = { config: [{ reference: "a", levels }] };
  // The picture comes out as a paragraph between the two steps and so breaks the list. It takes no
  // number itself, and the numbers 1 and 2 are kept as text.
  const children = [item(run("Mix."), picture), item(run("Bake."))];
  const file = await word.Packer.toBuffer(new word.Document({ numbering, sections: [{ children }] }));
  expect(shown((await readDocx(file, true)).paragraphs)).toEqual([
    "general: 1. Mix.",
    "image: ",
    "general: 2. Bake.",
  ]);
});

test("words on the line below a picture stay below it, and those beside it come first", async () => {
  const picture = () =>
    new word.ImageRun({ type: "gif", data: GIF, transformation: { width: 9, height: 9 } });
  // In both paragraphs the picture comes first in the file. A line break after it means that the
  // words stand below, so the order is kept; without one they share its line and are put before
  // it.
  const children = [
    paragraph(picture(), run("Ann in 1912.", { break: 1 })),
    paragraph(picture(), run("Press the button.")),
  ];
  const file = await word.Packer.toBuffer(new word.Document({ sections: [{ children }] }));
  expect(shown((await readDocx(file, true)).paragraphs)).toEqual([
    "image: ",
    "general: Ann in 1912.",
    "general: Press the button.",
    "image: ",
  ]);
});

test("lists that begin at another number than 1 keep their numbers", async () => {
  const item = (start: number, text: string) =>
    new word.Paragraph({ numbering: { reference: `from ${start}`, level: 0 }, children: [run(text)] });
  // Each number has a list of its own that begins there, so none of these lists ever gets to a
  // second item.
  const config = [1, 2, 3, 12, 13].map((start) => ({
    reference: `from ${start}`,
    levels: [{ level: 0, format: word.LevelFormat.DECIMAL, text: "%1.", start }],
  }));
  // 12 and 13 can't be a list that counts from 1, so their numbers become text. 1, 2 and 3 follow
  // each other just as one list would, and become one.
  const children = [
    ...[item(12, "May 1986"), item(13, "May 1986"), paragraph(run("Rain."))],
    ...[item(1, "Mix."), item(2, "Bake."), item(3, "Eat.")],
  ];
  const file = await word.Packer.toBuffer(
    new word.Document({ numbering: { config }, sections: [{ children }] }),
  );
  const expected = [
    ...["general: 12. May 1986", "general: 13. May 1986", "general: Rain."],
    ...["list-numbered: Mix.", "list-numbered: Bake.", "list-numbered: Eat."],
  ];
  expect(shown((await readDocx(file, true)).paragraphs)).toEqual(expected);
  const parts = unzipSync(file);
  // Puts a bare & before the closing tag, which $& writes back. That isn't valid XML, but it must
  // not cost the file its paragraphs.
  const lists = strFromU8(parts["word/numbering.xml"]!).replace("</w:numbering>", " & $&");
  const read = await readDocx(zipSync({ ...parts, "word/numbering.xml": strToU8(lists) }), true);
  expect(read.paragraphs).toHaveLength(expected.length);
});

test("steps go on below a checklist that stands in one of them", async () => {
  const step = (text: string) =>
    new word.Paragraph({ numbering: { reference: "steps", level: 0 }, children: [run(text)] });
  const file = await word.Packer.toBuffer(
    new word.Document({
      numbering: {
        config: [
          { reference: "steps", levels: [{ level: 0, format: word.LevelFormat.DECIMAL, text: "%1." }] },
        ],
      },
      sections: [
        {
          children: [
            step("Pack."),
            new word.Paragraph({ indent: { left: 1440 }, children: [run("☐ Tent")] }),
            step("Leave."),
          ],
        },
      ],
    }),
  );
  // Unlike plain text between steps, a deeper item doesn't end the list, so the steps needn't have
  // their numbers written out.
  expect(shown((await readDocx(file, true)).paragraphs)).toEqual([
    "list-numbered: Pack.",
    "list-check 1: Tent",
    "list-numbered: Leave.",
  ]);
});

test("a further line of an item is set in as far as the item", async () => {
  const item = (level: number, ...texts: readonly string[]) =>
    new word.Paragraph({
      bullet: { level },
      children: texts.map((text, index) => run(text, { break: Math.min(index, 1) })),
    });
  const children = [item(0, "Mix."), item(1, "Eggs", "Milk"), item(0, "Bake.")];
  const file = await word.Packer.toBuffer(new word.Document({ sections: [{ children }] }));
  // "Milk" has no bullet in Word, but becomes an item at the level of "Eggs". As plain text it
  // would split the list.
  expect(shown((await readDocx(file, true)).paragraphs)).toEqual([
    "list: Mix.",
    "list 1: Eggs",
    "list 1: Milk",
    "list: Bake.",
  ]);
});

test.each(["<m:oMath>", "<w:color ", "<w:p a='", "<!--", "<a</"])(
  "a file of nothing but %s is told damaged at once",
  (tag) => {
    // None of these ever closes. A search that ran from each of the 500,000 beginnings to the end
    // of the text would need more than a hundred billion steps.
    const text = new TextEncoder().encode(tag.repeat(500_000));
    expect(() => openedArchive(zipSync({ "word/document.xml": text }, { level: 1 }))).toThrow("damaged");
  },
);

test("a file of nothing but page breaks takes no minutes", () => {
  const text = new TextEncoder().encode("<w:pageBreakBefore/>".repeat(500_000));
  // Unlike the tags above, these are whole, so the archive must open. Each part is ten million
  // characters long, and the header goes the same way as the text.
  const parts = { "word/document.xml": text, "word/header1.xml": text };
  expect(openedArchive(zipSync(parts, { level: 1 })).file.length).toBeGreaterThan(0);
});

test("formulas, fields, turned texts, reading aids, diagrams, boxes of text, the lines drawn between scenes and pictures of the older kind come in", async () => {
  const words = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`;
  // Each entry becomes one paragraph of the file, but may give more than one when read: the
  // diagram gives two, and so does the last, which a w:cr splits. In the ruby the reading comes
  // before its base in the XML, but after it, in brackets, in the text.
  const inner = [
    '<m:oMathPara><m:oMathParaPr><m:jc m:val="center"/></m:oMathParaPr><m:oMath xmlns:m="m"><m:r><m:t>E=mc</m:t></m:r></m:oMath></m:oMathPara>',
    `${words("Figure")}<w:fldSimple w:instr=" SEQ Figure ">${words("1")}</w:fldSimple>`,
    `<w:dir w:val="rtl"><w:bdo w:val="rtl">${words("سلام")}</w:bdo></w:dir>`,
    `<w:r><w:ruby><w:rubyPr/><w:rt>${words("うみ")}</w:rt><w:rubyBase>${words("海")}</w:rubyBase></w:ruby></w:r>`,
    '<w:r><w:pict><v:rect style="width:0;height:1.5pt" o:hr="t"/></w:pict></w:r>',
    '<w:r><w:pict><v:rect><v:imagedata r:id="pic"/></v:rect></w:pict></w:r>',
    '<w:r><w:pict><v:rect><v:fill r:id="pic" type="frame"/></v:rect></w:pict></w:r>',
    '<w:r><w:drawing><wp:inline><dgm:relIds r:dm="dia" r:lo="x"/></wp:inline></w:drawing></w:r>',
    `<w:r><mc:AlternateContent><mc:Choice Requires="wps"><w:drawing><w:txbxContent><w:p>${words("Boxed")}</w:p></w:txbxContent></w:drawing></mc:Choice></mc:AlternateContent></w:r>`,
    `${words("One")}<w:r><w:cr/></w:r>${words("Two")}<w:r><w:ptab/></w:r>${words("Three")}`,
  ];
  const file = new word.Document({ sections: [{ children: [paragraph(run("HERE"))] }] });
  const parts = unzipSync(await word.Packer.toBuffer(file));
  const paragraphs = inner.map((xml) => `<w:p>${xml}</w:p>`).join("");
  // The pattern is greedy and the s flag lets it cross lines, so it takes all from the first
  // paragraph to the last. The section's settings after them stay.
  const text = strFromU8(parts["word/document.xml"]!).replace(/<w:p>.*<\/w:p>/s, paragraphs);
  // The words of a diagram lie in a part of their own, and its empty paragraph must leave no line.
  const diagram = strToU8("<d><a:p><a:t>Ebb</a:t></a:p><a:p/><a:p><a:t>Flood</a:t></a:p></d>");
  // The drawing and the two older pictures name these ids; the relations say which part each id
  // means.
  const relations = strFromU8(parts["word/_rels/document.xml.rels"]!).replace(
    "</Relationships>",
    '<Relationship Id="dia" Type="x" Target="diagrams/data1.xml"/><Relationship Id="pic" Type="x" Target="a.gif"/>$&',
  );
  const changed = {
    "word/document.xml": strToU8(text),
    "word/diagrams/data1.xml": diagram,
    "word/a.gif": GIF,
    "word/_rels/document.xml.rels": strToU8(relations),
  };
  const read = await readDocx(zipSync({ ...parts, ...changed }), true);
  // The same GIF is shown twice, once as image data and once as the fill of a shape, and each gets
  // its own entry.
  expect([...read.pictures!.values()].map((picture) => Buffer.from(picture))).toEqual([GIF, GIF]);
  expect(shown(read.paragraphs)).toEqual([
    "general: E=mc",
    "general: Figure1",
    "general: سلام",
    "general: 海(うみ)",
    "general center: * * *",
    "image: ",
    "image: ",
    "general: Ebb",
    "general: Flood",
    "general: Boxed",
    "general: One",
    "general: Two\tThree",
  ]);
});

test("words that an editor suggests to cut are noted with their sentence", async () => {
  const cut = (text: string, id: number) =>
    new word.DeletedTextRun({ text, id, author: "Ann", date: "2026-01-01T00:00:00Z" });
  // The two cuts in the first paragraph touch, and become one pair of brackets. The second
  // paragraph is cut as a whole and leaves no empty line behind.
  const children = [
    paragraph(run("It rained. She walked "), cut("slowly ", 1), cut("and sadly ", 2), run("home. He slept.")),
    paragraph(cut("All gone. For good.", 3)),
    paragraph(run("Untouched.")),
  ];
  const file = await word.Packer.toBuffer(new word.Document({ sections: [{ children }] }));
  for (const isDocument of [true, false]) {
    const { paragraphs, cuts } = await readDocx(file, isDocument);
    expect(paragraphs.map(({ content }) => content?.t)).toEqual([
      "It rained. She walked home. He slept.",
      "Untouched.",
    ]);
    // The note has the sentence around the cut but not its neighbours, "It rained." and "He
    // slept.". A cut of several sentences is kept whole.
    expect(cuts).toEqual(["Ann: She walked [slowly and sadly ]home.", "Ann: [All gone. For good.]"]);
  }
});

test.each([
  [
    "between scenes are kept as space",
    ["Rain.", "Sun.", "", "Night.", "Stars.", ""],
    [undefined, undefined, 2, undefined],
  ],
  [
    "between all paragraphs say nothing",
    ["Rain.", "", "Sun.", "", "Night."],
    [undefined, undefined, undefined],
  ],
])("empty lines %s", async (_, lines, spaces) => {
  const children = lines.map((line) => paragraph(run(line)));
  const file = await word.Packer.toBuffer(new word.Document({ sections: [{ children }] }));
  const { paragraphs } = await readDocx(file, true);
  // The space goes to the paragraph below the gap, here "Night.", and the empty line at the end
  // has none below it. When each paragraph is followed by an empty line, that is just how the text
  // is set, and no space is kept.
  expect(paragraphs.map(({ format }) => format?.top)).toEqual(spaces);
});

test("neither an empty cell nor the top of a page leaves a space", async () => {
  const lines = (text: string) => Array.from(text, (letter) => paragraph(run(letter)));
  // Each letter is a paragraph. The empty cell stands between filled ones, and "f" begins a page
  // right after the table: two places where a gap might be seen though nobody left a line empty.
  const children = [
    ...lines("ab"),
    new word.Table({ rows: [row(lines("cd"), "", "e")] }),
    new word.Paragraph({ children: [run("f")], pageBreakBefore: true }),
    ...lines("gh"),
  ];
  const file = await word.Packer.toBuffer(new word.Document({ sections: [{ children }] }));
  const { paragraphs } = await readDocx(file, true);
  // A loose check that the text came in from its first letter to its last; without it, the next
  // one would also pass on nothing.
  expect(shown(paragraphs).join()).toMatch(/a,.*h$/);
  expect(paragraphs.filter(({ format }) => format?.top)).toEqual([]);
});

test("headings have what Word writes before them, also those without words", async () => {
  // %1 to %3 stand for the current numbers of the three levels, so a deeper heading repeats those
  // above it.
  const looks = ["%1", "%1.%2", "%1.%2%3)"].map((text, level) => ({
    level,
    text,
    format: level === 2 ? word.LevelFormat.LOWER_LETTER : word.LevelFormat.DECIMAL,
  }));
  const chapter = { level: 0, text: "Chapter %1", format: word.LevelFormat.UPPER_ROMAN };
  const config = [
    { reference: "sections", levels: looks },
    { reference: "chapters", levels: [chapter] },
  ];
  const heading = (reference: string, level: 0 | 1 | 2, text: string) =>
    new word.Paragraph({
      heading: (["Heading1", "Heading2", "Heading3"] as const)[level],
      numbering: { reference, level },
      children: text ? [run(text)] : [],
    });
  // "Brass" counts on at its level, "Short" goes back up to 1.2, and "Nuts" to 2. The chapters are
  // another list and begin at I; the first has no words, but its number makes it a heading that
  // must not be dropped as empty.
  const children = [
    ...[heading("sections", 0, "Bolts"), heading("sections", 1, "Long"), heading("sections", 2, "Steel")],
    ...[heading("sections", 2, "Brass"), heading("sections", 1, "Short"), heading("sections", 0, "Nuts")],
    ...[heading("chapters", 0, ""), paragraph(run("Rain.")), heading("chapters", 0, "The Storm")],
  ];
  const file = await word.Packer.toBuffer(
    new word.Document({ numbering: { config }, sections: [{ children }] }),
  );
  // Numbers are written into headings as text even where nothing breaks the list, and "Rain."
  // between the chapters doesn't set their count back.
  expect(shown((await readDocx(file, true)).paragraphs)).toEqual([
    ...["heading-1: 1 Bolts", "heading-2: 1.1 Long", "heading-3: 1.1a) Steel"],
    ...["heading-3: 1.1b) Brass", "heading-2: 1.2 Short", "heading-1: 2 Nuts"],
    ...["heading-1: Chapter I", "general: Rain.", "heading-1: Chapter II The Storm"],
  ]);
});
