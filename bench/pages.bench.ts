import { lookup, put } from "../src/data";
import { analyseDocument, type HoldsDraft } from "../src/document/analyse-document";
import type { Analysis } from "../src/document/analysis";
import { makeDocument, makeScript } from "../src/document/fixtures";
import { mergeAnalysis } from "../src/document/merge-analysis";
import { newParagraph } from "../src/document/new-paragraph";
import type { Document } from "../src/document/paragraph";
import { measure } from "./measure";

const edits: Readonly<Record<string, (document: Document, index: number) => Document>> = {
  "a letter typed": (document, index) => {
    const order = document["paragraph-order"];
    const paragraph = lookup(document.paragraphs, order[(index * 7919) % order.length]!)!;
    const content = { t: `${paragraph.content?.t ?? ""}x` };
    return { ...document, paragraphs: put(document.paragraphs, paragraph.id, { ...paragraph, content }) };
  },
  "a paragraph added": (document, index) => {
    const at = (index * 7919) % document["paragraph-order"].length;
    const kind = lookup(document.paragraphs, document["paragraph-order"][at]!)!.kind;
    const added = newParagraph(kind === ":scene" ? ":action" : kind === ":image" ? ":general" : kind, {
      content: { t: "He waits." },
    });
    return {
      ...document,
      paragraphs: put(document.paragraphs, added.id, added),
      "paragraph-order": document["paragraph-order"].toSpliced(at, 0, added.id),
    };
  },
};

// Aims: 2,500 paragraphs from nothing under 100 ms; after one edit under 5 ms at any length.
const cases = [
  ["screenplay", makeScript, { app: "kestranepro", "analyzer?": true }],
  ["document", makeDocument, { app: "plumetta", "analyzer?": true }],
] as const;

for (const [name, make, options] of cases) {
  for (const count of [2_500, 30_000]) {
    const made = make({ paragraphs: count });
    const noPages = name === "document" ? { format: { "no-page-breaks?": true } } : {};
    const start: HoldsDraft = { ...made, document: { ...made.document, ...noPages } };
    let analysis: Analysis = mergeAnalysis(null, analyseDocument(start, options));
    console.log(`  ${name}, ${count} paragraphs, ${(analysis.pages ?? 0) + 1} pages`);
    measure("  lines and pages from nothing", () => analyseDocument(start, options), { ms: 600 });
    for (const [edit, change] of Object.entries(edits)) {
      let state = start;
      analysis = mergeAnalysis(null, analyseDocument(state, options));
      measure(`  again after ${edit}`, (index) => {
        state = { ...state, document: change(state.document!, index) };
        analysis = mergeAnalysis(analysis, analyseDocument(state, { ...options, "cached-result": analysis }));
      });
    }
  }
}
