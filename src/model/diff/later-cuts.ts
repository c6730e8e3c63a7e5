import { has, lookup, putAll, remembered } from "@model/data";
import { partsOfParagraphs } from "@model/document/page-cuts";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId, splitRichText } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { joinCutOps } from "@model/production/page-locks";

const textOf = (parts: readonly Paragraph[]): string => parts.map(({ content }) => content?.t ?? "").join("");

/** Where a text of the base is cut, if it still reads the same on one side of the cut. */
function cutIn(text: string, above: string, overleaf: string): number | undefined {
  if (text.startsWith(above)) return above.length;
  return text.endsWith(overleaf) ? text.length - overleaf.length : undefined;
}

/** The paragraphs that were cut, each with its parts. */
const cutParagraphs = remembered((document: Document) =>
  partsOfParagraphs(orderParagraphs({ document })).filter((parts) => parts.length > 1),
);

const joinedAt = remembered((document: Document, ids: string): Document => {
  const joined = new Set(ids.split(" "));
  const joining = joinCutOps({ document }, ({ id }) => joined.has(id));
  return applyDocumentOperations({ document }, joining).document;
});

/** What each paragraph of the base says now, with all that was cut off it since. */
function presentTexts(base: Document, current: Document): ReadonlyMap<ParagraphId, string> {
  const texts = new Map<ParagraphId, string>();
  for (const parts of partsOfParagraphs(orderParagraphs({ document: current }))) {
    let [{ id }] = parts;
    for (const part of parts) {
      if (has(base.paragraphs, part.id)) id = part.id;
      texts.set(id, (texts.get(id) ?? "") + textOf([part]));
    }
  }
  return texts;
}

/** The base, joined wherever unlocking the pages has joined the document since. */
function withLaterJoins(base: Document, current: Document): Document {
  const isGone = ({ id }: Paragraph) => !has(current.paragraphs, id);
  const torn = cutParagraphs(base).filter((parts) => parts.slice(1).some(isGone));
  if (torn.length === 0) return base;
  // Where pages are locked, a part may also have been deleted, and comes back to its page.
  const texts = current.production?.["page-lock-level"] ? presentTexts(base, current) : undefined;
  const isJoined = (part: Paragraph, k: number, parts: readonly Paragraph[]) => {
    if (k === 0 || !isGone(part)) return false;
    if (!texts) return true;
    const start = parts.findLastIndex((each, index) => index < k && !isGone(each));
    const text = texts.get(parts[start]?.id ?? "") ?? "";
    const at = cutIn(text, textOf(parts.slice(start, k)), textOf([part]));
    return at !== undefined && at < text.length;
  };
  const ids = torn.flatMap((parts) => parts.filter(isJoined).map(({ id }) => id));
  return ids.length > 0 ? joinedAt(base, ids.join(" ")) : base;
}

/**
 * The base, cut and joined wherever locking and unlocking the pages has done that to the document since: nobody has
 * changed a word there.
 */
export function withLaterCuts(given: Document, current: Document): Document {
  const base = withLaterJoins(given, current);
  if (!current.production?.["page-lock-level"]) return base;
  const cut = new Map<ParagraphId, Paragraph>();
  const overleaf = new Map<ParagraphId, readonly ParagraphId[]>();
  for (const parts of partsOfParagraphs(orderParagraphs({ document: current })))
    for (let k = parts.length - 1; k > 0; k--) {
      const part = parts[k]!;
      const start = parts.findLastIndex(({ id }, index) => index < k && has(base.paragraphs, id));
      const id = parts[start]?.id;
      const whole = id && (cut.get(id) ?? lookup(base.paragraphs, id));
      if (!whole || has(base.paragraphs, part.id)) continue;
      const { content = emptyRichText } = whole;
      const at = cutIn(content.t, textOf(parts.slice(start, k)), textOf([part]));
      if (at === undefined) continue;
      const [stays, goes] = splitRichText(content, at);
      // Locking leaves translations whole, so the base has them all above the cut.
      const { translations: _since, ...fields } = part;
      cut.set(id, { ...whole, content: stays }).set(part.id, { ...fields, content: goes });
      overleaf.set(id, [part.id, ...(overleaf.get(id) ?? [])]);
    }
  if (cut.size === 0) return base;
  return {
    ...base,
    paragraphs: putAll(base.paragraphs, cut),
    "paragraph-order": base["paragraph-order"].flatMap((id) => [id, ...(overleaf.get(id) ?? [])]),
  };
}
