import type { ScriptInfo } from "@client/core/records/script-records";
import type { StoredFormat } from "@model/document/document-format";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document, Paragraph } from "@model/document/paragraph";
import {
  emptyRichText,
  joinAllRichTexts,
  type ParagraphId,
  type RichText,
  splitRichText,
} from "@model/document/rich-text";
import { trimmedStart } from "@model/document/text-patterns";
import type { ReadParagraph } from "../markdown-reader";

export type ScriptFields = {
  readonly title?: string;
  readonly subtitle?: string;
  readonly "written-by"?: string;
};

/** Somebody's comment. The mark `comment` names by their ids, parted by blanks, those that lie on a text. */
export type ReadComment = {
  readonly id: string;
  readonly author: string;
  readonly text: string;
  /** The id of the comment that it answers. */
  readonly "reply-to"?: string;
  readonly "resolved?"?: boolean;
};

/** What a reader has found in a file. Nothing in it has been checked yet. */
export type ReadFile = {
  readonly paragraphs: readonly ReadParagraph[];
  readonly fields?: ScriptFields;
  readonly info?: ScriptInfo;
  readonly format?: StoredFormat;
  readonly "custom-elements"?: Document["custom-elements"];
  readonly beats?: readonly Paragraph[];
  readonly footnotes?: readonly Paragraph[];
  /** Scenes that were cut, by the id of the heading that keeps their number. */
  readonly omitted?: ReadonlyMap<ParagraphId, readonly Paragraph[]>;
  readonly comments?: readonly ReadComment[];
  /** Words that the file holds and doesn't print. */
  readonly unprinted?: readonly string[];
  /** Sentences in which somebody has suggested to cut or add words. They come in as if that were agreed. */
  readonly cuts?: readonly string[];
  /** How the words look, and the pictures, can't be read from such a file. */
  readonly "words-only?"?: boolean;
  /** Each row of them is a line. */
  readonly "has-tables?"?: boolean;
  /** Pictures that the file itself holds, by the source that their paragraphs name. */
  readonly pictures?: ReadonlyMap<string, Uint8Array>;
};

/** The file can't be imported. The message ends a sentence that names the file. */
export class UnreadableFile extends Error {}

/** A row of signs, or a lone "#". It stands in the middle. Two dashes stand above the name in a mail. */
export const partsScenes = (line: string): boolean => /^(?!--$)(?:#|([*~#_-])(?: *\1)+)$/.test(line);

/** What parts two scenes in prose, from a drawn line. */
export const sceneBreak = (): Paragraph =>
  newParagraph(":general", { content: { t: "* * *" }, format: { align: ":center" } });

/** Whether it is one, which other programs draw as a line again. */
export const isSceneBreak = ({ kind, content, format }: Paragraph): boolean =>
  kind === ":general" && format?.align === ":center" && content?.t === "* * *";

/**
 * Space above the paragraphs that stand below an empty line, as between scenes or stanzas. Where most do, that is only
 * how the writer parts paragraphs. Headings, lists and pictures have their own space.
 */
export function withEmptyLines<P extends Paragraph>(
  paragraphs: readonly P[],
  below: ReadonlySet<Paragraph["id"]>,
): readonly P[] {
  const isText = (each: P | undefined) => each?.kind === ":general";
  const further = paragraphs.filter((each, index) => isText(each) && isText(paragraphs[index - 1]));
  const spaced = new Set(further.filter(({ id }) => below.has(id)));
  if (spaced.size * 2 > further.length) return paragraphs;
  return paragraphs.map((each) =>
    spaced.has(each) ? { ...each, format: { ...each.format, top: 2 } } : each,
  );
}

/** The same for two ways to write one title, as in the name of a file. */
export const comparableTitle = (title: string): string =>
  title
    .normalize("NFC")
    .toLowerCase()
    .replace(/[\s_]+/g, "");

export const sliceRichText = (value: RichText, start: number, end: number): RichText =>
  splitRichText(splitRichText(value, end)[0], start)[1];

export const trimRichText = (value: RichText): RichText =>
  sliceRichText(value, value.t.length - trimmedStart(value.t).length, value.t.trimEnd().length);

const captioned = new WeakSet<object>();

/** A picture with the words below it. It takes one line of them: others, such as its source, stay in the text. */
export function withCaption<Picture extends object, Words extends object>(
  picture: Picture,
  words: Words,
): (Picture & Words) | undefined {
  if (captioned.has(picture)) return undefined;
  const whole = { ...picture, ...words };
  captioned.add(whole);
  return whole;
}

/** The texts between the places where one sign stands. */
export function richTextParts(value: RichText, sign: string): readonly RichText[] {
  let start = 0;
  return value.t.split(sign).map(({ length }) => {
    const part = sliceRichText(value, start, start + length);
    start += length + sign.length;
    return part;
  });
}

/** A paragraph holds no line break, so each further line becomes one that follows without a space. */
export function paragraphPerLine(paragraph: Paragraph): readonly Paragraph[] {
  const { kind, content = emptyRichText, format, "indent-level": level } = paragraph;
  if (!content.t.includes("\n")) return [paragraph];
  // Each paragraph of a numbered list has a number, and the next steps would get others than they had.
  if (kind === ":list-numbered")
    return [{ ...paragraph, content: joinAllRichTexts(" ", richTextParts(content, "\n")) }];
  return richTextParts(content, "\n").map((line, index) => {
    if (index === 0) return { ...paragraph, content: line };
    const { "page-break?": _breaks, ...layout } = format ?? {};
    return newParagraph(kind, {
      content: line,
      format: { ...layout, top: 0 },
      ...(level && { "indent-level": level }),
    });
  });
}

/** Collects what isn't printed, that of each scene under its heading. */
export function unprintedWords() {
  const words: string[] = [];
  let last: string | undefined;
  return {
    words,
    add(heading: string | undefined, found: string): void {
      if (!found.trim()) return;
      if (heading && heading !== last) words.push(heading);
      last = heading;
      words.push(found);
    },
  };
}
