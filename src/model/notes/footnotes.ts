import { getIn, isRecord, values } from "@model/data";
import { type Alike, formatCitations, textAt } from "@model/document/citations/citations";
import { newParagraph, newParagraphOfKind } from "@model/document/new-paragraph";
import {
  childOrder,
  type HoldsDocument,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
} from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import { footnoteIds } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId, type RichText } from "@model/document/rich-text";
import { insertOp, type Operations, removeOps } from "@model/outline/beat-ops";
import { setFieldOps } from "@model/outline/cards";
import { bodyOf } from "./note-ops";
import type { ZoteroItem } from "./types";

export const footnotesPath = [":document", ":footnotes"] as const satisfies OrderPath;

const affixes = (locator: string) =>
  ({
    prefix: emptyRichText,
    suffix: emptyRichText,
    locator: { t: locator },
    "locator-kind": ":page",
  }) as const;

/** It keeps a copy of the item, so that co-writers without the library see the same citation. */
export const zoteroReference = (item: ZoteroItem, locator = ""): Paragraph =>
  newParagraphOfKind(":reference", {
    ...affixes(locator),
    "reference-id": item.key,
    "reference/kind": ":zotero",
    "zotero-item": item,
  });

export const webpageReference = (metadata: unknown, locator = ""): Paragraph =>
  newParagraphOfKind(":reference", {
    ...affixes(locator),
    "reference-id": textAt(metadata, ":csljson", ":id"),
    "reference/kind": ":webpage",
    metadata,
  });

/** A source's work under the title that its writers see and mend: many files have a wrong one. */
export function sourceMetadata({ metadata, title }: Paragraph): unknown {
  const csljson = getIn(metadata, [":csljson"]);
  const name = title?.t.trim();
  return isRecord(csljson) && name ? { csljson: { ...csljson, title: name } } : metadata;
}

/** "12", or "12-15". */
export function locatorOf(pages: unknown): string {
  const [first, last] = [textAt(pages, 0), textAt(pages, 1)];
  return first && last && first !== last ? `${first}-${last}` : first;
}

function citing(references: readonly Paragraph[]): Pick<Paragraph, "reference-ids" | "reference/kind"> {
  if (references.length === 0) return { "reference-ids": null, "reference/kind": null };
  return {
    "reference-ids": references.map((reference) => reference["reference-id"] ?? ""),
    "reference/kind": references.some((reference) => reference["zotero-item"]) ? ":zotero" : ":webpage",
  };
}

/** A citation of the references, or without any an annotation. */
export function newFootnoteOps(references: readonly Paragraph[], annotation = "") {
  const isCitation = references.length > 0;
  const footnote = newParagraph(
    ":footnote",
    isCitation ? { ...citing(references), "paragraph-order": [] } : { content: { t: annotation } },
  );
  const ops: Operations = [
    insertOp(footnotesPath, null, [footnote]),
    ...(isCitation ? [insertOp(childOrder(footnote.id), null, references)] : []),
  ];
  return { id: footnote.id, ops };
}

/** With its references, as it goes onto the clipboard. */
type CarriedFootnote = {
  readonly id: ParagraphId;
  readonly content?: RichText;
  readonly references: readonly object[];
};

export const carriedFootnotes = (
  state: HoldsDocument,
  ids: readonly ParagraphId[],
): readonly CarriedFootnote[] =>
  orderParagraphs(state, null, ids).map(({ id, content }) => ({
    id,
    ...(content && { content }),
    references: bodyOf(state, id).map((reference) => ({
      "reference-id": reference["reference-id"],
      kind: reference["reference/kind"],
      work: citedWork(reference),
      prefix: reference.prefix,
      locator: reference.locator,
      suffix: reference.suffix,
    })),
  }));

/** The footnotes whose markers stand in these paragraphs. */
export const footnotesIn = (state: HoldsDocument, paragraphs: readonly Paragraph[]) =>
  carriedFootnotes(state, footnoteIds(paragraphs));

export function footnoteWithIdOps(
  id: ParagraphId,
  works: readonly Partial<Paragraph>[],
  content: RichText,
): Operations {
  const references = works.map((work) =>
    newParagraphOfKind(":reference", { "locator-kind": ":page", ...work }),
  );
  const isCitation = references.length > 0;
  const fields = isCitation ? { ...citing(references), "paragraph-order": [] } : { content };
  return [
    insertOp(footnotesPath, null, [{ ...newParagraph(":footnote", fields), id }]),
    ...(isCitation ? [insertOp(childOrder(id), null, references)] : []),
  ];
}

/** A work that comes from outside: small, and nothing but plain data under plain names. */
export function plainWork(value: unknown, depth = 0): unknown {
  if (typeof value === "string") return value.slice(0, 2000);
  if (typeof value !== "object" || value === null) return value;
  if (depth > 4) return null;
  if (Array.isArray(value)) return value.slice(0, 200).map((item) => plainWork(item, depth + 1));
  const kept = Object.entries(value).filter(([name]) => /^(?!abstract$|note$)[a-z][\w-]{1,40}$/i.test(name));
  return Object.fromEntries(kept.map(([name, item]) => [name, plainWork(item, depth + 1)]));
}

function citingOps(footnote: Paragraph, references: readonly Paragraph[]): Operations {
  const fields = citing(references);
  return [
    ...setFieldOps(footnote, ":reference-ids", fields["reference-ids"]),
    ...setFieldOps(footnote, ":reference/kind", fields["reference/kind"]),
  ];
}

export function addReferencesOps(
  state: HoldsDocument,
  footnote: Paragraph,
  added: readonly Paragraph[],
): Operations {
  if (added.length === 0) return [];
  const held = bodyOf(state, footnote.id);
  return [
    insertOp(childOrder(footnote.id), held.at(-1)?.id, added),
    ...citingOps(footnote, [...held, ...added]),
  ];
}

export function removeReferenceOps(state: HoldsDocument, footnote: Paragraph, id: ParagraphId): Operations {
  const held = bodyOf(state, footnote.id);
  const left = held.filter((reference) => reference.id !== id);
  if (left.length === held.length) return [];
  return [...removeOps(state, childOrder(footnote.id), [id]), ...citingOps(footnote, left)];
}

/** Those without a marker anywhere: stashed text and alternates keep theirs. Reads all paragraphs. */
export function orphanedFootnoteIds(state: HoldsDocument): readonly ParagraphId[] {
  const orphans = new Set(orderIds(state, footnotesPath));
  for (const paragraph of values(state.document?.paragraphs)) {
    for (const key of richTextKeys(paragraph)) {
      for (const { marks } of paragraph[key]?.ms ?? []) if (marks.footnote) orphans.delete(marks.footnote);
    }
  }
  return [...orphans];
}

/** The work as the text would cite it, without the brackets. Nothing for one that can't be read. */
export function shortCitation(csljson: unknown, style?: string, alike?: Alike): string | undefined {
  try {
    return formatCitations([{ csljson }], style, alike).slice(1, -1);
  } catch {
    // Items come from outside; an odd one must not take a list with it.
    return undefined;
  }
}

export const citedWork = (reference: Pick<Paragraph, "zotero-item" | "metadata">): unknown =>
  getIn(reference["zotero-item"], [":csljson"]) ?? getIn(reference.metadata, [":csljson"]);
