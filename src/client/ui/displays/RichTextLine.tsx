import type { Marks, RichText } from "@model/document/rich-text";
import { classes } from "../styles/colors";

const classOf = (marks: Marks) =>
  classes(
    marks.b && "bold",
    marks.i && "i",
    marks.u && "underline",
    marks.s && "strike",
    marks["upper-case"] && "ttu",
  );

/** Rich text in a list: its letters with their forms, without links, comments and changes. */
export function RichTextLine({ value }: { readonly value: RichText }) {
  const { t: text, ms: ranges = [] } = value;
  let at = 0;
  const parts = ranges.flatMap(({ start, end, marks }) => {
    const before = text.slice(at, start);
    at = end;
    return [
      before,
      <span key={start} className={classOf(marks)}>
        {text.slice(start, end)}
      </span>,
    ];
  });
  return [...parts, text.slice(at)];
}
