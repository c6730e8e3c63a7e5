import { changedKeys, dict, entries, equal, lookup, sharedEnds, values } from "@model/data";
import { beatLinksOf } from "../beat-links";
import { type Alike, alikeInText, type CitationFailure, footnoteCitations } from "../citations/citations";
import { type DocumentFormat, effectiveFormat, type HoldsFormat } from "../document-format";
import {
  latestRevisionColor,
  type MeasuredParagraph,
  type Measuring,
  measureParagraph,
} from "../lines/measured-paragraph";
import { countForms, type NameForms, usualSpellings } from "../lines/usual-spellings";
import {
  type Document,
  mainOrder,
  type NumberRecord,
  type OrderPath,
  orderIds,
  type Paragraph,
} from "../paragraph";
import type { ParagraphId } from "../rich-text";
import { inOrder } from "../screenplay/scene-number";
import {
  type AnalysedParagraph,
  type AnalysedSection,
  analyseSection,
  type Context,
  LOOKAHEAD,
  type Surroundings,
  sceneNumberOptions,
  startOfOrder,
} from "./analyse-section";
import type {
  Analysis,
  AnalysisDelta,
  ParagraphAnalysis,
  ParagraphChanges,
  Section,
  SectionId,
} from "./analysis";

export type AnalysisOptions = {
  /** The analysis of this order so far, with every earlier delta merged in. */
  readonly "cached-result"?: Analysis | null;
  readonly format?: DocumentFormat;
  readonly "order-path"?: OrderPath | null;
  readonly app?: string | null;
  readonly "analyzer?"?: boolean;
  readonly "temp-scene-numbers?"?: boolean;
  readonly onCitationFailure?: CitationFailure;
};

/** A draft as the state and the analyzer hold it. */
export type HoldsDraft = HoldsFormat & {
  readonly draft?: { readonly "tracking-base-id"?: string | null } | null;
};

const SECTION_SIZE = 64;

type Measured = {
  readonly id: SectionId;
  readonly ids: readonly ParagraphId[];
  readonly measured: readonly MeasuredParagraph[];
  readonly hasNumbers: boolean;
  readonly locks: readonly NumberRecord[];
};

type Chunk = Measured & {
  readonly following: readonly MeasuredParagraph[];
  readonly input: Context;
  readonly result: AnalysedSection;
};

/** What a run leaves for the next one. */
type Run = {
  readonly paragraphs: Document["paragraphs"] | undefined;
  readonly order: readonly ParagraphId[];
  readonly footnotes: readonly ParagraphId[] | undefined;
  readonly alikeWorks: Alike;
  readonly chunks: readonly Chunk[];
  readonly measuring: Measuring;
  readonly surroundings: Surroundings;
  readonly measured: WeakMap<Paragraph, MeasuredParagraph>;
  readonly nextId: SectionId;
  readonly names: {
    readonly format: DocumentFormat;
    readonly forms: NameForms;
    readonly spellings: DocumentFormat["spellings"];
  };
};

/**
 * Runs by the result that they led to. A result that came over a channel has none, and the run after it starts
 * from nothing.
 */
const runs = new WeakMap<object, Run>();

/** Passes the memory of a run on to the analysis that its delta was merged into. */
export function rememberRun(delta: AnalysisDelta, analysis: Analysis): void {
  const run = runs.get(delta);
  if (run) runs.set(analysis, run);
}

/** Measures one paragraph as the run that led to the analysis would have. */
export function measureLike(analysis: Analysis, paragraph: Paragraph): MeasuredParagraph | undefined {
  const run = runs.get(analysis);
  return run && measureParagraph(paragraph, run.measuring);
}

export const isMainOrder = (path: OrderPath | null | undefined): boolean =>
  !path || (path.length === 2 && path[0] === mainOrder[0] && path[1] === mainOrder[1]);

/** The ids to walk. A comparison may pair an id with what happened to it. */
function idsToAnalyse(state: HoldsDraft, path: OrderPath | null | undefined): readonly ParagraphId[] {
  const ids: readonly unknown[] = orderIds(state, path);
  // Safe: an order holds ids, or in comparisons pairs of a status and an id.
  return (
    state.document?.comparison ? ids.map((id) => (Array.isArray(id) ? id[1] : id)) : ids
  ) as ParagraphId[];
}

/** The values that decide lines and heights; the same object as long as they are equal. */
function measuringOf(state: HoldsDraft, format: DocumentFormat, previous: Measuring | undefined): Measuring {
  const { comparison, conflicts } = state.document ?? {};
  const isRevisionMode = Boolean(state.draft?.["tracking-base-id"]);
  const isSame =
    previous &&
    previous["revision-mode?"] === isRevisionMode &&
    Boolean(previous.comparison) === Boolean(comparison) &&
    equal(previous.conflicts, conflicts) &&
    equal({ ...previous.format, "footnote-citations": undefined }, format);
  if (!isSame) return { format, comparison, conflicts, "revision-mode?": isRevisionMode };
  return previous.comparison === comparison ? previous : { ...previous, comparison };
}

/** A section that has yet to be walked. One whose paragraphs are the same as before stays the `Chunk` that it was. */
type Draft = Pick<Chunk, "id" | "ids">;

const isChunk = (draft: Draft): draft is Chunk => "result" in draft;

const cut = (ids: readonly ParagraphId[], takeId: () => SectionId, firstId?: SectionId): Draft[] => {
  const count = Math.max(1, Math.round(ids.length / SECTION_SIZE));
  const size = Math.ceil(ids.length / count);
  return Array.from({ length: count }, (_, i) => ({
    id: i === 0 && firstId !== undefined ? firstId : takeId(),
    ids: ids.slice(i * size, (i + 1) * size),
  })).filter((draft) => draft.ids.length > 0);
};

const isWorthASection = (count: number): boolean => count === 0 || count >= SECTION_SIZE / 4;

/** Two writers edit far apart, or a scene is moved: the sections between the two places stay what they were. */
function cutAround(ids: readonly ParagraphId[], old: readonly Chunk[], takeId: () => SectionId): Draft[] {
  const byFirstId = new Map(old.map((chunk, index) => [chunk.ids[0], index]));
  const drafts: Draft[] = [];
  let from = 0;
  let next = 0;
  for (let at = 0; at < ids.length; at++) {
    const index = byFirstId.get(ids[at]) ?? -1;
    if (index < next) continue;
    const chunk = old[index]!;
    const end = at + chunk.ids.length;
    const fits = isWorthASection(at - from) && isWorthASection(ids.length - end);
    if (!fits || !isSameList(chunk.ids, ids.slice(at, end))) continue;
    if (at > from) drafts.push(...cut(ids.slice(from, at), takeId, index > next ? old[next]!.id : undefined));
    drafts.push(chunk);
    [from, at, next] = [end, end - 1, index + 1];
  }
  return [...drafts, ...cut(ids.slice(from), takeId, old[next]?.id)];
}

/** Cuts the order into sections anew where it has changed, and keeps the others. */
function layOut(
  order: readonly ParagraphId[],
  previous: Run | undefined,
  takeId: () => SectionId,
): readonly Draft[] {
  if (!previous) return cut(order, takeId);
  const { chunks, order: before } = previous;
  if (before === order) return chunks;

  const [start, end] = sharedEnds(before, order);
  if (start === before.length && start === order.length) return chunks;

  // The first and the last section that the change touches.
  let first = 0;
  let firstAt = 0;
  while (first < chunks.length - 1 && firstAt + chunks[first]!.ids.length <= start) {
    firstAt += chunks[first]!.ids.length;
    first++;
  }
  let last = chunks.length;
  let after = 0;
  while (last > first + 1 && after + chunks[last - 1]!.ids.length <= end) {
    after += chunks[last - 1]!.ids.length;
    last--;
  }
  // Sections that were nearly emptied join the next one.
  while (last < chunks.length && order.length - after - firstAt < SECTION_SIZE / 4) {
    after -= chunks[last]!.ids.length;
    last++;
  }
  return [
    ...chunks.slice(0, first),
    ...cutAround(order.slice(firstAt, order.length - after), chunks.slice(first, last), takeId),
    ...chunks.slice(last),
  ];
}

const isSameList = <T>(a: readonly T[], b: readonly T[]): boolean =>
  a.length === b.length && a.every((item, i) => item === b[i]);

/** The locked pages of a section in order, each once. */
const locksOf = (measured: readonly MeasuredParagraph[]): NumberRecord[] => {
  const locks: NumberRecord[] = [];
  for (const { paragraph } of measured) {
    const lock = paragraph["locked-page"];
    if (lock && !equal(lock, locks.at(-1))) locks.push(lock);
  }
  return locks;
};

const hasNumber = ({ paragraph }: MeasuredParagraph): boolean =>
  Boolean(paragraph["scene-number"] || paragraph["scene-number?"]);

/** The paragraphs after a section that decide what may end its last page. */
function paragraphsAfter(drafts: readonly Measured[], index: number): readonly MeasuredParagraph[] {
  const following: MeasuredParagraph[] = [];
  for (let i = index + 1; i < drafts.length && following.length < LOOKAHEAD; i++)
    following.push(...drafts[i]!.measured.slice(0, LOOKAHEAD - following.length));
  return following;
}

/** The first section that is followed by the one at `index` closely enough to be decided by it. */
function firstAffectedBy(drafts: readonly Measured[], index: number): number {
  let first = index;
  for (let between = 0; first > 0 && between < LOOKAHEAD; ) between += drafts[--first]!.measured.length;
  return first;
}

/** The old sections that are not among the new ones. Those that stay keep their order. */
function leftOut(chunks: readonly Chunk[], drafts: readonly Measured[]): readonly Chunk[] {
  const kept = drafts.filter(isChunk);
  let next = 0;
  return chunks.filter((chunk) => {
    if (chunk !== kept[next]) return true;
    next++;
    return false;
  });
}

/**
 * Analyses an order of paragraphs and tells what differs from the analysis so far. Only sections that changed are
 * walked again, and those after them until everything that is carried along is as it was.
 */
export function analyseDocument(state: HoldsDraft, options: AnalysisOptions = {}): AnalysisDelta {
  const { "cached-result": cached, "order-path": path, app } = options;
  const document = state.document ?? undefined;
  const previous = cached ? runs.get(cached) : undefined;
  const isMain = isMainOrder(path);
  const order = idsToAnalyse(state, path);
  const paragraphs = document?.paragraphs;
  const compared = document?.comparison?.paragraphs;
  const paragraphById = (id: ParagraphId) => lookup(paragraphs, id) ?? lookup(compared, id);

  const changed = new Set(previous ? changedKeys(previous.paragraphs, paragraphs) : []);
  const own = options.format ?? effectiveFormat(app ? { ...state, "env-info": { app } } : state);
  // A letter in a cue counts that one anew, not the thousands of a long script.
  const known = previous && equal(previous.names.format, own) ? previous.names : undefined;
  const forms = countForms(
    known?.forms ?? new Map(),
    known
      ? [...changed].flatMap((id) => [
          [lookup(previous?.paragraphs, id), -1] as const,
          [lookup(paragraphs, id), 1] as const,
        ])
      : Array.from(values(paragraphs), (each) => [each, 1] as const),
    known?.format ?? own,
  );
  const names = known?.forms === forms ? known : { format: own, forms, spellings: usualSpellings(forms) };
  const format = { ...own, spellings: names.spellings };
  const base = measuringOf(state, format, previous?.measuring);
  const isMeasuredAlike = previous !== undefined && base.format === previous.measuring.format;
  const measured = isMeasuredAlike ? previous.measured : new WeakMap<Paragraph, MeasuredParagraph>();
  const remeasure = (id: ParagraphId) => {
    const paragraph = paragraphById(id);
    if (paragraph) measured.delete(paragraph);
    changed.add(id);
  };
  if (isMeasuredAlike)
    for (const id of changedKeys(previous.measuring.comparison?.paragraphs, compared)) remeasure(id);

  const style = format.citations?.style;
  const alikeWorks = alikeInText(state, style);
  const citedBefore = previous?.measuring.format["footnote-citations"];
  const isCitedAlike =
    isMeasuredAlike &&
    previous.footnotes === document?.footnotes &&
    // A new source comes with a change of its footnote.
    [...changed].every((id) => sectionOf(cached, id) || !lookup(previous.paragraphs, id)) &&
    previous.alikeWorks === alikeWorks;
  const cited = isCitedAlike ? citedBefore : footnoteCitations(state, style, options.onCitationFailure);
  const changedCitations = isMeasuredAlike ? changedKeys(citedBefore, cited) : [];
  const measuring =
    isMeasuredAlike && changedCitations.length === 0
      ? base
      : { ...base, format: { ...base.format, "footnote-citations": cited } };

  const dirty = new Set<SectionId>();
  if (changedCitations.length > 0) {
    const ids = new Set(changedCitations);
    for (const { section } of previous!.chunks.map(({ result }) => result))
      for (const [footnote, holders] of section.footnotes) if (ids.has(footnote)) holders.forEach(remeasure);
  }
  const spareLinks = isMain ? beatLinksOf(document).spare : new Set<ParagraphId>();
  const spareBefore = previous?.surroundings.spareLinks ?? spareLinks;
  for (const id of [...spareLinks, ...spareBefore])
    if (spareLinks.has(id) !== spareBefore.has(id)) changed.add(id);
  for (const id of changed) {
    const section = sectionOf(cached, id);
    if (section !== undefined) dirty.add(section);
    // Numbering of headings starts anew with an act, and a beat far away says where acts begin.
    else if (!equal(lookup(previous?.paragraphs, id)?.["act-name"], paragraphById(id)?.["act-name"]))
      for (const chunk of previous?.chunks ?? [])
        if (chunk.result.section["beat-order"].includes(id)) dirty.add(chunk.id);
  }

  let nextId = previous?.nextId ?? 1 + Math.max(0, ...(cached?.sections ?? []).map(({ id }) => id));
  // What follows for each section that stays takes some nanoseconds: long documents have thousands.
  const drafts = layOut(order, previous, () => nextId++).map((draft): Measured => {
    if (isChunk(draft) && isMeasuredAlike && !dirty.has(draft.id)) return draft;
    const own: MeasuredParagraph[] = [];
    for (const id of draft.ids) {
      const paragraph = paragraphById(id);
      if (!paragraph) continue;
      const known = measured.get(paragraph) ?? measureParagraph(paragraph, measuring);
      measured.set(paragraph, known);
      own.push(known);
    }
    return {
      id: draft.id,
      ids: draft.ids,
      measured: own,
      hasNumbers: own.some(hasNumber),
      locks: locksOf(own),
    };
  });

  const pageLockLevel = document?.production?.["page-lock-level"] || undefined;
  const found: Surroundings = {
    format: measuring.format,
    isMain,
    hasPageBreaks: isMain && !format["no-page-breaks?"],
    isDocument: (app ?? state["env-info"]?.app) === "plumetta",
    isRevisionMode: measuring["revision-mode?"],
    hasTempNumbers:
      isMain &&
      Boolean(options["analyzer?"]) &&
      (Boolean(options["temp-scene-numbers?"]) || drafts.some((draft) => draft.hasNumbers)),
    pageLockLevel,
    lockedPages: pageLockLevel
      ? inOrder(
          drafts
            .flatMap((draft) => draft.locks)
            .filter((lock, i, all) => i === 0 || !equal(lock, all[i - 1])),
        )
      : [],
    revisions: document?.["revisions-info"],
    spareLinks,
    paragraphById,
  };
  const isSurroundedAlike =
    previous !== undefined &&
    isMeasuredAlike &&
    equal(
      { ...previous.surroundings, format: null, paragraphById: null, spareLinks: null },
      { ...found, format: null, paragraphById: null, spareLinks: null },
    );

  const oldChunks = previous?.chunks ?? [];
  const [sharedStart, sharedEnd] = isSurroundedAlike ? sharedEnds(oldChunks, drafts) : [0, 0];
  const between = <T>(list: readonly T[]) => list.slice(sharedStart, list.length - sharedEnd);
  const chunks = oldChunks.slice(0, firstAffectedBy(drafts, sharedStart));
  const walked: Chunk[] = [];
  let context = chunks.at(-1)?.result.output ?? startOfOrder(format.page.lines);
  if (chunks.length === 0 && equal(oldChunks[0]?.input, context)) context = oldChunks[0]!.input;
  /** The sections of the last run that are walked again or gone. */
  const replaced = new Map(leftOut(between(oldChunks), between(drafts)).map((chunk) => [chunk.id, chunk]));
  while (chunks.length < drafts.length) {
    const draft = drafts[chunks.length]!;
    const following = paragraphsAfter(drafts, chunks.length);
    if (isChunk(draft)) {
      if (isSurroundedAlike && draft.input === context && isSameList(draft.following, following)) {
        if (drafts.length - chunks.length <= sharedEnd) break;
        chunks.push(draft);
        context = draft.result.output;
        continue;
      }
      replaced.set(draft.id, draft);
    }
    const result = analyseSection(draft.id, draft.measured, following, context, found);
    const before = replaced.get(draft.id)?.result;
    // Going on with the very object of the last run tells the next section that nothing has changed for it.
    const output = before && equal(before.output, result.output) ? before.output : result.output;
    const section = before ? keepEqualFields(before.section, result.section) : result.section;
    // Written out: copies made by spreading differ in their hidden shape, which slows every pass over them.
    const chunk: Chunk = {
      id: draft.id,
      ids: draft.ids,
      measured: draft.measured,
      hasNumbers: draft.hasNumbers,
      locks: draft.locks,
      following,
      input: context,
      result: { paragraphs: result.paragraphs, output, section },
    };
    chunks.push(chunk);
    walked.push(chunk);
    context = output;
  }
  const all = chunks.concat(oldChunks.slice(oldChunks.length - (drafts.length - chunks.length)));
  const isSameOrder = isSameList(idsOf(between(cached?.sections ?? [])), idsOf(between(all)));

  const run: Run = {
    paragraphs,
    order,
    footnotes: document?.footnotes,
    alikeWorks,
    chunks: all,
    measuring,
    surroundings: found,
    measured,
    nextId,
    names,
  };
  const delta: AnalysisDelta = {
    ...paragraphChanges(previous ? analysedIn(replaced) : analysedBy(cached), walked),
    ...sectionChanges(replaced, walked),
    ...(!isSameOrder && { "section-order": idsOf(all) }),
    ...summaryChanges(
      cached ?? undefined,
      order[0],
      isMain ? found : undefined,
      all.at(-1)?.result.output ?? context,
    ),
  };
  runs.set(delta, run);
  return delta;
}

const idsOf = (sections: readonly { readonly id: SectionId }[]): SectionId[] => sections.map(({ id }) => id);

const sectionOf = (cached: Analysis | null | undefined, id: ParagraphId): SectionId | undefined =>
  lookup(cached?.paragraphs, id)?.section;

/** The new section with the old values where they are equal, so that `===` tells what changed. */
function keepEqualFields(before: Section, after: Section): Section {
  const kept: Record<string, unknown> = { ...after };
  const old: Readonly<Record<string, unknown>> = before;
  for (const key in kept) if (equal(old[key], kept[key])) kept[key] = old[key];
  // Safe: every value is equal to the one that it replaces.
  return kept as Section;
}

/** The fields of a record that the walk writes. */
export const recordKeys = [
  "section",
  "page",
  "page-entries",
  "num-lines-remaining",
  "scene-id",
  "scene-index",
  "scene-preview",
  "character-name",
  "contd?",
  "parts",
  "list-order",
  "part-of-beat-id",
  "part-of-nav-item-id",
  "first-p?",
  "word-count",
  "char-count",
] as const satisfies readonly (keyof ParagraphAnalysis)[];

function recordChanges(
  before: ParagraphAnalysis | undefined,
  after: ParagraphAnalysis,
): ParagraphChanges | undefined {
  if (!before) return after;
  let changes: Record<string, unknown> | undefined;
  for (const key of recordKeys) {
    if (before[key] === after[key] || equal(before[key], after[key])) continue;
    changes ??= {};
    changes[key] = after[key] ?? null;
  }
  return changes as ParagraphChanges | undefined;
}

type Known = Pick<AnalysedParagraph, "lines" | "editedLines" | "height"> & {
  readonly record: ParagraphAnalysis;
};

function analysedIn(chunks: ReadonlyMap<SectionId, Chunk>): Map<ParagraphId, Known> {
  const known = new Map<ParagraphId, Known>();
  for (const { result } of chunks.values())
    for (const paragraph of result.paragraphs) known.set(paragraph.id, paragraph);
  return known;
}

/** For an analysis that came over a channel, and so without the memory of its run. */
function analysedBy(cached: Analysis | null | undefined): Map<ParagraphId, Known> {
  const known = new Map<ParagraphId, Known>();
  for (const [id, lines] of entries(cached?.lines)) {
    known.set(id, {
      record: lookup(cached?.paragraphs, id) ?? {},
      lines,
      editedLines: lookup(cached?.["edited-lines"], id),
      height: lookup(cached?.heights, id) ?? 0,
    });
  }
  return known;
}

/** Uses up `known`, which holds what was said of the paragraphs that were walked or are gone. */
function paragraphChanges(known: Map<ParagraphId, Known>, walked: readonly Chunk[]): AnalysisDelta {
  const records: [ParagraphId, ParagraphChanges | null][] = [];
  const lines: [ParagraphId, readonly string[] | null][] = [];
  const editedLines: [ParagraphId, readonly boolean[] | null][] = [];
  const heights: [ParagraphId, number | null][] = [];
  for (const chunk of walked) {
    for (const paragraph of chunk.result.paragraphs) {
      const { id } = paragraph;
      const before = known.get(id);
      known.delete(id);
      const changes = recordChanges(before?.record, paragraph.record);
      if (changes) records.push([id, changes]);
      if (before?.lines !== paragraph.lines && !(before && isSameList(before.lines, paragraph.lines)))
        lines.push([id, paragraph.lines]);
      if (!equal(before?.editedLines, paragraph.editedLines))
        editedLines.push([id, paragraph.editedLines ?? null]);
      if (before?.height !== paragraph.height) heights.push([id, paragraph.height]);
    }
  }
  for (const [id, { editedLines: flags }] of known) {
    records.push([id, null]);
    lines.push([id, null]);
    heights.push([id, null]);
    if (flags) editedLines.push([id, null]);
  }
  return {
    ...(records.length > 0 && { paragraphs: dict(records) }),
    ...(lines.length > 0 && { lines: dict(lines) }),
    ...(editedLines.length > 0 && { "edited-lines": dict(editedLines) }),
    ...(heights.length > 0 && { heights: dict(heights) }),
  };
}

function sectionChanges(replaced: ReadonlyMap<SectionId, Chunk>, walked: readonly Chunk[]): AnalysisDelta {
  const changes = walked.flatMap(({ id, result: { section } }): [SectionId, Partial<Section>][] => {
    const before: Readonly<Record<string, unknown>> | undefined = replaced.get(id)?.result.section;
    if (!before) return [[id, section]];
    const changed = Object.entries(section).filter(([key, value]) => before[key] !== value);
    return changed.length > 0
      ? [[id, Object.fromEntries(changed.map(([key, value]) => [key, value ?? null]))]]
      : [];
  });
  return changes.length > 0 ? { sections: dict(changes) } : {};
}

function summaryChanges(
  cached: Analysis | undefined,
  firstId: ParagraphId | undefined,
  main: Surroundings | undefined,
  last: Context,
): AnalysisDelta {
  const after: AnalysisDelta = {
    "first-pid": firstId ?? null,
    ...(main && {
      "temp-numbers?": main.hasTempNumbers,
      "first-page-lock": main.lockedPages.find(Boolean) ?? null,
      "last-page-revision": latestRevisionColor(last.revisions, last["revision-ids"], main.revisions) ?? null,
      "scene-numbers": sceneNumberOptions(main.format) ?? null,
    }),
  };
  const before: Readonly<Record<string, unknown>> = cached ?? {};
  return Object.fromEntries(
    Object.entries(after).filter(([key, value]) => !equal(before[key] ?? null, value)),
  );
}
