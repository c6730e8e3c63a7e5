import {
  type Dict,
  dict,
  entries,
  equal,
  isEmptyMap,
  lookup,
  mapValues,
  put,
  putAll,
  setOf,
  type ValueSet,
} from "../data";
import { rememberRun } from "./analyse-document";
import type {
  Analysis,
  AnalysisDelta,
  CharacterReport,
  Entries,
  NavigationPart,
  ParagraphAnalysis,
  ParagraphChanges,
  PartsIndex,
  Section,
  SectionCharacter,
  SectionId,
  StoredNavigationItem,
} from "./analysis";
import type { ParagraphId } from "./rich-text";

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
  "nav-items": dict(),
  "nav-items-order": [],
};

/** The map with its nulls taken as removals. */
const mergeValues = <Key, Value>(
  before: Dict<Key, Value>,
  changes: Dict<Key, Value | null> | undefined,
): Dict<Key, Value> =>
  changes
    ? putAll(
        before,
        Array.from(entries(changes), ([key, value]) => [key, value ?? undefined] as [Key, Value]),
      )
    : before;

function mergeRecord(before: ParagraphAnalysis | undefined, changes: ParagraphChanges): ParagraphAnalysis {
  const merged: Record<string, unknown> = { ...before };
  for (const [key, value] of Object.entries(changes)) {
    if (value === null || value === undefined) delete merged[key];
    else merged[key] = value;
  }
  return merged;
}

/** The sections before and after, and which of them differ. */
type Change = {
  readonly after: readonly Section[];
  readonly pairs: readonly (readonly [before: Section | undefined, after: Section | undefined])[];
};

function changeSections(before: readonly Section[], delta: AnalysisDelta): Change {
  const changes = new Map(entries(delta.sections));
  const pairs: [Section | undefined, Section | undefined][] = [];
  const changed = (id: SectionId, old: Section | undefined): Section => {
    const fields = changes.get(id);
    if (old && !fields) return old;
    // Safe: a section that is not known yet comes whole.
    const section = { ...old, ...fields } as Section;
    pairs.push([old, section]);
    return section;
  };
  const order = delta["section-order"];
  if (!order) return { after: before.map((section) => changed(section.id, section)), pairs };
  const known = new Map(before.map((section) => [section.id, section]));
  const after = order.map((id) => changed(id, known.get(id)));
  for (const id of order) known.delete(id);
  for (const gone of known.values()) pairs.push([gone, undefined]);
  return { after, pairs };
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
function changedGroups<Field extends GroupField>(
  { pairs }: Change,
  field: Field,
  isAlike: (before: ValueOf<Field> | undefined, after: ValueOf<Field>) => boolean = equal,
): Set<KeyOf<Field>> {
  const changed = new Set<KeyOf<Field>>();
  for (const [old, section] of pairs) {
    if (entriesIn(old, field) === entriesIn(section, field)) continue;
    const known = new Map(entriesIn(old, field));
    for (const [key, value] of entriesIn(section, field)) {
      if (!known.has(key) || !isAlike(known.get(key), value)) changed.add(key);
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

const regroup = <Field extends GroupField>(change: Change, field: Field) =>
  gather(change.after, field, changedGroups(change, field));

type Homes = Map<ParagraphId | null, Set<SectionId>>;

/**
 * The sections that have ever held a part of a scene or a navigation item, so that a new paragraph needn't look
 * through all of them. Naming too many does no harm, which lets each analysis hand the map on to the next.
 */
const homesBySections = new WeakMap<readonly Section[], Homes>();

function noteHomes(before: readonly Section[], { after, pairs }: Change): void {
  if (pairs.length === 0) return;
  const known = homesBySections.get(before);
  const homes: Homes = known ?? new Map();
  for (const section of known ? pairs.flatMap(([, section]) => section ?? []) : after)
    for (const [key] of [...section.outline, ...section["nav-items"]])
      homes.set(key, (homes.get(key) ?? new Set<SectionId>()).add(section.id));
  homesBySections.set(after, homes);
}

function sectionsWith({ after }: Change, keys: ReadonlySet<ParagraphId | null>): readonly Section[] {
  const homes = homesBySections.get(after);
  const ids = new Set([...keys].flatMap((key) => [...(homes?.get(key) ?? [])]));
  return ids.size > 0 ? after.filter(({ id }) => ids.has(id)) : [];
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

/** The set of all members of the lists, made from the one before, which has nearly all of them. */
function united<T>(lists: readonly (readonly T[])[], before: ValueSet<T> = setOf()): ValueSet<T> {
  const members = new Set(joined(lists));
  const gone = [...before].filter((member) => !members.delete(member));
  return before.without(gone).with(members);
}

type ListField = "outline-order" | "beat-order";

const concatenated = (
  before: readonly ParagraphId[],
  { after, pairs }: Change,
  field: ListField,
): readonly ParagraphId[] => {
  const isSame = pairs.every(([old, section]) => equal(old?.[field] ?? [], section?.[field] ?? []));
  return isSame ? before : joined(after.map((section) => section[field]));
};

function mergeParts(before: PartsIndex, change: Change): PartsIndex {
  const parts = regroup(change, "parts");
  const subLocations = regroup(change, "sub-locations");
  if (parts.size === 0 && subLocations.size === 0) return before;
  const merged: Record<string, PartsIndex[string]> = { ...before };
  for (const [part, lists] of parts) {
    // Safe: only the sub-locations, which are kept apart, are no set.
    const known = before[part] as ValueSet<string> | undefined;
    merged[part] = lists.length > 0 ? united(lists, known) : undefined;
  }
  if (subLocations.size > 0) {
    const known = before["scene/sub-location"] ?? dict<string, ValueSet<string>>();
    const all = regrouped(known, subLocations, (lists): ValueSet<string> => united(lists));
    merged["scene/sub-location"] = isEmptyMap(all) ? undefined : all;
  }
  return merged;
}

const combineCharacter = (reports: readonly SectionCharacter[], before: CharacterReport | undefined) => ({
  lines: reports.reduce((sum, { lines }) => sum + lines, 0),
  "scene-ids": united(
    reports.map((report) => report["scene-ids"]),
    before?.["scene-ids"],
  ),
});

function mergeCharacters(before: Analysis["characters"], change: Change): Analysis["characters"] {
  // Pages shift with every added line, and the reports don't hold them.
  const changed = changedGroups(
    change,
    "characters",
    (old, report) => old?.lines === report.lines && equal(old["scene-ids"], report["scene-ids"]),
  );
  return regrouped(before, gather(change.after, "characters", changed), (reports, name) =>
    combineCharacter(reports, lookup(before, name)),
  );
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
  sections: readonly Section[],
  id: ParagraphId,
  parts: readonly NavigationPart[],
): StoredNavigationItem | undefined {
  let item: StoredNavigationItem | undefined;
  for (const part of parts) {
    const { head, "copy-of": original } = part;
    const begun: StoredNavigationItem | undefined = head
      ? { ...head, "paragraph-ids": [], "line-count": 0, "child-ids": [] }
      : original
        ? combineItem(sections, original, partsBefore(sections, original, part))
        : item;
    if (!begun) continue;
    item = {
      ...begun,
      ...(original && { id, "root?": false }),
      ...(part.kind && { kind: part.kind }),
      ...(part["breaks-to"] && { "breaks-to": part["breaks-to"] }),
      "paragraph-ids": begun["paragraph-ids"].concat(part["paragraph-ids"]),
      "line-count": begun["line-count"] + part["line-count"],
      "child-ids": begun["child-ids"].concat(part["child-ids"]),
    };
  }
  return item;
}

function mergeItems(before: Analysis["nav-items"], change: Change): Analysis["nav-items"] {
  const changed = changedGroups(change, "nav-items");
  if (changed.size === 0) return before;
  // A copy changes with its original, which has a part in the section of the copy.
  for (const { "nav-items": items } of sectionsWith(change, changed))
    for (const [id, { "copy-of": original }] of items) if (original && changed.has(original)) changed.add(id);
  return regrouped(before, gather(sectionsWith(change, changed), "nav-items", changed), (parts, id) => {
    const item = combineItem(change.after, id, parts);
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

const total = (sections: readonly Section[], amountIn: (section: Section) => number): number => {
  let sum = 0;
  for (const section of sections) sum += amountIn(section);
  return sum;
};

/** The records of footnotes tell where they are referred to. */
function mergeFootnotes(analysis: Analysis, change: Change): Pick<Analysis, "paragraphs" | "footnote-order"> {
  const groups = regroup(change, "footnotes");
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
  const records = mapValues(
    delta.paragraphs,
    (changes, id) => changes && mergeRecord(lookup(before.paragraphs, id), changes),
  );
  return {
    paragraphs: mergeValues(before.paragraphs, records),
    lines: mergeValues(before.lines, delta.lines),
    "edited-lines": mergeValues(before["edited-lines"], delta["edited-lines"]),
    heights: mergeValues(before.heights, delta.heights),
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
  const { after } = change;
  noteHomes(analysis.sections, change);
  const scenes = changedGroups(change, "outline");
  const content = { ...analysis, ...(before ? mergeParagraphs(before, delta) : firstParagraphs(delta)) };
  const merged: Analysis = {
    ...content,
    ...mergeFootnotes(content, change),
    ...("first-pid" in delta && { "first-pid": delta["first-pid"] ?? undefined }),
    ...("temp-numbers?" in delta && { "temp-numbers?": delta["temp-numbers?"] }),
    ...("last-page-revision" in delta && { "last-page-revision": delta["last-page-revision"] ?? undefined }),
    ...("scene-numbers" in delta && { "scene-numbers": delta["scene-numbers"] ?? undefined }),
    sections: change.pairs.length === 0 && !delta["section-order"] ? analysis.sections : after,
    checklists: {
      total: total(after, ({ checklists }) => checklists.total),
      done: total(after, ({ checklists }) => checklists.done),
    },
    pages: total(after, ({ pages }) => pages),
    "page-lock": {
      locked: total(after, (section) => section["page-lock"].locked),
      unlocked: total(after, (section) => section["page-lock"].unlocked),
    },
    "total-lines": rounded(total(after, ({ lines }) => lines)),
    "word-count": total(after, ({ words }) => words),
    "char-count": total(after, ({ chars }) => chars),
    outline: regrouped(analysis.outline, gather(sectionsWith(change, scenes), "outline", scenes), joined),
    "outline-order": concatenated(analysis["outline-order"], change, "outline-order"),
    "beat-order": concatenated(analysis["beat-order"], change, "beat-order"),
    characters: mergeCharacters(analysis.characters, change),
    locations: regrouped(analysis.locations, regroup(change, "locations"), (lists) => ({
      "scene-ids": united(lists),
    })),
    parts: mergeParts(analysis.parts, change),
    "nav-items": mergeItems(analysis["nav-items"], change),
    "nav-items-order": mergeItemOrder(analysis["nav-items-order"], change),
  };
  rememberRun(delta, merged);
  return merged;
}
