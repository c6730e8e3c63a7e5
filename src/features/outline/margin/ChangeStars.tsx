import { useQuery } from "@client/core/views/view";
import type { AtParagraph } from "@client/page/places";
import { pageBreakLines } from "@model/document/lines/paginate-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

/** The lines that get a star; something deleted after the paragraph marks its last one. */
function starredLines(
  paragraph: Paragraph,
  lineCount: number,
  edited: readonly boolean[] | undefined,
): readonly number[] {
  const flags = edited ?? Array<boolean>(lineCount).fill(false);
  return flags.flatMap((isEdited, line) =>
    isEdited || (paragraph["del-after?"] && line === flags.length - 1) ? [line] : [],
  );
}

function Stars({ id }: { readonly id: ParagraphId }) {
  const paragraph = useQuery(":paragraph-raw", id);
  const lineCount = useQuery(":analysis/lines", id)?.length ?? 1;
  const edited = useQuery(":analysis/edited-lines", id);
  const breaks = useQuery(":analysis/page-entries", id).filter(({ offset }) => offset > 0);
  const { isCondensed } = useQuery(":page/surface");
  if (!paragraph || paragraph["un-marked?"]) return null;
  if (paragraph.mov) return <span className="change-star">~</span>;
  // A page break inside the paragraph pushes the lines after it down.
  const pushed = (line: number) =>
    breaks
      .slice(0, 1)
      .reduce(
        (sum, entry) =>
          sum + (line >= (entry["previous-lines-left"] ?? 0) ? pageBreakLines(entry, isCondensed) : 0),
        0,
      );
  return starredLines(paragraph, lineCount, edited).map((line) => (
    <span
      key={line}
      className="change-star"
      aria-hidden
      style={{ top: `calc(${line + pushed(line)} * var(--page-line-height))` }}
    >
      *
    </span>
  ));
}

/** Right of a screenplay's changed lines, while changes are marked. */
export function ChangeStars({ id }: AtParagraph) {
  const { changeMarks, isDocument, isEditable } = useQuery(":page/surface");
  return changeMarks && changeMarks !== ":hide" && !isDocument && isEditable ? (
    <UnlessHidden id={id} />
  ) : null;
}

function UnlessHidden({ id }: { readonly id: ParagraphId }) {
  const draftId = useQuery(":edited-draft/id") ?? "";
  return useQuery(":settings/value", [":drafts", draftId, ":hide-stars?"]) ? null : <Stars id={id} />;
}
