import type { State } from "@client/core/state/state";
import { effectiveFormat, paragraphFormat } from "@model/document/document-format";
import { marksOfFormat } from "@model/document/format-marks";
import type { Paragraph } from "@model/document/paragraph";
import { countIn } from "@model/document/paragraph-parts";
import { fieldValue } from "@model/document/paragraph-text";
import type { Field, Marks } from "@model/document/rich-text";
import { countWords } from "@model/document/text-patterns";
import { setChangedOps } from "@model/operations/applying/path-operations";
import type { PathOperation } from "@model/operations/types";

export const paragraphMenuPath = [":edit", ":format-menu/paragraph"] as const;

export const isInCapitals = (text: string): boolean => text.trim() !== "" && text === text.toUpperCase();

/** The marks that the kind implies, unless they have become marks of the text. */
export const impliedMarks = (state: State, paragraph: Paragraph): Marks =>
  paragraph["formatted?"] ? {} : marksOfFormat(paragraphFormat(effectiveFormat(state), paragraph));

/** How a stretch of a field looks, from the marks that its editor reports. */
export const formatsAt = (
  state: State,
  paragraph: Paragraph,
  reported: Marks | undefined,
  field: Field | undefined,
  offset: number,
  length: number,
): Marks => ({
  ...impliedMarks(state, paragraph),
  ...reported,
  ...(isInCapitals(fieldValue(paragraph, field).t.slice(offset, offset + length)) && { "upper-case": true }),
});

/** The counts of what is selected; without paragraphs they are cleared. */
export function selectedCountOps(
  state: State,
  selected?: readonly Paragraph[] | null,
): readonly PathOperation[] {
  if (!state.edit?.analysis) return [];
  const sum = (count: (text: string) => number) =>
    selected?.reduce((total, paragraph) => total + countIn(paragraph, count), 0) ?? null;
  return setChangedOps(
    state,
    [":edit", ":analysis"],
    [
      [":selected-word-count", sum(countWords)],
      [":selected-char-count", sum((text) => text.length)],
    ],
  );
}
