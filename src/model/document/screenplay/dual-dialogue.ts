import { type Dict, dict, entries, hashValue, lookup, put, sharedEnds, size } from "@model/data";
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
    /** What stands for the text that each of them had: so its line is found when others have come or gone. */
    readonly "speech-codes"?: Dict<ParagraphId, number>;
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

/** The name under which a dual dialogue, which shows no translation, keeps that of a paragraph of its speeches. */
export const keptName = (id: ParagraphId, translation: string): string => `${id} ${translation}`;

/** Whose translation it is, and the translation's own name. */
export const partsOfKeptName = (name: string): readonly [id: ParagraphId, translation: string] => {
  const space = name.indexOf(" ");
  return [name.slice(0, Math.max(0, space)), name.slice(space + 1)];
};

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
  const translations = replaced.flatMap(({ id, translations: own }) =>
    Array.from(entries(own), ([translation, text]) => [keptName(id, translation), text] as const),
  );
  const dual = newParagraph(":dual", {
    "force-id": dualIdFor(cue.id),
    "speech-ids": [[cue.id], idsOf(left), rightCue ? [rightCue.id] : [], idsOf(right)],
    "speech-codes": dict(replaced.map(({ id, content }) => [id, codeOf(linesOf(content)[0]![1])])),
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
  return Array.from(value.t.matchAll(/(?<=^|\n|\r(?!\n))[^\r\n]*/g), ({ 0: line, index }) => {
    const indent = line.slice(0, line.length - line.trimStart().length);
    const [upToEnd] = splitRichText(value, index + line.length);
    const [, text] = splitRichText(upToEnd, index + indent.length);
    return [indent, text];
  });
}

const codeOf = ({ t }: RichText): number => hashValue(t);

/** For each of the old lines the place where it is now, or where it was joined to the one above; -1 when it has gone. */
function placesNow(old: readonly (number | undefined)[], now: readonly number[]): readonly number[] {
  const [start, end] = sharedEnds(old, now);
  // Several may say the same, so the others are looked for between those that stand at the start and at the end.
  const between: (number | null | undefined)[] = now.map((code, place) =>
    place < start || place >= now.length - end ? null : code,
  );
  const same = old.map((code, line) => {
    if (line < start) return line;
    if (line >= old.length - end) return line + now.length - old.length;
    const place = between.indexOf(code);
    if (place >= 0) between[place] = null;
    return place;
  });
  let [last, isChanged] = [-1, false];
  return same.map((place) => {
    const isNext = place < 0 && last + 1 < now.length && !same.includes(last + 1);
    if (place < 0 && !isNext) return isChanged ? last : -1;
    [last, isChanged] = [isNext ? last + 1 : place, isNext];
    return last;
  });
}

/** The two speeches one after the other again, a paragraph for each line. What they were made of keeps its id. */
export function breakDualDialogue(dual: Paragraph): readonly Paragraph[] {
  const known = dual["speech-ids"] ?? [];
  // A copy is made of nothing that is known.
  const isOriginal = known[0]?.[0] !== undefined && dual.id === dualIdFor(known[0][0]);
  return dualFields.flatMap((field, part) => {
    const lines = linesOf(fieldValue(dual, field));
    const ids = known[part] ?? [];
    const places = placesNow(
      ids.map((id) => lookup(dual["speech-codes"], id)),
      lines.map(([, text]) => codeOf(text)),
    );
    return lines.map(([indent, content], line) => {
      const isParens = indent === PARENTHETICAL_INDENT.t && content.t.startsWith("(");
      const kind = part % 2 === 0 ? ":character" : isParens ? ":parens" : ":dialogue";
      const own = ids.filter((_, k) => places[k] === line);
      // The same cue may have been in another dual dialogue before, whose new lines are others.
      const id = (isOriginal && own[0]) || derivedId(dual.id, part, line, ...known.flat());
      const translations = translationsOf(dual, own);
      return newParagraph(kind, { content, "force-id": id, ...(size(translations) > 0 && { translations }) });
    });
  });
}

/** Those of a line that has the words of these paragraphs. */
const translationsOf = (dual: Paragraph, ids: readonly ParagraphId[]): Dict<string, RichText> =>
  ids
    .flatMap((id) => [...entries(dual.translations)].filter(([name]) => partsOfKeptName(name)[0] === id))
    .reduce((all, [name, text]) => {
      const [, translation] = partsOfKeptName(name);
      return text?.t ? put(all, translation, joinAllRichTexts(" ", [lookup(all, translation), text])) : all;
    }, dict<string, RichText>());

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
