import { equal, InvariantError, print } from "@model/data";
import {
  deleteText,
  insertText,
  isRemoval,
  isUnmarked,
  layMarks,
  type MarkKey,
  type Marks,
  markSegments,
  type RichText,
  richTextSlices,
} from "@model/document/rich-text";
import type { MarkChange, TextChange, TextDelete, TextEdit, TextInsert } from "../types";
import { editLongText } from "./long-text";

export const isInsert = (edit: TextEdit): edit is TextInsert => "i" in edit && edit.i !== undefined;
export const isDelete = (edit: TextEdit): edit is TextDelete => "d" in edit && edit.d !== undefined;
export const isMarkChange = (edit: TextEdit): edit is MarkChange => !isInsert(edit) && !isDelete(edit);

function applyTextInsert(value: RichText, edit: TextInsert): RichText {
  if (!edit.i) return value;
  if (edit.p > value.t.length) throw new InvariantError("Invalid insert", { text: value, operation: edit });
  return insertText(value, edit.p, edit.i, edit.m);
}

function applyTextDelete(value: RichText, edit: TextDelete): RichText {
  const actual = value.t.slice(edit.p, edit.p + edit.d.length);
  if (actual !== edit.d) throw new InvariantError("Invalid delete", { text: value, operation: edit, actual });
  return edit.d ? deleteText(value, edit.p, edit.d.length) : value;
}

const applyMarkOp = (value: RichText, edit: MarkChange): RichText =>
  layMarks(value, [edit.p, edit.p + edit.l], edit.m);

export const applyTextOp = (value: RichText, edit: TextEdit): RichText =>
  isInsert(edit)
    ? applyTextInsert(value, edit)
    : isDelete(edit)
      ? applyTextDelete(value, edit)
      : applyMarkOp(value, edit);

const FEW_EDITS = 8;
const LONG_TEXT = 10_000;

export function applyTextChange(value: RichText, change: TextChange): RichText {
  const isLong = () =>
    change.reduce((length, edit) => length + (isInsert(edit) ? edit.i.length : 0), value.t.length) >
    LONG_TEXT;
  return change.length > FEW_EDITS && isLong()
    ? editLongText(value, change, applyTextOp)
    : change.reduce(applyTextOp, value);
}

/** Marks that were there before come back, the others are taken away. */
function invertMarkChange({ p, l, m, was }: MarkChange): MarkChange {
  const keys = Object.keys(m) as MarkKey[];
  const before = Object.fromEntries(keys.map((key) => [key, was?.[key] ?? null]));
  const set = keys.filter((key) => !isRemoval(m[key]));
  if (set.length === 0) return { p, l, m: before };
  return { p, l, m: before, was: Object.fromEntries(set.map((key) => [key, m[key]])) };
}

function invertTextOp(edit: TextEdit): TextEdit {
  if (isInsert(edit)) {
    const { i, ...rest } = edit;
    return { ...rest, d: i };
  }
  if (isDelete(edit)) {
    const { d, ...rest } = edit;
    return { ...rest, i: d };
  }
  if (edit.m) return invertMarkChange(edit);
  throw new InvariantError(`No matching clause: ${print(edit)}`);
}

/** What undoes the change: each edit inverted, the last one first. */
export const invertTextChange = (change: TextChange): TextChange => change.map(invertTextOp).reverse();

export const sameMarks = (a: Marks | undefined, b: Marks | undefined): boolean =>
  (isUnmarked(a) && isUnmarked(b)) || equal(a, b);

/** The one edit that does the same as two; nothing when they cancel each other, null when they stay apart. */
export function squashEdits(x: TextEdit, y: TextEdit): TextEdit | undefined | null {
  if (isInsert(x)) {
    const end = x.p + x.i.length;
    if (isInsert(y)) return y.p === end && sameMarks(x.m, y.m) ? { ...x, i: x.i + y.i } : null;
    if (!isDelete(y) || y.d.length !== 1 || y.p !== end - 1) return null;
    return x.i.length === 1 ? undefined : { ...x, i: x.i.slice(0, -1) };
  }
  if (!isDelete(x) || !isDelete(y) || !sameMarks(x.m, y.m)) return null;
  if (x.p === y.p + y.d.length) return { ...y, d: y.d + x.d };
  return x.p === y.p ? { ...x, d: x.d + y.d } : null;
}

/** The edits that take out a stretch of the text, one for each run of equal marks, so that undo restores them. */
export function deletionOf(value: RichText, start: number, end = value.t.length): TextChange {
  return markSegments((text, marks, [from, to]) => {
    const d = text.slice(Math.max(0, start - from), Math.max(0, end - from));
    if (!d || to <= start) return [];
    return [Object.keys(marks).length > 0 ? { p: start, d, m: marks } : { p: start, d }];
  }, value).flat();
}

/** The edits that put the whole value in at a position. */
export function insertionOf(value: RichText, at: number): TextChange {
  return markSegments(
    (i, marks, [start]): TextInsert =>
      Object.keys(marks).length > 0 ? { p: at + start, i, m: marks } : { p: at + start, i },
    value,
  );
}

/**
 * Puts the insertion, made for `start`, in the place of a stretch. The new text comes before the old one goes: a
 * co-writer who is typing behind the stretch stays behind it.
 */
export function exchangeOf(value: RichText, start: number, end: number, insertion: TextChange): TextChange {
  const added = insertion.reduce((sum, edit) => sum + (isInsert(edit) ? edit.i.length : 0), 0);
  return [...insertion, ...deletionOf(value, start, end).map((edit) => ({ ...edit, p: edit.p + added }))];
}

/** The stretches that the whole has beside the letters or words of the part; nothing when it doesn't have all those. */
export function stretchesBeside(
  part: ArrayLike<string>,
  whole: ArrayLike<string>,
): readonly (readonly [start: number, end: number])[] | undefined {
  const stretches: [number, number][] = [];
  let found = 0;
  for (let k = 0; k < whole.length; k++) {
    const last = stretches.at(-1);
    if (whole[k] === part[found]) found++;
    else if (last?.[1] === k) last[1]++;
    else stretches.push([k, k + 1]);
  }
  return found === part.length ? stretches : undefined;
}

/** Replaces the letters that differ. All others keep the marks that they have. */
export function respellingOf(old: RichText, wanted: RichText): TextChange {
  const most = Math.min(old.t.length, wanted.t.length);
  let [start, end] = [0, 0];
  while (start < most && old.t[start] === wanted.t[start]) start++;
  while (start + end < most && old.t.at(-1 - end) === wanted.t.at(-1 - end)) end++;
  const [gone, come] = [old, wanted].map(
    (value) => richTextSlices(value, [[start, value.t.length - end]])[0]!,
  ) as [RichText, RichText];
  const removed = stretchesBeside(come.t, gone.t);
  if (removed)
    return richTextSlices(gone, removed)
      .map((part, k) => deletionOf(part, 0).map((edit) => ({ ...edit, p: start + removed[k]![0] })))
      .reverse()
      .flat();
  const added = stretchesBeside(gone.t, come.t);
  if (added) return richTextSlices(come, added).flatMap((part, k) => insertionOf(part, start + added[k]![0]));
  return exchangeOf(old, start, old.t.length - end, insertionOf(come, start));
}

/**
 * The mark changes that do the same as this one and can be undone: one for each stretch with other marks before,
 * and each key by its name, since "all marks" would mean others once a co-writer has marked the same text.
 */
export function exactMarkChange(value: RichText, edit: MarkChange): readonly MarkChange[] {
  const end = edit.p + edit.l;
  const named = Object.keys(edit.m) as MarkKey[];
  return markSegments((_, marks, [from, to]): MarkChange[] => {
    const p = Math.max(from, edit.p);
    const l = Math.min(to, end) - p;
    if (l <= 0) return [];
    const m: Record<string, unknown> = {};
    const was: Record<string, unknown> = {};
    for (const key of named.length > 0 ? named : (Object.keys(marks) as MarkKey[])) {
      if (!isRemoval(marks[key])) was[key] = marks[key];
      const next = edit.m[key];
      if (!equal(isRemoval(next) ? undefined : next, was[key])) m[key] = isRemoval(next) ? null : next;
      else delete was[key];
    }
    if (Object.keys(m).length === 0) return [];
    return [Object.keys(was).length > 0 ? { p, l, m, was } : { p, l, m }];
  }, value).flat();
}

/** Gives the letters their marks in the other text, which has the same ones. */
function remarkingOf(old: RichText, wanted: RichText): TextChange {
  const segments = markSegments((_, marks, stretch) => ({ marks, stretch }), wanted);
  const parts = richTextSlices(
    old,
    segments.map(({ stretch }) => stretch),
  );
  return segments.flatMap(({ marks, stretch: [p, end] }, k) => {
    const here = parts[k]!;
    const gone = (here.ms ?? []).flatMap((range) => Object.keys(range.marks).map((key) => [key, null]));
    const m: Marks = { ...Object.fromEntries(gone), ...marks };
    return exactMarkChange(here, { p: 0, l: end - p, m }).map((edit) => ({ ...edit, p: p + edit.p }));
  });
}

/** Replaces as little as can be, since what is typed inside the replaced text goes with it. */
export function replacementOf(old: RichText, wanted: RichText): TextChange {
  const change = respellingOf(old, wanted);
  return [...change, ...remarkingOf(applyTextChange(old, change), wanted)];
}
