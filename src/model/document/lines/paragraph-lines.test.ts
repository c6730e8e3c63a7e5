import { expect, test } from "vitest";
import { formatForFlavor, paragraphFormat } from "../document-format";
import { newParagraph } from "../new-paragraph";
import { editorCharsPerLine, lineWidthChars } from "./paragraph-lines";

test.each([
  [":list", 4],
  [":list-numbered", 4],
  [":list-check", 4],
  [":title", 0],
  [":heading-2", 0],
] as const)("in a narrow window the lines of a %s on level %i end at the edge", (kind, level) => {
  const format = { ...formatForFlavor("plumetta"), "editor-info": { "max-chars": 38, "squish-ratio": 0.6 } };
  const paragraph = newParagraph(kind, { "indent-level": level });
  const { indent = 0 } = paragraphFormat(format, paragraph);
  const begin = Math.ceil(0.6 * indent) + level * indent * 0.6;
  const end = begin + lineWidthChars(editorCharsPerLine(paragraph, format), paragraph, format);
  expect(end).toBeLessThanOrEqual(38);
  expect(end).toBeGreaterThan(37);
});
