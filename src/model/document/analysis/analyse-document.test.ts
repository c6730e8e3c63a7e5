import { dict, keys, lookup, put, remove, values } from "@model/data";
import { describe, expect, test } from "vitest";
import { makeDocument, makeScript, SeededRandom } from "../fixtures";
import { difference } from "../fixtures/difference";
import { newParagraph } from "../new-paragraph";
import type { Document, Paragraph } from "../paragraph";
import { type AnalysisOptions, analyseDocument, type HoldsDraft } from "./analyse-document";
import { tempSceneNumbersOf } from "./analysis-readers";
import { mergeAnalysis } from "./merge-analysis";

const longText = "The quick brown fox jumps over the lazy dog. ";

/** One random edit of a document's main order. */
function edit(document: Document, random: SeededRandom, kinds: readonly Paragraph["kind"][]): Document {
  const order = [...document["paragraph-order"]];
  const at = random.between(0, Math.max(0, order.length - 1));
  const id = order[at];
  const paragraph = lookup(document.paragraphs, id ?? "");
  const choice = random.between(0, 12);
  if (!paragraph || choice < 3) {
    const added = Array.from({ length: choice === 0 ? random.between(1, 90) : 1 }, () =>
      newParagraph(random.pick(kinds), {
        "force-id": random.id(),
        content: { t: longText.repeat(random.between(0, 9)) },
      }),
    );
    order.splice(at, 0, ...added.map((one) => one.id));
    return {
      ...document,
      paragraphs: added.reduce((all, one) => put(all, one.id, one), document.paragraphs),
      "paragraph-order": order,
    };
  }
  if (choice < 5) {
    const gone = order.splice(at, choice === 3 ? random.between(1, 150) : 1);
    return { ...document, paragraphs: remove(document.paragraphs, ...gone), "paragraph-order": order };
  }
  if (choice === 5) {
    order.splice(random.between(0, order.length - 1), 0, ...order.splice(at, random.between(1, 20)));
    return { ...document, "paragraph-order": order };
  }
  if (choice > 9) {
    const beat = random.pick(document.outline?.beats ?? ["a", "b", "c"]);
    const fields = random.pick<Partial<Paragraph>>([
      { "beat-id": beat },
      { "beat-id": beat, kind: kinds[kinds.length - 2]! },
      { "beat-id": null },
      { "scene-number": { base: at } },
      { "locked-page": { base: at } },
      { ins: true },
      { format: { "page-break?": true } },
    ]);
    const production = { "page-lock-level": random.between(0, 3) };
    return {
      ...document,
      production,
      paragraphs: put(document.paragraphs, id!, { ...paragraph, ...fields }),
    };
  }
  const changed: Paragraph =
    choice === 6
      ? { ...paragraph, kind: random.pick(kinds) }
      : {
          ...paragraph,
          content: {
            t:
              longText.slice(0, random.between(0, 44)) +
              (paragraph.content?.t ?? "").slice(random.between(0, 60)),
          },
        };
  return { ...document, paragraphs: put(document.paragraphs, paragraph.id, changed) };
}

const screenplayKinds = [
  ":start-act",
  ":end-act",
  ":action",
  ":character",
  ":dialogue",
  ":parens",
  ":scene",
  ":transition",
] as const;
const documentKinds = [
  ":general",
  ":heading-1",
  ":heading-2",
  ":heading-3",
  ":list-numbered",
  ":list-check",
] as const;

describe("an analysis after edits is the one from nothing", () => {
  const check = (
    name: string,
    seed: number,
    start: HoldsDraft,
    kinds: readonly Paragraph["kind"][],
    options: AnalysisOptions,
  ) => {
    const random = new SeededRandom(seed + 1000);
    let state = start;
    let analysis = mergeAnalysis(null, analyseDocument(state, options));
    for (let step = 0; step < 60; step++) {
      state = { ...state, document: edit(state.document!, random, kinds) };
      const delta = analyseDocument(state, { ...options, "cached-result": analysis });
      analysis = mergeAnalysis(analysis, delta);
      const cold = mergeAnalysis(null, analyseDocument(state, options));
      expect(difference(analysis, cold), `${name}, seed ${seed}, step ${step}`).toBeUndefined();
    }
    const again = analyseDocument(state, { ...options, "cached-result": analysis });
    expect(again).toEqual({});
  };
  test.each([1, 3, 4, 20])("screenplay, seed %i", (seed) => {
    check("screenplay", seed, makeScript({ seed, pages: 15 }), screenplayKinds, {
      app: "kestranepro",
      "analyzer?": true,
      "temp-scene-numbers?": true,
    });
  });
  test.each([1, 2, 3])("document, seed %i", (seed) => {
    const made = makeDocument({ seed, pages: 15 });
    const document = { ...made.document, format: { "no-page-breaks?": true } };
    check("document", seed, { ...made, document }, documentKinds, { app: "plumetta" });
  });
});

test("numbers for scenes that have none come, change and go with their settings", () => {
  const { document } = makeScript({ pages: 3 });
  const withNumbers = (prefix: string): HoldsDraft => ({
    document: {
      ...document,
      format: { elements: dict([[":scene", { numbers: { prefix, "min-digits": 3 } }]]) },
    },
  });
  let analysis = mergeAnalysis(
    null,
    analyseDocument({ document }, { app: "kestranepro", "analyzer?": true }),
  );
  const firstAfter = (state: HoldsDraft, isShown: boolean) => {
    const options = { app: "kestranepro", "analyzer?": true, "temp-scene-numbers?": isShown } as const;
    analysis = mergeAnalysis(analysis, analyseDocument(state, { ...options, "cached-result": analysis }));
    return [...values(tempSceneNumbersOf(analysis))][0];
  };
  expect(firstAfter({ document }, false)).toBeUndefined();
  expect(firstAfter({ document }, true)).toEqual({ base: 1 });
  expect(firstAfter(withNumbers("S"), true)).toEqual({ base: 1, prefix: "S", "min-digits": 3 });
  expect(firstAfter(withNumbers("T"), true)).toMatchObject({ prefix: "T" });
  expect(firstAfter(withNumbers("T"), false)).toBeUndefined();
});

test("a character has the spelling that most cues have, also while one of them is being written", () => {
  const cues = ["İlker", "İlker", "Ilker", "Ilker", ""].map((t) =>
    newParagraph(":character", { content: { t } }),
  );
  let document: Document = {
    paragraphs: dict(cues.map((cue) => [cue.id, cue])),
    "paragraph-order": cues.map(({ id }) => id),
  };
  let analysis = mergeAnalysis(null, analyseDocument({ document }));
  const namesWith = (t: string) => {
    const cue = { ...cues.at(-1)!, content: { t } };
    document = { ...document, paragraphs: put(document.paragraphs, cue.id, cue) };
    analysis = mergeAnalysis(analysis, analyseDocument({ document }, { "cached-result": analysis }));
    return [...keys(analysis.characters)];
  };
  const usual = "İlker".toLowerCase();
  expect(["Ilke", "Ilker", "Ilker x", "İlker"].map(namesWith)).toEqual([
    [usual, "ilke"],
    ["ilker"],
    [usual, "ilker x"],
    [usual],
  ]);
});
