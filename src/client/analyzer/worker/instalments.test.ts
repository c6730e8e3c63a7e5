/*
 * Edits a long script twelve times and keeps two analyses of it: one takes each delta in one go,
 * the other takes the same delta split by inInstalments, with every part encoded and decoded on
 * the way. After each edit the two must agree, and at the end the split one must also equal an
 * analysis made from scratch, so that a mistake both share would show as well.
 */
import { decode, encode, equal, put, values } from "@model/data";
import { analyseDocument } from "@model/document/analysis/analyse-document";
import type { AnalysisDelta } from "@model/document/analysis/analysis";
import { mergeAnalysis } from "@model/document/analysis/merge-analysis";
import { makeScript, SeededRandom } from "@model/document/fixtures";
import { difference } from "@model/document/fixtures/difference";
import { newParagraph } from "@model/document/new-paragraph";
import { expect, test } from "vitest";
import { inInstalments } from "./instalments";

// Safe: what is written is read again.
const received = (delta: AnalysisDelta) => decode(encode(delta)) as AnalysisDelta;

test("page breaks that shift through a long script arrive in parts that add up", () => {
  const random = new SeededRandom(7);
  let state = makeScript({ paragraphs: 3000 });
  const first = analyseDocument(state);
  let whole = mergeAnalysis(null, first);
  let told = mergeAnalysis(null, received(first));
  let most = 0;
  for (let step = 0; step < 12; step++) {
    const { paragraphs, "paragraph-order": order } = state.document;
    const added = newParagraph(":scene", { content: { t: "word ".repeat(random.between(0, 200)) } });
    // Whole sections go at times, and the second removal lies far behind the first change.
    const edited = order
      .toSpliced(random.between(0, 500), step % 5 ? 1 : 90, added.id)
      .toSpliced(2000, step % 3);
    // Paragraphs cut from the order stay in the dictionary, so a removal shows in the order alone.
    const document = {
      ...state.document,
      paragraphs: put(paragraphs, added.id, added),
      "paragraph-order": edited,
    };
    state = { ...state, document };
    const changes = analyseDocument(state, { "cached-result": whole });
    whole = mergeAnalysis(whole, changes);
    const moved = Array.from(values(changes.paragraphs)).filter((record) => record && "section" in record);
    expect(moved.length, "paragraphs that change their section").toBeLessThan(200);
    const parts = inInstalments(changes, whole);
    most = Math.max(most, parts.length);
    for (const part of parts) told = mergeAnalysis(told, received(part));
    // Gathers the keys that differ, so that a failure names them instead of printing two whole
    // analyses.
    const differing = Object.entries(whole).filter(([key, value]) => !equal(value, Reflect.get(told, key)));
    expect(
      differing.map(([key]) => key),
      `step ${step}`,
    ).toEqual([]);
  }
  // Without this the test would also pass if every delta came back unsplit.
  expect(most).toBeGreaterThan(5);
  const cold = mergeAnalysis(null, analyseDocument(state));
  expect(difference(told, cold)).toBeUndefined();
});
