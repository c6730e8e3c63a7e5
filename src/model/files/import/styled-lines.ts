// A screenplay that was typed in a word processor.
import type { Keyword } from "@model/data";
import type { Alignment } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import type { RichText } from "@model/document/rich-text";
import type { ReadParagraph } from "../markdown-reader";
import {
  canBeName,
  isFirstTransition,
  isHeadingInCapitals,
  isParenthetical,
  isTransitionLine,
  looksInCapitals,
} from "../screenplay-lines";
import { paragraphPerLine, type ReadFile, trimRichText } from "./read-file";
import { withoutNumber } from "./scene-numbers";
import { readTitlePage } from "./title-lines";

export type StyledLine = {
  readonly content: RichText;
  readonly style?: string | null | undefined;
  /** In inches. */
  readonly indent?: number;
  readonly align?: Alignment;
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
    looksInCapitals(text) || (isSetIn && canBeName(text) && indentOf(line) > indentOf(next!) + 0.3);
  const isCue = textOf(next) !== "" && isName && text.length <= 45 && !isHeading(next!);
  const isSpoken = previous === ":character" || previous === ":parens";
  if ((isSpoken || previous === ":dialogue") && isParenthetical(text)) return ":parens";
  if (isSpoken) return ":dialogue";
  if (isCue && (isSetIn ?? !/[!:]$|[^)A-Z.]\.$/.test(text))) return ":character";
  return isSetIn && previous === ":dialogue" ? ":dialogue" : ":action";
}

/** Centred lines before the first scene are the title page. */
function titleLength(lines: readonly StyledLine[]): number {
  const first = lines.find(textOf);
  if (first?.align !== ":center" && !/^title$/i.test(first?.style ?? "")) return 0;
  const end = lines.findIndex(
    (line) => isHeading(line) || styleKind(line) || isFirstTransition(textOf(line)),
  );
  return end < 0 || lines.slice(0, end).some((line) => textOf(line).length > 150) ? 0 : end;
}

export function readStyledLines(all: readonly StyledLine[]): ReadFile {
  const front = all.slice(0, titleLength(all));
  const lines = all.slice(front.length);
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
    previous = kindOf(line, { previous, next: lines[index + 1], isSetIn });
    const isCentred = previous === ":action" && line.align === ":center";
    const content = trimRichText(line.content);
    const fields = {
      ...(previous === ":scene" ? withoutNumber(content) : { content }),
      ...(isCentred && { format: { align: line.align } }),
    };
    paragraphs.push(...paragraphPerLine(newParagraph(previous, fields)), ...pictures);
  }
  const titleLines = front.map((line) => ({ text: line.content.t, align: line.align ?? (":left" as const) }));
  return { ...(front.length > 0 && readTitlePage(titleLines)), paragraphs };
}
