import type { FlavourId } from "../../core/build";
import { dict, setOf } from "../../data";
import { newParagraph } from "../../document/new-paragraph";
import type { Document, Paragraph } from "../../document/paragraph";

/** What a new script starts with: somewhere to write its first line. */
export function firstDocument(flavour: FlavourId): Document {
  const isDocument = flavour === "plumetta";
  const paragraphs: readonly Paragraph[] = isDocument
    ? [newParagraph(":title"), newParagraph(":general")]
    : [newParagraph(":scene")];
  return {
    paragraphs: dict(paragraphs.map((paragraph) => [paragraph.id, paragraph] as const)),
    "paragraph-order": paragraphs.map(({ id }) => id),
    notes: [],
    stash: [],
    footnotes: [],
    outline: { beats: [], plots: [], characters: [], locations: [], storylines: [], acts: [] },
    cards: setOf(),
    format: { template: isDocument ? ":general" : ":feature" },
    "custom-elements": dict(),
  };
}
