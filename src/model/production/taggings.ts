import { entries, type Keyword, keywordOf, remembered, setOf } from "@model/data";
import {
  findTagByName as findTaggingByTitle,
  lowerNameKey,
  normaliseTagName as normalizeTitle,
} from "@model/document/letter-case";
import {
  type HoldsDocument,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { rereadSetName } from "@model/document/screenplay/scene-heading";
import { sceneNumberIn } from "@model/document/screenplay/scene-number";
import type { DocumentOperation } from "@model/operations/types";
import { changeFields } from "./set-fields";
import { type Tagging, type TagId, taggingsOrder } from "./types";

/** Titles are compared as names of tags are. */
export { findTaggingByTitle, normalizeTitle };

/** Words that carry the mark of a tagging. A paragraph may hold several of one tagging. */
export type TaggedRange = {
  readonly "tagging-id": ParagraphId;
  readonly "paragraph-id": ParagraphId;
  readonly field: Keyword;
  readonly offset: number;
  readonly length: number;
  readonly text: string;
};

/** Safe: the service lets a paragraph of this kind have no other shapes. */
export const asTagging = (paragraph: Paragraph | undefined): Tagging | undefined =>
  paragraph?.kind === ":production/tagging" ? (paragraph as Tagging) : undefined;

export const taggingById = (state: HoldsDocument, id: ParagraphId | null | undefined) =>
  asTagging(paragraphById(state, id));

export const documentTaggings = (state: HoldsDocument): readonly Tagging[] =>
  orderParagraphs(state, taggingsOrder).flatMap((paragraph) => asTagging(paragraph) ?? []);

export const taggingsOfTag = (state: HoldsDocument, tagId: TagId | undefined): readonly Tagging[] =>
  documentTaggings(state).filter((tagging) => tagging["tag-id"] === tagId);

export const taggingTitle = (tagging: Pick<Tagging, "content">): string => tagging.content?.t ?? "";

export const titleKey = (tagId: TagId | undefined, title: string): string =>
  `${tagId} ${normalizeTitle(title)}`;

/** The category that such a key begins with. */
export const tagIdOfKey = (key: string): TagId => key.split(" ", 1)[0]!;

/** The names in the script that were stored. Older ones tell "i" from "ı", and one apostrophe from the other. */
export const storedNames = (tagging: Tagging): readonly string[] =>
  Array.from(tagging["script-names"] ?? [], lowerNameKey);

const givenNames = (tagging: Tagging): readonly string[] => [
  titleKey(tagging["tag-id"], taggingTitle(tagging)),
  ...storedNames(tagging),
];

/** A set that was accepted with its marker or time in its name keeps its scenes. */
export const rereadNames = remembered((tagging: Tagging): readonly string[] =>
  givenNames(tagging).flatMap((key) => {
    const tagId = tagIdOfKey(key);
    const name = key.slice(tagId.length + 1);
    const reread = rereadSetName(name);
    return reread && reread !== name ? titleKey(tagId, reread) : [];
  }),
);

/** By what headings and cues find the element. A new title, another category and a merge leave it its scenes. */
export const scriptNames = (tagging: Tagging): readonly string[] => [
  ...givenNames(tagging),
  ...rereadNames(tagging),
];

/** An element from before these names were stored gets its own as it is renamed. */
export const keptNameOps = (
  state: HoldsDocument,
  operations: readonly DocumentOperation[],
): readonly DocumentOperation[] =>
  operations.flatMap(([kind, params]) => {
    const isName = kind === ":change-content" && (params.field ?? ":content") === ":content";
    const tagging = isName ? taggingById(state, params["paragraph-id"]) : undefined;
    return tagging && !tagging["script-names"]
      ? changeFields(tagging, { "script-names": setOf(scriptNames(tagging)) })
      : [];
  });

export const enabledImageIds = ({ images }: Tagging): readonly string[] =>
  [...entries(images)].filter(([, image]) => image === true || image?.["enabled?"]).map(([id]) => id);

const textFields = ["character", "content", "right-character", "right-content"] as const;
const noRanges: readonly TaggedRange[] = [];

/** Neighbours that differ only in other marks count as one range. */
export function taggedRanges(paragraph: Paragraph): readonly TaggedRange[] {
  const found: TaggedRange[] = [];
  for (const name of textFields) {
    const value = paragraph[name];
    if (!value?.ms) continue;
    const field = keywordOf(name);
    for (const { start, end, marks } of value.ms) {
      const id = marks["production-tagging"];
      if (!id) continue;
      const last = found.at(-1);
      const goesOn =
        last?.["tagging-id"] === id && last.field === field && last.offset + last.length === start;
      const offset = goesOn ? found.pop()!.offset : start;
      const text = value.t.slice(offset, end);
      found.push({
        "tagging-id": id,
        "paragraph-id": paragraph.id,
        field,
        offset,
        length: end - offset,
        text,
      });
    }
  }
  return found.length > 0 ? found : noRanges;
}

/** The scene's number; without one, three signs in brackets that tell it from the others. */
export function shortSceneLabel(state: HoldsDocument, scene: Paragraph): string {
  const { id, "scene-number": number, "temp-scene-number": temporary } = scene;
  return number
    ? sceneNumberIn(state, number)
    : `[${(temporary ? sceneNumberIn(state, temporary) : id).slice(0, 3)}]`;
}
