import {
  dict,
  entries,
  equal,
  getIn,
  lookup,
  type Path,
  put,
  removeIn,
  setIn,
  setOf,
  ValueSet,
} from "@model/data";
import { changeOfRuns, letterDiff } from "@model/diff/char-diff";
import { fieldPath, isSameField } from "@model/document/paragraph-text";
import { type Field, isRichText, type ParagraphId } from "@model/document/rich-text";
import { applyTextChange, replacementOf } from "../text/text-change";
import { transformTextOps } from "../text/transform-text";
import { inverse } from "../undoing/inverse";
import type { TransformedPair } from "./arrange-paragraphs";
import { bothTexts } from "./both-texts";
import type { FieldsOperation, Merge, PairTransform, Split, TextOperation } from "./pair-basics";

export const isPrefix = (start: Path, path: Path): boolean =>
  start.length <= path.length && start.every((segment, k) => segment === path[k]);

/** A value that is set and removed at once only makes the maps around it. */
export type Write = { readonly path: Path; readonly value: unknown; readonly isRemoval: boolean };

/** What is left at each field once the operation is applied. */
export const writesOf = ([, { to, unset }]: FieldsOperation): readonly Write[] => {
  const removed = (unset ?? []).map(fieldPath);
  const isRemoved = (path: Path) => removed.some((other) => equal(other, path));
  const set = Array.from(entries(to), ([field, value]): Write => {
    const path = fieldPath(field);
    return { path, value, isRemoval: isRemoved(path) };
  });
  const onlyRemoved = removed.filter((path) => !set.some((write) => equal(write.path, path)));
  return [...set, ...onlyRemoved.map((path) => ({ path, value: undefined, isRemoval: true }))];
};

const written = (value: unknown, path: Path, write: Write): unknown => {
  const rest = write.path.slice(path.length);
  const set = write.value === undefined ? value : setIn(value, rest, write.value);
  return write.isRemoval ? removeIn(set, rest) : set;
};

/** What stands at the path after a write there or inside it. */
export const afterWrite = (value: unknown, path: Path, write: Write): unknown =>
  write.path.length > path.length ? written(value ?? undefined, path, write) : valueLeftBy(write);

export const fieldOf = (path: Path): Field => (path.length === 1 ? path[0] : path) as Field;

export function fieldsOperation(
  original: FieldsOperation,
  writes: readonly Write[],
): readonly FieldsOperation[] {
  if (writes.length === 0) return [];
  const kept = (field: Field) => writes.some(({ path }) => equal(path, fieldPath(field)));
  const removed = writes.filter(({ isRemoval }) => isRemoval).map(({ path }) => fieldOf(path));
  const { unset: _, from, ...params } = original[1];
  return [
    [
      ":set-fields",
      {
        ...params,
        to: dict(writes.map(({ path, value }) => [fieldOf(path), value])),
        ...(from ? { from: dict(Array.from(entries(from)).filter(([field]) => kept(field))) } : {}),
        ...(removed.length > 0 ? { unset: removed } : {}),
      },
    ],
  ];
}

export const withoutField = (fields: FieldsOperation, field: Field): readonly FieldsOperation[] =>
  fieldsOperation(
    fields,
    writesOf(fields).filter(({ path }) => !isPrefix(fieldPath(field), path)),
  );

/** The members of a set, where nothing is an empty one; undefined for any other value. */
const membersOf = (value: unknown): ValueSet<unknown> | undefined =>
  value instanceof ValueSet ? value : isNothing(value) ? setOf() : undefined;

export const isNothing = (value: unknown): boolean => value === null || value === undefined;

const valueLeftBy = ({ value, isRemoval }: Write): unknown => (isRemoval ? null : value);

/** A place that both write, and of which the later value alone would lose a change of the first. */
type JoinedValue = {
  readonly field: Field;
  readonly first: unknown;
  readonly later: unknown;
  readonly joined: unknown;
};

/** Each one's additions and removals stand; nothing where the later value has them all. */
function joinedSet(old: unknown, first: unknown, later: unknown): ValueSet<unknown> | undefined {
  const [before, theirs, now] = [old, first, later].map(membersOf);
  if (!before || !theirs || !now) return undefined;
  const joined = theirs.without(before.without(now)).with(now.without(before));
  return equal(joined, now) ? undefined : joined;
}

/** What each has typed stands, as in a paragraph. Of a text that one takes away only what the other has typed is left. */
export function joinedText(old: unknown, first: unknown, later: unknown): string | null | undefined {
  if ([old, first, later].some((value) => typeof value !== "string" && !isNothing(value))) return undefined;
  const [before, ...texts] = [old, first, later].map((value) => String(value ?? ""));
  // Both may have begun with the text that shows where there is none.
  if (isNothing(old) && texts.every(Boolean)) return bothTexts({ t: texts[0]! }, { t: texts[1]! }).t;
  const [theirs, own] = texts.map((text) => changeOfRuns(letterDiff(before!, text)));
  const { t } = applyTextChange({ t: texts[0]! }, transformTextOps(theirs!, own!)[1]);
  return t === "" && [first, later].some(isNothing) ? null : t;
}

/** What takes a typed text away counts as an edit of it. */
const isTyped = (a: FieldsOperation, b: FieldsOperation): boolean =>
  Boolean(a[1]["typed?"] || b[1]["typed?"]);

function joinedValue(
  [a, theirs]: readonly [FieldsOperation, Write],
  [b, own]: readonly [FieldsOperation, Write],
): JoinedValue | undefined {
  const isOwnInside = own.path.length > theirs.path.length;
  const [outer, inner] = isOwnInside ? [theirs, own] : [own, theirs];
  const before = (isOwnInside ? a : b)[1].from;
  if (!before || !isPrefix(outer.path, inner.path)) return undefined;
  const field = fieldOf(outer.path);
  const old = lookup(before, field) ?? null;
  const [first, later] = [theirs, own].map((write) => afterWrite(old, outer.path, write));
  const found = (joined: unknown) => ({ field, first, later, joined });
  const rest = inner.path.slice(outer.path.length);
  const set = rest.length === 0 && joinedSet(old, first, later);
  if (set) return found(set);
  // A value that is chosen and not typed goes to the later one.
  const isChosen = ([operation, write]: readonly [FieldsOperation, Write]) =>
    !isNothing(valueLeftBy(write)) && !operation[1]["typed?"];
  if (!isTyped(a, b) || isChosen([a, theirs]) || isChosen([b, own]) || equal(first, later)) return undefined;
  const text = joinedText(
    ...([old, first, later].map((value) => getIn(value, rest)) as [unknown, unknown, unknown]),
  );
  return text === undefined ? undefined : found(isNothing(text) ? null : setIn(first ?? later, rest, text));
}

const joinedValues = (a: FieldsOperation, b: FieldsOperation): readonly JoinedValue[] =>
  writesOf(b).flatMap((own) =>
    writesOf(a).flatMap((theirs) => {
      const value = joinedValue([a, theirs], [b, own]);
      return value && !equal(value.joined, value.later) ? [value] : [];
    }),
  );

/** Where both write a set or type in a text, the changes of both stand. Every other place goes to the later one. */
export function fieldsAndFields(a: FieldsOperation, b: FieldsOperation): TransformedPair {
  const values = joinedValues(a, b);
  if (values.length === 0) return laterWins(a, b);
  const withoutValues = (operation: FieldsOperation): readonly FieldsOperation[] =>
    values.reduce(
      (rest: readonly FieldsOperation[], { field }) => rest.flatMap((each) => withoutField(each, field)),
      [operation],
    );
  const joining = ([kind, params]: FieldsOperation, old: "first" | "later"): readonly FieldsOperation[] => {
    const changed = values.filter((value) => !equal(value[old] ?? null, value.joined));
    const from = dict(changed.map((value) => [value.field, value[old] ?? null]));
    const isRemoval = ({ field, joined }: JoinedValue) =>
      isNothing(joined) && (params.unset ?? []).some((other) => isSameField(other, field));
    return fieldsOperation(
      [kind, { ...params, from, ...(isTyped(a, b) && { "typed?": true }) }],
      changed.map((value) => ({
        path: fieldPath(value.field),
        value: value.joined,
        isRemoval: isRemoval(value),
      })),
    );
  };
  const [restA, restB] = [withoutValues(a), withoutValues(b)];
  const [othersA, othersB] = restA[0] && restB[0] ? laterWins(restA[0], restB[0]) : [restA, restB];
  return [
    [...othersA, ...joining(a, "later")],
    [...othersB, ...joining(b, "first")],
  ];
}

/** The later operation wins each place that both write; its old values become those that the first one set. */
function laterWins(a: FieldsOperation, b: FieldsOperation): TransformedPair {
  const [writesA, writesB] = [writesOf(a), writesOf(b)];
  const meets = (x: Write, y: Write) => isPrefix(x.path, y.path) || isPrefix(y.path, x.path);
  if (!writesA.some((x) => writesB.some((y) => meets(x, y)))) return [[a], [b]];
  // Removing one key of a map leaves the map that the first operation made for it.
  const wins = ({ path, isRemoval }: Write, write: Write) =>
    isPrefix(path, write.path) &&
    !(isRemoval && path.length > 1 && path.length === write.path.length && write.value !== undefined);
  const left = writesA
    .filter((write) => !writesB.some((other) => wins(other, write)))
    .map((write): Write => {
      if (writesB.some(({ path }) => equal(path, write.path))) return { ...write, isRemoval: true };
      const inside = writesB.filter(({ path }) => isPrefix(write.path, path));
      if (inside.length === 0) return write;
      const own = write.isRemoval ? undefined : write.value;
      const value = inside.reduce((current, inner) => written(current, write.path, inner), own);
      return value === undefined ? write : { path: write.path, value, isRemoval: false };
    });
  const { from } = b[1];
  if (!from) return [fieldsOperation(a, left), [b]];
  const before = dict(
    Array.from(entries(from), ([field, old]) => {
      const path = fieldPath(field);
      const value = writesA.reduce((current: unknown, write) => {
        if (isPrefix(write.path, path)) return getIn(write.value, path.slice(write.path.length));
        return isPrefix(path, write.path) ? written(current, path, write) : current;
      }, old);
      return [field, value ?? null] as const;
    }),
  );
  return [fieldsOperation(a, left), [[":set-fields", { ...b[1], from: before }]]];
}

const replaces = (fields: FieldsOperation, id: ParagraphId, field?: Field): boolean =>
  fields[1]["paragraph-id"] === id &&
  writesOf(fields).some((write) => isPrefix(write.path, fieldPath(field)));

/** A value put in place of a whole text stands, whatever was typed there. */
export function fieldsAndText(fields: FieldsOperation, [, text]: TextOperation): TransformedPair | undefined {
  if (!replaces(fields, text["paragraph-id"], text.field)) return undefined;
  const field = fieldOf(fieldPath(text.field));
  const old = lookup(fields[1].from, field);
  if (!isRichText(old)) return [[fields], []];
  const from = put(fields[1].from, field, applyTextChange(old, text.change));
  return [[[":set-fields", { ...fields[1], from }]], []];
}

/** A text that is replaced while it is cut or joined counts as retyped. */
export function fieldsAndCut(
  fields: FieldsOperation,
  cut: Split | Merge,
  transform: PairTransform,
): TransformedPair | undefined {
  const ids = cut[0] === ":split" ? [cut[1]["paragraph-id"]] : [cut[1]["base-id"], cut[1].paragraph.id];
  const id = ids.find((each) => replaces(fields, each));
  if (!id) return undefined;
  const [old, wanted] = [lookup(fields[1].from, ":content"), lookup(fields[1].to, ":content")];
  if (!isRichText(old) || !isRichText(wanted)) return [[inverse(cut), fields], []];
  const [typed, cuts] = transform(
    [":change-content", { "paragraph-id": id, change: replacementOf(old, wanted) }],
    cut,
  );
  const [others] = withoutField(fields, ":content");
  if (!others) return [typed, cuts];
  const [set, rest] = cuts[0] ? transform(others, cuts[0]) : [[others], []];
  return [[...typed, ...set], rest];
}
