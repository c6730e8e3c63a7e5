import { type Dict, lookup, mapValues } from "@model/data";
import type { HoldsDocument, Paragraph } from "@model/document/paragraph";
import { footnoteIds } from "@model/document/paragraph-text";
import { insertText } from "@model/document/rich-text";
import { breakDualDialogue, makeDualDialogue } from "@model/document/screenplay/dual-dialogue";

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

type TranslationId = string | null | undefined;

/** Its lines have kept the translations that they had before. */
function translatedDual(dual: Paragraph, id: TranslationId): Paragraph {
  const lines = breakDualDialogue(dual).map((line) => translated(line, id));
  const [made] = makeDualDialogue(lines) ?? [dual];
  const { character, content, "right-character": rightCharacter, "right-content": rightContent } = made;
  return { ...dual, character, content, "right-character": rightCharacter, "right-content": rightContent };
}

/** What isn't translated yet stays as it is. Footnotes are marked in the original only, so they follow the text. */
export function translated(paragraph: Paragraph, id: TranslationId): Paragraph {
  if (id && paragraph.kind === ":dual" && paragraph.translations) return translatedDual(paragraph, id);
  const text = id && isTranslatable(paragraph) ? lookup(paragraph.translations, id) : undefined;
  const end = text?.t.trimEnd().length;
  if (!text || !end) return paragraph;
  const own = footnoteIds([{ content: text }]);
  const content = footnoteIds([paragraph])
    .filter((footnote) => !own.includes(footnote))
    .reduce((value, footnote, index) => insertText(value, end + index, "*", { footnote }), text);
  return { ...paragraph, content };
}

/** The whole document in the translation, for paper and files. */
export const inTranslation = <State extends HoldsDocument>(state: State, id: TranslationId): State =>
  id && state.document
    ? {
        ...state,
        document: {
          ...state.document,
          paragraphs: mapValues(state.document.paragraphs, (each) => translated(each, id)),
        },
      }
    : state;
