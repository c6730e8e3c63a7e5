import { has, lookup, putAll } from "@model/data";
import { partsOfParagraphs } from "@model/document/page-cuts";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId, splitRichText } from "@model/document/rich-text";

const textOf = (parts: readonly Paragraph[]): string => parts.map(({ content }) => content?.t ?? "").join("");

/** Where a text of the base is cut, if it still reads the same on one side of the cut. */
function cutIn(text: string, above: string, overleaf: string): number | undefined {
  if (text.startsWith(above)) return above.length;
  return text.endsWith(overleaf) ? text.length - overleaf.length : undefined;
}

/** The base, cut wherever locking the pages has cut the document since: nobody has changed a word there. */
export function withLaterCuts(base: Document, current: Document): Document {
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
      cut.set(id, { ...whole, content: stays }).set(part.id, { ...part, content: goes });
      overleaf.set(id, [part.id, ...(overleaf.get(id) ?? [])]);
    }
  if (cut.size === 0) return base;
  return {
    ...base,
    paragraphs: putAll(base.paragraphs, cut),
    "paragraph-order": base["paragraph-order"].flatMap((id) => [id, ...(overleaf.get(id) ?? [])]),
  };
}
