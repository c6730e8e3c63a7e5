import {
  entriesOf,
  equal,
  getIn,
  isMap,
  type PathSegment,
  removeIn,
  setIn,
  setOf,
  ValueSet,
} from "@model/data";
import { withHiddenMarks } from "@model/diff/hidden-marks";
import { textDiffOps } from "@model/diff/text-diff";
import { childOrderFields } from "@model/document/orders";
import type { Paragraph } from "@model/document/paragraph";
import {
  emptyRichText,
  type Field,
  isRichText,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";
import { applyTextChange } from "@model/operations/text/text-change";
import { transformTextOps } from "@model/operations/text/transform-text";
import { readsAlike, seenMarks, textsOf } from "./changes";
import { type MergeAction, takesBranch } from "./decisions";

/** Pages stay locked as they are in the main draft. Orders and acts are merged by themselves. */
const unmerged: readonly unknown[] = [":id", ":locked-page", ":act-name", ":sequence", ...childOrderFields];

/** These lead to what has a row of its own, count through the whole script, or keep the words of both sides. */
const independent: readonly unknown[] = [
  ":beat-id",
  ":note-id",
  ":card-id",
  ":scene-number",
  ":translations",
];

// Safe, in both: the keys of a stored map are segments of a path.
const keysIn = (...maps: readonly unknown[]) =>
  new Set(maps.flatMap((map) => (isMap(map) ? [...entriesOf(map)].map(([key]) => key as PathSegment) : [])));

/** A translation has no place in the review, so the words of both sides stay. */
export function withBothWordings(before: RichText, theirs: RichText, own: RichText): RichText {
  const [, late] = transformTextOps(textDiffOps(before, theirs) ?? [], textDiffOps(before, own) ?? []);
  return applyTextChange(theirs, late);
}

/** As if the branch had neither made nor removed these elements of the breakdown. */
const withoutTags = (value: RichText, isDiscarded: (id: ParagraphId) => boolean): RichText =>
  applyTextChange(
    value,
    (value.ms ?? [])
      .filter(({ marks }) => isDiscarded(marks["production-tagging"] ?? ""))
      .map(({ start, end }) => ({ p: start, l: end - start, m: { "production-tagging": null } })),
  );

/** What both have changed stays as it is in the main draft, but for the parts of it that only the branch has changed. */
function withBoth(before: unknown, theirs: unknown, own: unknown): unknown {
  if (isRichText(theirs) && isRichText(own))
    return withBothWordings(isRichText(before) ? before : emptyRichText, theirs, own);
  if (isMap(theirs) && isMap(own)) return withChanges(theirs, before, own, keysIn(before, own));
  if (!(theirs instanceof ValueSet && own instanceof ValueSet)) return theirs ?? own;
  const old = before instanceof ValueSet ? before : setOf<unknown>();
  return theirs
    .with([...own].filter((each) => !old.has(each)))
    .without([...old].filter((each) => !own.has(each)));
}

/** The main draft's map with what the branch changed under these keys, however deep. */
function withChanges<Held>(main: Held, base: unknown, branch: unknown, keys: Iterable<PathSegment>): Held {
  let merged = main;
  for (const key of keys) {
    const [before, theirs, own] = [base, main, branch].map((map) => getIn(map, [key]));
    if (equal(before ?? null, own ?? null) || equal(theirs, own)) continue;
    const value = equal(before ?? null, theirs ?? null) ? own : withBoth(before, theirs, own);
    merged = value === undefined ? removeIn(merged, [key]) : setIn(merged, [key], value);
  }
  return merged;
}

/**
 * What a paragraph began with that an earlier copy has brought, and a copy of that has, too. Nobody knows it, so what
 * only one side has counts as made there, and never as taken away by the other. Of two values of a setting that of the
 * copy is newer, unless the main draft has set it since.
 */
export function unknownBase(
  main: Paragraph,
  branch: Paragraph,
  set: Iterable<Field> = [],
): Partial<Paragraph> {
  const texts: Partial<Paragraph> = Object.fromEntries(
    [...textsOf(main)].map(([key, value]) => [key, { t: value.t, ms: seenMarks(value) }]),
  );
  const ofMain = new Set<unknown>(set);
  const brought = [...keysIn(branch)].filter(
    (key) => !ofMain.has(key) && typeof getIn(main, [key]) !== "object",
  );
  return brought.reduce((base, key) => setIn(base, [key], getIn(main, [key])), texts);
}

/** The main draft's paragraph with what the branch changed in it, unless that is discarded. */
export function mergedParagraph(
  base: Partial<Paragraph>,
  main: Paragraph,
  branch: Paragraph,
  action: MergeAction | undefined,
  isDiscarded: (id: ParagraphId) => boolean,
): Paragraph {
  if (base === branch) return main;
  const isText = (key: PathSegment) => [base, main, branch].some((each) => isRichText(getIn(each, [key])));
  // What nobody was asked about comes along.
  const settings = [...keysIn(base, branch)].filter(
    (key) =>
      !unmerged.includes(key) &&
      !isText(key) &&
      (takesBranch(action) || !action || independent.includes(key)),
  );
  let merged = withChanges(main, base, branch, settings);
  // A wording that is taken is one of its own kind.
  if (takesBranch(action) && branch.kind !== base.kind) merged = { ...merged, kind: branch.kind };
  const [before, theirs, own] = [textsOf(base), textsOf(main), textsOf(branch)];
  for (const key of new Set([...before.keys(), ...own.keys()])) {
    const textIn = (texts: typeof own) => texts.get(key) ?? emptyRichText;
    const ofMain = textIn(theirs);
    // Where the branch has put another element in the place of one, and that is discarded, the old one stays.
    const isReplaced = (key: string, value: unknown) =>
      key === "production-tagging" && isDiscarded(value as ParagraphId);
    const tagged = withHiddenMarks(textIn(before), textIn(before), textIn(own), isReplaced);
    const [old, ofBranch] = [withoutTags(tagged, isDiscarded), withoutTags(textIn(own), isDiscarded)];
    const wording = takesBranch(action) && !readsAlike(old, ofBranch) ? ofBranch : ofMain;
    // A word that both have tagged has the tag of the main draft.
    const value = withHiddenMarks(old, withHiddenMarks(old, wording, ofBranch), ofMain);
    if (value !== ofMain) merged = { ...merged, [key]: value };
  }
  return merged;
}
