/*
 * Checks that page numbers and lengths in the exported outline equal those of the navigation list.
 * It lays out a script of three scenes under two beats, reads the expected labels from the
 * analysis and compares them with the facts of `outlineData`.
 */
import { dictById } from "@model/data";
import { navigationItems } from "@model/document/analysis/analysis-readers";
import { newParagraph } from "@model/document/new-paragraph";
import { pageEighthsLabel } from "@model/document/screenplay/page-eighths";
import { printAnalysis } from "@model/print/lay-out-pages";
import { expect, test } from "vitest";
import { outlineData, outlinePresets } from "./outline-data";
import { documentOf, line } from "./test-script";

test("a beat and a scene are as long as the contents beside the script say", () => {
  const [alone, split] = [newParagraph(":outline/beat"), newParagraph(":outline/beat")];
  // INT. C names no beat and so falls under `split`, together with INT. B.
  const paragraphs = [
    line(":scene", "INT. A", { "beat-id": alone.id }),
    ...["One.", "Two.", "Three."].map((text) => line(":action", text)),
    line(":scene", "INT. B", { "beat-id": split.id }),
    line(":action", "word ".repeat(90)),
    line(":scene", "INT. C"),
    line(":action", "word ".repeat(190)),
  ];
  const document = documentOf(paragraphs, { outline: { beats: [alone.id, split.id] } });
  // The beats are added for lookup only; they aren't in the script's order.
  const source = { document: { ...document, paragraphs: dictById([...paragraphs, alone, split]) } };
  const analysis = printAnalysis(source.document, ":kestrane");
  const { beats } = outlinePresets[":treatment"];
  // The presets show no scenes, so these borrow the toggles of the beats.
  const { beats: shownBeats, scenes } = outlineData(
    { ...source, analysis, "page-settings": null },
    { "section-toggles": { beats, scenes: beats } },
    false,
  );
  const lengths = navigationItems(analysis).map(
    (item) => `Page 1, Length ${pageEighthsLabel(item["line-count"], { "ascii?": true })!.trim()}`,
  );
  // INT. A is its beat's only scene and shares its item, which leaves four items for two beats and
  // three scenes.
  const [first, both, second, third] = lengths;
  expect(shownBeats.map(({ facts }) => facts)).toEqual([[first], [both]]);
  expect(scenes.map(({ facts }) => facts)).toEqual([[first], [second], [third]]);
  expect(first).toBe("Page 1, Length 1/8");
});
