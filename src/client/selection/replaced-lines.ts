// What belongs to a line stays with its words, also when these are pasted over it.
import type { State } from "@client/core/state/state";
import { isJoinable } from "@client/editing/paragraphs/remove-events";
import { entries, indexByPosition } from "@model/data";
import { fewestMoves, runsAfter } from "@model/diff/order-diff";
import { rewritingOf } from "@model/diff/text-diff";
import { ACT_REACH, reachOf, SCENE_REACH } from "@model/document/element-kinds";
import { nameKey } from "@model/document/letter-case";
import { WIDE } from "@model/document/lines/wide-characters";
import { newParagraph } from "@model/document/new-paragraph";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import {
  emptyRichText,
  type Field,
  markSegments,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";
import { isOmitted } from "@model/document/screenplay/scene-heading";
import {
  applyTextChange,
  exactMarkChange,
  exchangeOf,
  insertionOf,
} from "@model/operations/text/text-change";
import type { DocumentOperation, TextChange } from "@model/operations/types";
import { groupBy } from "@model/production/group-by";
import { changeFields } from "@model/production/set-fields";

const styles = ["b", "i", "u", "s", "link"] as const;

/** Gives a text the letters and styles of the other. What else is marked, such as a comment, stays. */
function correctionOf(old: RichText, wanted: RichText): TextChange {
  const change = rewritingOf(old, wanted);
  const spelt = applyTextChange(old, change);
  // Whoever corrects a line may have corrected its footnotes, too, which have come with it.
  const keys = change.length > 0 ? [...styles, "footnote" as const] : styles;
  const styling = markSegments((_, marks, [p, end]) => {
    const m = Object.fromEntries(keys.map((key) => [key, marks[key] ?? null]));
    return exactMarkChange(spelt, { p, l: end - p, m });
  }, wanted);
  return [...change, ...styling.flat()];
}

const isHeading = (line: Paragraph | undefined): boolean =>
  reachOf(line?.kind) >= SCENE_REACH && reachOf(line?.kind) < ACT_REACH;
const canStay = (line: Paragraph): boolean =>
  isJoinable(line) && (isHeading(line) || Boolean(line.content?.t.trim()));

const WORD = new RegExp(`[${WIDE}]|[\\p{L}\\p{N}]+`, "gu");
const wordsOf = ({ content }: Paragraph): readonly string[] => nameKey(content?.t ?? "").match(WORD) ?? [];

/** Whether at least half of the words are the same. */
function isCorrected(line: Paragraph, old: Paragraph): boolean {
  const [words, others] = [wordsOf(line), wordsOf(old)];
  const known = new Set(others);
  const same = words.filter((word) => known.has(word));
  return isHeading(line) === isHeading(old) && same.length >= Math.max(words.length, others.length) / 2;
}

/** What comes in the place of a document's title becomes that if it reads like one: no menu makes a title line again. */
export function withTitle(lines: readonly Paragraph[], old: Paragraph | undefined): readonly Paragraph[] {
  const [first, ...more] = lines;
  if (old?.kind !== ":title" || !first || first["beat-id"] || !isJoinable(first)) return lines;
  const isTitle = first.kind === ":heading-1" || more.length === 0 || isCorrected(first, old);
  return isTitle ? [{ ...first, kind: ":title" }, ...more] : lines;
}

/** The headings that nothing tells, by the known one above them. Those that are known stand under null. */
function untoldHeadings(
  lines: readonly Paragraph[],
  knownAs: (line: Paragraph) => Paragraph | undefined,
): ReadonlyMap<Paragraph | null | undefined, readonly Paragraph[]> {
  let above: Paragraph | undefined;
  return groupBy(lines.filter(isHeading), (line) => {
    const known = knownAs(line);
    above = known ?? above;
    return known ? null : above;
  });
}

/** Each line with the heading over it, which for a heading is itself. */
function withHeadings(lines: readonly Paragraph[]): readonly (readonly [Paragraph, Paragraph | undefined])[] {
  let heading: Paragraph | undefined;
  return lines.map((line) => {
    if (isHeading(line)) heading = line;
    return [line, heading];
  });
}

/**
 * The removed lines that stay, by the new ones that are the same. Words that stand once in both texts tell it, wherever
 * they are now. A heading is the one that had most of those lines, or that had some of them and says the same. Counted
 * from them upwards and downwards, each other line is the one in its place if at least half of the words are the same.
 * What headings are left are the old ones in other words if they are as many, as in a translation. But the letter that is
 * typed over a line begins another one.
 */
function stayingLines(
  removed: readonly Paragraph[],
  inserted: readonly Paragraph[],
  isTyped: boolean,
): ReadonlyMap<Paragraph, Paragraph> {
  const [old, fresh] = [removed.filter(canStay), inserted.filter(canStay)];
  const staying = new Map<Paragraph, Paragraph>();
  if (fresh.length === 0) return staying;
  const free = new Set(old);
  const stay = (was: Paragraph | undefined, line: Paragraph | undefined) => {
    if (was && line && !staying.has(line) && free.delete(was)) staying.set(line, was);
  };

  const wordingOf = (line: Paragraph | undefined) => line && [isHeading(line), ...wordsOf(line)].join(" ");
  const wordings = groupBy([...old, ...fresh], wordingOf);
  const told = [...wordings.values()].filter(
    ([was, line, ...more]) => line && more.length === 0 && free.has(was!) && !free.has(line),
  );
  const headings = new Map([...withHeadings(old), ...withHeadings(fresh)]);
  const scenes = [...groupBy(told, (pair) => pair.map((line) => headings.get(line)?.id).join(" ")).values()];
  scenes.sort((a, b) => b.length - a.length);
  // Else a scene that is parted or joined would go with the longer part.
  const unchanged = scenes.filter((pairs) => {
    const [was, line] = pairs[0]!.map((each) => wordingOf(headings.get(each)));
    return was === line && pairs.some(([each]) => !isHeading(each));
  });
  for (const [[was, line] = []] of [...unchanged, ...scenes]) stay(headings.get(was!), headings.get(line!));
  for (const [was, line] of told) if (!isHeading(line)) stay(was, line);

  for (const [before, lines] of [
    [old.toReversed(), fresh.toReversed()],
    [old, fresh],
  ] as const) {
    const places = indexByPosition(before);
    let next = 0;
    for (const line of lines) {
      const was = before[next];
      if (!was || !free.has(was)) next = Number.NaN;
      else if (!isTyped && isCorrected(line, was)) stay(was, line);
      next = (places.get(staying.get(line)!) ?? next) + 1;
    }
  }

  // Where a scene was omitted, another one is new.
  const rename = (was: Paragraph, line: Paragraph) => !isOmitted(was) && stay(was, line);
  const left = untoldHeadings(old, (line) => (free.has(line) ? undefined : line));
  for (const [above, lines] of untoldHeadings(fresh, (line) => staying.get(line))) {
    const before = left.get(above) ?? [];
    if (before.length === lines.length) for (const [k, line] of lines.entries()) rename(before[k]!, line);
  }
  // Whoever writes over a scene goes on in it.
  const [[top], [first]] = [old, fresh];
  if (top && first && isHeading(top) && isHeading(first)) rename(top, first);
  return staying;
}

type Place = { readonly path: OrderPath; readonly "after-paragraph-id": ParagraphId | null };

/** The runs of those lines that don't stay where all of them stand, each with its place. */
export function runsBeside(
  { path, "after-paragraph-id": above }: Place,
  lines: readonly Paragraph[],
  staying: { has(id: ParagraphId): boolean },
): readonly (Place & { readonly paragraphs: readonly Paragraph[] })[] {
  const others = new Map(lines.flatMap((line) => (staying.has(line.id) ? [] : [[line.id, line] as const])));
  const order = [...(above ? [above] : []), ...lines.map(({ id }) => id)];
  return runsAfter(others, order).map(({ after, ids }) => {
    return { path, "after-paragraph-id": after, paragraphs: ids.map((id) => others.get(id)!) };
  });
}

/** Puts lines in the place of others. Tells also which of those go for good, and what stands there then. */
export function replacing(
  state: State,
  place: Place,
  removed: readonly Paragraph[],
  given: readonly Paragraph[],
  isTyped: boolean,
) {
  const titled = withTitle(given, removed[0]);
  const losesTitle = removed[0]?.kind === ":title" && titled[0] && titled[0].kind !== ":title";
  const inserted = losesTitle ? [newParagraph(":title"), ...titled] : titled;
  // Those that were cut bring what belongs to them. From another window they come under new ids.
  const { paragraphs = [], "back-as": back = [] } = state.edit?.clipboard ?? {};
  const cut = new Set([...paragraphs.map(({ id }) => id), ...back]);
  const staying = stayingLines(
    removed,
    inserted.filter(({ id }) => !cut.has(id)),
    isTyped,
  );
  const order = inserted.flatMap((line) => staying.get(line)?.id ?? []);
  const kept = new Set(order);
  const moved = fewestMoves(
    removed.map(({ id }) => id),
    order,
  );
  const { path, "after-paragraph-id": above } = place;
  const lines = inserted.map((line) => staying.get(line) ?? line);
  const rewording = [...staying].flatMap(([fresh, line]): readonly DocumentOperation[] => {
    const { kind, content = emptyRichText, format } = fresh;
    const { "indent-level": level = null, "checked?": checked = null } = fresh;
    // A copy from another draft brings its translations.
    const texts: readonly (readonly [Field, RichText])[] = [
      [":content", content],
      ...Array.from(entries(fresh.translations), ([id, text]) => [[":translations", id], text] as const),
    ];
    return [
      ...changeFields(line, {
        kind,
        "indent-level": level,
        "checked?": checked,
        // A plain text doesn't say how its lines look.
        ...(format && { format: { ...line.format, ...format } }),
        // What is moved leaves its locked page.
        ...(moved.has(line.id) && { "locked-page": null }),
      }),
      ...texts.flatMap(([field, text]): readonly DocumentOperation[] => {
        const old = fieldValue(line, field);
        // The next letter goes on with a text that is typed, so nothing old may be left in it.
        const change = isTyped
          ? exchangeOf(old, 0, old.t.length, insertionOf(text, 0))
          : correctionOf(old, text);
        return change.length > 0 ? [[":change-content", { "paragraph-id": line.id, field, change }]] : [];
      }),
    ];
  });
  const operations: readonly DocumentOperation[] = [
    ...runsBeside(place, removed, kept).map((run) => [":remove-paragraphs-after", run] as const),
    ...runsAfter(moved, order).map(
      ({ after, ids }) =>
        [
          ":paragraphs/move",
          { "paragraph-ids": ids, "from-path": path, "to-path": path, "to-id": after ?? above },
        ] as const,
    ),
    ...rewording,
    ...runsBeside(place, lines, kept).map(
      (run) => [":insert-paragraphs-after", { ...run, ...(!isTyped && { "paste?": true }) }] as const,
    ),
  ];
  return { operations, gone: removed.filter(({ id }) => !kept.has(id)), lines };
}
