import { lookup } from "@model/data";
import {
  type DocumentElementKind,
  documentElementTable,
  type headingKindOrder,
  headingLevel,
  listKinds,
  type ScreenplayElementKind,
} from "@model/document/element-kinds";
import { isFurtherLine } from "@model/document/further-lines";
import { speltParagraphs } from "@model/document/letter-case";
import { type ListOrders, nextListOrder } from "@model/document/list-numbers";
import { type HoldsDocument, type Paragraph, paragraphById } from "@model/document/paragraph";
import {
  emptyRichText,
  layMarks,
  type Marks,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";
import { isDialoguePart } from "@model/document/screenplay/dual-dialogue";
import { sceneNumberIn } from "@model/document/screenplay/scene-number";
import { trimmedStart } from "@model/document/text-patterns";
import { withShownNames } from "@model/outline/namesakes";
import { fileWords } from "./export-form";
import { asQuote, finishedText, referencesOf, withCitations } from "./finished-text";
import { isSceneBreak } from "./import/read-file";
import { FOOTNOTE_MARKER, linkAddress, richTextToMarkdown, writtenDescription } from "./inline-writer";
import {
  hasScenePrefix,
  isParenthetical,
  isPlainAction,
  isPlainCapitals,
  isPlainTransition,
} from "./screenplay-lines";

export type MarkdownOptions = HoldsDocument & {
  /** Where the script's pictures are, without the last slash. */
  readonly "image-folder"?: string;
  /** The footnotes that follow the text, in the order of their numbers. */
  readonly footnotes?: readonly ParagraphId[];
  /** The text is written in this translation. */
  readonly "translation-id"?: string | null | undefined;
};

type Neighbours = {
  readonly previous: Paragraph | undefined;
  readonly next: Paragraph | undefined;
  /** Of an item in its list, else among the paragraphs of its kind that stand together. */
  readonly number: number;
};

function footnoteText({ footnotes }: MarkdownOptions, id: ParagraphId): string {
  const number = (footnotes?.indexOf(id) ?? -1) + 1;
  return number > 0 ? `[^${number}]` : footnotes ? "" : FOOTNOTE_MARKER;
}

function inlineForm(
  options: MarkdownOptions,
  { kind, format }: Paragraph,
  value: RichText | undefined,
): string {
  const implied: Marks = {
    b: format?.["bold?"] || null,
    i: format?.["italic?"] || null,
    u: format?.["underline?"] || null,
  };
  const titleOf = (id: string) => paragraphById(options, id)?.title?.t ?? "?";
  return richTextToMarkdown(value ?? emptyRichText, implied, titleOf, {
    footnoteText: (id) => footnoteText(options, id),
    isScreenplay: !lookup(documentElementTable, kind),
  });
}

/** So that a text which only looks like a heading, a list, a rule or the definition of a link doesn't become one. */
const withoutPrefix = (inline: string): string =>
  inline
    .replace(/^(\s*)([#>]|[-+=](?=\s|$|[-=])|\[(?=(?:\\.|[^\]\\])*\]:|[ xX]?\](?: |$)))/, "$1\\$2")
    .replace(/^(\s*\d+)([.)])(?=\s|$)/, "$1\\$2");

/** Of one that could never be had, where it was to come from. */
const pictureAddress = (
  options: MarkdownOptions,
  { "image-id": id, "source-url": source }: Paragraph,
): string => (!id && source ? linkAddress(source) : `${options["image-folder"] ?? ""}/${id ?? ""}`);

function documentPiece(
  options: MarkdownOptions,
  paragraph: Paragraph,
  { previous, next, number }: Neighbours,
) {
  // Readers take a line that is set in for code.
  const inline = trimmedStart(inlineForm(options, paragraph, paragraph.content));
  const text = withoutPrefix(inline);
  const gap =
    (previous && listKinds.has(previous.kind) ? "" : "\n") + "    ".repeat(paragraph["indent-level"] ?? 0);
  const start = isFurtherLine(previous, paragraph) ? "" : "\n";
  const end = next && isFurtherLine(paragraph, next) ? "  " : "";
  const level = headingLevel(paragraph.kind);
  // Signs at the end of a heading would only close it.
  const heading = inline.replace(/(?<=\s|^)#+$/, "\\$&");
  if (level > 0) return `\n${"#".repeat(level)} ${heading}`;
  // Safe: any other kind comes to the end, where the compiler names a document's own that was forgotten.
  const kind = paragraph.kind as DocumentElementKind | ":citation";
  switch (kind) {
    case ":title":
      return inline && `\n# ${heading}`;
    case ":general":
      return isSceneBreak(paragraph) ? "\n* * *" : `${start}${text}${end}`;
    case ":video":
    case ":source/page":
    case ":research/question":
    case ":research/answer":
      return `${start}${text}${end}`;
    case ":list":
      return `${gap}- ${text}`;
    case ":list-numbered":
      return `${gap}${number}. ${text}`;
    case ":list-check":
      return `${gap}- [${paragraph["checked?"] ? "x" : " "}] ${inline}`;
    case ":quote":
      return `${start}> ${text}${end}`;
    case ":image": {
      const shown = writtenDescription(paragraph.content ?? emptyRichText, (id) => footnoteText(options, id));
      return `\n!${shown}(${pictureAddress(options, paragraph)})`;
    }
    case ":footnote":
      return referencesMarkdown(referencesOf(options, [paragraph])) || `[^${number}]: ${inline}`;
    case ":citation":
      return documentPiece(options, asQuote(options, paragraph), { previous, next: undefined, number });
    default:
      kind satisfies (typeof headingKindOrder)[number];
      return undefined;
  }
}

/** Two spaces keep an empty line inside its speech. */
const spokenLine = (line: string, isAside = false): string =>
  line.trim() === ""
    ? "  "
    : (isParenthetical(line) && !isAside) || /^(?:[>~!]|\.(?!\.))/.test(line)
      ? `\\${line}`
      : line;

const cueLine = (cue: string, isFollowed: boolean): string =>
  (isFollowed && isPlainCapitals(cue) ? "" : "@") + cue.replace(/\^$/, "\\^");

const inCapitals = (value: RichText = emptyRichText, more?: Marks): RichText =>
  layMarks(value, [0, value.t.length], { "upper-case": true, ...more });

function dualPiece(options: MarkdownOptions, dual: Paragraph): string {
  const side = (cue: RichText | undefined, speech: RichText | undefined, sign: string) => {
    const lines = inlineForm(options, dual, speech).split("\n");
    const spoken = lines.map((line) => (line.startsWith("    (") ? line : spokenLine(line)));
    return [cueLine(inlineForm(options, dual, inCapitals(cue)), true) + sign, ...spoken].join("\n");
  };
  return `${side(dual.character, dual.content, "")}\n\n${side(dual["right-character"], dual["right-content"], " ^")}`;
}

/** A backslash at its end would take the sign behind it for text. */
const enclosed = (text: string): string => text.replace(/\\$/, "\\ ");

function screenplayPiece(options: MarkdownOptions, paragraph: Paragraph, { previous, next }: Neighbours) {
  const isCentred = paragraph.format?.align === ":center";
  const centred = (text: string) => (isCentred ? `>${enclosed(text)}<` : text.replace(/<$/, "\\<"));
  const inline = inlineForm(options, paragraph, paragraph.content);
  const capitals = centred(inlineForm(options, paragraph, inCapitals(paragraph.content)));
  const newPage = paragraph.format?.["page-break?"] ? "===\n\n" : "";
  const isInSpeech = !previous || previous.kind === ":character" || isDialoguePart(previous);
  // A bare "@" says that what follows is spoken, by whoever spoke last.
  const spoken = (line: string) => (isInSpeech && !newPage ? line : `\n${newPage}@\n${line}`);
  const action = (text: string) =>
    (isPlainAction(text) || (isCentred && text !== text.toUpperCase()) ? "" : "!") +
    centred(text.replace(/^[>!]/, "\\$&"));
  // Safe: the kinds that writers have added are action, too.
  const kind = paragraph.kind as Exclude<ScreenplayElementKind, DocumentElementKind>;
  switch (kind) {
    case ":scene": {
      const number = paragraph["scene-number"];
      const heading =
        capitals.replace(/^\.|#$/g, "\\$&") + (number ? ` #${sceneNumberIn(options, number)}#` : "");
      // Numbers typed before an unforced heading are those of its scene.
      return `\n${newPage}${hasScenePrefix(capitals) && !/^\d/.test(capitals) ? "" : "."}${heading}`;
    }
    case ":character":
      // Copied by itself it is a plain name.
      return `\n${newPage}${cueLine(capitals, next ? isDialoguePart(next) : !previous)}`;
    case ":shot":
      return `\n${newPage}${isPlainCapitals(capitals) ? "" : "!!"}${capitals}`;
    case ":parens":
      return spoken(centred(spokenLine(inline, true)));
    case ":dialogue":
      return spoken(centred(spokenLine(inline)));
    case ":dual":
      return `\n${newPage}${dualPiece(options, paragraph)}`;
    case ":transition":
      return `\n${newPage}${isPlainTransition(capitals) || isCentred ? "" : "> "}${capitals}`;
    case ":start-act":
    case ":end-act": {
      // The signs around it underline it already.
      const plain = { ...paragraph, format: { ...paragraph.format, "underline?": false } };
      const act = enclosed(centred(inlineForm(options, plain, inCapitals(paragraph.content, { u: null }))));
      return `${kind === ":start-act" ? "\n===\n" : ""}\n>_${act}_<`;
    }
    default: {
      kind satisfies ":action" | ":advert";
      const right = inlineForm(options, paragraph, paragraph["right-content"]);
      const isClose = previous?.kind === ":action" && paragraph.format?.top === 0 && !newPage;
      return `${isClose ? "" : "\n"}${newPage}${action(inline)}${right && `\n${action(right)}`}`;
    }
  }
}

/** A line of a screenplay in which nothing was typed yet. Its sign would be all that is seen of it. */
const isUntyped = ({ kind, content, character, ...others }: Paragraph): boolean =>
  !lookup(documentElementTable, kind) &&
  kind !== ":citation" &&
  [content, character, others["right-character"], others["right-content"]].every((text) => !text?.t.trim());

/** A scene of which nothing is written, such as that of a new beat. Between others, its number keeps it. */
function isUnwrittenScene(paragraph: Paragraph, index: number, all: readonly Paragraph[]): boolean {
  if (paragraph.kind !== ":scene" || paragraph["scene-number"] || !isUntyped(paragraph)) return false;
  const next = all.find((other, k) => k > index && (other.kind === ":scene" || !isUntyped(other)));
  return next?.kind === ":scene";
}

/** Markdown for the kinds of documents, the text form of screenplays for theirs. */
export function paragraphsToMarkdown(options: MarkdownOptions, given: readonly Paragraph[]): string {
  const paragraphs = given
    .slice(0, given.findLastIndex((each) => !isUntyped(each)) + 1)
    .filter((...each) => !isUnwrittenScene(...each));
  let count = 0;
  let order: number | undefined;
  let orders: ListOrders = [];
  return withCitations(options, withShownNames(options, speltParagraphs(options, paragraphs)))
    .map((paragraph, index) => {
      const [previous, next] = [paragraphs[index - 1], paragraphs[index + 1]];
      count = previous?.kind === paragraph.kind ? count + 1 : 1;
      [order, orders] = nextListOrder(orders, paragraph);
      const around = { previous, next, number: order ?? count };
      return documentPiece(options, paragraph, around) ?? screenplayPiece(options, paragraph, around);
    })
    .join("\n");
}

const referencesMarkdown = (references: readonly RichText[]): string =>
  references.map((reference) => withoutPrefix(richTextToMarkdown(reference, {}, String))).join("\n\n");

/** A whole text with its footnotes and references. */
export function documentToMarkdown(
  options: MarkdownOptions & { readonly "skip-references?"?: boolean },
  given: readonly Paragraph[],
  words = fileWords,
): string {
  const { state, paragraphs, notes, references } = finishedText(
    options,
    given,
    options["translation-id"],
    !options["skip-references?"],
  );
  const numbered = { ...options, ...state, footnotes: notes.map(({ id }) => id) };
  const footnotes = notes.map((each, k) => `[^${k + 1}]: ${inlineForm(numbered, each, each.content)}`);
  // A bare "@" keeps the rest of a speech from being read as anything else.
  const start = paragraphs[0] && isDialoguePart(paragraphs[0]) ? "@\n" : "";
  const parts = [
    start + paragraphsToMarkdown(numbered, paragraphs).replace(/^\n+/, ""),
    footnotes.join("\n"),
    references.length > 0 && `# ${words.references}\n\n${referencesMarkdown(references)}`,
  ];
  return `${parts.filter(Boolean).join("\n\n")}\n`;
}
