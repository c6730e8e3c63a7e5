import {
  type Dict,
  dict,
  entries,
  equal,
  indexByPosition,
  isEmptyMap,
  lookup,
  put,
  putAll,
  setOf,
  type ValueSet,
} from "@model/data";
import type { ParagraphId } from "../rich-text";
import { rememberRun } from "./analyse-document";
import type {
  Analysis,
  AnalysisDelta,
  Entries,
  NavigationContent,
  NavigationHead,
  NavigationPart,
  ParagraphAnalysis,
  ParagraphChanges,
  Section,
  SectionId,
  StoredNavigationItem,
} from "./analysis";

export const emptyAnalysis: Analysis = {
  paragraphs: dict(),
  lines: dict(),
  "edited-lines": dict(),
  heights: dict(),
  sections: [],
  checklists: { total: 0, done: 0 },
  outline: dict(),
  "outline-order": [],
  "beat-order": [],
  "footnote-order": [],
  characters: dict(),
  locations: dict(),
  parts: {},
  repeats: dict(),
  "nav-items": dict(),
  "nav-items-order": [],
};

/** The map with its nulls taken as removals. */
const mergeValues = <Key, Value>(
  before: Dict<Key, Value>,
  changes: Iterable<readonly [Key, Value | null]>,
): Dict<Key, Value> =>
  putAll(
    before,
    Array.from(changes, ([key, value]) => [key, value ?? undefined] as [Key, Value]),
  );

function mergeRecord(before: ParagraphAnalysis | undefined, changes: ParagraphChanges): ParagraphAnalysis {
  const merged: Record<string, unknown> = { ...before };
  for (const [key, value] of Object.entries(changes)) {
    if (value === null || value === undefined) delete merged[key];
    else merged[key] = value;
  }
  return merged;
}

/** Where to find things in the sections without looking through all of them. */
type Index = {
  readonly positions: ReadonlyMap<SectionId, number>;
  /**
   * The sections that have ever held a part of a scene or a navigation item. Naming too many does no harm, which
   * lets each analysis hand the map on to the next.
   */
  readonly homes: Map<ParagraphId | null, Set<SectionId>>;
};

const indexes = new WeakMap<readonly Section[], Index>();

function noteHomes({ homes }: Index, section: Section): void {
  for (const [key] of [...section.outline, ...section["nav-items"]])
    homes.set(key, (homes.get(key) ?? new Set<SectionId>()).add(section.id));
}

function indexOf(sections: readonly Section[]): Index {
  const known = indexes.get(sections);
  if (known) return known;
  const index: Index = { positions: indexByPosition(sections.map(({ id }) => id)), homes: new Map() };
  for (const section of sections) noteHomes(index, section);
  return index;
}

/** The sections after a delta, and which of them differ from those before. */
type Change = Index & {
  readonly after: readonly Section[];
  readonly pairs: readonly (readonly [before: Section | undefined, after: Section | undefined])[];
};

function changeSections(before: readonly Section[], delta: AnalysisDelta): Change {
  const order = delta["section-order"];
  const known = indexOf(before);
  const index = order ? { homes: known.homes, positions: indexByPosition(order) } : known;
  // A place that stays empty here is that of a new section, and is filled below.
  const after = order ? order.map((id) => before[known.positions.get(id) ?? -1]!) : before.slice();
  const pairs: [Section | undefined, Section | undefined][] = [];
  for (const [id, fields] of entries(delta.sections)) {
    const position = index.positions.get(id);
    if (position === undefined) continue;
    const section = { ...after[position]!, ...fields };
    pairs.push([after[position], section]);
    after[position] = section;
    noteHomes(index, section);
  }
  if (order) for (const old of before) if (!index.positions.has(old.id)) pairs.push([old, undefined]);
  if (pairs.length === 0 && !order) return { ...index, after: before, pairs };
  indexes.set(after, index);
  return { ...index, after, pairs };
}

/** The sections that may hold a part of these scenes or navigation items, in order. */
function sectionsWith(change: Change, keys: Iterable<ParagraphId | null>): readonly Section[] {
  const found = new Set<number>();
  for (const key of keys) {
    for (const id of change.homes.get(key) ?? []) {
      const position = change.positions.get(id);
      if (position !== undefined) found.add(position);
    }
  }
  return [...found].sort((a, b) => a - b).map((position) => change.after[position]!);
}

type GroupField = {
  [Field in keyof Section]: Section[Field] extends Entries<infer _Key, unknown> ? Field : never;
}[keyof Section];
type KeyOf<Field extends GroupField> = Section[Field] extends Entries<infer Key, unknown> ? Key : never;
type ValueOf<Field extends GroupField> = Section[Field] extends Entries<unknown, infer Value> ? Value : never;

// Safe: the types above are taken from the field's own entries.
const entriesIn = <Field extends GroupField>(section: Section | undefined, field: Field) =>
  (section?.[field] ?? []) as unknown as Entries<KeyOf<Field>, ValueOf<Field>>;

/** The keys whose entries differ in some section. */
function changedGroups<Field extends GroupField>({ pairs }: Change, field: Field): Set<KeyOf<Field>> {
  const changed = new Set<KeyOf<Field>>();
  for (const [old, section] of pairs) {
    if (entriesIn(old, field) === entriesIn(section, field)) continue;
    const known = new Map(entriesIn(old, field));
    for (const [key, value] of entriesIn(section, field)) {
      if (!known.has(key) || !equal(known.get(key), value)) changed.add(key);
      known.delete(key);
    }
    for (const key of known.keys()) changed.add(key);
  }
  return changed;
}

/** For each of the keys, what all sections have under it. */
function gather<Field extends GroupField>(
  sections: readonly Section[],
  field: Field,
  keys: ReadonlySet<KeyOf<Field>>,
): Map<KeyOf<Field>, ValueOf<Field>[]> {
  const groups = new Map(Array.from(keys, (key) => [key, [] as ValueOf<Field>[]]));
  if (groups.size === 0) return groups;
  for (const section of sections)
    for (const entry of entriesIn(section, field)) groups.get(entry[0])?.push(entry[1]);
  return groups;
}

/** The dictionary with the groups that changed laid over it; a group without entries is gone. */
const regrouped = <Key, Value, Result>(
  before: Dict<Key, Result>,
  groups: ReadonlyMap<Key, readonly Value[]>,
  combine: (values: readonly Value[], key: Key) => Result,
): Dict<Key, Result> =>
  groups.size === 0
    ? before
    : putAll(
        before,
        Array.from(
          groups,
          ([key, values]) => [key, values.length > 0 ? combine(values, key) : undefined] as [Key, Result],
        ),
      );

// `flat` takes a millisecond where this takes microseconds.
const joined = <T>(lists: readonly (readonly T[])[]): readonly T[] => ([] as T[]).concat(...lists);

type ListField = "outline-order" | "beat-order";

const concatenated = (
  before: readonly ParagraphId[],
  { after, pairs }: Change,
  field: ListField,
): readonly ParagraphId[] => {
  const isSame = pairs.every(([old, section]) => equal(old?.[field] ?? [], section?.[field] ?? []));
  return isSame ? before : joined(after.map((section) => section[field]));
};

/** Calls `count` for the entries that the changed sections had, with -1, and for those that they have, with 1. */
function countEntries<Field extends GroupField>(
  { pairs }: Change,
  field: Field,
  count: (key: KeyOf<Field>, value: ValueOf<Field>, sign: number) => void,
): void {
  for (const [old, section] of pairs) {
    if (entriesIn(old, field) === entriesIn(section, field)) continue;
    for (const [key, value] of entriesIn(old, field)) count(key, value, -1);
    for (const [key, value] of entriesIn(section, field)) count(key, value, 1);
  }
}

type SetField = "characters" | "locations" | "parts" | "sub-locations";

/** By key and member: in how many more sections it stands than before. */
function memberGains(change: Change, field: SetField): Map<string, Map<string, number>> {
  const gains = new Map<string, Map<string, number>>();
  countEntries(change, field, (key, value, sign) => {
    const members = gains.get(key) ?? new Map<string, number>();
    gains.set(key, members);
    for (const member of "scene-ids" in value ? value["scene-ids"] : value)
      members.set(member, (members.get(member) ?? 0) + sign);
  });
  return gains;
}

type Names = Pick<Analysis, "characters" | "locations" | "parts" | "repeats">;

/** The sets that all sections add to. Counting tells when a member is gone, without asking the other sections. */
function mergeNames(before: Analysis, change: Change): Names {
  let { characters, locations, parts, repeats } = before;
  /** The sets of a field that have changed; nothing in the place of one that is empty now. */
  const changedSets = (field: SetField, setAt: (key: string) => ValueSet<string> | undefined) => {
    const sets = new Map<string, ValueSet<string> | undefined>();
    for (const [key, gains] of memberGains(change, field)) {
      const known = setAt(key) ?? setOf<string>();
      const [added, gone]: [string[], string[]] = [[], []];
      for (const [member, gain] of gains) {
        if (gain === 0) continue;
        const had = known.has(member) ? 1 + (lookup(repeats, [field, key, member]) ?? 0) : 0;
        const has = had + gain;
        if (had > 1 || has > 1) repeats = put(repeats, [field, key, member], has > 1 ? has - 1 : undefined);
        if (had === 0) added.push(member);
        if (has === 0) gone.push(member);
      }
      const set = known.without(gone).with(added);
      if (set !== known) sets.set(key, set.size > 0 ? set : undefined);
    }
    return sets;
  };

  const scenes = changedSets("characters", (name) => lookup(characters, name)?.["scene-ids"]);
  const cues = new Map<string, number>();
  countEntries(change, "characters", (name, { lines }, sign) => {
    cues.set(name, (cues.get(name) ?? 0) + sign * lines);
  });
  for (const [name, gain] of cues) {
    if (gain === 0 && !scenes.has(name)) continue;
    const known = lookup(characters, name);
    const lines = (known?.lines ?? 0) + gain;
    const ids = (scenes.has(name) ? scenes.get(name) : known?.["scene-ids"]) ?? setOf<ParagraphId>();
    characters = put(characters, name, lines > 0 ? { lines, "scene-ids": ids } : undefined);
  }

  for (const [name, ids] of changedSets("locations", (name) => lookup(locations, name)?.["scene-ids"]))
    locations = put(locations, name, ids && { "scene-ids": ids });

  // Safe: only the sub-locations, which are kept apart, are no set.
  for (const [part, set] of changedSets("parts", (part) => parts[part] as ValueSet<string> | undefined))
    parts = { ...parts, [part]: set };
  for (const [name, set] of changedSets("sub-locations", (name) =>
    lookup(parts["scene/sub-location"], name),
  )) {
    const all = put(parts["scene/sub-location"] ?? dict<string, ValueSet<string>>(), name, set);
    parts = { ...parts, "scene/sub-location": isEmptyMap(all) ? undefined : all };
  }
  return { characters, locations, parts, repeats };
}

/** What the sections hold of an item before the one in which `end` lies. */
function partsBefore(sections: readonly Section[], id: ParagraphId, end: NavigationPart): NavigationPart[] {
  const parts: NavigationPart[] = [];
  for (const { "nav-items": items } of sections) {
    if (items.some((item) => item[1] === end)) break;
    for (const item of items) if (item[0] === id) parts.push(item[1]);
  }
  return parts;
}

/** Puts the parts of an item together; a copy begins with what its original held before. */
function combineItem(
  change: Change,
  id: ParagraphId,
  parts: readonly NavigationPart[],
): StoredNavigationItem | undefined {
  let item: NavigationHead | undefined;
  let contents: NavigationContent[] = [];
  for (const part of parts) {
    const { head, "copy-of": original } = part;
    if (head) [item, contents] = [head, []];
    else if (original) {
      const copied = combineItem(
        change,
        original,
        partsBefore(sectionsWith(change, [original]), original, part),
      );
      [item, contents] = [copied, copied ? [copied] : []];
    }
    if (!item) continue;
    if (original) item = { ...item, id, "root?": false };
    if (part.kind) item = { ...item, kind: part.kind };
    contents.push(part);
  }
  if (!item) return undefined;
  const breaksTo = contents.findLast((content) => content["breaks-to"])?.["breaks-to"];
  return {
    ...item,
    ...(breaksTo && { "breaks-to": breaksTo }),
    "paragraph-ids": joined(contents.map((content) => content["paragraph-ids"])),
    "line-count": contents.reduce((sum, content) => sum + content["line-count"], 0),
    "child-ids": joined(contents.map((content) => content["child-ids"])),
  };
}

function mergeItems(before: Analysis["nav-items"], change: Change): Analysis["nav-items"] {
  const changed = changedGroups(change, "nav-items");
  if (changed.size === 0) return before;
  // A copy changes with its original, which has a part in the section of the copy.
  for (const { "nav-items": items } of sectionsWith(change, changed))
    for (const [id, { "copy-of": original }] of items) if (original && changed.has(original)) changed.add(id);
  return regrouped(before, gather(sectionsWith(change, changed), "nav-items", changed), (parts, id) => {
    const item = combineItem(change, id, parts);
    // Safe: a missing value is taken as a removal.
    return (item && { ...item, "line-count": rounded(item["line-count"]) }) as StoredNavigationItem;
  });
}

function mergeItemOrder(before: readonly ParagraphId[], { after, pairs }: Change): readonly ParagraphId[] {
  if (pairs.every(([old, section]) => equal(old?.["nav-order"] ?? [], section?.["nav-order"] ?? [])))
    return before;
  const order = new Set<ParagraphId>();
  const following = new Map<ParagraphId, ParagraphId[]>();
  for (const section of after) {
    for (const [id, previousId] of section["nav-order"]) {
      if (previousId === undefined || previousId === null) {
        // Two paragraphs may stand for one beat; the later one made the item.
        order.delete(id);
        order.add(id);
      } else following.set(previousId, [id, ...(following.get(previousId) ?? [])]);
    }
  }
  return [...order].flatMap((id) => [id, ...(following.get(id) ?? [])]);
}

/** Heights are fractions of lines; without rounding their sum would depend on where sections begin. */
const rounded = (lines: number): number => Math.round(lines * 1e6) / 1e6;

/** How much a whole number has grown over all sections. */
const gainOf = ({ pairs }: Change, amountIn: (section: Section) => number): number =>
  pairs.reduce(
    (sum, [old, section]) => sum + (section ? amountIn(section) : 0) - (old ? amountIn(old) : 0),
    0,
  );

/** Added up anew whenever it changes, so that errors of rounding can't pile up. */
function totalLines(before: number | undefined, { after, pairs }: Change): number {
  if (before !== undefined && pairs.every(([old, section]) => old?.lines === section?.lines)) return before;
  return rounded(after.reduce((sum, { lines }) => sum + lines, 0));
}

/** The records of footnotes tell where they are referred to. */
function mergeFootnotes(analysis: Analysis, change: Change): Pick<Analysis, "paragraphs" | "footnote-order"> {
  const groups = gather(change.after, "footnotes", changedGroups(change, "footnotes"));
  let { paragraphs } = analysis;
  if (change.pairs.every(([old, section]) => equal(old?.footnotes ?? [], section?.footnotes ?? [])))
    return { paragraphs, "footnote-order": analysis["footnote-order"] };
  for (const [id, holders] of groups) {
    const parents = joined(holders);
    const record = mergeRecord(lookup(paragraphs, id), {
      "parent-pids": parents.length > 0 ? parents : null,
    });
    paragraphs = put(paragraphs, id, Object.keys(record).length > 0 ? record : undefined);
  }
  const order = new Set(change.after.flatMap(({ footnotes }) => footnotes.map(([id]) => id)));
  return { paragraphs, "footnote-order": [...order] };
}

type ByParagraph = Pick<Analysis, "paragraphs" | "lines" | "edited-lines" | "heights">;

function mergeParagraphs(before: Analysis, delta: AnalysisDelta): ByParagraph {
  const records = Array.from(
    entries(delta.paragraphs),
    ([id, changes]) => [id, changes && mergeRecord(lookup(before.paragraphs, id), changes)] as const,
  );
  return {
    paragraphs: mergeValues(before.paragraphs, records),
    lines: mergeValues(before.lines, entries(delta.lines)),
    "edited-lines": mergeValues(before["edited-lines"], entries(delta["edited-lines"])),
    heights: mergeValues(before.heights, entries(delta.heights)),
  };
}

/** Safe: a run from nothing removes nothing, so what it found stands as it is. */
const firstParagraphs = (delta: AnalysisDelta): ByParagraph =>
  ({
    paragraphs: delta.paragraphs ?? dict(),
    lines: delta.lines ?? dict(),
    "edited-lines": delta["edited-lines"] ?? dict(),
    heights: delta.heights ?? dict(),
  }) as ByParagraph;

/** The analysis with what a run found to have changed. The client and the analyzer merge alike. */
export function mergeAnalysis(before: Analysis | null | undefined, delta: AnalysisDelta): Analysis {
  const analysis = before ?? emptyAnalysis;
  const change = changeSections(analysis.sections, delta);
  const total = (known: number | undefined, amountIn: (section: Section) => number) =>
    (known ?? 0) + gainOf(change, amountIn);
  const scenes = changedGroups(change, "outline");
  const content = { ...analysis, ...(before ? mergeParagraphs(before, delta) : firstParagraphs(delta)) };
  const merged: Analysis = {
    ...content,
    ...mergeFootnotes(content, change),
    ...("first-pid" in delta && { "first-pid": delta["first-pid"] ?? undefined }),
    ...("temp-numbers?" in delta && { "temp-numbers?": delta["temp-numbers?"] }),
    ...("first-page-lock" in delta && { "first-page-lock": delta["first-page-lock"] ?? undefined }),
    ...("last-page-revision" in delta && { "last-page-revision": delta["last-page-revision"] ?? undefined }),
    ...("scene-numbers" in delta && { "scene-numbers": delta["scene-numbers"] ?? undefined }),
    sections: change.after,
    checklists: {
      total: total(analysis.checklists.total, ({ checklists }) => checklists.total),
      done: total(analysis.checklists.done, ({ checklists }) => checklists.done),
    },
    pages: total(analysis.pages, ({ pages }) => pages),
    "page-lock": {
      locked: total(analysis["page-lock"]?.locked, (section) => section["page-lock"].locked),
      unlocked: total(analysis["page-lock"]?.unlocked, (section) => section["page-lock"].unlocked),
    },
    "total-lines": totalLines(analysis["total-lines"], change),
    "word-count": total(analysis["word-count"], ({ words }) => words),
    "char-count": total(analysis["char-count"], ({ chars }) => chars),
    outline: regrouped(analysis.outline, gather(sectionsWith(change, scenes), "outline", scenes), joined),
    "outline-order": concatenated(analysis["outline-order"], change, "outline-order"),
    "beat-order": concatenated(analysis["beat-order"], change, "beat-order"),
    ...mergeNames(analysis, change),
    "nav-items": mergeItems(analysis["nav-items"], change),
    "nav-items-order": mergeItemOrder(analysis["nav-items-order"], change),
  };
  rememberRun(delta, merged);
  return merged;
}
