import { randomBytes } from "node:crypto";
import { readFileSync } from "node:fs";
import { buffer } from "node:stream/consumers";
import { dict, dictById, entries, lookup, print, putAll, size } from "@model/data";
import { makeScript } from "@model/document/fixtures";
import { marked } from "@model/document/fixtures/marked";
import { childOrder, orderParagraphs } from "@model/document/paragraph";
import { parseNumberText } from "@model/document/screenplay/scene-number";
import { deskExportText, documentMarkdownText } from "@model/files/draft-text";
import { fileWords } from "@model/files/export-form";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import { documentToMarkdown } from "@model/files/markdown-writer";
import { documentOf, line, shown } from "@model/files/test-script";
import { field, signedUp, type TestClient, testService } from "@service/test-client";
import { DeletedTextRun, Document, ImageRun, Packer, Paragraph, TextRun } from "docx";
import { zipSync } from "fflate";
import PdfDocument from "pdfkit";
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from "vitest";
import { readMarkdown } from "./markdown-file";
import { exported, GIF, imported, pagesOfPdf, upload } from "./test-files";

function withService(flavour: "plumetta" | "kestranepro") {
  const running = {} as { service: Awaited<ReturnType<typeof testService>>; ann: TestClient };
  beforeAll(async () => {
    running.service = await testService({ flavour });
    running.ann = await signedUp(running.service, "Ann");
  });
  afterAll(() => running.service.close());
  return running;
}

function pdfWith(options: PDFKit.PDFDocumentOptions): Promise<Buffer> {
  const pdf = new PdfDocument(options);
  pdf.end();
  return buffer(pdf);
}

describe("screenplays", () => {
  const running = withService("kestranepro");

  test("FDX out and in keeps kinds, marks, numbers, the title page, the header and the beats", async () => {
    const paragraphs = [
      line(":scene", "INT. HALL - DAY", { "scene-number": parseNumberText("12A") }),
      line(
        ":action",
        marked(
          "Tom & <Jerry> run.",
          [0, 3, { b: true, "text-color": "red" }],
          [14, 17, { highlight: "yellow" }],
        ),
      ),
      line(":action", "Middle", { format: { align: ":center", "page-break?": true } }),
      line(":dual", "    (low)\nYes.", {
        character: { t: "ANN" },
        "right-character": { t: "BOB" },
        "right-content": { t: "No." },
      }),
    ];
    const beat = line(":outline/beat", "She arrives.", { title: { t: "Arrival" } });
    paragraphs[0] = { ...paragraphs[0]!, "beat-id": beat.id };
    const format = {
      page: { type: ":a4", lines: 58 },
      elements: dict([[":scene", { "bold?": true, top: 2 }] as const]),
    } as const;
    const plain = documentOf(paragraphs, { format, outline: { beats: [beat.id] } });
    const document = { ...plain, paragraphs: putAll(plain.paragraphs, entries(dictById([beat]))) };
    const info = {
      "written-by": "Created by",
      "title-page": {
        "title/bold?": true,
        source: { t: "After a novel" },
        contact: { t: "Right" },
        "contact-left": { t: "Left\nside" },
      },
      page: { header: { left: { t: "{{ script.title }}", "bold?": true }, right: { t: "{{ pg }}" } } },
    };
    const fields = { title: "Low Water", subtitle: "Pilot", "written-by": "Ines" };
    const read = await imported(running.ann, "my_file.FDX", fdxXml(document, { ...fields, info }), {
      title: "My File",
      "written-by": "Ann",
    });
    expect(shown(orderParagraphs(read))).toEqual(shown(paragraphs));
    expect(orderParagraphs(read)[1]?.content).toEqual(paragraphs[1]?.content);
    expect(orderParagraphs(read)[0]?.["beat-id"]).toBe(read.document.outline!.beats![0]);
    expect(read.script).toMatchObject({ ...fields, info });
    expect(read.document.format?.page).toEqual(format.page);
    expect(lookup(read.document.format?.elements, ":scene")).toEqual({ "bold?": true, top: 2 });
    expect(size(read.document.format?.elements)).toBe(1);
    expect(lookup(read.document.paragraphs, read.document.outline!.beats![0]!)).toMatchObject({
      title: beat.title,
      content: beat.content,
    });

    const untitled = fdxXml(document, { "written-by": "Ines" });
    expect((await imported(running.ann, "my_file.fdx", untitled, { title: "My File" })).script).toMatchObject(
      {
        title: "My File",
        "written-by": "Ines",
      },
    );
  });

  test("a typed title wins, notes go to the stash, and old encodings are read", async () => {
    const text = Buffer.from(
      "Title: File\n\nINT. CAF\xc9 - DAY\n\nShe says \x93no\x94. [[Why?]] [x](javascript:go)",
      "latin1",
    );
    const read = await imported(running.ann, "a.fountain", text, { title: "Typed", "notes-title": "À lire" });
    expect(read.script.title).toBe("Typed");
    expect(lookup(read.document.paragraphs, read.document.stash![0]!)?.["stash-title"]).toBe("À lire");
    expect(shown(orderParagraphs(read))).toEqual(["scene: INT. CAFÉ - DAY", "action: She says “no”. x"]);
    expect(shown(orderParagraphs(read, childOrder(read.document.stash![0]!)))).toEqual([
      "action: INT. CAFÉ - DAY",
      "action: Why?",
    ]);
  });

  test("letters whose accents stand behind them come as they are typed, and their marks stay in place", async () => {
    const text = "INT. CAFÉ\n\nZoé hört **Möwen** schreien.".normalize("NFD");
    const read = await imported(running.ann, "Été.fountain".normalize("NFD"), text);
    expect(read.script.title).toBe("Été");
    expect(shown(orderParagraphs(read))).toEqual(["scene: INT. CAFÉ", "action: Zoé hört b<Möwen> schreien."]);
  });

  test("our own PDF comes back as the same script, also over its page breaks", async () => {
    const source = await imported(running.ann, "script.edn", print(makeScript({ pages: 25 }).document), {
      title: "Harbour",
    });
    const pdf = await exported(running.ann, source.draft, { watermark: "Table read" });
    const read = await imported(running.ann, "script.pdf", pdf);
    expect(read.script).toMatchObject({ title: "HARBOUR" });
    const words = (script: typeof read) =>
      orderParagraphs(script).map(
        ({ kind, content }) => `${kind} ${content?.t.toUpperCase().replace(/\s+/g, "")}`,
      );
    // Nothing on paper tells an action that goes on after a full stop from a new one.
    const joined = (script: typeof read) =>
      words(script)
        .join("\n")
        .replace(/\n:action /g, "")
        .split("\n");
    expect(joined(read)).toEqual(joined(source));
  });

  // Made before there are connections: while it is, the service would close them for having been quiet.
  const bomb = zipSync({ "word/document.xml": new Uint8Array(201 * 2 ** 20) }, { level: 1 });

  test.each([
    ["empty.fdx", async () => "", "it is empty"],
    ["cut.fdx", async () => "<FinalDraft><Content><Para", "damaged or cut off"],
    ["bomb.fdx", async () => '<!DOCTYPE a [<!ENTITY b "c">]><FinalDraft>&b;</FinalDraft>', "entities"],
    ["deep.fdx", async () => `<FinalDraft>${"<a>".repeat(100_000)}`, "damaged"],
    ["photo.pdf", async () => GIF, "can't be read"],
    ["scan.pdf", () => pdfWith({}), "no text"],
    ["locked.pdf", () => pdfWith({ userPassword: "secret" }), "password"],
    ["bomb.docx", async () => bomb, "200 MB"],
    ["odd.edn", async () => '{:paragraph-order ["a"] :paragraphs {}}', "no page can show"],
  ])("%s is refused with its name and the reason", async (name, content, reason) => {
    const { status, body } = await upload(running.ann, name, await content());
    expect([status, field(body, "error")]).toEqual([
      422,
      expect.stringMatching(new RegExp(`"${name}".*${reason}`)),
    ]);
  });
});

describe("documents", () => {
  const running = withService("plumetta");
  const markdown = `# Field notes

Some **bold** and [linked](https://example.com/) words.[^a]

# Birds

1. Gull
    - young
2. Tern

- [x] counted
- [] ringed

> Quoted

![A gull](data:image/gif;base64,${GIF.toString("base64")})

[^a]: The *note*.
`;
  const expected = [
    "title: Field notes",
    "general: Some b<bold> and link<linked> words.footnote<*>",
    "heading-1: Birds",
    "list-numbered: Gull",
    "list 1: young",
    "list-numbered: Tern",
    "list-check checked: counted",
    "list-check: ringed",
    "quote: Quoted",
    "image: A gull",
  ];

  test("Markdown in, Word out and in: headings, nested lists, a footnote and a picture stay", async () => {
    const first = await imported(running.ann, "notes.md", markdown);
    const second = await imported(
      running.ann,
      "notes.docx",
      await exported(running.ann, first.draft, { format: ":docx" }),
    );
    for (const read of [first, second]) {
      expect(read.script.title).toBe("Field notes");
      expect(shown(orderParagraphs(read))).toEqual(expected);
      expect(shown(orderParagraphs(read, [":document", ":footnotes"]))).toEqual(["footnote: The i<note>."]);
      const picture = await fetch(
        `${running.service.url}/scripts/${read.script.id}/${orderParagraphs(read).at(-1)?.["image-id"]}`,
      );
      expect(Buffer.from(await picture.arrayBuffer())).toEqual(GIF);
      // The service's address is a private one here, as for whoever runs it at home.
      const again = await imported(running.ann, "again.md", `![A gull](${picture.url})`);
      expect(orderParagraphs(again).at(-1)?.["image-id"]).toBeTruthy();
    }
  });

  test("a picture whose data stand at the end of the file is there, however large it is", async () => {
    const photo = Buffer.concat([GIF, Buffer.alloc(200_000)]).toString("base64");
    const text = `![][image1]\n\nA gull.\n\n[image1]: <data:image/gif;base64,${photo}>\n`;
    const { document } = await imported(running.ann, "a.md", text);
    const [, picture, ...others] = orderParagraphs({ document });
    expect(picture).toMatchObject({ kind: ":image", "image-id": expect.any(String) });
    expect([shown(others), document.stash]).toEqual([["general: A gull."], []]);
  });

  test("the sign of a footnote in its title is no part of a document's name", async () => {
    const { script } = await imported(running.ann, "a.md", "# Tides[^1]\n\n[^1]: A draft.");
    expect(script.title).toBe("Tides");
  });

  test("an export has the footnotes of stashed lines", () => {
    const note = line(":footnote", "By hand.");
    const cut = line(":general", marked("Count*.", [5, 6, { footnote: note.id }]));
    const item = line(":stash-item", "", { "paragraph-order": [cut.id] });
    const document = { ...documentOf([note, cut, item]), "paragraph-order": [], stash: [item.id] };
    expect(deskExportText({ document })).toContain("Count[1].\n\n[1] By hand.");
  });

  test("one's own export comes back without its notes in the text, other people's Markdown with them", () => {
    const [text, note, other] = [
      line(":general", "Rain."),
      line(":note", "Why?", { title: { t: "Clocks" } }),
      line(":note", "Sun."),
    ];
    const document = {
      ...documentOf([text, note, other]),
      "paragraph-order": [text.id],
      notes: [note.id, other.id],
    };
    for (const written of [deskExportText({ document }), documentMarkdownText({ document })]) {
      const { paragraphs, unprinted } = readMarkdown(written);
      expect(shown(paragraphs)).toEqual(["general: Rain."]);
      expect(unprinted?.join("").trim().split(/\n+/)).toEqual(["Notes", "*Clocks*", "Why?", "Sun."]);
    }
    const { paragraphs } = readMarkdown("Rain.\n\n---\n\n## Notes\n\nWhy?\n");
    expect(shown(paragraphs)).toEqual([
      "general: Rain.",
      "general center: * * *",
      "heading-2: Notes",
      "general: Why?",
    ]);
  });

  test("a caption keeps its footnote, out as Markdown and in again", () => {
    const note = line(":footnote", "By hand.");
    const caption = marked("Map [1] of* it", [10, 11, { footnote: note.id }]);
    const picture = { ...line(":image", caption), "source-url": "https://example.org/a.gif" };
    const document = { ...documentOf([picture, note]), "paragraph-order": [picture.id] };
    const written = documentToMarkdown({ document }, [picture]);
    expect(written).toContain("Map \\[1\\] of[^1] it](");
    const { paragraphs, footnotes = [] } = readMarkdown(written);
    expect(shown(footnotes)).toEqual(["footnote: By hand."]);
    expect(paragraphs[0]?.content).toEqual(
      marked("Map [1] of* it", [10, 11, { footnote: footnotes[0]!.id }]),
    );
  });

  test("a picture keeps its size and its place, from Markdown to Word and back", async () => {
    const source = `data:image/gif;base64,${GIF.toString("base64")}`;
    const read = readMarkdown(`![A gull](${source}){width="2in" height="1in"}\n\nRain {here}.`);
    expect(shown(read.paragraphs)).toEqual(["image: A gull", "general: Rain {here}."]);
    const [picture] = read.paragraphs;
    expect(picture?.["dims-px"]).toEqual([144, 72]);

    const image = new ImageRun({ type: "gif", data: GIF, transformation: { width: 144, height: 72 } });
    const children = [new Paragraph({ alignment: "center", children: [image] })];
    const file = await Packer.toBuffer(new Document({ sections: [{ children }] }));
    const first = await imported(running.ann, "a.docx", file);
    const again = await imported(
      running.ann,
      "a.docx",
      await exported(running.ann, first.draft, { format: ":docx" }),
    );
    for (const { document } of [first, again]) {
      const last = orderParagraphs({ document }).at(-1);
      expect([last?.["dims-px"], last?.format?.align, Boolean(last?.["image-id"])]).toEqual([
        [144, 72],
        ":center",
        true,
      ]);
    }
  });

  test("what an editor suggests to cut lies in the stash, and the answer says so", async () => {
    const cut = new DeletedTextRun({ text: "slowly ", id: 1, author: "Ann", date: "2026-01-01T00:00:00Z" });
    const children = [new Paragraph({ children: [new TextRun("She went "), cut, new TextRun("home.")] })];
    const file = await Packer.toBuffer(new Document({ sections: [{ children }] }));
    const { document } = await imported(running.ann, "edited.docx", file);
    const [item] = orderParagraphs({ document }, [":document", ":stash"]);
    expect(shown(orderParagraphs({ document }, childOrder(item!.id)))).toEqual([
      "general: Suggested changes: [deleted], {added}",
      "general: Ann: She went [slowly ]home.",
    ]);
    expect(field((await upload(running.ann, "edited.docx", file)).body, "has-cuts?")).toBe(true);
    const old = readFileSync(new URL("test-old-format.doc", import.meta.url));
    expect(field((await upload(running.ann, "old.doc", old)).body, "words-only?")).toBe(true);
  });

  test.each(["old lamp.png", `data:image/webp;base64,${Buffer.from("RIFF").toString("base64")}`])(
    "a picture that can't be had keeps its place and where it was to come from: %s",
    async (source) => {
      const { document } = await imported(running.ann, "a.md", `One.\n\n![A lamp](<${source}>)\n\nTwo.`);
      const paragraphs = orderParagraphs({ document });
      expect(shown(paragraphs).slice(1)).toEqual(["general: One.", "image: A lamp", "general: Two."]);
      const address = source.replace(" ", "%20");
      expect(documentToMarkdown({ document }, paragraphs)).toContain(`![A lamp](${address})`);
    },
  );

  test("an import that finds no room for its words leaves none of its pictures behind", async () => {
    const small = await testService({ flavour: "plumetta", maxAccountFileBytes: 200 * 1024 });
    onTestFinished(small.close);
    const eve = await signedUp(small, "Eve");
    const data = Buffer.concat([GIF, randomBytes(120 * 1024)]).toString("base64");
    const picture = `![A gull](data:image/gif;base64,${data})`;
    const words = randomBytes(100 * 1024).toString("base64");
    await expect(imported(eve, "long.md", `${picture}\n\n${words}`)).rejects.toThrow("all the room");
    expect(orderParagraphs(await imported(eve, "gull.md", picture)).at(-1)?.["image-id"]).toBeTruthy();
  });

  test("the PDF of a document holds its footnotes, in the writer's language", async () => {
    const { draft } = await imported(running.ann, "notes.md", markdown);
    const words = { ...fileWords, footnotes: "Notes de bas de page" };
    const text = (await pagesOfPdf(await exported(running.ann, draft, { format: ":pdf", words }))).join("\n");
    expect(text).toContain("words.[1]");
    expect(text).toContain("Notes de bas de page\n[1] The note.");
  });

  test("a line that only looks like the definition of a link stays", () => {
    const source =
      "[Ann]: Yes.\n\n[Ann]: No.\n\n* * *\n\nSee [this][a].\n\n[a]: https://a.example\n[b]: https://b.example";
    const { paragraphs, unprinted } = readMarkdown(source);
    expect(shown(paragraphs)).toEqual([
      "general: [Ann]: Yes.",
      "general: [Ann]: No.",
      "general center: * * *",
      "general: See link<this>.",
    ]);
    expect(unprinted).toContain("[B]: https://b.example");
  });

  test.each([
    ["our own underlines", "*So* she _runs_.", ["general: i<So> she u<runs>."]],
    ["others' may set italics", "__So__ she _runs_.", ["general: b<So> she i<runs>."]],
    ["others' may set italics", "*So* she\n_runs_.", ["general: i<So> she i<runs>."]],
    [
      "a title",
      "---\ntitle: 'Low Water'\n---\n# Low water\n\nTides.",
      ["title: Low water", "general: Tides."],
    ],
    ["a title", "---\ntitle: Tides\n---\n# Low water", ["heading-1: Low water"]],
    ["a dash far to the right", `${" ".repeat(404)}- x`, [`general: ${" ".repeat(400)}- x`]],
    [
      "numbers and stars between chapters",
      "1.\n\nRain.\n\n          *\n\nFog.\n\n          2.\n\nSun.\n\n- ",
      ["general: 1.", "general: Rain.", "general: *", "general: Fog.", "general: 2.", "general: Sun."],
    ],
    [
      "steps that hold more than a text",
      "1. Mix.\n\n   Well.\n\n2. Bake.\n3. Eat.\n\n- One\n\n1. Wash.<br>Well.\n1. Dry.\n\n- Two\n\n1. ![Pie](a.png)\n2. Cut. ![Tart](b.png) Rest.\n\n- Three\n\n1.\n2. x\n   - z\n3. y",
      [
        ...["list-numbered: Mix.", "general: Well.", "general: 2. Bake.", "general: 3. Eat.", "list: One"],
        ...["list-numbered: Wash. Well.", "list-numbered: Dry.", "list: Two"],
        ...["image: Pie", "general: 2. Cut.", "image: Tart", "general: Rest.", "list: Three"],
        ...["list-numbered: x", "list 1: z", "list-numbered: y"],
      ],
    ],
    [
      "formulas",
      String.raw`*Let* $\{a*b*c\}$ cost \$5 or $6. $$ x \\ y $$ $\hat{x}_i + \hat{y}_{i}$ and $x^* + y^*$`,
      [
        String.raw`general: i<Let> $\{a*b*c\}$ cost $5 or $6. $$ x \\ y $$ $\hat{x}_i + \hat{y}_{i}$ and $x^* + y^*$`,
      ],
    ],
  ])("Markdown with %s comes in as it is meant: %j", (_, source, expected) => {
    expect(shown(readMarkdown(source).paragraphs)).toEqual(expected);
  });

  test("a long footnote stays together", () => {
    const source = "One[^a] two.\n\n[^a]: First.\n\n    Second.\n\tThird.\n\nThree.";
    const { paragraphs, footnotes } = readMarkdown(source);
    expect(shown(paragraphs)).toEqual(["general: Onefootnote<*> two.", "general: Three."]);
    expect(shown(footnotes ?? [])).toEqual(["footnote: First. Second. Third."]);
  });

  test("a footnote that only another one or code names isn't lost", () => {
    const source = "One[^a] `[^c]`.\n\n[^a]: See.[^b]\n[^b]: *Two*.\n[^c]: Three.";
    const { footnotes, unprinted } = readMarkdown(source);
    expect(shown(footnotes ?? [])).toEqual(["footnote: See.[^b]"]);
    expect(unprinted?.filter(Boolean)).toEqual(["[^b]: *Two*.", "[^c]: Three."]);
  });

  test("a table's row is a line, and nothing behind deep quotes is lost", () => {
    const source = `| Name | Age |\n|---|---|\n| *Ann* | 41 |\n\n${"> ".repeat(60)}deep\n\nAfter <!-- hidden -->this<br>break\n\n1986. A year.`;
    const { paragraphs, unprinted } = readMarkdown(source);
    expect(unprinted?.join("")).toContain("hidden");
    expect(shown(paragraphs)).toEqual([
      "general: Name | Age",
      "general: i<Ann> | 41",
      "quote: deep",
      "general: After this",
      "general: break",
      "general: 1986. A year.",
    ]);
  });

  test("a screenplay gives headings and text", async () => {
    const read = await imported(running.ann, "a.fountain", "INT. HALL - DAY\n\nANN\nHello.");
    expect(shown(orderParagraphs(read))).toEqual([
      "title: a",
      "heading-2: INT. HALL - DAY",
      "general: ANN",
      "general: Hello.",
    ]);
  });
});
