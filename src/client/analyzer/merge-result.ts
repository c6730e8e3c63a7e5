import { changedKeys, type Dict, dict, entries, equal, keys, lookup, put, putAll, remove } from "@model/data";
import { isMainOrder, recordKeys } from "@model/document/analysis/analyse-document";
import type { CardAnalysis } from "@model/document/analysis/analyse-notes";
import type { Analysis, PartsIndex } from "@model/document/analysis/analysis";
import { emptyAnalysis, mergeAnalysis } from "@model/document/analysis/merge-analysis";
import { nameKey } from "@model/document/letter-case";
import { mainOrder } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { AnalyzerResult } from "./messages";
import type { DraftAnalysis, ParagraphRecord, Reported } from "./state";

const nothingReported: Reported = { serial: -1, orders: dict(), cards: dict() };

const cardKeys = [
  "references",
  "referenced-by",
  "storyline-colors",
  "character-colors",
] as const satisfies readonly (keyof CardAnalysis)[];

/** Any other field of a record is some feature's own, such as the hits of a search. */
const reportedKeys: ReadonlySet<string> = new Set([...recordKeys, "parent-pids", ...cardKeys]);

const mainOf = ({ orders }: Reported): Analysis => lookup(orders, mainOrder) ?? emptyAnalysis;

function addResult(before: Reported, result: AnalyzerResult): Reported {
  const { "order-path": path, changes, cards } = result;
  const cardChanges = Array.from(entries(cards), ([id, card]) => [id, card ?? undefined] as const);
  return {
    serial: result.serial,
    orders:
      path && changes
        ? put(before.orders, path, mergeAnalysis(lookup(before.orders, path), changes))
        : before.orders,
    // Safe: `putAll` takes a missing value as a removal.
    cards: cards ? putAll(before.cards, cardChanges as [ParagraphId, CardAnalysis][]) : before.cards,
    "card-parts": result["card-parts"] ?? before["card-parts"],
  };
}

/** The paragraphs of which the result says something new. */
function touchedIds(before: Reported, after: Reported, result: AnalyzerResult): ReadonlySet<ParagraphId> {
  const { "order-path": path = mainOrder, changes } = result;
  return new Set([
    ...changedKeys(lookup(before.orders, path)?.paragraphs, lookup(after.orders, path)?.paragraphs),
    ...keys(changes?.lines),
    ...keys(changes?.["edited-lines"]),
    ...keys(changes?.heights),
    ...keys(result.cards),
  ]);
}

/** The dictionary with these keys read anew; equal values stay the objects that they were. */
function refreshed<Value>(
  before: Dict<ParagraphId, Value> | null | undefined,
  ids: Iterable<ParagraphId>,
  read: (id: ParagraphId, known: Value | undefined) => Value | undefined,
): Dict<ParagraphId, Value> {
  const changed: [ParagraphId, Value][] = [];
  for (const id of ids) {
    const known = lookup(before, id);
    const value = read(id, known);
    // Safe: `putAll` takes a missing value as a removal.
    if (!equal(known, value)) changed.push([id, value as Value]);
  }
  return before && changed.length === 0 ? before : putAll(before, changed);
}

type ByParagraph = Pick<DraftAnalysis, "paragraphs" | "lines" | "edited-lines" | "heights">;

/** Orders report one by one, so a paragraph that moves may be in two of them for a moment; the main one counts. */
function byParagraph(
  known: Partial<ByParagraph>,
  reported: Reported,
  ids: Iterable<ParagraphId>,
): ByParagraph {
  const main = mainOf(reported);
  const orders = [main, ...Array.from(entries(reported.orders), ([, analysis]) => analysis)];
  const holderOf = (id: ParagraphId) => orders.find(({ lines }) => lookup(lines, id)) ?? main;
  const recordOf = (id: ParagraphId, old: ParagraphRecord | undefined): ParagraphRecord | undefined => {
    const own = Object.entries(old ?? {}).filter(([key]) => !reportedKeys.has(key));
    const holder = holderOf(id);
    const found = lookup(holder.paragraphs, id);
    // Places are counted in sections, and readers know only those of the main order.
    const record = found && holder !== main ? remove(found, ":section", ":scene-index") : found;
    const card = lookup(reported.cards, id);
    if (!record && !card) return undefined;
    return own.length === 0 && !card ? record : { ...Object.fromEntries(own), ...record, ...card };
  };
  return {
    paragraphs: refreshed(known.paragraphs, ids, recordOf),
    lines: refreshed(known.lines, ids, (id) => lookup(holderOf(id).lines, id)),
    "edited-lines": refreshed(known["edited-lines"], ids, (id) => lookup(holderOf(id)["edited-lines"], id)),
    heights: refreshed(known.heights, ids, (id) => lookup(holderOf(id).heights, id)),
  };
}

/** The names of the text together with those of the board. */
function partsOf(reported: Reported): PartsIndex {
  const { parts } = mainOf(reported);
  const added = Object.entries(reported["card-parts"] ?? {}).filter(([, names]) => names.size > 0);
  if (added.length === 0) return parts;
  const { "scene/location": locations = [], "character/name": characters = [] } = parts;
  // Whoever speaks is spelt as in the text.
  const speakers = new Set(Array.from(characters, nameKey));
  const speaks = (name: string) => speakers.has(nameKey(name));
  const united = added.map(([part, names]) => [
    part,
    part === "scene/location"
      ? names.with(locations)
      : names.without([...names].filter(speaks)).with(characters),
  ]);
  return { ...parts, ...Object.fromEntries(united) };
}

/** What the main order says of the whole text, where it says something new. */
function summaryChanges(before: Analysis, after: Analysis): Partial<Analysis> {
  const old: Readonly<Record<string, unknown>> = before;
  const changed = Object.entries(after).filter(([key, value]) => value !== old[key]);
  // The count may have been moved on ahead of the run, by edits that cancel each other.
  return { ...Object.fromEntries(changed), "word-count": after["word-count"] };
}

/** Nothing of an earlier draft stays but what features keep here for themselves. */
function firstAnalysis(known: Partial<DraftAnalysis>, reported: Reported): DraftAnalysis {
  const { document, then, cheats, "recent-cues": cues } = known;
  const kept = { document, then, cheats, "recent-cues": cues };
  return { ...mainOf(reported), ...Object.fromEntries(Object.entries(kept).filter(([, value]) => value)) };
}

/**
 * The analysis with a result laid over it. Nothing for a result that builds on one which this window has not, or
 * no longer: it belongs to a draft that was closed, and the next load starts anew.
 */
export function mergeResult(
  known: DraftAnalysis | null | undefined,
  result: AnalyzerResult,
): DraftAnalysis | undefined {
  const isFirst = result.serial === 0;
  const before = isFirst ? nothingReported : known?.reported;
  if (before?.serial !== result.serial - 1) return undefined;
  const reported = addResult(before, result);
  const isMain = Boolean(result.changes) && isMainOrder(result["order-path"]);
  const start = isFirst || !known ? firstAnalysis(known ?? {}, reported) : known;
  const { "notes-kinds": kinds, "notes-prompts": prompts } = result;
  const hasNewParts = result["card-parts"] || mainOf(before).parts !== mainOf(reported).parts;
  return {
    ...start,
    ...(isMain && !isFirst && summaryChanges(mainOf(before), mainOf(reported))),
    ...(!(isMain && isFirst) && byParagraph(start, reported, touchedIds(before, reported, result))),
    parts: hasNewParts ? partsOf(reported) : start.parts,
    ...(result["character-colors"] && { "character-colors": result["character-colors"] }),
    ...(result["inbox-order"] && { "inbox-order": result["inbox-order"] }),
    ...(result["notes/refs"] && { "notes/refs": result["notes/refs"] }),
    ...((kinds || prompts) && {
      notes: { kinds: kinds ?? start.notes?.kinds, prompts: prompts ?? start.notes?.prompts },
    }),
    reported,
  };
}
