// Tags and comments stay on words that went into another paragraph by a split, a join or a dual dialogue.
import type { Paragraph } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import { type MarkKey, mergeMarkRanges } from "@model/document/rich-text";
import { applyTextChange } from "@model/operations/text/text-change";

type Group = readonly Paragraph[];
type Marked = { readonly key: MarkKey; readonly target: string; readonly text: string };

const markedIn = (group: Group): readonly Marked[] =>
  group.flatMap((paragraph) =>
    richTextKeys(paragraph).flatMap((name) =>
      (["production-tagging", "comment", "fact-id"] as const).flatMap((key) =>
        (mergeMarkRanges(paragraph[name]?.ms, { "keep-ms": [key] }) ?? []).map(({ start, end, marks }) => ({
          key,
          target: marks[key]!,
          text: paragraph[name]!.t.slice(start, end),
        })),
      ),
    ),
  );

const isLetter = (sign = ""): boolean => /[\p{L}\p{N}]/u.test(sign);

/** Where the words stand, as words of their own if they do anywhere. */
function placeOf(group: Group, text: string) {
  const places = group.flatMap((paragraph) =>
    richTextKeys(paragraph).flatMap((name) => {
      const t = paragraph[name]?.t ?? "";
      const p = t.indexOf(text);
      return p < 0
        ? []
        : [{ paragraph, name, p, isWhole: !isLetter(t[p - 1]) && !isLetter(t[p + text.length]) }];
    }),
  );
  return places.find(({ isWhole }) => isWhole) ?? places[0];
}

/** Those of a group's paragraphs that get marks which another version of the group has made since the base. */
export function withStrayedMarks(
  base: Group,
  other: Group,
  now: Group,
  isGone: (target: string) => boolean = () => false,
): Group {
  const made = markedIn(other);
  if (made.length === 0) return [];
  const known = new Set([...markedIn(base), ...markedIn(now)].map(({ target }) => target));
  const changed = new Map(now.map((paragraph) => [paragraph.id, paragraph]));
  for (const { key, target, text } of made.filter(
    (each) => !known.has(each.target) && !isGone(each.target),
  )) {
    const place = placeOf([...changed.values()], text);
    if (!place) continue;
    const { paragraph, name, p } = place;
    const value = applyTextChange(paragraph[name]!, [{ p, l: text.length, m: { [key]: target } }]);
    changed.set(paragraph.id, { ...paragraph, [name]: value });
  }
  return [...changed.values()].filter((paragraph) => !now.includes(paragraph));
}
