import { type Dict, indexOfId } from "@model/data";
import { type HoldsDocument, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

export type Translation = { readonly id: string; readonly label?: string; readonly "created-at"?: Date };

declare module "@model/document/paragraph" {
  interface Document {
    readonly translations?: Dict<string, Translation | null>;
  }
}

/** Where a paragraph keeps its text in a translation. */
export const translationField = (id: string) => [":translations", id] as const;

/** Two speeches side by side and pictures show on the original's side only. */
export const isTranslatable = ({ kind }: Paragraph): boolean =>
  ![":dual", ":image", ":video", ":citation"].includes(kind);

/** From the heading up to the next one. */
export function sceneParagraphs(state: HoldsDocument, sceneId: ParagraphId): readonly Paragraph[] {
  const order = orderIds(state);
  const start = indexOfId(order, sceneId);
  const found: Paragraph[] = [];
  for (let index = start; index >= 0 && index < order.length; index++) {
    const paragraph = paragraphById(state, order[index]);
    if (index > start && paragraph?.kind === ":scene") break;
    if (paragraph) found.push(paragraph);
  }
  return found;
}
