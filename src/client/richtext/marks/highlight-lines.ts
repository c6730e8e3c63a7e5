import { paragraphLines } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import type { Paragraph } from "@model/document/paragraph";

/** The line that holds the letter at an offset; the last one for the end of the text. */
export function lineAt(lines: readonly string[], offset: number): number {
  let rest = offset;
  for (const [index, { length }] of lines.entries()) {
    if (length > rest) return index;
    rest -= length;
  }
  return Math.max(0, lines.length - 1);
}

/** From which of its lines on an excerpt shows a paragraph, so that it begins with the highlighted text. */
export function highlightLineClamp(state: State, { id, content }: Pick<Paragraph, "id" | "content">) {
  const start = content?.ms?.find(({ marks }) => marks.highlight)?.start ?? 0;
  const lines = paragraphLines(state, id) ?? [];
  const before = lineAt(lines, start);
  return { "line-offset": before, "ms-start": start, "max-clamp": lines.length - before, "paragraph-id": id };
}
