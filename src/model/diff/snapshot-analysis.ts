import { type Dict, dict, entries, equal, has, lookup, remembered, setOf, type ValueSet } from "@model/data";
import { type DocumentFormat, effectiveFormat } from "@model/document/document-format";
import { nameKey, speltParagraphs } from "@model/document/letter-case";
import { paragraphHeightLines } from "@model/document/lines/page-geometry";
import { paragraphLines } from "@model/document/lines/paragraph-lines";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { characterParts, countIn } from "@model/document/paragraph-parts";
import type { ParagraphId } from "@model/document/rich-text";
import { countWords } from "@model/document/text-patterns";
import type { DocumentOperation } from "@model/operations/types";
import {
  type ChangeKind,
  type ChangeSummary,
  emptySummary,
  type Ids,
  type ParagraphChanges,
} from "./diff-info";
import { removedRunsByParagraph } from "./order-diff";
import { summariseOperations } from "./summary";
import { writersOfChanges } from "./writers";

export type Change = {
  readonly ops: readonly DocumentOperation[];
  readonly "created-by"?: string | null;
  /** Of a merge: whose the paragraphs are that somebody else has written. */
  readonly others?: Dict<ParagraphId, string> | undefined;
  readonly "inserted-at"?: Date;
};

/** Changes of one kind that a reader sees together. `count` is lines, but paragraphs for a `:change`. */
type EditRun = {
  readonly kind: ChangeKind;
  readonly "first-paragraph": ParagraphId;
  readonly count: number;
  readonly words?: number;
  /** The removed scene headings. */
  readonly scenes?: readonly string[];
};

export type SnapshotAnalysis = {
  readonly paragraphs: ParagraphChanges;
  readonly "changed-containers": ChangeSummary["changed-containers"];
  readonly cards: { readonly inserted: Ids; readonly removed: Ids };
  readonly "cards-added": number;
  readonly editors: ValueSet<string>;
  /** Who alone wrote in a paragraph, where there are several editors. */
  readonly writers?: Dict<ParagraphId, string>;
  readonly "change-count": number;
  readonly times: { readonly start?: Date; readonly end?: Date };
  readonly length: { readonly lines: number; readonly words: number; readonly characters: number };
  readonly lines: number;
  readonly edits: readonly EditRun[];
  readonly stats: { readonly [Kind in "insert" | "change" | "move" | "remove"]?: number };
  /** Who speaks, by the name in small letters. */
  readonly characters: Dict<string, { readonly lines: number }>;
};

const MOST_LINES_BETWEEN = 12;

type Size = { readonly height: number; readonly lines: number; readonly words: number };

// One version has most paragraphs in common with the next.
const sizeOf = remembered(
  (paragraph: Paragraph, format: DocumentFormat): Size => ({
    height: paragraphHeightLines(paragraph, format),
    lines:
      paragraph.kind === ":dialogue" || paragraph.kind === ":dual"
        ? paragraphLines(paragraph, format).length
        : 0,
    words: countIn(paragraph, countWords),
  }),
);

const sum = <Item>(items: readonly Item[], amount: (item: Item) => number): number =>
  items.reduce((total, item) => total + amount(item), 0);

function ownRun(paragraph: Paragraph, changes: ParagraphChanges, size: Size): EditRun | undefined {
  const { id } = paragraph;
  const whole = { "first-paragraph": id, count: size.height, words: size.words };
  if (changes.inserted.has(id)) return { kind: ":insert", ...whole };
  if (changes.edited.has(id)) return { kind: ":change", "first-paragraph": id, count: 1 };
  return changes.moved.has(id) ? { kind: ":move", ...whole } : undefined;
}

/** Two runs of one kind as one. */
function mergeKindCounts(previous: EditRun | undefined, next: EditRun): readonly EditRun[] {
  if (previous?.kind !== next.kind) return previous ? [previous, next] : [next];
  const words = previous.words === undefined ? undefined : previous.words + (next.words ?? 0);
  return [{ ...previous, count: previous.count + next.count, words }];
}

function* editRuns(
  older: Document,
  newer: Document,
  changes: ParagraphChanges,
  format: DocumentFormat,
): Generator<undefined, readonly EditRun[]> {
  const staying = new Set(newer["paragraph-order"]);
  const oldOrder = older["paragraph-order"].filter((id) => staying.has(id) || changes.removed.has(id));
  const removedRuns = removedRunsByParagraph(oldOrder, (id) => changes.removed.has(id));
  yield;
  const runs: EditRun[] = [];
  let [isOpen, gap] = [false, 0];
  const addRemovedAfter = (id: ParagraphId | null) => {
    const removed = orderParagraphs({ document: older }, null, removedRuns.get(id) ?? []);
    if (!removed[0]) return;
    isOpen = false;
    runs.push({
      kind: ":remove",
      "first-paragraph": removed[0].id,
      count: sum(removed, (paragraph) => sizeOf(paragraph, format).height),
      scenes: removed.filter(({ kind }) => kind === ":scene").map(({ content }) => content?.t ?? ""),
    });
  };
  addRemovedAfter(null);
  yield;
  for (const paragraph of orderParagraphs({ document: newer })) {
    const size = sizeOf(paragraph, format);
    const run = ownRun(paragraph, changes, size);
    if (run) runs.push(...mergeKindCounts(isOpen ? runs.pop() : undefined, run));
    gap = run ? 0 : gap + size.height;
    isOpen = Boolean(run) || (isOpen && gap <= MOST_LINES_BETWEEN);
    if (removedRuns.has(paragraph.id)) addRemovedAfter(paragraph.id);
    yield;
  }
  return runs;
}

function spokenLines(
  paragraphs: readonly Paragraph[],
  format: DocumentFormat,
): SnapshotAnalysis["characters"] {
  const spoken = new Map<string, readonly [name: string, { readonly lines: number }]>();
  const add = (cue: string | undefined, lines: number) => {
    const name = characterParts(cue ?? "")["character/name"];
    const [known = name, before] = spoken.get(nameKey(name)) ?? [];
    if (name) spoken.set(nameKey(name), [known, { lines: (before?.lines ?? 0) + lines }]);
  };
  let cue: string | undefined;
  for (const paragraph of paragraphs) {
    if (paragraph.kind === ":character") cue = paragraph.content?.t;
    if (paragraph.kind === ":dialogue") add(cue, sizeOf(paragraph, format).lines);
    if (paragraph.kind === ":dual")
      for (const own of [paragraph.character, paragraph["right-character"]])
        add(own?.t, sizeOf(paragraph, format).lines);
  }
  return dict(spoken.values());
}

const outlineItemIds = ({
  outline: { beats = [], plots = [], characters = [], locations = [] } = {},
}: Document) => setOf([...beats, ...plots, ...characters, ...locations]);

/** Those that stand where they stood, such as a text that was undone and redone. */
function returned(older: Document, newer: Document, moved: Ids): readonly ParagraphId[] {
  if (moved.size === 0) return [];
  // Each of the moved ones with the last of the others above it.
  const placesIn = ({ "paragraph-order": order }: Document) => {
    const places = new Map<ParagraphId, ParagraphId | null>();
    let above: ParagraphId | null = null;
    for (const id of order) {
      if (moved.has(id)) places.set(id, above);
      else if (has(older.paragraphs, id) && has(newer.paragraphs, id)) above = id;
    }
    return places;
  };
  const [before, after] = [placesIn(older), placesIn(newer)];
  const stay = (id: ParagraphId) => before.has(id) && before.get(id) === after.get(id);
  const [first, now] = [before, after].map((places) => [...places.keys()].filter(stay));
  return equal(first, now) ? first! : [];
}

/** What came or went as a whole is in no other set, and what came to nothing in none. */
export function settled(
  { "changed-containers": _, ...changes }: ChangeSummary,
  older: Document,
  newer: Document,
): ParagraphChanges {
  const gone = changes.inserted.with(changes.removed);
  const isSame = (id: ParagraphId) =>
    equal(lookup(older.paragraphs, id)?.content, lookup(newer.paragraphs, id)?.content);
  const others = <Value>(map: Dict<ParagraphId, Value>) =>
    dict([...entries(map)].filter(([id]) => !gone.has(id)));
  return {
    ...changes,
    edited: changes.edited.without(gone).without([...changes.edited].filter(isSame)),
    moved: changes.moved.without(gone).without(returned(older, newer, changes.moved)),
    "edited-fields": others(changes["edited-fields"]),
    "set-keys": others(changes["set-keys"]),
  };
}

/**
 * What the changes, in the order of time, did to the older document to make the newer one. It comes in steps, between
 * which other work can go on.
 */
export function* snapshotAnalysis(
  older: Document,
  newer: Document,
  changes: readonly Change[],
): Generator<undefined, SnapshotAnalysis> {
  const format = effectiveFormat({ document: newer });
  for (const document of [older, newer])
    for (const paragraph of orderParagraphs({ document })) {
      sizeOf(paragraph, format);
      yield;
    }
  let summary = emptySummary;
  for (const { ops } of changes) {
    summary = summariseOperations(ops, summary);
    yield;
  }
  const paragraphs = settled(summary, older, newer);
  yield;
  const edits = yield* editRuns(older, newer, paragraphs, format);
  yield;
  const text = orderParagraphs({ document: newer });
  const [oldCards, newCards] = [outlineItemIds(older), outlineItemIds(newer)];
  const cards = { inserted: newCards.without(oldCards), removed: oldCards.without(newCards) };
  const lines = sum(text, (paragraph) => sizeOf(paragraph, format).height);
  const stats: Record<string, number> = {};
  for (const { kind, count } of edits) stats[kind.slice(1)] = (lookup(stats, kind) ?? 0) + count;
  const others = changes.flatMap((change) => Array.from(entries(change.others), ([, id]) => id));
  const editors = setOf([...changes.flatMap((change) => change["created-by"] ?? []), ...others]);
  return {
    paragraphs,
    "changed-containers": summary["changed-containers"],
    cards,
    "cards-added": cards.inserted.size,
    editors,
    ...(editors.size > 1 && { writers: yield* writersOfChanges(changes) }),
    "change-count": changes.length,
    times: { start: changes[0]?.["inserted-at"], end: changes.at(-1)?.["inserted-at"] },
    length: {
      lines,
      words: sum(text, (paragraph) => sizeOf(paragraph, format).words),
      characters: sum(text, ({ content }) => content?.t.length ?? 0),
    },
    lines,
    edits,
    stats,
    characters: spokenLines(speltParagraphs({ document: newer }, text), format),
  };
}
