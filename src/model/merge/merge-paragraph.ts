import { entriesOf, equal, getIn, isMap, type PathSegment, removeIn, setIn } from "@model/data";
import { textDiffOps } from "@model/diff/text-diff";
import { childOrderFields } from "@model/document/orders";
import type { Paragraph } from "@model/document/paragraph";
import { emptyRichText, isRichText, type RichText } from "@model/document/rich-text";
import { applyTextChange } from "@model/operations/text/text-change";
import { transformTextOps } from "@model/operations/text/transform-text";
import { readsAlike, textsOf } from "./changes";

/** Pages stay locked as they are in the main draft, and orders are merged by themselves. */
const unmerged: readonly unknown[] = [":id", ":locked-page", ...childOrderFields];

// Safe, in both: the keys of a stored map are segments of a path.
const keysIn = (...maps: readonly unknown[]) =>
  new Set(maps.flatMap((map) => (isMap(map) ? [...entriesOf(map)].map(([key]) => key as PathSegment) : [])));

/** A translation has no place in the review, so the words of both sides stay. */
function withBothWordings(before: RichText, theirs: RichText, own: RichText): RichText {
  const [, late] = transformTextOps(textDiffOps(before, theirs) ?? [], textDiffOps(before, own) ?? []);
  return applyTextChange(theirs, late);
}

/** The main draft's map with what the branch changed under these keys, however deep. */
function withChanges<Held>(main: Held, base: unknown, branch: unknown, keys: Iterable<PathSegment>): Held {
  let merged = main;
  for (const key of keys) {
    const [before, theirs, own] = [base, main, branch].map((map) => getIn(map, [key]));
    if (equal(before ?? null, own ?? null) || equal(theirs, own)) continue;
    const hasBoth = isMap(theirs) && isMap(own) && !equal(before, theirs);
    const value = !hasBoth
      ? own
      : isRichText(theirs) && isRichText(own)
        ? withBothWordings(isRichText(before) ? before : emptyRichText, theirs, own)
        : withChanges(theirs, before, own, keysIn(before, own));
    merged = value === undefined ? removeIn(merged, [key]) : setIn(merged, [key], value);
  }
  return merged;
}

/** The main draft's paragraph with the branch's settings, and with its texts if they are wanted. */
export function mergedParagraph(
  base: Paragraph,
  main: Paragraph,
  branch: Paragraph,
  takesText: boolean,
): Paragraph {
  if (base === branch) return main;
  const isText = (key: PathSegment) => [base, main, branch].some((each) => isRichText(getIn(each, [key])));
  const settings = [...keysIn(base, branch)].filter((key) => !unmerged.includes(key) && !isText(key));
  let merged = withChanges(main, base, branch, settings);
  const [before, theirs, own] = [textsOf(base), textsOf(main), textsOf(branch)];
  for (const key of new Set([...before.keys(), ...own.keys()])) {
    const value = own.get(key) ?? emptyRichText;
    if (equal(before.get(key), value)) continue;
    // Marks that no reader sees, such as breakdown tags, come along where they disturb nothing.
    const isTaken = readsAlike(before.get(key), value) ? equal(before.get(key), theirs.get(key)) : takesText;
    if (isTaken) merged = { ...merged, [key]: value };
  }
  return merged;
}
