// What belongs to a line stays with its words, also when these are pasted over it.
import type { State } from "@client/core/state/state";
import { isJoinable } from "@client/editing/paragraphs/remove-events";
import { setFieldsOp } from "@client/editing/paragraphs/set-fields-op";
import { fewestMoves, runsAfter } from "@model/diff/order-diff";
import { ACT_REACH, reachOf, SCENE_REACH } from "@model/document/element-kinds";
import { nameKey } from "@model/document/letter-case";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import { emptyRichText, markSegments, type ParagraphId, type RichText } from "@model/document/rich-text";
import {
  applyTextChange,
  exactMarkChange,
  exchangeOf,
  insertionOf,
  respellingOf,
} from "@model/operations/text/text-change";
import type { DocumentOperation, TextChange } from "@model/operations/types";

const styles = ["b", "i", "u", "s", "link"] as const;

/** The words of each line, counted where several say the same. */
function wordingsOf(lines: readonly Paragraph[]): readonly string[] {
  const counts = new Map<string, number>();
  return lines.map(({ kind, content }) => {
    const wording = `${kind} ${nameKey(content?.t ?? "").trim()}`;
    const count = (counts.get(wording) ?? 0) + 1;
    counts.set(wording, count);
    return `${count} ${wording}`;
  });
}

/** Gives a text the letters and styles of the other. What else is marked, such as a comment, stays. */
function rewritingOf(old: RichText, wanted: RichText): TextChange {
  const change = respellingOf(old, wanted);
  const spelt = applyTextChange(old, change);
  const styling = markSegments((_, marks, [p, end]) => {
    const m = Object.fromEntries(styles.map((key) => [key, marks[key] ?? null]));
    return exactMarkChange(spelt, { p, l: end - p, m });
  }, wanted);
  return [...change, ...styling.flat()];
}

const hasWords = (line: Paragraph): boolean => isJoinable(line) && Boolean(line.content?.t.trim());
const isHeading = (line: Paragraph | undefined): boolean =>
  reachOf(line?.kind) >= SCENE_REACH && reachOf(line?.kind) < ACT_REACH;

/**
 * The removed lines that stay, by the new ones that say the same in the same order. A heading that comes between the same
 * ones in the place of another is that one in other words.
 */
function stayingLines(
  removed: readonly Paragraph[],
  inserted: readonly Paragraph[],
): ReadonlyMap<Paragraph, Paragraph> {
  if (inserted.length === 0) return new Map();
  const [old, fresh] = [removed, inserted].map((lines) => lines.filter(hasWords));
  const [from, to] = [old!, fresh!].map(wordingsOf);
  const moved = fewestMoves(from!, to!);
  const byWords = new Map(from!.map((words, k) => [words, old![k]!]));
  const staying = new Map<Paragraph, Paragraph>();
  for (const [k, words] of to!.entries()) {
    const line = byWords.get(words);
    if (line && !moved.has(words)) staying.set(fresh![k]!, line);
  }
  const kept = new Set(staying.values());
  let at = 0;
  for (const line of inserted) {
    const same = staying.get(line);
    if (same) at = removed.indexOf(same, at) + 1;
    else if (isHeading(line)) {
      while (at < removed.length && !kept.has(removed[at]!) && !isHeading(removed[at])) at++;
      const old = removed[at];
      if (!old || kept.has(old)) continue;
      staying.set(line, old);
      at++;
    }
  }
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
  inserted: readonly Paragraph[],
  isTyped: boolean,
) {
  // Those that were cut bring what belongs to them. From another window they come under new ids.
  const { paragraphs = [], "back-as": back = [] } = state.edit?.clipboard ?? {};
  const cut = new Set([...paragraphs.map(({ id }) => id), ...back]);
  const staying = stayingLines(
    removed,
    inserted.filter(({ id }) => !cut.has(id)),
  );
  const kept = new Set([...staying.values()].map(({ id }) => id));
  const lines = inserted.map((line) => staying.get(line) ?? line);
  const rewording = [...staying].flatMap(([{ kind, content = emptyRichText }, line]): DocumentOperation[] => {
    const old = line.content ?? emptyRichText;
    // The next letter goes on with a text that is typed, so nothing old may be left in it.
    const change = isTyped
      ? exchangeOf(old, 0, old.t.length, insertionOf(content, 0))
      : rewritingOf(old, content);
    return [
      ...(kind === line.kind ? [] : [setFieldsOp(line, [":kind", kind])]),
      ...(change.length > 0 ? [[":change-content", { "paragraph-id": line.id, change }] as const] : []),
    ];
  });
  const operations: readonly DocumentOperation[] = [
    ...runsBeside(place, removed, kept).map((run) => [":remove-paragraphs-after", run] as const),
    ...rewording,
    ...runsBeside(place, lines, kept).map(
      (run) => [":insert-paragraphs-after", { ...run, ...(!isTyped && { "paste?": true }) }] as const,
    ),
  ];
  return { operations, gone: removed.filter(({ id }) => !kept.has(id)), lines };
}
