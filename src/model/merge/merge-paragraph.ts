import { entriesOf, equal, getIn, isMap, type PathSegment, removeIn, setIn } from "@model/data";
import { childOrderFields } from "@model/document/orders";
import type { Paragraph } from "@model/document/paragraph";
import { emptyRichText, isRichText, type ParagraphId } from "@model/document/rich-text";
import { readsAlike, textsOf } from "./changes";

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** An alternate that holds the other side of a conflict. */
    readonly "merge-alt?"?: boolean;
  }
}

/** Pages stay locked as they are in the main draft, and orders are merged by themselves. */
const unmerged: readonly unknown[] = [":id", ":locked-page", ...childOrderFields];

// Safe, in both: the keys of a stored map are segments of a path.
const keysIn = (...maps: readonly unknown[]) =>
  new Set(maps.flatMap((map) => (isMap(map) ? [...entriesOf(map)].map(([key]) => key as PathSegment) : [])));

/** The main draft's map with what the branch changed under these keys, however deep. */
function withChanges<Held>(main: Held, base: unknown, branch: unknown, keys: Iterable<PathSegment>): Held {
  let merged = main;
  for (const key of keys) {
    const [before, theirs, own] = [base, main, branch].map((map) => getIn(map, [key]));
    if (equal(before ?? null, own ?? null)) continue;
    const goesDeeper = isMap(theirs) && isMap(own) && !isRichText(own) && !equal(before, theirs);
    const value = goesDeeper ? withChanges(theirs, before, own, keysIn(before, own)) : own;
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

/** A paragraph's wording as an alternate of `parentId`. */
export function alternateOf(paragraph: Paragraph, parentId: ParagraphId, id: ParagraphId): Paragraph {
  const texts = Object.fromEntries(textsOf(paragraph));
  const links = { "alt?": true, "merge-alt?": true, "parent-id": parentId };
  return { id, kind: paragraph.kind, content: emptyRichText, ...texts, ...links };
}
