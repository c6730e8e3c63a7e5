import { type Keyword, lookup, put } from "@model/data";
import { analyseDocument, type HoldsDraft } from "@model/document/analysis/analyse-document";
import { mergeAnalysis } from "@model/document/analysis/merge-analysis";
import { makeDocument, makeScript } from "@model/document/fixtures";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document } from "@model/document/paragraph";
import { measure, report } from "./measure";

type Edit = (document: Document, at: number) => Document;

const appending =
  (text: string): Edit =>
  (document, at) => {
    const paragraph = lookup(document.paragraphs, document["paragraph-order"][at]!)!;
    const content = { ...paragraph.content, t: (paragraph.content?.t ?? "") + text };
    return { ...document, paragraphs: put(document.paragraphs, paragraph.id, { ...paragraph, content }) };
  };

const adding =
  (kindBefore: (next: Keyword) => Keyword): Edit =>
  (document, at) => {
    const order = document["paragraph-order"];
    const kind = kindBefore(lookup(document.paragraphs, order[at]!)!.kind);
    const added = newParagraph(kind, { content: { t: "He waits." } });
    return {
      ...document,
      paragraphs: put(document.paragraphs, added.id, added),
      "paragraph-order": order.toSpliced(at, 0, added.id),
    };
  };

const editsWith = (heading: Keyword): Readonly<Record<string, Edit>> => ({
  "a letter typed": appending("x"),
  "a line added": appending("\nHe waits."),
  "a paragraph added": adding((next) =>
    next === ":scene" ? ":action" : next === ":image" ? ":general" : next,
  ),
  "a heading added": adding(() => heading),
});

// The same edits on every machine and at every length; the first ones only warm up.
const [WARMING, EDITS] = [100, 400];

// Aims: 2,500 paragraphs from nothing under 100 ms; after one edit under 5 ms at any length. The slowest
// edits of a screenplay are those that shift the page breaks after them, and take as long as that goes on.
const cases = [
  ["screenplay", makeScript, { app: "kestranepro", "analyzer?": true }],
  ["document", makeDocument, { app: "plumetta", "analyzer?": true }],
] as const;

for (const [name, make, options] of cases) {
  for (const count of [2_500, 30_000]) {
    const made = make({ paragraphs: count });
    const noPages = name === "document" ? { format: { "no-page-breaks?": true } } : {};
    const start: HoldsDraft = { ...made, document: { ...made.document, ...noPages } };
    const first = mergeAnalysis(null, analyseDocument(start, options));
    console.log(`  ${name}, ${count} paragraphs, ${(first.pages ?? 0) + 1} pages`);
    measure("  lines and pages from nothing", () => analyseDocument(start, options), { ms: 600 });
    for (const [edit, change] of Object.entries(editsWith(name === "document" ? ":heading-2" : ":scene"))) {
      let [state, analysis] = [start, first];
      const times: number[] = [];
      for (let index = 0; index < EDITS; index++) {
        state = { ...state, document: change(state.document!, (index * 7919) % count) };
        const began = performance.now();
        analysis = mergeAnalysis(analysis, analyseDocument(state, { ...options, "cached-result": analysis }));
        times.push(performance.now() - began);
      }
      report(`  again after ${edit}`, times.slice(WARMING));
    }
  }
}
