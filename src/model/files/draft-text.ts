// What a draft holds beside its text, as sections of Markdown.

import { type ListOrders, nextListOrder } from "@model/document/list-numbers";
import { newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  type Document,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { isSourceContent } from "@model/notes/note-ops";
import { beatAndInboxOrder } from "@model/outline/outline";
import { inFlavourTerms } from "@model/product/flavour-terms";
import { fileWords } from "./export-form";
import { finishedText, withNumbers } from "./finished-text";
import { documentToMarkdown, type MarkdownOptions, paragraphsToMarkdown } from "./markdown-writer";
import {
  actHeading,
  filledSections,
  type OutlineData,
  type OutlineEntry,
  outlineData,
  wholeOutline,
} from "./outline-data";

export const SECTION_SEPARATOR = "\n\n---\n\n";

type Draft = MarkdownOptions & { readonly document: Document };

const part = (before: string, text: string | null | undefined, after: string): string =>
  text ? before + text + after : "";

/** Only between the sections stand rules, which tell them from the text when the file comes back. */
const withoutRules = (text: string | undefined): string | undefined => text?.replace(/^(?=---$)/gm, "\\");

/** The file numbers the footnotes of its text. Those of stashed lines stand below them. */
function linesIn(draft: Draft, id: ParagraphId): string {
  const { paragraphs, notes } = withNumbers(finishedText(draft, orderParagraphs(draft, childOrder(id))));
  const below = notes.map((content) => newParagraph(":general", { content }));
  return paragraphsToMarkdown(draft, [...paragraphs, ...below]);
}

function outlineSectionMarkdown(draft: Draft, name: string, items: readonly Paragraph[]): string {
  const itemText = (item: Paragraph) =>
    part("### Section ", actHeading(draft, item), "\n") +
    part("#### Sequence ", item.sequence?.name, "\n") +
    part("*", nameOfBeat(item) || item["stash-title"], "*\n") +
    part("", withoutRules(item.content?.t), "\n\n") +
    part("", linesIn(draft, item.id), "\n\n");
  return [`## ${name}\n`, ...items.map(itemText)].join("\n");
}

function entryText({ act, sequence, title, description, facts, colors }: OutlineEntry): string {
  const lines = [description, ...facts, colors.map(({ name }) => name).join(", ")].filter(Boolean);
  return (
    part(`### ${inFlavourTerms("Act")} `, act?.replace(/^act\s+/i, ""), "\n") +
    part("#### Sequence ", sequence, "\n") +
    part("*", title, "*\n") +
    part("", withoutRules(lines.join("\n")), "\n\n")
  );
}

export const outlineMarkdownSections = (data: OutlineData): string =>
  filledSections(data)
    .flatMap(([name, entries]) => [`## ${inFlavourTerms(name)}\n`, ...entries.map(entryText)])
    .join("\n");

export const outlineText = (draft: Draft): string =>
  outlineMarkdownSections(outlineData(draft, wholeOutline, true));

function section(draft: Draft, name: string, ids: readonly ParagraphId[] = []): string {
  const items = orderParagraphs(draft, null, ids);
  return items.length > 0 ? outlineSectionMarkdown(draft, name, items) : "";
}

/** What the writers noted, without the books and pages that they imported. */
export const notesText = (draft: Draft): string =>
  section(
    draft,
    "Notes",
    draft.document.notes?.filter((id) => !isSourceContent(paragraphById(draft, id))),
  );

/** All the words of a draft. */
export function deskExportText(draft: Draft, words = fileWords): string {
  const sections = [
    section(draft, "Blocks", beatAndInboxOrder(draft)),
    section(draft, "Notes", draft.document.notes),
    section(draft, "Stash", draft.document.stash),
  ];
  const text = documentToMarkdown(draft, orderParagraphs(draft), words).trimEnd();
  return text + SECTION_SEPARATOR + sections.filter(Boolean).join("\n");
}

/** The copy that is kept as a backup. */
export const documentMarkdownText = (draft: Draft): string =>
  documentToMarkdown(draft, orderParagraphs(draft)).trimEnd() +
  SECTION_SEPARATOR +
  outlineText(draft) +
  part(SECTION_SEPARATOR, section(draft, "Notes", draft.document.notes), "");

/** The items of lists begin with the same signs as in Markdown. */
function withListSigns(paragraphs: readonly Paragraph[]): readonly Paragraph[] {
  let order: number | undefined;
  let orders: ListOrders = [];
  return paragraphs.map((paragraph) => {
    [order, orders] = nextListOrder(orders, paragraph);
    const { kind, content = emptyRichText } = paragraph;
    if (order === undefined) return paragraph;
    const box = kind === ":list-check" ? `[${paragraph["checked?"] ? "x" : " "}] ` : "";
    const sign = kind === ":list-numbered" ? `${order}. ` : `- ${box}`;
    return { ...paragraph, content: { t: sign + content.t } };
  });
}

/** Cues and right columns too, which aren't a paragraph's content. */
const plainText = (paragraphs: readonly Paragraph[]): string =>
  withListSigns(paragraphs)
    .flatMap((each) => [
      ...(each.character?.t ? [each.character] : []),
      each.content,
      ...[each["right-character"], each["right-content"]].filter((value) => value?.t),
    ])
    .map((value) => value?.t ?? "")
    .join("\n\n");

/** With the footnotes and references after the text. */
export function plainTextFile(draft: Draft, given: readonly Paragraph[], words = fileWords): string {
  const text = finishedText(draft, given, draft["translation-id"]);
  const { paragraphs, notes } = withNumbers(text);
  const references = text.references.map(({ t }) => t).join("\n");
  return [plainText(paragraphs), ...notes.map(({ t }) => t), part(`${words.references}\n\n`, references, "")]
    .filter(Boolean)
    .join("\n\n");
}
