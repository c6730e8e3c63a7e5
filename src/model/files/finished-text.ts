// What paper and files show of a text is put together here. Whoever writes one only writes that down.
import { entryParagraph, formatBibliography } from "@model/document/citations/bibliography";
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

/** What writers call their references, also as a numbered chapter. */
const LIST_NAME =
  /^(?:\d+\.? )?(?:references|bibliography|works cited|références|bibliographie|literatur(?:verzeichnis)?|referencias|bibliograf[ií]a)$/i;

/** The writer's own heading for the references, if nothing is written below it. */
const ownHeading = (paragraphs: readonly Paragraph[]): number =>
  paragraphs.findLastIndex(({ kind, content }, index) => {
    if (kind !== ":heading-1" || !LIST_NAME.test(content?.t.trim() ?? "")) return false;
    const next = paragraphs.find(
      (each, k) => k > index && (each.kind === ":heading-1" || each.content?.t.trim()),
    );
    return !next || next.kind === ":heading-1";
  });

type FinishedText = {
  readonly paragraphs: readonly Paragraph[];
  /** Those whose markers the text has; the first is number 1. */
  readonly notes: readonly Paragraph[];
  /** Nothing where the text has them below a heading of the writer's. */
  readonly references: readonly RichText[];
  /** The document in the same language. */
  readonly state: HoldsDocument;
};

/** The paragraphs in the language of the translation, if there is one, with their notes. Copied text has no references. */
export function finishedText(
  given: HoldsDocument,
  paragraphs: readonly Paragraph[],
  translationId?: string | null,
  hasReferences = true,
): FinishedText {
  const state = inTranslation(given, translationId);
  const own = withoutPageCuts(paragraphs.map((each) => asQuote(state, translated(each, translationId))));
  const text = withShownNames(state, own);
  const cites = ({ id }: Paragraph) => footnoteCitation(state, id, citationStyle(state)) !== undefined;
  const footnotesOf = (holders: readonly Paragraph[]) => orderParagraphs(state, null, footnoteIds(holders));
  const notes = footnotesOf(text).filter((footnote) => !cites(footnote));
  const references = hasReferences ? referencesOf(state, footnotesOf([...text, ...notes]).filter(cites)) : [];
  const shown = withCitations(state, text);
  const heading = ownHeading(shown);
  return {
    state,
    paragraphs: heading < 0 ? shown : shown.toSpliced(heading + 1, 0, ...references.map(entryParagraph)),
    // Older ones have citations in their own text.
    notes: withCitations(state, notes),
    references: heading < 0 ? references : [],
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
