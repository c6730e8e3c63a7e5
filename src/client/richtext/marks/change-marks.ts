import { type Marks, markSegments, type RichText } from "@model/document/rich-text";
import type { ChangeMark, DeleteMark, TextRange } from "../editor/edit-decorations";

/** A field's value with what holds for its whole paragraph. */
type ChangedText = RichText & {
  readonly ins?: string | boolean | null;
  readonly del?: string | boolean | null;
};

function changeMarkOf(marks: Marks, whole: ChangedText): ChangeMark | undefined {
  if (marks["un-changemark"]) return undefined;
  const ins = whole.ins || marks.ins;
  const author = marks.by ?? marks.forcemark ?? marks["pasted-by"];
  const inserted: ChangeMark | undefined =
    (ins || marks.forcemark) && !marks.hidden
      ? {
          author: typeof author === "string" ? author : "owner",
          changemark: "ins",
          "prompt-id": marks["prompt-id"] ?? null,
          ...(typeof ins === "string" && { revision: ins }),
        }
      : undefined;
  return whole.del || marks.del ? { ...inserted, changemark: marks.hidden ? "hidden" : "del" } : inserted;
}

/** The change marks of a field as its decorations. */
export const changemarkDecorationAttrs = (value: ChangedText): (readonly [TextRange, ChangeMark])[] =>
  markSegments((_, marks, range) => {
    const mark = changeMarkOf(marks, value);
    return mark ? [[range, mark] as const] : [];
  }, value).flat();

/** The deleted stretches of a value that shows them, each at its place in the text without them. */
export function deleteMarksOf(value: RichText): readonly DeleteMark[] {
  let deleted = 0;
  return (value.ms ?? []).flatMap(({ start, end, marks }) => {
    if (!marks.del) return [];
    const offset = start - deleted;
    deleted += end - start;
    // What came and went since the base was never there for a reader.
    if (marks.ins || marks.hidden) return [];
    return [{ t: value.t.slice(start, end), ms: [{ start: 0, end: end - start, marks }], offset }];
  });
}
