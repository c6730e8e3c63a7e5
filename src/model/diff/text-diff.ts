import { equal, lookup, setIn } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { fieldPath, fieldValue } from "@model/document/paragraph-text";
import {
  type Field,
  formattingMarkKeys,
  isRemoval,
  type MarkKey,
  type Marks,
  type RichText,
  splitRichText,
  stripRevisionMarks,
} from "@model/document/rich-text";
import {
  applyTextChange,
  applyTextOp,
  deletionOf,
  insertionOf,
  isInsert,
} from "@model/operations/text/text-change";
import type {
  DocumentOperation,
  MarkChange,
  TextChange,
  TextEdit,
  TextInsert,
} from "@model/operations/types";
import { changeOfRuns, charDiff, insertionsFirst, shownDiff } from "./char-diff";
import type { DisplayOptions } from "./diff-info";

const stretchOf = (value: RichText, start: number, length: number): RichText =>
  splitRichText(splitRichText(value, start + length)[0], start)[1];

const marksAt = ({ ms }: RichText, offset: number): Marks =>
  ms?.find(({ start, end }) => start <= offset && offset < end)?.marks ?? {};

/** For two values with the same text. */
function markChanges(a: RichText, b: RichText): readonly MarkChange[] {
  const ranges = [...(a.ms ?? []), ...(b.ms ?? [])];
  const cuts = [...new Set(ranges.flatMap(({ start, end }) => [start, end]))].sort((x, y) => x - y);
  const changes: MarkChange[] = [];
  for (const [k, p] of cuts.slice(0, -1).entries()) {
    const [from, to] = [marksAt(a, p), marksAt(b, p)];
    // Safe: the keys of marks.
    const keys = Object.keys({ ...from, ...to }) as MarkKey[];
    const differing = keys.filter((key) => !equal(from[key], to[key]));
    if (differing.length === 0) continue;
    const m: Marks = Object.fromEntries(differing.map((key) => [key, to[key] ?? null]));
    const [last, l] = [changes.at(-1), cuts[k + 1]! - p];
    if (last && last.p + last.l === p && equal(last.m, m))
      changes[changes.length - 1] = { ...last, l: last.l + l };
    else changes.push({ p, l, m });
  }
  return changes;
}

/** Rewrites a text stretch by stretch. What stays keeps its marks. */
export function rewritingOf(from: RichText, to: RichText): TextChange {
  const edits: TextEdit[] = [];
  let [inFrom, inTo] = [0, 0];
  for (const [op, { length }] of insertionsFirst(charDiff(from.t, to.t))) {
    if (op === -1)
      edits.push(...deletionOf(from, inFrom, inFrom + length).map((edit) => ({ ...edit, p: inTo })));
    if (op === 1) edits.push(...insertionOf(stretchOf(to, inTo, length), inTo));
    if (op !== 1) inFrom += length;
    if (op !== -1) inTo += length;
  }
  return edits;
}

/** What turns one value into the other, apart from change marks; null when they are equal. */
export function textDiffOps(from: RichText, to: RichText): TextChange | null {
  const [a, b] = [stripRevisionMarks(from), stripRevisionMarks(to)];
  if (equal(a, b)) return null;
  const edits = rewritingOf(a, b);
  const change = [...edits, ...markChanges(applyTextChange(a, edits), b)];
  return change.length > 0 ? change : null;
}

/** The formatting of the character at the offset; null for none, for white space and outside the text. */
function formattingMarksAt(value: RichText, offset: number): Marks | null {
  if (!value.t[offset]?.trim()) return null;
  const marks = marksAt(value, offset);
  const set = formattingMarkKeys.filter((key) => !isRemoval(marks[key]));
  return set.length > 0 ? Object.fromEntries(set.map((key) => [key, marks[key]])) : null;
}

/** Retypes the value as the text; what is new takes the formatting beside it. */
export function retextKeepMarksOps(value: RichText, text: string): TextChange {
  let current = value;
  return changeOfRuns(charDiff(value.t, text)).flatMap((edit): TextChange => {
    const before = current;
    if (!isInsert(edit)) {
      current = applyTextOp(before, edit);
      return deletionOf(before, edit.p, edit.p + before.t.length - current.t.length);
    }
    const m = formattingMarksAt(before, edit.p - 1) ?? formattingMarksAt(before, edit.p);
    const insert = m ? { ...edit, m } : edit;
    current = applyTextOp(before, insert);
    return [insert];
  });
}

/** What marks an insertion, of text or of a whole paragraph. */
export const insertionMarks = (color?: string | null, revisionId?: string | null) => ({
  ins: color ?? (true as const),
  ...(revisionId && { "ins-revision-id": revisionId }),
});

/** Both lists count in the second text. The rightmost deletion comes first, so that they apply in turn. */
function textMarksDiff(
  a: string | undefined,
  b: string | undefined,
  color?: string | null,
  revisionId?: string | null,
): { readonly ins: readonly MarkChange[]; readonly del: readonly TextInsert[] } {
  const ins: MarkChange[] = [];
  const del: TextInsert[] = [];
  let p = 0;
  for (const [op, text] of a === b ? [] : (shownDiff(a, b) ?? [])) {
    if (op === 1) ins.push({ p, l: text.length, m: insertionMarks(color, revisionId) });
    if (op === -1) del.push({ p, i: text, m: { del: true } });
    else p += text.length;
  }
  return { ins, del: del.reverse() };
}

export type MarkingOptions = DisplayOptions & { readonly "revision-id"?: string | null };

/** What marks a field of the current paragraph against the base. A field that one of them lacks is empty. */
export function fieldChangeMarks(
  field: Field,
  base: Paragraph,
  current: Paragraph,
  options: MarkingOptions = {},
): TextChange {
  if (options["unmark-ins?"] && options["hide-del?"]) return [];
  const [a, b] = [fieldValue(base, field).t, fieldValue(current, field).t];
  const marks = textMarksDiff(a, b, options["revision-color"], options["revision-id"]);
  const hidden = lookup(options["hidden-marks"], current.id);
  const shown = (kind: "ins" | "del"): TextChange =>
    marks[kind].filter(({ p }) => !hidden?.[kind]?.some(([offset]) => offset === p));
  return [...(options["unmark-ins?"] ? [] : shown("ins")), ...(options["hide-del?"] ? [] : shown("del"))];
}

/** `fieldChangeMarks` as an operation; null when there is nothing to mark. */
export function fieldChangeMarksOp(
  field: Field,
  base: Paragraph,
  current: Paragraph,
  options?: MarkingOptions,
): DocumentOperation | null {
  const change = fieldChangeMarks(field, base, current, options);
  return change.length > 0 ? [":change-content", { "paragraph-id": base.id, field, change }] : null;
}

/** The current paragraph with one field marked against the base. */
export function markParagraphDiff(
  base: Paragraph,
  current: Paragraph,
  { field = ":content", ...options }: MarkingOptions & { readonly field?: Field } = {},
): Paragraph {
  const change = fieldChangeMarks(field, base, current, options);
  if (change.length === 0) return current;
  return setIn(current, fieldPath(field), applyTextChange(fieldValue(current, field), change));
}
