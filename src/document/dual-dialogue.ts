import { newParagraph } from "./new-paragraph";
import type { Paragraph } from "./paragraph";
import { emptyRichText, joinRichTexts, type RichText } from "./rich-text";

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
