import { dict, lookup, setIn } from "@model/data";
import { pageBreaks } from "@model/document/analysis/analysis-readers";
import { makeScript } from "@model/document/fixtures";
import { marked } from "@model/document/fixtures/marked";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, mainOrder, orderParagraphs } from "@model/document/paragraph";
import { makeDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { parseNumberText } from "@model/document/screenplay/scene-number";
import type { ExportRequest } from "@model/files/export-form";
import { documentOf, line } from "@model/files/test-script";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { lockPages } from "@model/production/page-locks";
import { expect, test } from "vitest";
import { layOutPages } from "./lay-out-pages";
import { printScript, type ScriptToPrint } from "./print-script";
import { CHAR, LINE, type Sheet } from "./sheets";

const app = "kestranepro";
const now = new Date("2026-03-04T23:30:00Z");

const textsOf = (sheet: Sheet): string[] =>
  sheet.flatMap((item) => (item.kind === "line" ? item.runs.map(({ text }) => text).join("") || [] : []));

const printed = (document: Document, settings: ExportRequest = {}, more: Partial<ScriptToPrint> = {}) =>
  printScript({ app, now, document, settings, "revision-name": {}, script: {}, ...more }).sheets.map(textsOf);

const filler = (count: number) => Array.from({ length: count }, (_, k) => line(":action", `Filler ${k}.`));
const speech = (sentences: number) =>
  Array.from({ length: sentences }, (_, k) => `This is my sentence ${k}, all said.`).join(" ");

test.each([
  ["as it is", {}],
  ["on A4", { page: { type: ":a4", lines: 58 } }],
  [
    "double-spaced",
    {
      elements: dict([
        [":dialogue", { "line-height": 2 }],
        [":action", { "line-height": 2 }],
      ]),
    },
  ],
])("a script %s has the pages of the analysis, and no row leaves its text area", (_, format) => {
  const script = makeScript({ pages: 40 }).document;
  const long = line(":action", speech(200));
  const paragraphs = setIn(script, [":paragraphs", long.id], long);
  const document = setIn(
    { ...paragraphs, "paragraph-order": [...script["paragraph-order"], long.id] },
    [":format"],
    format,
  );
  const { pages, analysis, paper } = layOutPages(document, app, {});
  expect(pages.map(({ rows }) => rows[0]?.paragraph.id)).toEqual(pageBreaks(analysis));
  const rows = pages.flatMap((page) => page.rows);
  expect(rows.length).toBe(
    document["paragraph-order"].flatMap((id) => lookup(analysis.lines, id) ?? []).length,
  );
  expect(rows.filter(({ y }) => y + LINE > paper.bottom)).toEqual([]);
});

test("a speech and a long dual dialogue go on over the break", () => {
  const [first, second] = printed(
    documentOf([...filler(23), line(":character", "Nora"), line(":dialogue", speech(12))]),
  );
  expect(first?.at(-1)).toBe("(MORE)");
  expect(second?.slice(0, 2)).toEqual(["2.", "NORA (CONT'D)"]);

  const columns = {
    character: { t: "A" },
    "right-character": { t: "B" },
    "right-content": { t: speech(70) },
  };
  const words = printed(documentOf([...filler(5), line(":dual", speech(90), columns)]))
    .flat()
    .join(" ");
  expect(words.match(/sentence/g)).toHaveLength(160);
});

test("a dual dialogue that was made while a translation showed is in the print of that with both speeches", () => {
  const dual = line(":dual", "Stay.", {
    "right-content": { t: "No." },
    translations: dict([["fr", { t: "" }]]),
  });
  const [page] = printed(documentOf([dual]), { "translation-id": "fr" });
  expect(page).toEqual(expect.arrayContaining(["Stay.", "No."]));
});

test("a dual dialogue whose speeches were translated before is printed in the translation", () => {
  const said = (kind: ":character" | ":dialogue", t: string, fr: string) =>
    line(kind, t, { translations: dict([["fr", { t: fr }]]) });
  const [dual] = makeDualDialogue([
    said(":character", "THE DOCTOR", "LE DOCTEUR"),
    said(":dialogue", "Stay.", "Reste."),
    said(":character", "MARA", ""),
    said(":dialogue", "No.", "Non."),
  ])!;
  const [page] = printed(documentOf([dual]), { "translation-id": "fr" });
  expect(page).toEqual(expect.arrayContaining(["LE DOCTEUR", "MARA", "Reste.", "Non."]));
});

test("in Hebrew and Arabic indents count from the right, with what stands in them", () => {
  const fromRight = (document: Document, own: string) =>
    printScript({ app: own, document, now, "revision-name": {}, script: {}, settings: {} }).sheets.flatMap(
      (sheet) =>
        sheet.flatMap((item) =>
          item.kind === "line" ? [[item.runs[0]?.text, Math.round((540 - item.x - item.width) / CHAR)]] : [],
        ),
    );
  const dual = line(":dual", "לא.", { character: { t: "דוד" } });
  const speeches = [line(":character", "שרה"), line(":dialogue", "מה שלומך? ".repeat(250)), dual];
  const places = new Map(fromRight(documentOf(speeches), app) as [string, number][]);
  expect(["שרה", "(MORE)", "שרה (CONT'D)"].map((text) => places.get(text))).toEqual([20, 20, 20]);
  expect(places.get("דוד")).toBe(places.get("לא.")! + 8);
  const list = [newParagraph(":list-numbered", { content: { t: "أولا" }, "indent-level": 1 })];
  expect(fromRight(documentOf(list), "plumetta")).toEqual([
    ["1.", 3],
    ["أولا", 6],
  ]);
});

test("the left contact of a title page is on the left in Hebrew, too, and never runs over the other one", () => {
  const script = { info: { "title-page": { "contact-left": { t: "שרה כהן" }, contact: { t: "דוד לוי" } } } };
  const settings = { "title-page?": true };
  const document = documentOf(filler(1));
  const print = printScript({ app, document, now, "revision-name": {}, script, settings });
  const [left, right] = print.sheets[0]!.slice(-2);
  expect(left!.x + left!.width).toBeLessThan(print.paper.width / 2);
  expect(right).toMatchObject({ align: ":right", runs: [{ text: "דוד לוי" }] });
});

test("marks stay on their words when capitals are longer", () => {
  const document = documentOf([line(":scene", marked("Straße x", [7, 8, { b: true }]))]);
  expect(layOutPages(document, app, {}).pages[0]?.rows[0]?.items).toMatchObject([
    {
      runs: [
        { text: "STRASSE ", bold: false },
        { text: "X", bold: true },
      ],
    },
  ]);
});

test("a range keeps its labels; templates are replaced once, and the last page has its footer", () => {
  const footer = { left: { t: "{{ script.title }} {{ current-date }} {{ open" } };
  const script = { title: "Tom & {{ pg }}", info: { page: { footer } } };
  const range = {
    "export-area": "pages",
    "pages-from": 2,
    "pages-to": 3,
    "utc-offset": 60,
    locale: "fr",
  } as const;
  const sheets = printed(documentOf(filler(81)), range, { script });
  expect(sheets.map((texts) => texts[0])).toEqual(["2.", "3."]);
  expect(sheets[1]?.at(-1)).toBe("Tom & {{ pg }} 5 mars 2026 {{ open");
});

test("the scene that begins behind the last transition prints neither a page nor its number", () => {
  const begun = line(":scene", "", { "scene-number": parseNumberText("2") });
  const document = documentOf([...filler(26), line(":transition", "FADE OUT."), begun]);
  const sheets = printed(document, { "scene-numbers?": true });
  expect(sheets.map((texts) => texts.at(-1))).toEqual(["FADE OUT."]);

  const alternate = line(":scene", "INT. ATTIC");
  const planned = documentOf([...filler(1), { ...begun, alts: [alternate.id] }]);
  const withAlternate = setIn(planned, [":paragraphs", alternate.id], alternate);
  expect(printed(withAlternate, { "include-alts?": true }).flat()).toContain("INT. ATTIC");
});

test("a last scene without words is printed for the sign of what was deleted there, and for its comments", () => {
  const lines = filler(27);
  const scene = line(":scene", "");
  const document = documentOf([...lines, scene]);
  const base = documentOf([...lines, { ...scene, content: { t: "INT. CELLAR" } }]);
  const marked = documentOf([...lines, { ...scene, "edited?": true }]);
  const revisions = { "export-area": "revisions", "revision-indicators?": true } as const;
  expect(printed(document, revisions, { base, marked })).toEqual([["2.", "*"]]);

  const messages = [{ author: "Ines", date: now, text: "An epilogue?" }];
  const threads = [{ id: "c", "paragraph-id": scene.id, quote: "", tags: [], messages }];
  expect(printed(document, { "comments?": true }, { threads })[1]).toEqual(["2.", "[1]"]);
});

test("of revised pages also those that text was only moved to say so", () => {
  const lines = filler(50);
  const script = {
    info: { page: { "first-header-page": 0, header: { left: { t: "{{ collated-revision }}" } } } },
  };
  const base = documentOf(lines);
  const document = documentOf(lines.toSpliced(3, 1));
  const sheets = printed(document, { "export-area": "revisions" }, { base, script });
  expect(sheets.map((texts) => texts[0])).toEqual(["Blue Rev.", "Blue Rev."]);
});

test("a locked page is revised when only its number or a sign that a speech goes on has changed, too", () => {
  const loose = documentOf([
    ...filler(23),
    line(":character", "Nora"),
    line(":dialogue", speech(12)),
    ...filler(90),
  ]);
  const after = (document: Document, operations: readonly DocumentOperation[]) =>
    applyDocumentOperations({ document }, operations).document;
  const locking = lockPages({ document: loose });
  const base = after(loose, locking.status === ":locked" ? locking.operations : []);
  const lines = orderParagraphs({ document: base });
  const third = lines.filter((each) => each["locked-page"]?.base === 2);
  const spokenOn = lines.filter(({ kind }) => kind === ":dialogue").slice(1);
  const cue = { "paragraph-id": lines[23]!.id, change: [{ p: 0, i: "Elea" }] };
  const revised = (edit: DocumentOperation) =>
    printed(after(base, [edit]), { "export-area": "revisions" }, { base }).map(([number]) => number);
  const without = (paragraphs: typeof lines) =>
    revised([":remove-paragraphs-after", { path: mainOrder, paragraphs }]);
  expect(without(third)).toEqual(["2-3."]);
  expect(without(spokenOn)).toEqual(["1.", "2."]);
  expect(revised([":change-content", cue])).toEqual(["1.", "2."]);
});

test("sides keep every page with a line of the character's scenes, and blank the rest", () => {
  const document = documentOf([
    line(":scene", "INT. OTHER - DAY"),
    ...filler(48),
    line(":scene", "INT. HERS - DAY", { "scene-number": parseNumberText("2") }),
    line(":character", "Nora"),
    line(":dialogue", speech(14)),
    line(":end-act", "END OF ACT ONE"),
    line(":start-act", "ACT TWO"),
    line(":transition", "FADE IN:"),
    line(":scene", "INT. OTHER - NIGHT"),
    ...filler(60),
  ]);
  const sheets = printed(document, { "export-area": "sides", character: "nora", "scene-numbers?": true });
  expect(sheets.map((texts) => texts.slice(0, 2))).toEqual([
    ["NORA 2.", "2"],
    ["NORA 3.", "NORA (CONT'D)"],
  ]);
  expect(sheets.flat().join(" ")).not.toMatch(/Filler|OTHER/);
  expect(() => printed(document, { "export-area": "sides", character: "ivo" })).toThrow(
    "There are no pages to export",
  );
});

test("comments get numbers in the margin and their threads after the last page", () => {
  const paragraphs = filler(30);
  const messages = [{ author: "Ines", date: now, text: "Cut this?" }];
  const threads = [{ id: "c", "paragraph-id": paragraphs[28]!.id, quote: "Filler", tags: [], messages }];
  const sheets = printed(documentOf(paragraphs), { "comments?": true }, { threads });
  expect(sheets[1]).toEqual(["2.", "Filler 27.", "Filler 28.", "Filler 29.", "[1]"]);
  expect(sheets[2]).toEqual(expect.arrayContaining(["[1]  Page 2", "Cut this?"]));
});

test("a page names the revision that has changed it as that is called now, and the day when it was filed", () => {
  const header = { left: { t: "{{ collated-revision-with-date }}" } };
  const revisions = dict([["b", { id: "b", label: "Blue 2", color: "blue" }]]);
  const script = { info: { page: { "first-header-page": 0, header }, production: { revisions } } };
  const filed = {
    "revision-color": "pink",
    "revision-id": "b",
    "taken-at": new Date("2026-03-01T12:00:00Z"),
  };
  const [page] = printed(documentOf(filler(1)), {}, { script, "page-revisions": new Map([[0, filed]]) });
  expect(page).toContain("Blue 2 Rev. (03/01/2026)");
});
