import { newParagraph } from "../new-paragraph";
import type { Paragraph } from "../paragraph";
import { characterParts } from "../paragraph-parts";
import { emptyRichText, joinRichTexts, type RichText, splitRichText } from "../rich-text";

export const isDialoguePart = ({ kind }: Pick<Paragraph, "kind">): boolean =>
  kind === ":parens" || kind === ":dialogue";

const PARENTHETICAL_INDENT: RichText = { t: "    " };
const LINE_BREAK: RichText = { t: "\n" };

/** A speech as one text: a line for each part, parentheticals set in. */
export function joinDialogueContent(paragraphs: readonly Paragraph[]): RichText {
  const parts = paragraphs.map(({ kind, content = emptyRichText }) =>
    kind === ":parens" ? joinRichTexts(PARENTHETICAL_INDENT, content) : content,
  );
  const [first = emptyRichText, ...rest] = parts;
  return rest.reduce((speech, part) => joinRichTexts(joinRichTexts(speech, LINE_BREAK), part), first);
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
  const dual = newParagraph(":dual", {
    character: cue.content ?? emptyRichText,
    content: joinDialogueContent(left),
    "right-character": rightCue?.content ?? emptyRichText,
    "right-content": joinDialogueContent(right),
  });
  return [dual, [cue, ...left, ...(rightCue ? [rightCue, ...right] : [])]];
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

/** The two speeches one after the other again, a paragraph for each line. */
export function breakDualDialogue(dual: Paragraph): readonly Paragraph[] {
  const cue = (value?: RichText) =>
    linesOf(value).map(([, content]) => newParagraph(":character", { content }));
  const speech = (value?: RichText) =>
    linesOf(value).map(([indent, content]) =>
      newParagraph(indent === PARENTHETICAL_INDENT.t && content.t.startsWith("(") ? ":parens" : ":dialogue", {
        content,
      }),
    );
  return [
    ...cue(dual.character),
    ...speech(dual.content),
    ...cue(dual["right-character"]),
    ...speech(dual["right-content"]),
  ];
}

export type DualSpeech = {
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
