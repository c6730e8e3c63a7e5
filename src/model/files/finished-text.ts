// What paper and files show of a text is put together here. Whoever writes one only writes that down.
import { formatBibliography } from "@model/document/citations/bibliography";
import {
  alikeInText,
  citationItem,
  citationReference,
  footnoteCitation,
} from "@model/document/citations/citations";
import { withoutPageCuts } from "@model/document/page-cuts";
import { childOrder, type HoldsDocument, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { footnoteIds } from "@model/document/paragraph-text";
import {
  emptyRichText,
  joinAllRichTexts,
  joinRichTexts,
  layMarks,
  type Marks,
  markSegments,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";
import { inTranslation, translated } from "@model/modes/translations";
import { withShownNames } from "@model/outline/namesakes";
import { markedText } from "./markdown-inline";

const citationStyle = ({ document }: HoldsDocument) => document?.format?.citations?.style;

/** With the text that `shown` gives in place of each footnote's marker. */
const withMarkersAs = (
  paragraphs: readonly Paragraph[],
  shown: (id: ParagraphId, marks: Marks) => RichText,
): readonly Paragraph[] =>
  paragraphs.map((paragraph) => {
    if (!paragraph.content?.ms?.some(({ marks }) => marks.footnote)) return paragraph;
    const parts = markSegments(
      (text, marks) => (marks.footnote ? shown(marks.footnote, marks) : markedText(text, marks)),
      paragraph.content,
    );
    return { ...paragraph, content: joinAllRichTexts(null, parts) };
  });

/** Citations stand as words. Other footnotes keep their markers. */
export const withCitations = (state: HoldsDocument, paragraphs: readonly Paragraph[]): readonly Paragraph[] =>
  withMarkersAs(paragraphs, (id, marks) => {
    const citation = footnoteCitation(state, id, citationStyle(state));
    if (!citation) return markedText("*", marks);
    const spaced = joinRichTexts({ t: " " }, citation);
    return layMarks(spaced, [0, spaced.t.length], { ...marks, footnote: null });
  });

/** A quotation keeps its words apart from its own text, which is empty. A file has them with their source. */
export function asQuote(state: HoldsDocument, paragraph: Paragraph): Paragraph {
  if (paragraph.kind !== ":citation") return paragraph;
  const quoted = orderParagraphs(state, childOrder(paragraph.id)).map(({ content }) => content?.t);
  const source = citationReference(citationItem(paragraph), paragraph.pages, citationStyle(state));
  const t = [paragraph.content?.t, ...quoted, source].filter(Boolean).join(" ");
  return { ...paragraph, kind: ":quote", content: { t } };
}

/** The works that the footnotes cite, each once, in the order of their list. */
export function referencesOf(state: HoldsDocument, footnotes: readonly Paragraph[]): readonly RichText[] {
  const records = footnotes.flatMap((footnote) => [
    footnote,
    ...orderParagraphs(state, childOrder(footnote.id)),
  ]);
  const isReadable = (record: Paragraph) => citationReference(citationItem(record), undefined) !== "";
  const style = citationStyle(state);
  const items = records.filter(isReadable).flatMap(citationItem);
  try {
    return formatBibliography(items, style, alikeInText(state, style));
  } catch {
    return formatBibliography(items);
  }
}

type FinishedText = {
  readonly paragraphs: readonly Paragraph[];
  /** Those whose markers the text has; the first is number 1. */
  readonly notes: readonly Paragraph[];
  readonly references: readonly RichText[];
  /** The document in the same language. */
  readonly state: HoldsDocument;
};

/** The paragraphs in the language of the translation, if there is one, with their notes and references. */
export function finishedText(
  given: HoldsDocument,
  paragraphs: readonly Paragraph[],
  translationId?: string | null,
): FinishedText {
  const state = inTranslation(given, translationId);
  const own = withoutPageCuts(paragraphs.map((each) => asQuote(state, translated(each, translationId))));
  const text = withShownNames(state, own);
  const cites = ({ id }: Paragraph) => footnoteCitation(state, id, citationStyle(state)) !== undefined;
  const footnotesOf = (holders: readonly Paragraph[]) => orderParagraphs(state, null, footnoteIds(holders));
  const notes = footnotesOf(text).filter((footnote) => !cites(footnote));
  return {
    state,
    paragraphs: withCitations(state, text),
    // Older ones have citations in their own text.
    notes: withCitations(state, notes),
    references: referencesOf(state, footnotesOf([...text, ...notes]).filter(cites)),
  };
}

/** For what has no footnotes of its own: their numbers stand in brackets, in the text and before each note. */
export function withNumbers({ paragraphs, notes }: Pick<FinishedText, "paragraphs" | "notes">) {
  const numbers = new Map(notes.map(({ id }, index) => [id, `[${index + 1}]`]));
  const numberOf = (id: ParagraphId): RichText => ({ t: numbers.get(id) ?? "" });
  return {
    paragraphs: withMarkersAs(paragraphs, numberOf),
    notes: notes.map(({ id, content = emptyRichText }) => joinAllRichTexts(" ", [numberOf(id), content])),
  };
}
