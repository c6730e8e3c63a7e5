import { type Dict, dict, entries, lookup, size } from "@model/data";
import type { Analysis, AnalysisDelta, SectionId } from "@model/document/analysis/analysis";
import type { ParagraphId } from "@model/document/rich-text";

/** The window takes these in within a few milliseconds. */
const RECORDS_PER_INSTALMENT = 100;

function grouped<Key, Value, Group>(map: Dict<Key, Value> | undefined, groupOf: (key: Key) => Group) {
  const groups = new Map<Group, (readonly [Key, Value])[]>();
  for (const entry of entries(map)) {
    const group = groupOf(entry[0]);
    if (!groups.get(group)?.push(entry)) groups.set(group, [entry]);
  }
  return (group: Group) => groups.get(group) ?? [];
}

/** Which instalment each section goes with. Those that were edited come with the first. */
function instalmentsBySection(changes: AnalysisDelta, after: Analysis): ReadonlyMap<SectionId, number> {
  const recordsOf = grouped(changes.paragraphs, (id) => lookup(after.paragraphs, id)?.section);
  const instalments = new Map<SectionId, number>();
  let count = 0;
  for (const { id } of after.sections) {
    const records = recordsOf(id);
    // A new section comes whole, and has to come with the new order of sections.
    const isNew = lookup(changes.sections, id)?.id !== undefined;
    if (isNew || records.some(([, record]) => record && ("section" in record || "char-count" in record)))
      continue;
    instalments.set(id, Math.floor(count / RECORDS_PER_INSTALMENT));
    count += records.length;
  }
  return instalments;
}

/**
 * One new line can shift every page break after it. Told at once, that would hold up the next key for a tenth of a
 * second in a long document; so it is told from front to back in several deltas, which merge to the same analysis.
 */
export function inInstalments(changes: AnalysisDelta, after: Analysis): readonly AnalysisDelta[] {
  const count = size(changes.paragraphs);
  // A new width or font wraps most lines anew, and the page should change only once for that.
  if (count <= RECORDS_PER_INSTALMENT || size(changes.lines) > count / 4) return [changes];
  const bySection = instalmentsBySection(changes, after);
  const numbers = new Set(bySection.values());
  if (numbers.size < 2) return [changes];
  const ofSection = (id: SectionId | undefined) => (id === undefined ? 0 : (bySection.get(id) ?? 0));
  const ofParagraph = (id: ParagraphId) => ofSection(lookup(after.paragraphs, id)?.section);
  const paragraphs = grouped(changes.paragraphs, ofParagraph);
  const lines = grouped(changes.lines, ofParagraph);
  const flags = grouped(changes["edited-lines"], ofParagraph);
  const heights = grouped(changes.heights, ofParagraph);
  const sections = grouped(changes.sections, ofSection);
  return Array.from(numbers, (number) => ({
    ...(number === 0 && changes),
    paragraphs: dict(paragraphs(number)),
    lines: dict(lines(number)),
    "edited-lines": dict(flags(number)),
    heights: dict(heights(number)),
    sections: dict(sections(number)),
  }));
}
