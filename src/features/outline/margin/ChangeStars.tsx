import { useQuery } from "@client/core/views/view";
import type { AtParagraph } from "@client/page/places";
import { breaksByRow } from "@model/document/lines/break-rows";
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
  const lines = useQuery(":analysis/lines", id) ?? [""];
  const edited = useQuery(":analysis/edited-lines", id);
  const entries = useQuery(":analysis/page-entries", id);
  const { isCondensed } = useQuery(":page/surface");
  if (!paragraph || paragraph["un-marked?"]) return null;
  if (paragraph.mov) return <span className="change-star">~</span>;
  // Page breaks inside the paragraph push the lines after them down.
  const breaks = [...breaksByRow(lines, entries)].filter(([row]) => row > 0);
  const pushed = (line: number) =>
    breaks.reduce((sum, [row, entry]) => sum + (line >= row ? pageBreakLines(entry, isCondensed) : 0), 0);
  return starredLines(paragraph, lines.length, edited).map((line) => (
    <span
      key={line}
      className="change-star"
      aria-hidden
      style={{ top: `calc(${line} * var(--first-line) + ${pushed(line)} * var(--page-line-height))` }}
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
