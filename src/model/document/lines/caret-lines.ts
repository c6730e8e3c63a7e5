import type { Paragraph } from "../paragraph";

/** A paragraph with the texts of its wrapped lines, each with the spaces at its end. */
export type AnalysedParagraph = Pick<Paragraph, "content"> & { readonly lines?: readonly string[] };

export const isOffsetOnFirstLine = ({ lines = [] }: AnalysedParagraph, offset: number): boolean =>
  lines.length <= 1 || offset <= lines[0]!.length;

export function isOffsetOnLastLine({ lines = [], content }: AnalysedParagraph, offset: number): boolean {
  if (lines.length <= 1) return true;
  const length = content?.t.length ?? lines.join("").length;
  return offset >= length - lines.at(-1)!.length;
}
