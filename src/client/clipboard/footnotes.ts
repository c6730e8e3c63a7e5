// Text takes its footnotes along into another document.

import { event, handle } from "@client/core/loop/events";
import { isDocumentFlavour, openDraftId } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { encode, equal, getIn, isRecord, isUuid, newId } from "@model/data";
import { footnoteCitation } from "@model/document/citations/citations";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder, type OrderPath, type Paragraph, paragraphById } from "@model/document/paragraph";
import { footnoteIds } from "@model/document/paragraph-text";
import {
  emptyRichText,
  markSegments,
  type ParagraphId,
  type RichText,
  splitRichText,
} from "@model/document/rich-text";
import type { ReadParagraph } from "@model/files/markdown-reader";
import {
  carriedFootnotes,
  footnotesIn,
  footnoteWithIdOps,
  orphanedFootnoteIds,
  plainWork,
  shortCitation,
} from "@model/notes/footnotes";
import { applyTextChange } from "@model/operations/text/text-change";
import type { Operations } from "@model/outline/beat-ops";
import { checkedParagraphs } from "./checked-paragraphs";
import { escaped } from "./html-writer";

declare module "@client/core/loop/events" {
  interface Events {
    /** Adds those that the document lacks. They are as the clipboard had them, unchecked. */
    ":clipboard/bring-footnotes": { readonly footnotes: unknown };
  }
}

export const FOOTNOTES_TYPE = "kestrane/footnotes";

/** For other applications, in place of a footnote's marker. */
function citationText(state: State, id: ParagraphId): string {
  const citation = footnoteCitation(state, id, state.document?.format?.citations?.style);
  return citation ? ` ${citation.t}` : "";
}

/** The text of a field as its editor has written it, where other applications get the citations. */
export const MARKED_TEXT_TYPE = "kestrane/text";

/** A field's editor writes markers, which say nothing to other applications. */
export function writeShownText(state: State, selected: RichText, isUpper: boolean, data: DataTransfer): void {
  const ids = footnoteIds([{ content: selected }]);
  const text = markSegments((words, marks) => {
    if (marks.footnote) return citationText(state, marks.footnote);
    return isUpper || marks["upper-case"] ? words.toUpperCase() : words;
  }, selected).join("");
  if (text !== selected.t && data.getData("text/plain") === selected.t) {
    data.setData(MARKED_TEXT_TYPE, selected.t);
    data.setData("text/plain", text);
  }
  // Our own editors look at the element alone.
  let html = data.getData("text/html");
  for (const id of ids)
    html = html.replaceAll(`"${id}"></span>`, () => `"${id}">${escaped(citationText(state, id))}</span>`);
  data.setData("text/html", html);
}

/** What goes onto the clipboard beside a text. */
export function footnoteContents(
  state: State,
  paragraphs: readonly Paragraph[],
): Readonly<Record<string, string>> {
  const footnotes = footnotesIn(state, paragraphs);
  if (footnotes.length === 0) return {};
  return { [FOOTNOTES_TYPE]: encode(footnotes.map((each) => ({ ...each, "draft-id": openDraftId(state) }))) };
}

const textIn = (value: unknown): RichText => ({
  t: isRecord(value) && typeof value["t"] === "string" ? value["t"].replace(/\s/g, " ").slice(0, 1000) : "",
});

function checkedReference(value: unknown): Partial<Paragraph>[] {
  if (!isRecord(value)) return [];
  const { "reference-id": id, prefix, locator, suffix, work, kind } = value;
  const csljson = plainWork(work);
  if (shortCitation(csljson) === undefined) return [];
  return [
    {
      "reference-id": typeof id === "string" ? id.slice(0, 100) : "",
      "reference/kind": kind === ":zotero" ? kind : ":webpage",
      ...(kind === ":zotero" ? { "zotero-item": { csljson } } : { metadata: { csljson } }),
      prefix: textIn(prefix),
      locator: textIn(locator),
      suffix: textIn(suffix),
    },
  ];
}

const REFERENCE = /(?<!^)\[\^[^\]\s]+\]/g;

/** Those of Markdown, whose texts stand among the paragraphs. They come last. */
export function markdownFootnotes(paragraphs: readonly ReadParagraph[]): readonly ReadParagraph[] {
  const referred = new Set(paragraphs.flatMap(({ content }) => content?.t.match(REFERENCE) ?? []));
  const footnotes = new Map<string, ReadParagraph>();
  const text = paragraphs.filter(({ content = emptyRichText }) => {
    const [start = "", sign = ""] = /^(\[\^[^\]\s]+\]): */.exec(content.t) ?? [];
    if (!referred.has(sign)) return true;
    footnotes.set(sign, newParagraph(":footnote", { content: splitRichText(content, start.length)[1] }));
    return false;
  });
  const withMarkers = ({ content = emptyRichText, ...paragraph }: ReadParagraph): ReadParagraph => ({
    ...paragraph,
    content: [...content.t.matchAll(REFERENCE)].reverse().reduce((value, { 0: d, index: p }) => {
      const footnote = footnotes.get(d)?.id;
      const marker = [
        { p, d },
        { p, i: "*", m: { footnote } },
      ];
      return footnote ? applyTextChange(value, marker) : value;
    }, content),
  });
  return footnotes.size > 0 ? [...text.map(withMarkers), ...footnotes.values()] : paragraphs;
}

export const takesFootnotes = (state: State, path: OrderPath): boolean =>
  isDocumentFlavour(state) && equal(path, mainOrder);

type NewIds = ReadonlyMap<string, ParagraphId>;

/** What it says and cites, whatever marks it has. */
const saying = (footnote: unknown): string =>
  encode([getIn(footnote, [":content", ":t"]), getIn(footnote, [":references"])]);

/**
 * Copied text has footnotes of its own, or writing in one would change the other. Those that no text here refers to
 * keep their ids: they were cut, with what was written in them since, or come from another document, where a merge finds
 * them again. One that says something else there, as in a copy of this document, is another footnote.
 */
export function newFootnoteIds(state: State, path: OrderPath, given: unknown): NewIds {
  if (!equal(path, mainOrder) || !Array.isArray(given)) return new Map();
  const known = given.flatMap((footnote) => {
    const id = isRecord(footnote) && footnote["id"];
    return isUuid(id) && paragraphById(state, id) ? [footnote] : [];
  });
  const orphans = known.length > 0 ? carriedFootnotes(state, orphanedFootnoteIds(state)) : [];
  const orphansById = new Map(orphans.map((orphan) => [orphan.id, orphan]));
  const isSame = (footnote: (typeof known)[number]): boolean => {
    const orphan = orphansById.get(footnote.id);
    const isFromHere = footnote["draft-id"] === openDraftId(state);
    return orphan !== undefined && (isFromHere || saying(orphan) === saying(footnote));
  };
  return new Map(known.flatMap((each) => (isSame(each) ? [] : [[each.id, newId()]])));
}

/** Copies of paragraphs, footnotes or a piece of an editor's text, with the new ids wherever the old ones stood. */
export function withNewIds(value: unknown, ids: NewIds): unknown {
  if (ids.size === 0) return value;
  if (typeof value === "string") return ids.get(value) ?? value;
  if (Array.isArray(value)) return value.map((each) => withNewIds(each, ids));
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, each]) => [key, withNewIds(each, ids)]));
}

/** Also for a note or the stash, from where they may come back into the text. */
export function missingFootnoteOps(state: State, given: unknown): Operations {
  if (!isDocumentFlavour(state) || !Array.isArray(given)) return [];
  return given.filter(isRecord).flatMap(({ id, content, references }) => {
    if (!isUuid(id) || paragraphById(state, id)) return [];
    const [checked] = checkedParagraphs(state, [{ kind: ":footnote", content }]);
    const works = Array.isArray(references) ? references.flatMap(checkedReference) : [];
    return footnoteWithIdOps(id, works, checked?.content ?? emptyRichText);
  });
}

/** Undoing the paste takes away what it has brought. */
export const joiningNext = setAt([":edit", ":history", ":joins-next?"], true);

handle(":clipboard/bring-footnotes", ({ state }, { footnotes }) => {
  const operations = missingFootnoteOps(state, footnotes);
  return { "document-ops": operations, "apply-ops": operations.length > 0 ? [joiningNext] : [] };
});

export const bringFootnotes = (footnotes: unknown) => event(":clipboard/bring-footnotes", { footnotes });
