import type { Dict } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";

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
