import { scriptPdf } from "@engines/pdf/script-pdf";
import type { Paragraph } from "@model/document/paragraph";
import { documentOf, line, shown } from "@model/files/test-script";
import type { FlavourId } from "@model/product/build";
import { expect, test } from "vitest";
import { readAnyFile } from "./read-any-file";

async function throughPdf(app: FlavourId, paragraphs: readonly Paragraph[]): Promise<readonly Paragraph[]> {
  const source = {
    app,
    now: new Date(),
    "revision-name": {},
    script: {},
    settings: {},
    document: documentOf(paragraphs),
  };
  const { bytes } = await scriptPdf(source, async () => undefined);
  return (await readAnyFile("a.pdf", bytes, app === "plumetta")).paragraphs;
}

test("words from right to left come back from our PDF letter by letter", async () => {
  const paragraphs = [
    line(":scene", "INT. بيروت - DAY"),
    line(":action", "دانا 41 سال دارد. Ann (שירה) runs to بيروت today."),
    line(":character", "دانا"),
    line(":dialogue", "لا، السلام في كل مكان. كتاب آخر إلى أبي."),
    line(":dual", "Yes.", {
      character: { t: "דנה" },
      "right-character": { t: "ANN" },
      "right-content": { t: "No." },
    }),
  ];
  expect(shown(await throughPdf("kestranepro", paragraphs))).toEqual(shown(paragraphs));
});

test("acts come back from our PDF as acts", async () => {
  const paragraphs = [
    line(":start-act", "ACT ONE"),
    line(":scene", "INT. MILL - DAY"),
    line(":action", "Clocks."),
    line(":end-act", "END OF ACT ONE"),
    line(":start-act", "ACT TWO"),
    line(":scene", "EXT. SEA - DAY"),
  ];
  expect(shown(await throughPdf("kestranepro", paragraphs))).toEqual(shown(paragraphs));
});

test("a line that had room for the next word ends its paragraph", async () => {
  const verses = [
    "Roses are red,",
    "violets are blue,",
    `and the sea ${"goes on and on ".repeat(12)}here.`,
    "End",
  ];
  const paragraphs = verses.map((text) => line(":general", text));
  expect(shown(await throughPdf("plumetta", paragraphs))).toEqual(shown(paragraphs));
});

test("the space between two scenes comes back from our PDF", async () => {
  const paragraphs = Array.from({ length: 9 }, (_, index) =>
    line(
      ":general",
      `${"The sea goes on and on. ".repeat(index + 3)}`.trim(),
      index === 4 ? { format: { top: 2 } } : {},
    ),
  );
  const read = await throughPdf("plumetta", paragraphs);
  expect(read.map(({ format }) => format?.top)).toEqual(paragraphs.map(({ format }) => format?.top));
});

test("chapters and their sections come back from our PDF at their levels", async () => {
  const paragraphs = [
    line(":heading-1", "Tides"),
    line(":general", "The sea comes and goes."),
    line(":heading-2", "Ebb"),
    line(":general", "It goes, and leaves the boats behind."),
  ];
  expect(shown(await throughPdf("plumetta", paragraphs))).toEqual(shown(paragraphs));
});
