import type { Keyword } from "@model/data";
import { headingKinds, listKinds } from "@model/document/element-kinds";
import { imagePrintSize } from "@model/document/lines/image-size";
import { newParagraph } from "@model/document/new-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import { OMITTED } from "@model/document/screenplay/scene-heading";
import { parseNumberText } from "@model/document/screenplay/scene-number";
import { isForeignTransition } from "@model/document/script-words";
import { narrowed, trimmedStart } from "@model/document/text-patterns";
import { firstWord } from "./import/joined-lines";
import { withoutNumber } from "./import/scene-numbers";
import { markdownToRichText, readDescription } from "./markdown-inline";
import { hasScenePrefix, isHeadingInCapitals, looksInCapitals } from "./screenplay-lines";

/** A picture names its source until it has been stored. */
export type ReadParagraph = Paragraph & { readonly "__image-src"?: string };

type Previous = Keyword | undefined;

/** An escaped sign at the end of a line is text. */
export const CENTRED = /^>(.*)(?<!\\)<$/;
const SECOND_CUE = / *(?<!\\)\^$/;

const CHECKBOX = /^[-*] +\[([ x]?)\](?: +|$)/;

const kindsByPrefix = new Map<string, Keyword>([
  ["#", ":heading-1"],
  ["##", ":heading-2"],
  ["###", ":heading-3"],
  ["####", ":heading-4"],
  ["*", ":list"],
  ["-", ":list"],
  [">", ":quote"],
]);

function prefixKind(line: string): Keyword | undefined {
  // A row of stars parts scenes.
  if (/^[-*]( ?[-*]){2,}$/.test(line)) return undefined;
  if (CHECKBOX.test(line)) return ":list-check";
  const word = line.split(" ")[0]!;
  return /^\d+[.)]$/.test(word) ? ":list-numbered" : kindsByPrefix.get(word);
}

type Neighbours = {
  readonly isLastBlank: boolean;
  readonly isNextBlank: boolean;
  /** Empty lines part the paragraphs of this text. */
  readonly hasGaps: boolean;
  readonly above: string;
};

/** Speeches are narrow, but none is broken before this. */
const LEAST_SPEECH = 25;

/** Whether a speech goes on without an empty line to tell. Action never says "I", nor begins where there was room. */
const isTorn = (above: string, line: string): boolean =>
  /^\p{Ll}/u.test(line) ||
  (above.length + firstWord(line).length >= LEAST_SPEECH &&
    (/[\p{L}\p{N},]$/u.test(above) || /^I\b/.test(line)));

function screenplayKind(
  previous: Previous,
  line: string,
  { isLastBlank, isNextBlank, hasGaps, above }: Neighbours,
): Keyword | undefined {
  const lower = line.toLowerCase();
  const isSpoken =
    (previous === ":parens" || previous === ":character") && (hasGaps || !isHeadingInCapitals(line));
  if (line.startsWith("!!") && !isSpoken) return ":shot";
  if (lower === "fade in:" || (line.startsWith("!") && !isSpoken)) return ":action";
  if (line.startsWith("@")) return ":character";
  const isForcedTransition = line.startsWith(">") && !CENTRED.test(line);
  if (
    lower === "fade to black." ||
    lower === "fade out." ||
    (line.endsWith(" TO:") && line === line.toUpperCase()) ||
    (isForeignTransition(line) && looksInCapitals(line)) ||
    isForcedTransition
  )
    return ":transition";
  if (!isSpoken && (hasScenePrefix(line) || line === OMITTED || /^\.[^.]/.test(line))) return ":scene";
  if (!isSpoken && looksInCapitals(line)) return isNextBlank ? ":shot" : ":character";
  if ((previous === ":dialogue" || previous === ":character") && line.startsWith("(")) return ":parens";
  // Word processors copy a script without them: what follows a speech there is action.
  const isSameText = hasGaps ? !isLastBlank : isTorn(above, line);
  const goesOn = previous === ":dialogue" && isSameText && !line.startsWith("!");
  return isSpoken || goesOn ? ":dialogue" : undefined;
}

function documentParagraph(line: string, level: number): Paragraph {
  const kind = prefixKind(line);
  if (!kind) return newParagraph(":general", { content: markdownToRichText(line) });
  const box = CHECKBOX.exec(line);
  const text = (box ? line.slice(box[0].length) : line.replace(/^\S+/, "")).trim();
  return newParagraph(kind, {
    content: markdownToRichText(headingKinds.has(kind) ? text.replace(/^\*\*([^*]*)\*\*$/, "$1") : text),
    ...(listKinds.has(kind) && { "indent-level": level }),
    ...(box?.[1] === "x" && { "checked?": true }),
  });
}

function screenplayParagraph(kind: Keyword, line: string): Paragraph {
  const numbered = kind === ":scene" ? /\s*#([^#\s]*[^#\s\\])#$/.exec(line) : null;
  const number = numbered && parseNumberText(numbered[1]!);
  const rest = line.slice(0, numbered?.index);
  const centred = CENTRED.exec(rest)?.[1]?.trim();
  // In a speech these signs are text.
  const text = kind === ":dialogue" ? rest : rest.replace(/^(!!?|[>@]|\.(?=[^.])) */, "");
  const bare = centred ?? (kind === ":character" ? text.replace(SECOND_CUE, "") : text);
  const content = markdownToRichText(bare);
  const isTypedNumber = kind === ":scene" && !number && !/^(?:\.|\d+\.\d)/.test(line);
  return newParagraph(kind, {
    ...(isTypedNumber ? withoutNumber(content) : { content }),
    ...(number && !number["invalid?"] && { "scene-number": number }),
    ...(centred !== undefined && { format: { align: ":center" } }),
  });
}

/** The description may hold brackets in pairs, and escaped ones. Where the next picture begins this one has ended. */
export const IMAGE =
  /(?<!\\)!\[((?:\\.|!?\[[^[\]]*\]|(?!!\[)[^\]\\])*)\]\(((?:(?!!\[)[^)])*)\)(?:\{([^}]*)\})?/;
const PX_PER_INCH = 72;

export function imageParagraph(
  description: string,
  source: string,
  pixels?: readonly [number, number],
): ReadParagraph {
  return {
    ...newParagraph(":image", { content: { t: description.trim() } }),
    ...(!source.startsWith("data:") && { "__image-src": source }),
    ...(pixels?.every((side) => side > 0) && { "dims-px": pixels, "dims-printed": imagePrintSize(pixels) }),
  };
}

/** What converters write behind a picture: `width="2in" height="1in"`. */
export function pixelsIn(attributes: string): readonly [number, number] {
  const side = (name: string) =>
    PX_PER_INCH * Number(new RegExp(`${name}="([\\d.]+)in"`).exec(attributes)?.[1]);
  return [side("width"), side("height")];
}

export function markdownImage([
  ,
  description = "",
  source = "",
  attributes = "",
]: RegExpExecArray): ReadParagraph {
  return imageParagraph(readDescription(description), source, pixelsIn(attributes));
}

const indentLevel = (line: string): number => Math.round((/^\s*(?=[-*\d])/.exec(line)?.[0].length ?? 0) / 4);

/** A few empty lines, such as those of a title page, say nothing of a script whose headings have none above them. */
function arePartedByGaps(lines: readonly string[]): boolean {
  const above = lines.flatMap((line, index) =>
    index > 0 && isHeadingInCapitals(line) ? [lines[index - 1]] : [],
  );
  return lines.includes("") && above.filter((line) => line !== "").length * 2 <= above.length;
}

/** Reads Markdown when plain text is the default kind, else the text form of screenplays. */
export function markdownToParagraphs(text: string, defaultKind: Keyword): readonly ReadParagraph[] {
  const raw = text.split(/\r?\n/);
  const lines = raw.map((line) => trimmedStart(narrowed(line.replaceAll("\0", ""))).trimEnd());
  const hasGaps = arePartedByGaps(lines.slice(lines.findIndex(Boolean), lines.findLastIndex(Boolean) + 1));
  const paragraphs: ReadParagraph[] = [];
  let previous: Previous;
  const add = (paragraph: ReadParagraph) => {
    const format = { ...paragraph.format, "page-break?": true };
    paragraphs.push(previous === ":page-break" ? { ...paragraph, format } : paragraph);
    previous = paragraph.kind;
  };
  for (let index = 0; index < lines.length; index++) {
    const image = IMAGE.exec(lines[index]!);
    if (image) add(markdownImage(image));
    const line = trimmedStart(lines[index]!.replace(IMAGE, "")).trimEnd();
    if (line === "===") previous = ":page-break";
    if (line === "" || line === "===") continue;
    if (defaultKind === ":general") {
      add(documentParagraph(line, indentLevel(raw[index]!)));
      continue;
    }
    const next = lines[index + 1];
    const above = lines[index - 1] ?? "";
    const neighbours = { isLastBlank: !above, isNextBlank: !next, hasGaps, above };
    const paragraph = screenplayParagraph(screenplayKind(previous, line, neighbours) ?? defaultKind, line);
    const [cue, speech] = paragraphs.slice(-2);
    const isSecondCue = paragraph.kind === ":character" && SECOND_CUE.test(line) && !lines[index + 2];
    if (!isSecondCue || cue?.kind !== ":character" || speech?.kind !== ":dialogue") {
      add(paragraph);
      continue;
    }
    const right = { "right-character": paragraph.content, "right-content": markdownToRichText(next ?? "") };
    paragraphs.splice(-2, 2, {
      ...newParagraph(":dual"),
      character: cue.content,
      content: speech.content,
      ...right,
    });
    previous = ":dual";
    index += 2;
  }
  return paragraphs;
}
