// Nobody is asked about translations, and the words of both sides stay. They go where the words of their line go: what one
// side has cut off it counts as a part of it where the line is whole, and what was joined to it doesn't where that stands apart.
import { equal, has, indexByPosition, keys, lookup, put } from "@model/data";
import { textGroups } from "@model/diff/hunks";
import { gapOfCut } from "@model/document/page-cuts";
import type { Document, Paragraph } from "@model/document/paragraph";
import {
  emptyRichText,
  joinAllRichTexts,
  type ParagraphId,
  type RichText,
  splitRichText,
} from "@model/document/rich-text";
import type { Versions } from "./changes";
import { withBothWordings } from "./merge-paragraph";
import { type Order, placesIn } from "./places";

type Standing = ReadonlySet<ParagraphId>;

const textIn = ({ paragraphs }: Document, id: ParagraphId, name: string): RichText =>
  lookup(lookup(paragraphs, id)?.translations, name) ?? emptyRichText;

/** Of a line as it stands in the merged draft, if the version has it. `group` is in the order of the version. */
function textOfLine(
  version: Document,
  base: Document,
  group: Order,
  standing: Standing,
  id: ParagraphId,
  name: string,
): RichText | undefined {
  const { homes } = placesIn(version);
  if (!homes.has(id)) return undefined;
  const isLine = (other: ParagraphId) => has(base.paragraphs, other);
  const lineOf = (half: ParagraphId) => {
    // What was written in it since must have a place, also where this side has no such line any more.
    const isAsBefore = equal(textIn(version, half, name), textIn(base, half, name));
    const isAbove = (other: ParagraphId) =>
      isLine(other) && standing.has(other) && (isAsBefore || homes.has(other));
    return group.slice(0, group.indexOf(half)).findLast(isAbove) ?? group.find(isAbove);
  };
  const halves = group.filter((half) => homes.has(half) && !standing.has(half) && lineOf(half) === id);
  const joined = group.filter((other) => isLine(other) && standing.has(other) && !homes.has(other));
  const own = joined.toReversed().reduce(
    (text, other) => {
      const { t } = textIn(base, other, name);
      return t && text.t.endsWith(t) ? splitRichText(text, text.t.length - t.length)[0] : text;
    },
    textIn(version, id, name),
  );
  return halves.reduce((text, half) => {
    const rest = textIn(version, half, name);
    return joinAllRichTexts(text.t && rest.t && gapOfCut(text, rest), [text, rest]);
  }, own);
}

export function settleTranslations(
  paragraphs: Map<ParagraphId, Paragraph>,
  { base, main, branch, "main-hints": ofMain, "branch-hints": ofBranch }: Versions,
  standing: Standing,
): void {
  const groups = textGroups([...(ofMain?.pairs ?? []), ...(ofBranch?.pairs ?? [])], () => true);
  const sides = [main, branch].map((side) => [side, indexByPosition(side["paragraph-order"])] as const);
  const old = indexByPosition(base["paragraph-order"]);
  for (const group of new Set(groups.values())) {
    const names = new Set(
      [base, main, branch].flatMap((version) =>
        group.flatMap((id) => [...keys(lookup(version.paragraphs, id)?.translations)]),
      ),
    );
    if (names.size === 0) continue;
    const [oldOrder, ...orders] = [old, ...sides.map(([, places]) => places)].map((places) => {
      const placeOf = (id: ParagraphId) => places.get(id) ?? old.get(id) ?? 0;
      return group.toSorted((a, b) => placeOf(a) - placeOf(b));
    });
    for (const id of group.filter((each) => standing.has(each) && has(base.paragraphs, each)))
      for (const name of names) {
        const before = textOfLine(base, base, oldOrder!, standing, id, name) ?? textIn(base, id, name);
        const [theirs, own] = sides.map(
          ([side], k) => textOfLine(side, base, orders[k]!, standing, id, name) ?? before,
        ) as [RichText, RichText];
        const text = equal(theirs, own) ? theirs : withBothWordings(before, theirs, own);
        const line = paragraphs.get(id)!;
        if (!equal(text, lookup(line.translations, name) ?? emptyRichText))
          paragraphs.set(id, { ...line, translations: put(line.translations, name, text) });
      }
  }
}
