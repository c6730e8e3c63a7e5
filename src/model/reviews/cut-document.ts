// What a reviewer gets of a draft. It is built up from what is reviewed, so that a new part of documents stays out.

import { dictById, type Keyword, lookup, removeIn, setOf } from "@model/data";
import { beatLinksOf } from "@model/document/beat-links";
import { citationItem } from "@model/document/citations/citations";
import { childOrderFields } from "@model/document/orders";
import type { Document, Paragraph } from "@model/document/paragraph";
import type { Marks, ParagraphId } from "@model/document/rich-text";

type ReviewScope = {
  readonly outline?: boolean;
  /** Without them, all of the text. */
  readonly "paragraph-ids"?: readonly ParagraphId[];
};

type Ids = readonly ParagraphId[];

const idsOf = (paragraphs: readonly Paragraph[]): Ids => paragraphs.map(({ id }) => id);

const paragraphsOf = (document: Document, ids: Ids | undefined): readonly Paragraph[] =>
  (ids ?? []).flatMap((id) => lookup(document.paragraphs, id) ?? []);

/** Earlier and other wordings, and what the assistant was asked: the page shows none of them. */
const unshownFields = [":tts", ":ai-edit-sessions", ":translations", ":pattern", ":pattern-data"] as const;

const without = (paragraph: Paragraph, fields: readonly Keyword[]): Paragraph =>
  fields.reduce((cut, field) => removeIn(cut, [field]), paragraph);

const withoutChildren = (paragraph: Paragraph): Paragraph => without(paragraph, childOrderFields);

export const marksIn = (paragraphs: readonly Paragraph[]): readonly Marks[] =>
  paragraphs
    .flatMap((each) => [each.content, each["right-content"], each.title])
    .flatMap((text) => text?.ms?.map(({ marks }) => marks) ?? []);

function citedFootnotes(document: Document, citing: readonly Paragraph[]): readonly Paragraph[] {
  const cited = new Set(marksIn(citing).map(({ footnote }) => footnote));
  const ids = document.footnotes?.filter((id) => cited.has(id));
  return paragraphsOf(document, ids);
}

/** What a citation says of its source, without the source's own text. */
function citedSources(document: Document, citing: readonly Paragraph[]): readonly Paragraph[] {
  const ids = citing.flatMap((each) => each["source-id"] ?? []);
  return paragraphsOf(document, [...new Set(ids)]).map((source) => ({
    id: source.id,
    kind: source.kind,
    title: source.title,
    "zotero-item": { csljson: citationItem(source)[0]?.csljson },
  }));
}

function chosenText(document: Document, chosen: Ids | undefined): readonly Paragraph[] {
  const wanted = chosen && new Set(chosen);
  const ids = document["paragraph-order"].filter((id) => !wanted || wanted.has(id));
  return paragraphsOf(document, ids).map(({ "beat-id": _, ...paragraph }) => withoutChildren(paragraph));
}

/** The board takes its order from the paragraphs that head the beats. They go along without their words. */
const beatHeads = (document: Document): readonly Paragraph[] =>
  Array.from(beatLinksOf(document).links, ([beatId, id]) => ({
    id,
    kind: lookup(document.paragraphs, id)!.kind,
    content: { t: "" },
    "beat-id": beatId,
  }));

export function cutDocument(document: Document, scope: ReviewScope): Document {
  const text = scope.outline ? beatHeads(document) : chosenText(document, scope["paragraph-ids"]);
  const lists: NonNullable<Document["outline"]> = (scope.outline && document.outline) || {};
  const { plots = [], characters = [], locations = [], storylines = [] } = lists;
  // The Inbox isn't on the board.
  const beats = (lists.beats ?? []).filter((id) => beatLinksOf(document).links.has(id));
  const cards = paragraphsOf(document, [...beats, ...plots, ...characters, ...locations, ...storylines]);
  const shown = [...text, ...cards.map(withoutChildren)];
  const footnotes = citedFootnotes(document, shown);
  const citations = footnotes
    .flatMap((footnote) => paragraphsOf(document, footnote["paragraph-order"]))
    .map(withoutChildren);
  const sources = citedSources(document, [...shown, ...citations]);
  return {
    paragraphs: dictById(
      [...sources, ...shown, ...footnotes, ...citations].map((each) => without(each, unshownFields)),
    ),
    "paragraph-order": idsOf(text),
    notes: [],
    stash: [],
    footnotes: idsOf(footnotes),
    outline: { beats, plots, characters, locations, storylines, acts: [] },
    cards: setOf(idsOf(cards).filter((id) => document.cards?.has(id))),
    format: document.format,
    "custom-elements": document["custom-elements"],
  };
}
