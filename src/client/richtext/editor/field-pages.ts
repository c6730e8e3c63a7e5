import { type PageEntry, paginateParagraph } from "@model/document/lines/paginate-paragraph";
import type { FieldProps } from "../field-props";

/**
 * The page breaks for the text as it is typed now, so that no word jumps while the analysis is on its way.
 * Nothing when only the analysis can tell: when breaks come or go, the pages around them change as well.
 */
export function repaginate(
  { paragraph, format, pages = [] }: Pick<FieldProps, "paragraph" | "format" | "pages">,
  text: string,
): readonly PageEntry[] | undefined {
  const [first] = pages;
  const linesLeft = first?.["previous-lines-left"];
  if (!paragraph || !format || !first || linesLeft === undefined) return undefined;
  const { "page-entries": entries } = paginateParagraph({ ...paragraph, content: { t: text } }, format, {
    ...first,
    "lines-left": linesLeft,
  });
  const isAlike = entries.length === pages.length && (entries[0]?.offset === 0) === (first.offset === 0);
  if (!isAlike || entries.some(({ offset }) => offset >= text.length - 1)) return undefined;
  return entries.map(({ offset, "lost-lines": lost }, index) => ({
    ...pages[index]!,
    offset,
    "lost-lines": lost,
  }));
}
