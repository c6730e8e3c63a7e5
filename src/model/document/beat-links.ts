import { changedKeys, entries, indexOfId, lookup } from "@model/data";
import { type Document, type HoldsDocument, orderParagraphs } from "./paragraph";
import type { ParagraphId } from "./rich-text";

/**
 * Which paragraph of the script heads which beat. Two writers can link one beat twice, or one can remove it while
 * the other links it: the first link counts, and a link without a beat is none.
 */
type BeatLinks = {
  /** The linked paragraph by the id of its beat, in the order of the script. */
  readonly links: ReadonlyMap<ParagraphId, ParagraphId>;
  /** Paragraphs of the script whose link doesn't count. */
  readonly spare: ReadonlySet<ParagraphId>;
};

type Reading = BeatLinks & {
  readonly document: Document;
  /** Every paragraph with a link, wherever it stands; those of the script first, as they stood. */
  readonly holders: ReadonlySet<ParagraphId>;
};

const none: BeatLinks = { links: new Map(), spare: new Set() };
const readings = new WeakMap<Document, Reading>();
/** Views ask after every letter, so a reading builds on the one before. */
let latest: Reading | undefined;

function findHolders(document: Document): ReadonlySet<ParagraphId> {
  const holders = new Set<ParagraphId>();
  for (const [id, paragraph] of entries(document.paragraphs)) if (paragraph["beat-id"]) holders.add(id);
  return holders;
}

function readLinks(document: Document, holders: ReadonlySet<ParagraphId>): Reading {
  const order = document["paragraph-order"] ?? [];
  const placed: (readonly [index: number, id: ParagraphId])[] = [];
  let from = 0;
  for (const id of holders) {
    const ahead = indexOfId(order, id, from);
    const index = ahead < 0 && from > 0 ? indexOfId(order, id) : ahead;
    if (index < 0) continue;
    placed.push([index, id]);
    from = index;
  }
  const inScript = placed.sort(([a], [b]) => a - b).map(([, id]) => id);
  const links = new Map<ParagraphId, ParagraphId>();
  const spare = new Set<ParagraphId>();
  for (const id of inScript) {
    const paragraph = lookup(document.paragraphs, id);
    const beatId = paragraph?.["beat-id"];
    if (!beatId || paragraph.del) continue;
    if (links.has(beatId) || !lookup(document.paragraphs, beatId)) spare.add(id);
    else links.set(beatId, id);
  }
  return { document, holders: new Set([...inScript, ...holders]), links, spare };
}

function readAfter(before: Reading, document: Document): Reading {
  let holders: Set<ParagraphId> | undefined;
  let isTouched = before.document["paragraph-order"] !== document["paragraph-order"];
  for (const id of changedKeys(before.document.paragraphs, document.paragraphs)) {
    const old = lookup(before.document.paragraphs, id);
    const current = lookup(document.paragraphs, id);
    if (!old || !current || old.del !== current.del) isTouched = true;
    if (old?.["beat-id"] === current?.["beat-id"]) continue;
    holders ??= new Set(before.holders);
    if (current?.["beat-id"]) holders.add(id);
    else holders.delete(id);
  }
  return holders || isTouched ? readLinks(document, holders ?? before.holders) : { ...before, document };
}

type Holders = ReadonlyMap<ParagraphId, readonly ParagraphId[]>;
/** By their beats, for as long as no link changes. */
const sortedHolders = new WeakMap<Reading["holders"], Holders>();

function sortHolders({ document, holders }: Reading): Holders {
  const sorted = new Map<ParagraphId, ParagraphId[]>();
  for (const id of holders) {
    const beatId = lookup(document.paragraphs, id)?.["beat-id"];
    const own = beatId && sorted.get(beatId);
    if (own) own.push(id);
    else if (beatId) sorted.set(beatId, [id]);
  }
  sortedHolders.set(holders, sorted);
  return sorted;
}

/** The paragraphs that name a beat, wherever they stand; those of the script come first. */
export function beatHoldersOf(document: Document, beatId: ParagraphId): readonly ParagraphId[] {
  beatLinksOf(document);
  const reading = readings.get(document)!;
  return (sortedHolders.get(reading.holders) ?? sortHolders(reading)).get(beatId) ?? [];
}

/** Every beat that a paragraph of the script names, whether the link counts or not. */
export const draftBeatIds = (draft: HoldsDocument): readonly ParagraphId[] =>
  orderParagraphs(draft).flatMap((paragraph) => paragraph["beat-id"] || []);

/** Takes microseconds after a typed letter, and then gives the very same map. */
export function beatLinksOf(document: Document | null | undefined): BeatLinks {
  if (!document) return none;
  const known = readings.get(document);
  latest = known ?? (latest ? readAfter(latest, document) : readLinks(document, findHolders(document)));
  readings.set(document, latest);
  return latest;
}
