import { type Dict, dict, entries, lookup, setOf, type ValueSet } from "@model/data";
import { type CaseLanguage, caseLanguage } from "../case-language";
import { spelt } from "../letter-case";
import { type Document, type HoldsDocument, orderParagraphs, type Paragraph } from "../paragraph";
import type { ParagraphId } from "../rich-text";

declare module "../paragraph" {
  interface Paragraph {
    /** Beats: by id of the item that the value belongs to. */
    readonly "story-values"?: Dict<ParagraphId, unknown>;
    readonly "location-id"?: ParagraphId | null;
  }
}

/** What is known of an item of the board, a note or a card of the series bible. */
export type CardAnalysis = {
  readonly references?: ValueSet<ParagraphId>;
  readonly "referenced-by"?: ValueSet<ParagraphId>;
  /** Beats: of the plots and notes that it refers to, each once and sorted. */
  readonly "storyline-colors"?: readonly string[];
  readonly "character-colors"?: ValueSet<string>;
};

export type Cards = {
  readonly paragraphs: Dict<ParagraphId, CardAnalysis>;
  /** The names that the board adds to those of the text, in lower case. */
  readonly parts: {
    readonly "scene/location": ValueSet<string>;
    readonly "character/name": ValueSet<string>;
  };
  /** By name in lower case. */
  readonly "character-colors": Dict<string, string>;
};

/** The beats, plots, characters and locations of the board. */
export function outlineParagraphs(state: HoldsDocument): readonly Paragraph[] {
  const { beats, plots, characters, locations } = state.document?.outline ?? {};
  return [beats, plots, characters, locations].flatMap((ids) => orderParagraphs(state, null, ids ?? []));
}

/** The keys that have a value; 0 is one. */
export const setKeys = (map: Dict<ParagraphId, unknown> | undefined): ParagraphId[] =>
  Array.from(entries(map)).flatMap(([id, value]) => (id && value !== null && value !== false ? [id] : []));

const referencesOf = (item: Paragraph): ValueSet<ParagraphId> =>
  setOf([
    ...setKeys(item.refs),
    ...setKeys(item["story-values"]),
    ...(item["location-id"] ? [item["location-id"]] : []),
  ]);

const titleOf = ({ title }: Paragraph): string | undefined => title?.t.trim().toLowerCase() || undefined;

const colorsOf = (items: readonly Paragraph[], ...kinds: readonly string[]): Set<string> =>
  new Set(items.flatMap(({ kind, color }) => (color && kinds.includes(kind) ? [color] : [])));

/** What the items of the board refer to, what refers to them, and the names and colours that follow from it. */
export function analyseNotes(
  state: HoldsDocument,
  bible?: Document | null,
  language: CaseLanguage = caseLanguage(state),
): Cards {
  const items = outlineParagraphs(state);
  const notes = orderParagraphs(state, null, state.document?.notes ?? []);
  const targets = new Map([...notes, ...items].map((item) => [item.id, item]));

  const cards = new Map<ParagraphId, CardAnalysis>();
  const note = (id: ParagraphId, fields: CardAnalysis) => cards.set(id, { ...cards.get(id), ...fields });
  const locations: string[] = [];
  const names: string[] = [];
  const colors: [string, string][] = [];
  for (const item of items) {
    const references = referencesOf(item);
    if (references.size > 0) note(item.id, { references });
    for (const id of references)
      note(id, { "referenced-by": (cards.get(id)?.["referenced-by"] ?? setOf<ParagraphId>()).add(item.id) });

    const title = titleOf(item);
    if (item.kind === ":outline/location" && title) locations.push(title);
    const called = item.kind === ":outline/character" && (item["script-name"] || item.title?.t.trim());
    const name = called && spelt(called, language).toLowerCase();
    if (name) names.push(name);
    if (name && item.color) colors.push([name, item.color]);
    if (item.kind !== ":outline/beat") continue;

    const referenced = [...references].flatMap(
      (id) => targets.get(id) ?? lookup(bible?.paragraphs, id) ?? [],
    );
    const characterColors = colorsOf(referenced, ":outline/character");
    note(item.id, {
      "storyline-colors": [...colorsOf(referenced, ":outline/plot", ":document/note")].sort(),
      ...(characterColors.size > 0 && { "character-colors": setOf(characterColors) }),
    });
  }
  return {
    paragraphs: dict(cards),
    parts: { "scene/location": setOf(locations), "character/name": setOf(names) },
    "character-colors": dict(colors),
  };
}
