import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import type { Marks, RichText } from "@model/document/rich-text";
import { safeLink } from "@model/document/safe-link";
import { classes } from "../styles/colors";

const classOf = (marks: Marks) =>
  classes(
    marks.b && "bold",
    marks.i && "i",
    marks.u && "underline",
    marks.s && "strike",
    marks["upper-case"] && "ttu",
  );

type RichTextLineProps = {
  readonly value: RichText;
  /** Links can be followed, which they can't in a row that does something itself. */
  readonly hasLinks?: boolean;
};

/** Rich text in a list: its letters with their forms, without comments and changes. */
export function RichTextLine({ value, hasLinks }: RichTextLineProps) {
  const { onEvent } = useApp();
  const { t: text, ms: ranges = [] } = value;
  let at = 0;
  const parts = ranges.flatMap(({ start, end, marks }) => {
    const before = text.slice(at, start);
    at = end;
    const part = (
      <span key={start} className={classOf(marks)}>
        {text.slice(start, end)}
      </span>
    );
    const href = hasLinks && safeLink(marks.link);
    if (!href) return [before, part];
    return [
      before,
      <a key={start} href={href} onClick={onEvent(event(":open-link", { href, target: "_blank" }))}>
        {part}
      </a>,
    ];
  });
  return [...parts, text.slice(at)];
}
