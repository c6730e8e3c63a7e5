import { dictById, lookup, put } from "@model/data";
import { richTextToMarkdown } from "@model/files/inline-writer";
import { documentToMarkdown } from "@model/files/markdown-writer";
import { expect, test } from "vitest";
import { analyseDocument } from "../analysis/analyse-document";
import { mergeAnalysis } from "../analysis/merge-analysis";
import { newParagraph } from "../new-paragraph";
import { type CitationItem, citationOf } from "./citations";

const source = (...names: string[]) => ({
  title: "Tides",
  author: names.map((family) => ({ family })),
  issued: { "date-parts": [[2020, 3]] },
});
const pair = { csljson: source("Ash", "Birch"), locator: "4-7" };

const part = { title: "Mud", "container-title": "Coasts" };
const smith = (given: string) => ({ family: "Smith", given });
const smiths = [
  { csljson: { ...source(), author: [smith("Ann")] } },
  { csljson: { ...source(), author: [smith("Zoe"), { family: "Ash" }] } },
  { csljson: source("Ash") },
];

test.each<[string | undefined, CitationItem[], string]>([
  [undefined, [pair], "(Ash & Birch, 2020, pp. 4–7)"],
  [":chicago", [pair], "(Ash and Birch 2020, 4–7)"],
  [":mla", [pair], "(Ash and Birch 4–7)"],
  [
    ":apa",
    [{ csljson: source("A", "B", "C") }, { csljson: { title: "Tides" } }],
    "(A et al., 2020; *Tides*, n.d.)",
  ],
  [":apa", [{ csljson: part }], "(“Mud,” n.d.)"],
  [":chicago", [{ csljson: part, locator: "5" }], "(“Mud,” n.d., 5)"],
  [":mla", [{ csljson: part, locator: "5" }], "(“Mud” 5)"],
  [undefined, [{ csljson: source("Ash"), locator: "xii-xv" }], "(Ash, 2020, pp. xii–xv)"],
  [undefined, [{ csljson: source("Ash"), locator: "chap. 3" }], "(Ash, 2020, chap. 3)"],
  [":mla", [{ csljson: source("Ash"), locator: "p. 3" }], "(Ash 3)"],
  [
    undefined,
    ["Sea Tides", "Sea tides."].map((title) => ({ csljson: { ...source("Ash"), title } })),
    "(Ash, 2020; Ash, 2020)",
  ],
  [":apa", smiths, "(A. Smith, 2020; Z. Smith & Ash, 2020; Ash, 2020)"],
  [":mla", [...smiths, { csljson: part }], "(A. Smith; Z. Smith and Ash; Ash; “Mud”)"],
  [
    ":mla",
    [{ csljson: source("Ash"), prefix: "see", label: "chapter", locator: "2", suffix: ", end" }],
    "(see Ash, chap. 2, end)",
  ],
])("a citation in the style %s", (style, items, text) => {
  expect(richTextToMarkdown(citationOf(items, style), {}, String)).toBe(text);
});

test("lines follow a cited source, and one that can't be read leaves its marker", () => {
  const cited = newParagraph(":general", { metadata: { csljson: source("Ash") } });
  const footnote = newParagraph(":footnote", { "paragraph-order": [cited.id] });
  const ms = [{ start: 3, end: 4, marks: { footnote: footnote.id } }];
  const text = newParagraph(":general", { content: { t: "So.*", ms } });
  const document = {
    paragraphs: dictById([text, footnote, cited]),
    "paragraph-order": [text.id],
    footnotes: [footnote.id],
  };
  const before = mergeAnalysis(null, analyseDocument({ document }));
  expect(lookup(before.lines, text.id)?.[0]).toContain("(Ash, 2020)");

  const broken = { ...cited, metadata: { csljson: { author: "Ash" } } };
  const failed: string[] = [];
  const changes = analyseDocument(
    { document: { ...document, paragraphs: put(document.paragraphs, cited.id, broken) } },
    { "cached-result": before, onCitationFailure: (id) => failed.push(id) },
  );
  expect(lookup(changes.lines, text.id)).toEqual(["So.*"]);
  expect(failed).toEqual([footnote.id]);
});

test("works of one author and year are told apart in all of the text, and in its references", () => {
  const works = ["Ebb", "Flow"].map((title) => ({ ...source("Ash"), title }));
  const records = works.map((csljson) => newParagraph(":reference", { metadata: { csljson } }));
  const footnotes = records.map(({ id }) => newParagraph(":footnote", { "paragraph-order": [id] }));
  const lines = footnotes.map(({ id }) =>
    newParagraph(":general", { content: { t: "*", ms: [{ start: 0, end: 1, marks: { footnote: id } }] } }),
  );
  const document = {
    paragraphs: dictById([...records, ...footnotes, ...lines]),
    "paragraph-order": lines.map(({ id }) => id),
    footnotes: footnotes.map(({ id }) => id),
  };
  const analysed = mergeAnalysis(null, analyseDocument({ document }));
  expect(lines.map(({ id }) => lookup(analysed.lines, id)?.[0])).toEqual(["(Ash, 2020a)", "(Ash, 2020b)"]);
  expect(documentToMarkdown({ document }, lines)).toMatch(
    /Ash. \(2020a\). \*Ebb\*.*Ash. \(2020b\). \*Flow\*./s,
  );

  // The footnote stays when its marker goes.
  const shorter = { ...document, "paragraph-order": [lines[0]!.id] };
  const changes = analyseDocument({ document: shorter }, { "cached-result": analysed });
  expect(lookup(changes.lines, lines[0]!.id)).toEqual(["(Ash, 2020)"]);
});
