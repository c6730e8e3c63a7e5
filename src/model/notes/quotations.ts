// A citation paragraph quotes a source: it holds copies of the quoted words and knows where they are from.
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type HoldsDocument, type Paragraph } from "@model/document/paragraph";
import {
  emptyRichText,
  joinAllRichTexts,
  joinRichTexts,
  layMarks,
  type ParagraphId,
  type RichText,
  splitRichText,
} from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { insertOp, type Operations } from "@model/outline/beat-ops";
import { newFootnoteOps } from "./footnotes";
import { appendOps, type Block, bodyOf, insertBlockOps, removeEachOps } from "./note-ops";
import type { PromptKey } from "./types";

/** Words of a source, under the id and the page of their paragraph. */
export type Passage = Pick<Paragraph, "id" | "page" | "content">;

const withoutMargins = (value: RichText = emptyRichText): RichText =>
  layMarks(value, [0, value.t.length], { highlight: null, comment: null });

/** One citation for each list of passages. */
export function citationBlock(
  source: Paragraph,
  quotations: readonly (readonly Passage[])[],
  promptKey?: PromptKey,
): Block {
  const { metadata, "zotero-item": item } = source;
  const paragraphs = quotations.map((passages) => {
    const pages = passages.flatMap(({ page }) => page ?? []);
    return newParagraph(":citation", {
      "paragraph-order": [],
      "source-content-id": source.id,
      "source-paragraph-ids": passages.map(({ id }) => id),
      ...(pages.length > 0 && { pages: [pages[0], pages.at(-1)] }),
      ...(metadata ? { metadata } : {}),
      ...(item ? { "zotero-item": item } : {}),
      ...(promptKey && { "prompt-key": promptKey }),
    });
  });
  const filling = quotations.map((passages, index) =>
    insertOp(
      childOrder(paragraphs[index]!.id),
      null,
      passages.map(({ content }) => newParagraph(":general", { content: withoutMargins(content) })),
    ),
  );
  return { paragraphs, filling };
}

export const quotationOf = (words: readonly RichText[]): string =>
  `“${words.map(({ t }) => t.replace(/“([^“”]*)”/g, "‘$1’")).join("[...] ")}”`;

export const quotationText = (state: HoldsDocument, citationId: ParagraphId): string =>
  quotationOf(bodyOf(state, citationId).map(({ content }) => content ?? emptyRichText));

/** A quotation in the text of a document: a quote with a footnote that cites the works. */
export function citedQuote(quotation: string, references: readonly Paragraph[]) {
  if (references.length === 0)
    return { quote: newParagraph(":quote", { content: { t: quotation } }), ops: [] };
  const footnote = newFootnoteOps(references);
  const marker = { t: "*", ms: [{ start: 0, end: 1, marks: { footnote: footnote.id } }] };
  const content = joinRichTexts({ t: quotation }, marker);
  return { quote: newParagraph(":quote", { content }), ops: footnote.ops };
}

/**
 * The space behind a full stop, and behind what may close the sentence: a quotation mark, the number of a note. Behind an
 * abbreviation or an initial none ends, nor in front of a number. Begins with the space, or long texts take seconds.
 */
const END = / (?<=\.[\p{Pe}\p{Pf}\p{No}"']* )(?<!(?<!\p{L})(?:al|cf|vgl|\p{Lu})\. )(?![\p{Ll}\p{Nd}(])/u;

/** May still cut behind an abbreviation. The pieces are joined again by their highlights. */
function splitSentences(value: RichText): RichText[] {
  const sentences: RichText[] = [];
  let rest = value;
  for (let end = rest.t.search(END); end >= 0; end = rest.t.search(END)) {
    const [sentence, after] = splitRichText(rest, end);
    sentences.push(sentence);
    rest = splitRichText(after, 1)[1];
  }
  return rest.t ? [...sentences, rest] : sentences;
}

const highlightOf = ({ ms }: RichText) => ms?.find(({ marks }) => marks.highlight)?.marks.highlight;

/** Every sentence with a highlight, whole. Neighbours of one colour are one passage. */
function highlightedPassages({ id, page, content = emptyRichText }: Paragraph): Passage[] {
  if (!highlightOf(content)) return [];
  const runs: RichText[] = [];
  for (const sentence of splitSentences(content)) {
    const last = runs.at(-1);
    if (last && highlightOf(sentence) && highlightOf(sentence) === highlightOf(last))
      runs[runs.length - 1] = joinAllRichTexts(" ", [last, sentence]);
    else runs.push(sentence);
  }
  return runs.filter(highlightOf).map((run) => ({ id, page, content: run }));
}

/** The quotations that earlier imports brought into a source's note. */
export const importedHighlights = (state: HoldsDocument, noteId: ParagraphId): readonly Paragraph[] =>
  bodyOf(state, noteId).filter((paragraph) => paragraph["prompt-key"] === ":highlights");

/**
 * What is quoted already stays where it stands, among the writer's thoughts about it. New quotations come at the end, or
 * in the place of one whose highlight was changed; those that are highlighted no longer go.
 */
export function importHighlightsOps(
  state: HoldsDocument,
  source: Paragraph,
  noteId: ParagraphId,
): Operations {
  const path = childOrder(noteId);
  const earlier = importedHighlights(state, noteId).map((citation) => ({
    id: citation.id,
    from: citation["source-paragraph-ids"]?.[0],
    words: bodyOf(state, citation.id)[0]?.content?.t ?? "",
  }));
  type Earlier = (typeof earlier)[number];
  const isSame = (passage: Passage, { from, words }: Earlier) =>
    passage.id === from && passage.content?.t === words;
  const passages = bodyOf(state, source.id).flatMap(highlightedPassages);
  const gone = earlier.filter((each) => !passages.some((passage) => isSame(passage, each)));
  const added = passages.filter((passage) => !earlier.some((each) => isSame(passage, each)));
  // Earlier ones may have a space too many, as in "3. 5".
  const joined = (text: string) => text.replaceAll(" ", "");
  const isPart = (text: string, whole: string) => joined(whole).includes(joined(text));
  const predecessor = ({ id, content = emptyRichText }: Passage) =>
    gone.find(
      ({ from, words }) => from === id && words && (isPart(words, content.t) || isPart(content.t, words)),
    );
  const blockOf = (quoted: readonly Passage[]) =>
    citationBlock(
      source,
      quoted.map((passage) => [passage]),
      ":highlights",
    );
  const operations = [
    ...appendOps(state, noteId, blockOf(added.filter((passage) => !predecessor(passage)))),
    ...gone.flatMap((each) =>
      insertBlockOps(path, each.id, blockOf(added.filter((passage) => predecessor(passage) === each))),
    ),
  ];
  const filled = applyDocumentOperations(state, operations);
  const isLeftEmpty = gone.length > 0 && gone.length === bodyOf(filled, noteId).length;
  return [
    ...operations,
    ...(isLeftEmpty ? [insertOp(path, gone.at(-1)?.id, [newParagraph(":general")])] : []),
    ...removeEachOps(
      filled,
      path,
      gone.map(({ id }) => id),
    ),
  ];
}

/** Letters keep their places, so that what is found in the result can be cut from the text. */
const comparable = (text: string): string =>
  text.replace(/[“”„]/g, '"').replace(/[‘’]/g, "'").replace(/\s/g, " ");

/** Where these very words stand in a source; nothing when they don't. */
export function findPassage(paragraphs: readonly Paragraph[], words: string): Passage | undefined {
  const wanted = comparable(words.replace(/\s+/g, " ").trim());
  if (wanted === "") return undefined;
  for (const { id, page, content = emptyRichText } of paragraphs) {
    const start = comparable(content.t).indexOf(wanted);
    if (start >= 0) return { id, page, content: { t: content.t.slice(start, start + wanted.length) } };
  }
  return undefined;
}
