// A screenplay that was typed in a word processor.
import type { Keyword } from "@model/data";
import type { Alignment } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import type { RichText } from "@model/document/rich-text";
import type { ReadParagraph } from "../markdown-reader";
import {
  canBeName,
  hasEvenGaps,
  isFirstTransition,
  isHeadingInCapitals,
  isParenthetical,
  isPlainCapitals,
  isTransitionLine,
  looksInCapitals,
} from "../screenplay-lines";
import { type ReadFile, richTextParts, trimRichText } from "./read-file";
import { withoutNumber } from "./scene-numbers";
import { creditOf, readsAsText, readTitlePage, SENTENCE_END } from "./title-lines";

export type StyledLine = {
  readonly content: RichText;
  readonly style?: string | null | undefined;
  /** In inches. */
  readonly indent?: number;
  readonly align?: Alignment;
  readonly "starts-page?"?: boolean;
  /** Only a line break parts it from the one above. */
  readonly "further?"?: boolean;
  /** Its paragraph is a script of its own, where names stand right below other words. */
  readonly "without-gaps?"?: boolean;
  /** They follow the line. */
  readonly pictures?: readonly ReadParagraph[];
};

const kindsByStyle: readonly (readonly [RegExp, Keyword])[] = [
  [/scene|slug/i, ":scene"],
  [/character|speaker/i, ":character"],
  [/parenthe|wryl/i, ":parens"],
  [/dialog|speech/i, ":dialogue"],
  [/transition/i, ":transition"],
  [/\bshot\b/i, ":shot"],
  [/end of act|act end/i, ":end-act"],
  [/new act|start of act/i, ":start-act"],
  [/action|description/i, ":action"],
];

const ACT = /^(?:act[eo]?|akt|atto|perde) \S+$|^\S+ (?:act[eo]?|akt|atto|perde)$|^(?:teaser|cold open)$/i;

const styleKind = ({ style }: StyledLine) => kindsByStyle.find(([name]) => name.test(style ?? ""))?.[1];
const textOf = (line: StyledLine | undefined): string => line?.content.t.trim() ?? "";

/** Tabs and spaces set a line in just as well. */
function indentOf({ indent = 0, content }: StyledLine): number {
  const blanks = /^[ \t]*/.exec(content.t)![0];
  return indent + [...blanks].reduce((sum, blank) => sum + (blank === "\t" ? 0.5 : 0.1), 0);
}

export const isHeading = (line: StyledLine): boolean =>
  styleKind(line) === ":scene" || isHeadingInCapitals(textOf(line));

type Around = {
  readonly previous: Keyword | undefined;
  readonly next: StyledLine | undefined;
  /** Nothing where the file sets no line in. */
  readonly isSetIn: boolean | undefined;
};

function kindOf(line: StyledLine, { previous, next, isSetIn }: Around): Keyword {
  const text = textOf(line);
  const styled = styleKind(line);
  if (styled) return styled;
  if (isHeading(line)) return ":scene";
  if (isTransitionLine(text) || (line.align === ":right" && looksInCapitals(text))) return ":transition";
  const isName =
    looksInCapitals(text) || (isSetIn && next && canBeName(text) && indentOf(line) > indentOf(next) + 0.3);
  const isCue = textOf(next) !== "" && isName && text.length <= 45 && !isHeading(next!) && !ACT.test(text);
  const isSpoken = previous === ":character" || previous === ":parens";
  if ((isSpoken || previous === ":dialogue") && isParenthetical(text)) return ":parens";
  if (isSpoken) return ":dialogue";
  const isAboveSpeech = next && !looksInCapitals(textOf(next)) && indentOf(next) > indentOf(line) + 0.3;
  if (isCue && (isAboveSpeech || (isSetIn ?? !/[!:]$|[^)A-Z.]\.$/.test(text)))) return ":character";
  return isSetIn && previous === ":dialogue" ? ":dialogue" : ":action";
}

/** In inches. Who sets lines in by hand has their middle behind this. */
const MIDDLE = 1.2;
const isInMiddle = (line: StyledLine): boolean =>
  line.align === ":center" || indentOf(line) > MIDDLE || /^title$/i.test(line.style ?? "");

/** No title page has such a line. */
const LONG = 150;

/**
 * What stands in the middle of the first page, before the first scene, is a title page. It ends with its page, or else
 * where a gap parts it from the first sentences of the script.
 */
function titleLength(lines: readonly StyledLine[]): number {
  const start = lines.findIndex(textOf);
  const first = lines[start];
  if (!first || !isInMiddle(first)) return 0;
  // What stands above it is the title, also "Last Act".
  const hasCreditBelow = lines.slice(start + 1, start + 6).some((line) => creditOf(textOf(line)));
  const end = lines.findIndex(
    (line, index) =>
      (line["starts-page?"] && index > start) ||
      isHeading(line) ||
      styleKind(line) ||
      isFirstTransition(textOf(line)) ||
      (ACT.test(textOf(line)) && !(index === start && hasCreditBelow)),
  );
  const front = lines.slice(0, Math.max(0, end));
  if (lines[end]?.["starts-page?"] && !readsAsText(front.map(textOf)))
    return front.some((line) => textOf(line).length > LONG) ? 0 : end;
  const isBelowCredit = (index: number) =>
    creditOf(textOf(front.slice(Math.max(0, index - 3), index).findLast(textOf)))?.[1] === "";
  const sentence = front.findIndex((line, index) => {
    const [text, above] = [textOf(line), textOf(front[index - 1])];
    if (text.length > LONG) return true;
    // Below a name, but not that of the film or its writer, it is what somebody says. Or else it is longer than a name,
    // a date or an address.
    const isSpoken =
      !(hasCreditBelow && index === start + 1) &&
      looksInCapitals(above) &&
      !creditOf(above) &&
      !creditOf(text) &&
      !isBelowCredit(index - 1);
    return SENTENCE_END.test(text) && (isSpoken || (!isInMiddle(line) && text.split(/\s+/).length > 4));
  });
  if (sentence < 0) return front.length;
  // No gap parts a writer from "Written by".
  const credit = front.slice(0, sentence).findLastIndex((line) => creditOf(textOf(line)));
  const firstBelow = (gap: number) =>
    front.findLastIndex(
      (_, index) =>
        index > Math.max(start, credit + 1) &&
        index <= sentence &&
        front.slice(Math.max(0, index - gap), index).every((line) => !textOf(line)),
    );
  return [3, ...(credit < 0 ? [] : [1])].map(firstBelow).find((index) => index > 0) ?? 0;
}

/** Not everybody begins a paragraph for what is said, or for the next scene. */
function linesOf({ content, pictures = [], ...look }: StyledLine): readonly StyledLine[] {
  const parts = richTextParts(content, "\n");
  const hasNoGaps = parts.length > 1 && isWithoutGaps(parts.map(({ t }) => t));
  return parts.map((part, index) => ({
    ...look,
    content: part,
    pictures: index === parts.length - 1 ? pictures : [],
    ...(index > 0 && { "further?": true, "without-gaps?": hasNoGaps, "starts-page?": false }),
  }));
}

/** A treatment may have the headings of a word processor instead of those of a screenplay. */
const withSceneHeadings = (lines: readonly StyledLine[]): readonly StyledLine[] =>
  lines.some(isHeading)
    ? lines
    : lines.map((line) => (/^heading/i.test(line.style ?? "") ? { ...line, style: "scene" } : line));

/** Names are told by their place as well. */
function withoutGapsBelow(lines: readonly StyledLine[]): readonly StyledLine[] {
  const names = lines.filter((line) => isInMiddle(line) && isPlainCapitals(textOf(line)));
  if (!hasEvenGaps(lines.map(textOf), names.map(textOf))) return lines;
  return lines.filter((line, index) => textOf(line) || line.pictures?.length || !textOf(lines[index - 1]));
}

export function readStyledLines(given: readonly StyledLine[]): ReadFile {
  const all = withSceneHeadings(given.flatMap(linesOf));
  const front = all.slice(0, titleLength(all));
  const lines = withoutGapsBelow(all.slice(front.length));
  const indents = lines.filter(textOf).map(indentOf);
  const edge = indents.reduce((least, indent) => Math.min(least, indent), Number.POSITIVE_INFINITY) + 0.4;
  const hasIndents = indents.filter((indent) => indent > edge).length * 10 > indents.length;
  const paragraphs: ReadParagraph[] = front.flatMap((line) => line.pictures ?? []);
  let previous: Keyword | undefined;
  for (const [index, line] of lines.entries()) {
    const { pictures = [] } = line;
    if (textOf(line) === "") {
      paragraphs.push(...pictures);
      if (previous === ":dialogue") previous = undefined;
      continue;
    }
    const isSetIn = hasIndents ? indentOf(line) > edge || line.align === ":center" : undefined;
    const found = kindOf(line, { previous, next: lines[index + 1], isSetIn });
    const isClose = line["further?"] && textOf(lines[index - 1]) !== "";
    const goesOn =
      line["further?"] &&
      (found === ":action" || (found === ":character" && isClose && !line["without-gaps?"]));
    const kind = goesOn ? (previous === ":dialogue" ? previous : ":action") : found;
    const isFurther = isClose && kind === previous;
    previous = kind;
    const isCentred = kind === ":action" && line.align === ":center";
    const content = trimRichText(line.content);
    const fields = {
      ...(kind === ":scene" ? withoutNumber(content) : { content }),
      ...((isCentred || isFurther) && {
        format: { ...(isCentred && { align: line.align }), ...(isFurther && { top: 0 }) },
      }),
    };
    paragraphs.push(newParagraph(kind, fields), ...pictures);
  }
  const titleLines = front.map((line) => ({
    text: line.content.t,
    align: isInMiddle(line) ? (":center" as const) : (line.align ?? ":left"),
  }));
  return { ...(front.length > 0 && readTitlePage(titleLines)), paragraphs };
}

/** Whether what needs an empty line above it for readers of plain text mostly stands right below other words. */
export function isWithoutGaps(lines: readonly string[]): boolean {
  const parting = lines.flatMap((line, index) => {
    const [text, above] = [line.trim(), lines[index - 1]?.trim()];
    // What is shouted stands below its name in any script.
    if (above === undefined || looksInCapitals(above)) return [];
    const isParted = text !== "" && (above === "" || isHeadingInCapitals(text) || isPlainCapitals(text));
    return isParted ? [above] : [];
  });
  return (
    lines.some((line) => isHeadingInCapitals(line.trim())) &&
    parting.filter(Boolean).length * 2 > parting.length
  );
}
