// Shift+Enter begins a further line of a paragraph. Here it is a paragraph that follows without a space; elsewhere
// it is a line break.
import { equal, type Keyword } from "@model/data";
import type { Paragraph } from "./paragraph";
import { joinAllRichTexts } from "./rich-text";

/** Each line of a list or a heading is one of its own. */
const kindsOfLines: ReadonlySet<Keyword> = new Set([":general", ":quote"]);

const hasWords = ({ content }: Paragraph): boolean => Boolean(content?.t.trim());

export function isFurtherLine(previous: Paragraph | undefined, paragraph: Paragraph): boolean {
  const { "page-break?": startsPage, ...look } = paragraph.format ?? {};
  const { "page-break?": _, ...lookAbove } = previous?.format ?? {};
  if (look.top !== 0 || startsPage || previous?.kind !== paragraph.kind) return false;
  return (
    kindsOfLines.has(paragraph.kind) &&
    equal({ ...lookAbove, top: 0 }, look) &&
    hasWords(previous) &&
    hasWords(paragraph)
  );
}

/** Each paragraph with its further lines in its text, behind line breaks. */
export function withLineBreaks(paragraphs: readonly Paragraph[]): readonly Paragraph[] {
  const whole: [Paragraph, ...Paragraph[]][] = [];
  for (const paragraph of paragraphs) {
    const above = whole.at(-1);
    if (above && isFurtherLine(above.at(-1), paragraph)) above.push(paragraph);
    else whole.push([paragraph]);
  }
  return whole.map((lines) =>
    lines.length > 1
      ? {
          ...lines[0],
          content: joinAllRichTexts(
            "\n",
            lines.map((line) => line.content),
          ),
        }
      : lines[0],
  );
}
