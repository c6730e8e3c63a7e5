import { finishAtOnce, InvariantError, print } from "@model/data";
import type { MarkKey, Marks } from "@model/document/rich-text";
import type { Erased, MarkChange, TextChange, TextDelete, TextEdit, TextInsert } from "../types";
import { invertTextChange } from "./text-change";

/*
 * The base is the edit applied first, the op the one that is moved behind it. Thousands of edits meet thousands
 * when somebody was offline, so one edit is returned bare, several as a list and nothing as null.
 */

export type TransformOptions = {
  /** The later operations undo a step: they take back nothing that others wrote since, nor bring it back. */
  readonly "undoes?"?: boolean;
  /** What they insert in a place where others have inserted something comes behind that, and not before it. */
  readonly "behind?"?: boolean;
  /** What they bring back stays in its order when it or the paragraph above its place has been moved to another one. */
  readonly "stays?"?: boolean;
};

type Edits = TextEdit | null | readonly TextEdit[];

const moved = <Edit extends TextEdit>(edit: Edit, by: number): Edit =>
  by === 0 ? edit : { ...edit, p: edit.p + by };

const listOf = (edits: Edits): readonly TextEdit[] =>
  edits === null ? [] : Array.isArray(edits) ? edits : [edits as TextEdit];

const insertOf = (edit: TextEdit) => (edit as TextInsert).i;
const deleteOf = (edit: TextEdit) => (edit as TextDelete).d;

const isWithin = ({ p }: TextEdit, deletion: TextDelete): boolean =>
  deletion.p < p && p < deletion.p + deletion.d.length;

function rebaseInsert(base: TextEdit, op: TextInsert, options?: TransformOptions): TextEdit | null {
  const inserted = insertOf(base);
  if (inserted !== undefined) {
    const isBefore = op.p < base.p || (op.p === base.p && !options?.["behind?"]);
    return isBefore ? op : moved(op, inserted.length);
  }
  const deleted = deleteOf(base);
  if (deleted !== undefined) {
    if (op.p <= base.p) return op;
    const isInside = isWithin(op, base as TextDelete);
    if (isInside && options?.["undoes?"]) return null;
    // What is typed while the text around it goes stays in its place.
    return moved(op, isInside ? base.p - op.p : -deleted.length);
  }
  const { p, l, m } = base as MarkChange;
  return p < op.p && op.p <= p + l ? { ...op, m: { ...op.m, ...m } } : op;
}

function rebaseMarkChange(base: TextEdit, op: MarkChange): TextEdit | null {
  const inserted = insertOf(base);
  if (inserted !== undefined) {
    if (base.p <= op.p) return moved(op, inserted.length);
    return base.p <= op.p + op.l ? { ...op, l: op.l + inserted.length } : op;
  }
  const deleted = deleteOf(base);
  if (deleted === undefined) return op;
  const end = base.p + deleted.length;
  if (end <= op.p) return moved(op, -deleted.length);
  if (op.p + op.l <= base.p) return op;
  const before = Math.max(0, op.p - base.p);
  const after = Math.max(0, end - (op.p + op.l));
  const lost = Math.min(op.l, deleted.length - before - after);
  return lost === op.l ? null : { ...op, p: Math.min(base.p, op.p), l: op.l - lost };
}

function rebaseDelete(base: TextEdit, op: TextDelete): Edits {
  const inserted = insertOf(base);
  if (inserted !== undefined) {
    if (base.p <= op.p) return moved(op, inserted.length);
    if (op.p + op.d.length <= base.p) return op;
    const [before, after] = [op.d.slice(0, base.p - op.p), op.d.slice(base.p - op.p)];
    return [
      { ...op, d: before },
      { ...op, p: op.p + inserted.length, d: after },
    ];
  }
  return deleteOf(base) === undefined ? op : rebaseDeleteOnDelete(base as TextDelete, op);
}

/** Both sides deleted some of the same text; what differs in it shows that they held different texts. */
function rebaseDeleteOnDelete(base: TextDelete, op: TextDelete): TextEdit | null {
  const [baseEnd, end] = [base.p + base.d.length, op.p + op.d.length];
  const expect = (isEqual: boolean, which: string) => {
    if (!isEqual) throw new InvariantError(`wrong subdelete (${which})`, { base, operation: op });
  };
  if (end <= base.p) return op;
  if (baseEnd <= op.p) return moved(op, -base.d.length);
  if (base.p <= op.p && baseEnd >= end) {
    expect(base.d.startsWith(op.d, op.p - base.p), "A");
    return null;
  }
  if (base.p > op.p && baseEnd < end) {
    const from = base.p - op.p;
    expect(op.d.startsWith(base.d, from), "B");
    return { ...op, d: op.d.slice(0, from) + op.d.slice(from + base.d.length) };
  }
  if (op.p === base.p) {
    expect(op.d.startsWith(base.d), "C");
    return { ...op, d: op.d.slice(base.d.length) };
  }
  if (op.p < base.p) {
    expect(base.d.startsWith(op.d.slice(base.p - op.p)), "D");
    return { ...op, d: op.d.slice(0, base.p - op.p) };
  }
  if (op.p > base.p) {
    const shared = base.d.slice(op.p - base.p);
    expect(op.d.startsWith(shared), "E");
    return { ...op, p: base.p, d: op.d.slice(shared.length) };
  }
  throw new InvariantError(`invalid text rebase d x d ${print(base)} ${print(op)}`);
}

const isMarkChange = (edit: TextEdit): edit is MarkChange =>
  insertOf(edit) === undefined && deleteOf(edit) === undefined;

function rebaseTextOp(base: TextEdit, op: TextEdit, options?: TransformOptions): Edits {
  if (insertOf(op) !== undefined) return rebaseInsert(base, op as TextInsert, options);
  if (deleteOf(op) !== undefined) return rebaseDelete(base, op as TextDelete);
  // What others have marked since stays as they did.
  if (options?.["undoes?"] && isMarkChange(base)) return tfbaseMarkChange(op as MarkChange, base);
  return (op as MarkChange).m ? rebaseMarkChange(base, op as MarkChange) : null;
}

const withoutKeys = (marks: Marks, taken: Marks): Marks =>
  Object.fromEntries(Object.entries(marks).filter(([key]) => taken[key as MarkKey] === undefined));

/** Where both sides mark the same text, the op was applied last and wins each of its keys, removals too. */
function tfbaseMarkChange(base: MarkChange, op: MarkChange): Edits {
  const from = Math.max(base.p, op.p);
  const end = base.p + base.l;
  const to = Math.min(end, op.p + op.l);
  if (from >= to) return base;
  const m = withoutKeys(base.m, op.m);
  if (Object.keys(m).length === Object.keys(base.m).length) return base;
  const pieces: MarkChange[] = [];
  if (base.p < from) pieces.push({ ...base, l: from - base.p });
  if (Object.keys(m).length > 0) pieces.push({ ...base, p: from, l: to - from, m });
  if (end > to) pieces.push({ ...base, p: to, l: end - to });
  return pieces;
}

function tfbaseTextOp(base: TextEdit, op: TextEdit, options?: TransformOptions): Edits {
  const inserted = insertOf(op);
  if (inserted !== undefined) {
    if (insertOf(base) !== undefined && base.p === op.p && !options?.["behind?"])
      return moved(base, inserted.length);
    const deleted = deleteOf(base);
    if (deleted !== undefined && options?.["undoes?"] && isWithin(op, base as TextDelete)) {
      // What undoing doesn't bring back there has gone with the rest.
      const [before, after] = [deleted.slice(0, op.p - base.p), deleted.slice(op.p - base.p)];
      return [{ ...base, d: before }, ...invertTextChange([moved(op, base.p - op.p)]), { ...base, d: after }];
    }
  } else if (isMarkChange(op) && isMarkChange(base)) {
    return options?.["undoes?"] ? base : tfbaseMarkChange(base, op);
  }
  return rebaseTextOp(op, base);
}

type TransformedEdits = readonly [base: TextChange, op: TextChange];

/** An edit on its way through others: only its position changes until it meets one that touches it. */
class Travelling {
  p: number;
  private readonly span: number;
  private readonly growth: number;

  constructor(
    private readonly edit: TextEdit,
    /** The number of the change that the edit belongs to. */
    readonly owner: number,
  ) {
    const { i, d, l } = edit as Partial<TextInsert & TextDelete & MarkChange>;
    this.p = edit.p;
    this.span = i !== undefined ? 0 : (d?.length ?? l ?? 0);
    this.growth = i !== undefined ? i.length : d !== undefined ? -d.length : 0;
  }
  /** Moves the later of two edits that don't touch; false when they do. */
  passes(other: Travelling): boolean {
    if (this.p + this.span < other.p) other.p += this.growth;
    else if (other.p + other.span < this.p) this.p += other.growth;
    else return false;
    return true;
  }
  arrived(): TextEdit {
    return moved(this.edit, this.p - this.edit.p);
  }
}

const travelling = (edits: Edits, owner: number): readonly Travelling[] =>
  listOf(edits).map((edit) => new Travelling(edit, owner));

function pass(
  base: readonly Travelling[],
  op: Travelling,
  options: TransformOptions | undefined,
): readonly [base: readonly Travelling[], op: readonly Travelling[]] {
  const after: Travelling[] = [];
  let current: readonly Travelling[] = [op];
  for (const edit of base) {
    const only = current.length === 1 ? current[0]! : undefined;
    if (only?.passes(edit)) {
      after.push(edit);
    } else if (only) {
      const [baseEdit, opEdit] = [edit.arrived(), only.arrived()];
      after.push(...travelling(tfbaseTextOp(baseEdit, opEdit, options), edit.owner));
      current = travelling(rebaseTextOp(baseEdit, opEdit, options), op.owner);
    } else {
      let edits: readonly Travelling[] = [edit];
      const next: Travelling[] = [];
      for (const part of current) {
        const [passed, rest] = pass(edits, part, options);
        edits = passed;
        next.push(...rest);
      }
      after.push(...edits);
      current = next;
    }
  }
  return [after, current];
}

/** Two rows of changes of one text, each as it applies after the other row. Every change keeps its place. */
export function* transformRowsInSteps(
  bases: readonly TextChange[],
  changes: readonly TextChange[],
  options?: TransformOptions,
): Generator<undefined, readonly [bases: readonly TextChange[], changes: readonly TextChange[]]> {
  let remaining: readonly Travelling[] = bases.flatMap(travelling);
  const rebased: Travelling[] = [];
  for (const edit of changes.flatMap(travelling)) {
    const [after, edits] = pass(remaining, edit, options);
    remaining = after;
    rebased.push(...edits);
    yield;
  }
  const arrived = (edits: readonly Travelling[], row: readonly TextChange[]) => {
    const result = row.map((): TextEdit[] => []);
    for (const edit of edits) result[edit.owner]!.push(edit.arrived());
    return result;
  };
  return [arrived(remaining, bases), arrived(rebased, changes)];
}

/** Both changes as each applies after the other. */
export function transformTextOps(
  base: TextChange,
  change: TextChange,
  options?: TransformOptions,
): TransformedEdits {
  const [bases, changes] = finishAtOnce(transformRowsInSteps([base], [change], options));
  return [bases[0]!, changes[0]!];
}

type Parts = readonly [before: TextChange, after: TextChange];

/** What the edit does before the position, and from there on, counted from the position. */
function splitTextOpAt(op: TextEdit, at: number): Parts {
  if (op.p >= at) return [[], [moved(op, -at)]];
  if (insertOf(op) !== undefined) return [[op], []];
  const deleted = deleteOf(op);
  const length = deleted === undefined ? (op as MarkChange).l : deleted.length;
  if (op.p + length <= at) return [[op], []];
  const first = at - op.p;
  if (deleted === undefined)
    return [[{ ...(op as MarkChange), l: first }], [{ ...(op as MarkChange), p: 0, l: length - first }]];
  return [[{ ...op, d: deleted.slice(0, first) }], [{ ...op, p: 0, d: deleted.slice(first) }]];
}

type SplitChange = { readonly before: TextChange; readonly after: TextChange; readonly at: number };

/**
 * What the change does before the position, what it does from there on, counted from the position, and where the
 * position stands after it. Of what is typed right at the position, so many letters come before it as `keeps` says.
 */
export function splitTextChangeAt(
  change: TextChange,
  position: number,
  keeps: (typed: string) => number = () => 0,
): SplitChange {
  const before: TextEdit[] = [];
  const after: TextEdit[] = [];
  let at = position;
  for (const op of change) {
    const inserted = insertOf(op);
    const kept = inserted && op.p === at ? keeps(inserted) : 0;
    if (inserted && kept > 0) {
      before.push({ ...op, i: inserted.slice(0, kept) });
      if (kept < inserted.length) after.push({ ...op, p: 0, i: inserted.slice(kept) });
      at += kept;
      continue;
    }
    const [first, second] = splitTextOpAt(op, at);
    before.push(...first);
    after.push(...second);
    if (op.p >= at) continue;
    const deleted = deleteOf(op);
    if (deleted !== undefined) at -= Math.min(deleted.length, at - op.p);
    else at += inserted?.length ?? 0;
  }
  return { before, after, at };
}

/** How much of a text that comes back at the place was deleted before it, if it is known where it went. */
export function erasedBefore(text: string, erased: Erased): number | undefined {
  let [start, end] = [0, text.length];
  for (const [before, after] of erased.toReversed()) {
    const rest = text.slice(start, end);
    if (!rest.startsWith(before) || !rest.endsWith(after)) continue;
    start += before.length;
    end -= after.length;
  }
  return start === end ? end : undefined;
}
