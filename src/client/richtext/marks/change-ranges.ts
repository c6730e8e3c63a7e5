import type { Paragraph } from "@model/document/paragraph";
import {
  emptyRichText,
  type MarkKey,
  type Marks,
  type RichText,
  splitRichText,
} from "@model/document/rich-text";
import { applyTextOp, isDelete, isInsert } from "@model/operations/text/text-change";
import type { TextChange, TextEdit } from "@model/operations/types";
import type { TextRange } from "../editor/edit-decorations";

type WithContent = Pick<Paragraph, "content">;

/** All ranges but the current ones are counted without the deleted text. */
export type ChangeMarkRanges = {
  readonly ins: readonly TextRange[];
  readonly forcemark: readonly TextRange[];
  readonly "un-changemark": readonly TextRange[];
  readonly del: readonly TextRange[];
  readonly current: readonly TextRange[];
  /** How much deleted text stands before the end. */
  readonly "del-offset": number;
};

/** The change marks between two offsets of a content that shows its deleted text. */
export function changeMarkRanges({ content }: WithContent, from: number, to: number): ChangeMarkRanges {
  const list = (): TextRange[] => [];
  const found = { ins: list(), forcemark: list(), "un-changemark": list(), del: list(), current: list() };
  let deleted = 0;
  for (const { start, end, marks } of splitRichText(content ?? emptyRichText, to)[0].ms ?? []) {
    if (end > from) {
      const clipped: TextRange = [Math.max(from, start) - deleted, end - deleted];
      found.current.push([start, end]);
      if (marks.del) found.del.push([start - deleted, end - deleted]);
      if (marks.ins && !marks["un-changemark"]) found.ins.push(clipped);
      if (marks.forcemark) found.forcemark.push(clipped);
      if (marks["un-changemark"]) found["un-changemark"].push(clipped);
    }
    if (marks.del) deleted += end - start;
  }
  return { ...found, "del-offset": deleted };
}

/** An inserted or deleted text, at its place in the text without the deleted ones. */
type ChangedStretch = readonly [range: TextRange, text: string, marks: Marks];

/**
 * The inserted and deleted texts that touch a stretch, both counted without the deleted text. What came and went since
 * the base is none of them.
 */
export function changeMarkTextsInRange(
  { t, ms = [] }: RichText,
  from: number,
  to: number,
): { readonly ins: readonly ChangedStretch[]; readonly del: readonly ChangedStretch[] } {
  const [ins, del]: [ChangedStretch[], ChangedStretch[]] = [[], []];
  let deleted = 0;
  for (const { start, end, marks } of ms) {
    const range: TextRange = [start - deleted, end - deleted];
    const stretch = [range, t.slice(start, end), marks] as const;
    if (marks.del) {
      deleted += end - start;
      if (!marks.ins && from <= range[0] && range[0] <= to) del.push(stretch);
    } else if (marks.ins && range[0] <= to && from <= range[1]) ins.push(stretch);
  }
  return { ins, del };
}

/** Takes back what the mark stands for. */
export const markToTextOp = (mark: "ins" | "del", [[p], text, marks]: ChangedStretch): TextEdit =>
  mark === "ins" ? { p, d: text } : { p, i: text, m: { ...marks, del: undefined } };

/** Taking note of who wrote, commented or tagged something changes nothing that a reader sees. */
const unseenKeys: ReadonlySet<string> = new Set<MarkKey>([
  "by",
  "pasted-by",
  "comment",
  "production-tagging",
  "fact-id",
  "forcemark",
  "un-changemark",
]);

function trackedEdit(edit: TextEdit): TextEdit {
  if (isInsert(edit)) return { ...edit, m: { ...edit.m, ins: true } };
  if (isDelete(edit)) return { p: edit.p, l: edit.d.length, m: { ...edit.m, del: true } };
  const keys = Object.keys(edit.m);
  const isExempt = keys.length === 0 || keys.every((key) => unseenKeys.has(key));
  return isExempt ? edit : { ...edit, m: { ...edit.m, marked: true } };
}

/** The value with the change shown as revision marks: deleted text stays, marked as such. */
export const applyTextChangeTracked = (value: RichText, change: TextChange): RichText =>
  change.map(trackedEdit).reduce(applyTextOp, value);
