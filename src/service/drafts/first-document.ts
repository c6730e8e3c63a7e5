/*
 * Builds the complete document of a new script, with its other lists and outline empty. The
 * flavour decides on the template and the first paragraphs, and a lesson can supply these instead.
 */
import { dict, dictById, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document, Paragraph } from "@model/document/paragraph";
import type { FlavourId } from "@model/product/build";
import type { Line } from "./starter-scripts";

/** What a new script starts with: somewhere to write its first line, or an example for a beginner. */
export function firstDocument(flavour: FlavourId, lesson?: readonly Line[]): Document {
  const isDocument = flavour === "plumetta";
  const example = lesson?.map(([kind, t]) => newParagraph(kind, { content: { t } }));
  // The lesson counts only outside this flavour; without one, a single scene paragraph is made.
  const paragraphs: readonly Paragraph[] = isDocument
    ? [newParagraph(":title"), newParagraph(":general")]
    : (example ?? [newParagraph(":scene")]);
  // The dictionary and the order come from the same list, so every id in the order has its
  // paragraph.
  return {
    paragraphs: dictById(paragraphs),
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
