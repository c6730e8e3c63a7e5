// A quotation in a note keeps its words in paragraphs of its own. On the clipboard it has them with it.
import { isDocumentFlavour } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { equal, isRecord, type Keyword } from "@model/data";
import { citationItem, citationReference } from "@model/document/citations/citations";
import { containerKind } from "@model/document/containers";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, mainOrder, type OrderPath, type Paragraph } from "@model/document/paragraph";
import type { RichText } from "@model/document/rich-text";
import { citedWork, locatorOf, plainWork, webpageReference } from "@model/notes/footnotes";
import { bodyOf, emptyLine } from "@model/notes/note-ops";
import { citedQuote, quotationOf } from "@model/notes/quotations";
import { insertOp, type Operations } from "@model/outline/beat-ops";

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** The words of a quotation, on the clipboard only. */
    readonly quoted?: readonly RichText[];
  }
}

export const withQuotedWords = (state: State, paragraph: Paragraph): Paragraph =>
  paragraph.kind === ":citation"
    ? { ...paragraph, quoted: bodyOf(state, paragraph.id).flatMap(({ content }) => content ?? []) }
    : paragraph;

const isPage = (page: unknown) => typeof page === "number" || (typeof page === "string" && page.length < 20);

/** What a quotation from anywhere may bring beside its words. */
export function checkedSource(value: Readonly<Record<string, unknown>>): Partial<Paragraph> {
  const { pages } = value;
  const csljson = plainWork(citedWork(value));
  return {
    ...(isRecord(csljson) && { metadata: { csljson } }),
    ...(Array.isArray(pages) && pages.length === 2 && pages.every(isPage) && { pages }),
  };
}

/** As one line for places that hold no quotations. */
export function quotationLine(paragraph: Paragraph, style?: string): string {
  const source = citationReference(citationItem(paragraph), paragraph.pages, style);
  return [quotationOf(paragraph.quoted ?? []), source].filter(Boolean).join(" ");
}

type Placed = {
  readonly paragraphs: readonly Paragraph[];
  readonly before: Operations;
  /** Fills quotations, once they are there. */
  readonly after: Operations;
};

/** A note takes a quotation as it is. In a document's text it is cited, as if it had been dragged there. */
export function placeQuotations(
  state: State,
  path: OrderPath,
  given: readonly Paragraph[],
  { plain, takesBlocks }: { readonly plain: Keyword; readonly takesBlocks: boolean },
): Placed {
  const before: Operations[number][] = [];
  const after: Operations[number][] = [];
  const paragraphs = given.map((paragraph): Paragraph => {
    const { quoted, ...citation } = paragraph;
    if (citation.kind !== ":citation") return citation;
    if (takesBlocks && containerKind(state, path) === ":note") {
      const words = (quoted ?? []).map((content) => newParagraph(":general", { content }));
      if (words.length > 0) after.push(insertOp(childOrder(citation.id), null, words));
      return { ...citation, "paragraph-order": [] };
    }
    const { id } = citation;
    if (!citation.metadata || !isDocumentFlavour(state) || !equal(path, mainOrder)) {
      const t = quotationLine(paragraph, state.document?.format?.citations?.style);
      return { ...newParagraph(plain, { content: { t } }), id };
    }
    const work = webpageReference(citation.metadata, locatorOf(citation.pages));
    const { quote, ops } = citedQuote(quotationOf(quoted ?? []), [work]);
    before.push(...ops);
    return { ...quote, id };
  });
  // The caret needs a line behind what was pasted.
  const endsWithBlock = paragraphs.at(-1)?.kind === ":citation";
  return { paragraphs: endsWithBlock ? [...paragraphs, emptyLine()] : paragraphs, before, after };
}
