import { dict, entries, keys, lookup } from "@model/data";
import { derivedId, newParagraph } from "../new-paragraph";
import type { Paragraph } from "../paragraph";
import { characterParts } from "../paragraph-parts";
import { fieldValue } from "../paragraph-text";
import {
  emptyRichText,
  joinAllRichTexts,
  joinRichTexts,
  type ParagraphId,
  type RichText,
  splitRichText,
} from "../rich-text";

declare module "../paragraph" {
  interface Paragraph {
    /** The paragraphs that a dual dialogue was made of, for each of its texts. */
    readonly "speech-ids"?: readonly (readonly ParagraphId[])[];
  }
}

/** The texts of a dual dialogue in the order in which they are read. */
export const dualFields = [":character", ":content", ":right-character", ":right-content"] as const;

/** The same for everybody, so that two who make a dual dialogue of a speech at once make one. */
const dualIdFor = (cue: ParagraphId): ParagraphId => derivedId(cue, ":dual");

export const isDialoguePart = ({ kind }: Pick<Paragraph, "kind">): boolean =>
  kind === ":parens" || kind === ":dialogue";

/** Where versions of a whole speech belong: to its words, rather than to its cue or a parenthetical. */
export const spokenOf = (speech: readonly Paragraph[]): Paragraph | undefined =>
  speech.find(({ kind }) => kind === ":dialogue") ?? speech.find(isDialoguePart) ?? speech[0];

const PARENTHETICAL_INDENT: RichText = { t: "    " };

/** A speech as one text: a line for each part, parentheticals set in. */
export const joinDialogueContent = (paragraphs: readonly Paragraph[]): RichText =>
  joinAllRichTexts(
    "\n",
    paragraphs.map(({ kind, content = emptyRichText }) =>
      kind === ":parens" ? joinRichTexts(PARENTHETICAL_INDENT, content) : content,
    ),
  );

/** A line for each paragraph. A dual dialogue shows none of them, but keeps them for its speeches. */
function joinedTranslations(paragraphs: readonly Paragraph[]): readonly (readonly [string, RichText])[] {
  const ids = new Set(paragraphs.flatMap(({ translations }) => [...keys(translations)]));
  return Array.from(ids, (id) => {
    const texts = paragraphs.map(({ translations }) => lookup(translations, id) ?? emptyRichText);
    return [id, joinAllRichTexts("\n", texts)] as const;
  }).filter(([, { t }]) => t.trim());
}

/**
 * Puts a speech, and the one right after it, side by side. The paragraphs begin with the first cue; the result
 * names those that the new one replaces, and is nothing without a cue to begin with.
 */
export function makeDualDialogue(
  paragraphs: readonly Paragraph[],
): readonly [dual: Paragraph, replaced: readonly Paragraph[]] | undefined {
  const [cue] = paragraphs;
  if (cue?.kind !== ":character") return undefined;
  const speechFrom = (start: number) => {
    const end = paragraphs.findIndex((paragraph, index) => index >= start && !isDialoguePart(paragraph));
    return paragraphs.slice(start, end < 0 ? undefined : end);
  };
  const left = speechFrom(1);
  const next = paragraphs[1 + left.length];
  const rightCue = left.length > 0 && next?.kind === ":character" ? next : undefined;
  const right = rightCue ? speechFrom(2 + left.length) : [];
  const idsOf = (part: readonly Paragraph[]) => part.map(({ id }) => id);
  const replaced = [cue, ...left, ...(rightCue ? [rightCue, ...right] : [])];
  const translations = joinedTranslations(replaced);
  const dual = newParagraph(":dual", {
    "force-id": dualIdFor(cue.id),
    "speech-ids": [[cue.id], idsOf(left), rightCue ? [rightCue.id] : [], idsOf(right)],
    character: cue.content ?? emptyRichText,
    content: joinDialogueContent(left),
    "right-character": rightCue?.content ?? emptyRichText,
    "right-content": joinDialogueContent(right),
    ...(translations.length > 0 && { translations: dict(translations) }),
  });
  return [dual, replaced];
}

/** The lines of a field with their marks, each with the text of its indent apart. */
function linesOf(value: RichText = emptyRichText): readonly (readonly [indent: string, line: RichText])[] {
  let start = 0;
  return value.t.split(/(?<=\r\n|\r(?!\n)|\n)/).map((whole) => {
    const line = whole.replace(/[\r\n]+$/, "");
    const indent = line.slice(0, line.length - line.trimStart().length);
    const [upToEnd] = splitRichText(value, start + line.length);
    const [, text] = splitRichText(upToEnd, start + indent.length);
    start += whole.length;
    return [indent, text];
  });
}

/** The two speeches one after the other again, a paragraph for each line. What they were made of keeps its id. */
export function breakDualDialogue(dual: Paragraph): readonly Paragraph[] {
  const known = dual["speech-ids"] ?? [];
  // A copy is made of nothing that is known.
  const isOriginal = known[0]?.[0] !== undefined && dual.id === dualIdFor(known[0][0]);
  // The same cue may have been in another dual dialogue before, whose new lines are others.
  const idFor = (part: number, line: number) => derivedId(dual.id, part, line, ...known.flat());
  const translated = Array.from(entries(dual.translations), ([id, text]) => [id, linesOf(text)] as const);
  const speeches = dualFields.flatMap((field, part) =>
    linesOf(fieldValue(dual, field)).map(([indent, content], line) => {
      const isParens = indent === PARENTHETICAL_INDENT.t && content.t.startsWith("(");
      const kind = part % 2 === 0 ? ":character" : isParens ? ":parens" : ":dialogue";
      const id = (isOriginal && known[part]?.[line]) || idFor(part, line);
      return newParagraph(kind, { content, "force-id": id });
    }),
  );
  return speeches.map((paragraph, k) => {
    const translations = translated.flatMap(([id, lines]) =>
      lines[k]?.[1].t ? [[id, lines[k][1]] as const] : [],
    );
    return translations.length > 0 ? { ...paragraph, translations: dict(translations) } : paragraph;
  });
}

type DualSpeech = {
  /** In lower case, as the analysis keeps names. */
  readonly name: string;
  /** The spoken lines, without the parentheticals. */
  readonly spoken: readonly string[];
};

/** Who speaks in a dual dialogue, left before right; a side without a cue is left out. */
export function dualSpeeches(dual: Paragraph): readonly DualSpeech[] {
  const sides = [
    [dual.character, dual.content],
    [dual["right-character"], dual["right-content"]],
  ] as const;
  return sides.flatMap(([cue, speech]) => {
    const name = characterParts(cue?.t ?? "")["character/name"];
    const lines = (speech?.t ?? "").split("\n");
    const spoken = lines.filter((line) => line !== "" && !line.startsWith(`${PARENTHETICAL_INDENT.t}(`));
    return name ? [{ name, spoken }] : [];
  });
}
