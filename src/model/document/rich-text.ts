import { type Dict, equal, getIn, type Id, InvariantError, type Keyword, lookup } from "@model/data";

/** What a range of text carries; null stands for the removal of a mark in a change, never in a value. */
export type Marks = {
  readonly b?: true | null;
  readonly i?: true | null;
  readonly u?: true | null;
  readonly s?: true | null;
  readonly "upper-case"?: true | null;
  readonly color?: string | null;
  readonly highlight?: string | true | null;
  readonly "text-color"?: string | null;
  readonly link?: string | null;
  readonly "paragraph-link"?: ParagraphId | null;
  readonly comment?: string | null;
  readonly ins?: string | true | null;
  readonly "ins-revision-id"?: string | null;
  readonly del?: string | true | null;
  readonly forcemark?: string | true | null;
  readonly mov?: string | true | null;
  readonly "un-changemark"?: true | null;
  readonly hidden?: true | null;
  /** In a comparison only: the text stayed, its marks changed. */
  readonly marked?: true | null;
  readonly "pasted-by"?: string | null;
  readonly "prompt-id"?: string | null;
  readonly by?: string | null;
  readonly footnote?: ParagraphId | null;
  readonly mention?: string | null;
  readonly tag?: string | null;
  readonly "container-ref"?: ContainerRef | null;
  readonly citation?: true | null;
  readonly "fact-id"?: string | null;
  readonly "production-tagging"?: string | null;
};

/** A note, card or other part of the work that a text points to. */
export type ContainerRef = {
  readonly "paragraph-id"?: ParagraphId | null;
  readonly "order-path"?: readonly (string | number)[];
  readonly kind?: Keyword;
};

export type MarkKey = keyof Marks;

/** Marks over the code units from `start` up to, not including, `end`. */
export type MarkRange = { readonly start: number; readonly end: number; readonly marks: Marks };

/** Ranges are sorted, not empty, never overlap, and never touch a range with equal marks. */
export type RichText = { readonly t: string; readonly ms?: readonly MarkRange[] };

export type ParagraphId = Id<"paragraph">;

/** A field of a paragraph that holds rich text, or the path of one inside the paragraph, which may lead over ids. */
export type Field = Keyword | readonly string[];

export const emptyRichText: RichText = { t: "" };

/** The marks that a writer sets by hand; read where the formatting at the caret is asked for. */
export const formattingMarkKeys = [
  "b",
  "i",
  "u",
  "s",
  "upper-case",
  "color",
  "highlight",
  "text-color",
  "link",
  "paragraph-link",
  "comment",
] as const satisfies readonly MarkKey[];

const revisionKeys: readonly MarkKey[] = ["ins", "del", "ins-revision-id"];
const changeKeys = ["del", "ins", "forcemark", "mov"] as const;

type MarkValues = { readonly [key: string]: unknown };

/** Editors write false where they take a plain style away; both forms remove the key. */
export const isRemoval = (value: unknown): boolean =>
  value === null || value === undefined || value === false;

export function isUnmarked(marks: Marks | undefined | null): boolean {
  for (const key in marks) if ((marks as MarkValues)[key] !== undefined) return false;
  return true;
}

/** The marks with the changes laid over them; null and false take a key away. */
export function mergeMarks(marks: Marks | undefined, change: Marks | undefined): Marks {
  const merged: Record<string, unknown> = {};
  for (const source of [marks, change] as readonly (MarkValues | undefined)[]) {
    for (const key in source) {
      if (isRemoval(source[key])) delete merged[key];
      else merged[key] = source[key];
    }
  }
  return merged;
}

const onlyMarks = (marks: Marks, isKept: (key: string) => boolean): Marks =>
  Object.fromEntries(Object.entries(marks).filter(([key, value]) => value !== undefined && isKept(key)));

const withMarks = (t: string, ranges: readonly MarkRange[]): RichText =>
  ranges.length === 0 ? { t } : { t, ms: ranges };

/** Joins touching ranges with equal marks, of the given keys only when there are some. Nothing for no range. */
export function mergeMarkRanges(
  ranges: readonly MarkRange[] | undefined,
  options: { readonly "keep-ms"?: readonly MarkKey[] } = {},
): readonly MarkRange[] | undefined {
  if (!ranges?.length) return undefined;
  const kept = options["keep-ms"];
  const merged: MarkRange[] = [];
  for (const range of ranges.toSorted((a, b) => a.start - b.start)) {
    const marks = kept ? onlyMarks(range.marks, (key) => kept.includes(key as MarkKey)) : range.marks;
    const last = merged.at(-1);
    if (last && last.end === range.start && equal(last.marks, marks)) {
      merged[merged.length - 1] = { start: last.start, end: range.end, marks };
    } else merged.push(marks === range.marks ? range : { ...range, marks });
  }
  const visible = kept ? merged.filter((range) => !isUnmarked(range.marks)) : merged;
  return visible.length > 0 ? visible : undefined;
}

/** Ranges that overlap, cut into ranges that don't. Where several cover a character, the later one wins each key. */
function flattenMarkCoverage(ranges: readonly MarkRange[]): readonly MarkRange[] {
  const cuts = [...new Set(ranges.flatMap((range) => [range.start, range.end]))].sort((a, b) => a - b);
  const rising = [...ranges.entries()]
    .filter(([, { start, end }]) => start < end)
    .sort(([, a], [, b]) => a.start - b.start);
  const flat: MarkRange[] = [];
  let covering: typeof rising = [];
  let next = 0;
  for (let k = 1; k < cuts.length; k++) {
    const start = cuts[k - 1]!;
    covering = covering.filter(([, { end }]) => end > start);
    const before = covering.length;
    while (rising[next]?.[1].start === start) covering.push(rising[next++]!);
    if (before > 0 && covering.length > before) covering.sort(([a], [b]) => a - b);
    const marks = covering.reduce<Marks>((merged, [, range]) => mergeMarks(merged, range.marks), {});
    if (!isUnmarked(marks)) flat.push({ start, end: cuts[k]!, marks });
  }
  return flat;
}

export const isValidMarkRange = (range: { readonly start: number; readonly end: number }, length: number) =>
  Number.isInteger(range.start) &&
  Number.isInteger(range.end) &&
  range.start >= 0 &&
  range.start < range.end &&
  range.end <= length;

const isCanonical = (range: MarkRange, before: MarkRange | undefined, length: number): boolean => {
  if (!isValidMarkRange(range, length)) return false;
  if (
    before &&
    (range.start < before.end || (range.start === before.end && equal(range.marks, before.marks)))
  )
    return false;
  let isMarked = false;
  for (const key in range.marks) {
    if (isRemoval((range.marks as MarkValues)[key])) return false;
    isMarked = true;
  }
  return isMarked;
};

/** The value in its one canonical form, whatever the ranges: out of order, overlapping, empty or too long. */
export function normaliseRichText(t: string, ranges: readonly MarkRange[] = []): RichText {
  if (ranges.every((range, k) => isCanonical(range, ranges[k - 1], t.length))) return withMarks(t, ranges);
  const clipped = ranges
    .map(({ start, end, marks }) => ({
      start: Math.max(0, Math.ceil(start)),
      end: Math.min(t.length, Math.floor(end)),
      marks,
    }))
    .filter((range) => range.start < range.end);
  return withMarks(t, mergeMarkRanges(flattenMarkCoverage(clipped)) ?? []);
}

type MarkPair = readonly [before: readonly MarkRange[], after: readonly MarkRange[]];

/** The marks before the offset, and those after it counted from there. */
function splitMarksAt(ranges: readonly MarkRange[] = [], offset: number): MarkPair {
  if (offset === 0) return [[], ranges];
  const before: MarkRange[] = [];
  const after: MarkRange[] = [];
  for (const range of ranges) {
    if (range.start < offset) before.push(range.end <= offset ? range : { ...range, end: offset });
    if (range.end > offset)
      after.push({ start: Math.max(0, range.start - offset), end: range.end - offset, marks: range.marks });
  }
  return [before, after];
}

export function splitRichText(value: RichText, offset: number): readonly [before: RichText, after: RichText] {
  const [before, after] = splitMarksAt(value.ms, offset);
  return [withMarks(value.t.slice(0, offset), before), withMarks(value.t.slice(offset), after)];
}

/** What stands in these stretches of the text, which rise and don't overlap. */
export function richTextSlices(
  { t, ms = [] }: RichText,
  stretches: readonly (readonly [start: number, end: number])[],
): readonly RichText[] {
  let next = 0;
  return stretches.map(([start, end]) => {
    while (next < ms.length && ms[next]!.end <= start) next++;
    const own: MarkRange[] = [];
    for (let k = next; start < end && k < ms.length && ms[k]!.start < end; k++) {
      const range = ms[k]!;
      own.push({
        start: Math.max(start, range.start) - start,
        end: Math.min(end, range.end) - start,
        marks: range.marks,
      });
    }
    return withMarks(t.slice(start, end), own);
  });
}

const shifted = (ranges: readonly MarkRange[], by: number): readonly MarkRange[] =>
  ranges.map(({ start, end, marks }) => ({ start: start + by, end: end + by, marks }));

/** One text after the other, each with its marks. */
export const joinRichTexts = (left: RichText, right: RichText): RichText =>
  normaliseRichText(left.t + right.t, [...(left.ms ?? []), ...shifted(right.ms ?? [], left.t.length)]);

/** The texts one after the other with the separator between them, each with its marks. */
export function joinAllRichTexts(
  separator: string | RichText | null,
  texts: readonly (RichText | null | undefined)[],
): RichText {
  const between = typeof separator === "string" ? { t: separator } : (separator ?? emptyRichText);
  const [first = emptyRichText, ...rest] = texts.flatMap((text) => text ?? []);
  if (rest.length === 0) return first;
  const parts = [first, ...rest.flatMap((text) => [between, text])];
  let end = 0;
  const ranges = parts.flatMap(({ t, ms = [] }) => {
    end += t.length;
    return shifted(ms, end - t.length);
  });
  return normaliseRichText(parts.map(({ t }) => t).join(""), ranges);
}

/** The inserted text carries exactly the given marks and inherits none. */
export function insertText(value: RichText, at: number, text: string, marks?: Marks): RichText {
  const t = value.t.slice(0, at) + text + value.t.slice(at);
  const own = mergeMarks(undefined, marks);
  if (!value.ms?.length && isUnmarked(own)) return { t };
  const [before, after] = splitMarksAt(value.ms, at);
  const end = at + text.length;
  return normaliseRichText(t, [
    ...before,
    ...(isUnmarked(own) ? [] : [{ start: at, end, marks: own }]),
    ...shifted(after, end),
  ]);
}

/** The marks after that many characters at the position are gone. */
function clipMarksForDelete(
  ranges: readonly MarkRange[] = [],
  at: number,
  length: number,
): readonly MarkRange[] {
  const clip = (x: number) => (x <= at ? x : Math.max(at, x - length));
  return ranges
    .map(({ start, end, marks }) => ({ start: clip(start), end: clip(end), marks }))
    .filter((range) => range.start !== range.end);
}

export function deleteText(value: RichText, at: number, length: number): RichText {
  const t = value.t.slice(0, at) + value.t.slice(at + length);
  return value.ms?.length ? normaliseRichText(t, clipMarksForDelete(value.ms, at, length)) : { t };
}

/** Lays marks over a range; null takes a mark away, and no marks at all take every mark away. */
export function layMarks(value: RichText, [start, end]: readonly [number, number], marks: Marks): RichText {
  const ranges = value.ms ?? [];
  if (!isUnmarked(marks))
    return normaliseRichText(value.t, flattenMarkCoverage([...ranges, { start, end, marks }]));
  const [before] = splitMarksAt(ranges, start);
  const [, after] = splitMarksAt(ranges, end);
  return normaliseRichText(value.t, [...before, ...shifted(after, end)]);
}

/** Calls the function for each stretch of text between two mark boundaries. */
export function markSegments<Result>(
  visit: (text: string, marks: Marks, range: readonly [start: number, end: number]) => Result,
  { t, ms = [] }: RichText,
): readonly Result[] {
  const results: Result[] = [];
  let at = 0;
  const upTo = (end: number, marks: Marks) => {
    if (end > at) results.push(visit(t.slice(at, end), marks, [at, end]));
    at = Math.max(at, end);
  };
  for (const range of ms) {
    upTo(range.start, {});
    upTo(range.end, range.marks);
  }
  upTo(t.length, {});
  return results;
}

/** The text as readers see it, with mentions, tags and citations spelled out. */
export function richTextDisplayText(
  value: RichText,
  options: {
    readonly "account-names"?: Dict<string, string>;
    readonly "tag-labels"?: Dict<string, string>;
    readonly citations?: Dict<ParagraphId, string>;
  },
): string {
  if (!value.ms) return value.t;
  const show = (text: string, marks: Marks): string => {
    if (marks.mention) return `@${lookup(options["account-names"], marks.mention) ?? ""}`;
    if (marks.tag) return `#${lookup(options["tag-labels"], marks.tag) ?? ""}`;
    if (marks.footnote) return lookup(options.citations, marks.footnote) ?? "*";
    return text;
  };
  return markSegments(show, value).join("");
}

/** Which change marks stand between the two positions, apart from text that is exempt from them. */
export function revisionMarksInRange(
  ranges: readonly MarkRange[] | undefined,
  start: number,
  end: number,
): ReadonlySet<(typeof changeKeys)[number]> {
  const found = new Set<(typeof changeKeys)[number]>();
  for (const range of ranges ?? []) {
    if (range.start >= end || range.end <= start || range.marks["un-changemark"]) continue;
    for (const key of changeKeys) if (!isRemoval(range.marks[key])) found.add(key);
  }
  return found;
}

/** The value with the "*" of each cited footnote replaced by its citation. */
export function substituteFootnoteCitations(value: RichText, citations: Dict<ParagraphId, string>): RichText {
  let result = value;
  // From the last to the first, so that earlier positions stay valid.
  for (const { start, marks } of (value.ms ?? []).toReversed()) {
    const citation = marks.footnote ? lookup(citations, marks.footnote) : undefined;
    if (citation === undefined) continue;
    const actual = value.t[start];
    if (actual !== "*") {
      throw new InvariantError("Invalid delete", { text: value, operation: { p: start, d: "*" }, actual });
    }
    result = insertText(deleteText(result, start, 1), start, ` ${citation}`, {
      ...marks,
      i: true,
      citation: true,
    });
  }
  return result;
}

const withoutMarkKeys = (value: RichText, isDropped: (key: string, marks: Marks) => boolean): RichText => {
  if (!value.ms?.some(({ marks }) => Object.keys(marks).some((key) => isDropped(key, marks)))) return value;
  return normaliseRichText(
    value.t,
    value.ms.map((range) => ({
      ...range,
      marks: onlyMarks(range.marks, (key) => !isDropped(key, range.marks)),
    })),
  );
};

export const stripRevisionMarks = (value: RichText): RichText =>
  withoutMarkKeys(value, (key) => revisionKeys.includes(key as MarkKey));

export const stripAuthorMarks = (value: RichText): RichText => withoutMarkKeys(value, (key) => key === "by");

export const stripProductionTaggingMarks = (value: RichText): RichText =>
  withoutMarkKeys(value, (key) => key === "production-tagging");

/** Takes away the breakdown tags that the document no longer has. */
export const stripStaleTaggings = (tagIds: { has(id: string): boolean }, value: RichText): RichText =>
  withoutMarkKeys(value, (key, marks) => key === "production-tagging" && !tagIds.has(String(marks[key])));

export const isRichText = (value: unknown): value is RichText => typeof getIn(value, [":t"]) === "string";
