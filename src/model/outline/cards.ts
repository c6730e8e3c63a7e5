import { type Dict, dict, entries, getIn, type Keyword } from "@model/data";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { asTyped } from "@model/operations/making/paragraph-ops";
import type { DocumentOperation } from "@model/operations/types";

export type WordTarget = {
  readonly num: number;
  readonly unit: ":words" | ":paragraphs" | ":pages" | ":pages-double-spaced";
};

/** What the assistant proposes for a beat; it waits for a decision until `accepted-at` is set. */
export type Suggestion = { readonly change: ":add" | ":remove"; readonly "accepted-at"?: Date | null };

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** Beats: the id of a status. */
    readonly status?: string | null;
    /** Beats: by account id; false once somebody was taken off. */
    readonly assignees?: Dict<string, boolean | null>;
    /** Cards: by image id. The main picture of a character is its `image-id`. */
    readonly images?: Dict<string, unknown>;
    readonly "word-target"?: WordTarget | null;
    readonly minute?: number | null;
    /** Characters: `:male`, `:female`, or what the writer typed. */
    readonly gender?: string | null;
    /** Blocks of a document without a heading: which one they had, and what it was called when it went. */
    readonly "heading-id"?: ParagraphId | null;
    readonly "heading-name"?: string | null;
    /** Locations. */
    readonly ie?: ":int" | ":ext" | null;
  }
}

export const beatsPath = [":document", ":outline", ":beats"] as const satisfies OrderPath;

export type ElementKind = ":outline/plot" | ":outline/character" | ":outline/location";
export type ElementList = "plots" | "characters" | "locations";

export const elementLists = {
  ":outline/plot": "plots",
  ":outline/character": "characters",
  ":outline/location": "locations",
} as const satisfies Record<ElementKind, ElementList>;

export const listPath = (list: ElementList): OrderPath => [":document", ":outline", `:${list}`];

export const isElementKind = (kind: Keyword | undefined): kind is ElementKind =>
  kind !== undefined && kind in elementLists;

/** The order in which a beat, storyline, character or location stands. */
export const cardPath = ({ kind }: Pick<Paragraph, "kind">): OrderPath =>
  isElementKind(kind) ? listPath(elementLists[kind]) : beatsPath;

export const isBeat = (
  paragraph: Paragraph | undefined,
): paragraph is Paragraph & { readonly kind: ":outline/beat" } => paragraph?.kind === ":outline/beat";

/** An empty name is one too. */
export const startsAct = (beat: Paragraph | undefined): boolean => typeof beat?.["act-name"] === "string";

/** The keys that are switched on in a card's references, assignees or pictures, or in a filter. */
export const keysOn = <Key>(map: Dict<Key, unknown> | null | undefined): Key[] =>
  Array.from(entries(map)).flatMap(([key, value]) => (value ? [key] : []));

/** Safe: the service lets a beat's info hold no other form of it. */
const suggestionOf = (beat: Paragraph | undefined): Suggestion | undefined =>
  (getIn(beat?.info, [":ai/suggestion"]) as Suggestion | null | undefined) ?? undefined;

/** The change that waits for the writer's decision, if any. */
export function pendingChange(beat: Paragraph | undefined): Suggestion["change"] | undefined {
  const suggestion = suggestionOf(beat);
  return suggestion?.["accepted-at"] ? undefined : suggestion?.change;
}

export function storyValue(beat: Paragraph, lineId: ParagraphId): number | undefined {
  const value = getIn(beat["story-values"], [lineId]);
  return typeof value === "number" ? value : undefined;
}

/** What somebody types in a plain text, which others may change at the same moment. */
export const typeFieldOps = (
  card: Paragraph | undefined,
  field: Keyword | readonly [Keyword, string],
  text: string,
): readonly DocumentOperation[] => asTyped(setFieldOps(card, field, text));

/** Sets one field, which may lie deeper under an id. Nothing when it has that value. */
export function setFieldOps(
  card: Paragraph | undefined,
  field: Keyword | readonly [Keyword, string],
  value: unknown,
): DocumentOperation[] {
  // Safe: operations follow an id in a field's path as they follow a keyword.
  const key = field as Field;
  const old = getIn(card, fieldPath(key)) ?? null;
  if (!card || old === (value ?? null)) return [];
  const holding = (held: unknown) => dict<Field, unknown>([[key, held]]);
  return [[":set-fields", { "paragraph-id": card.id, from: holding(old), to: holding(value ?? null) }]];
}
