import type { State } from "@client/core/state/state";
import { shownTranslationId } from "@client/core/state/translation-mode";
import { equal } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";
import { bringBack, type Returning } from "@model/operations/undoing/undo";

type Removal = Extract<DocumentOperation, readonly [":remove-paragraphs-after", unknown]>;

/** With what they were when they were cut. A line of which a part has stayed isn't among them. */
export type CutParagraphs = Returning & { readonly cut: ReadonlyMap<ParagraphId, Paragraph> };

const idsOf = (paragraphs: readonly Paragraph[]) => paragraphs.map(({ id }) => id);

/** What brings back whole paragraphs that were cut. Only the first paste takes them; a later one brings copies. */
export function cutParagraphs(state: State, cut: readonly Paragraph[]): CutParagraphs | undefined {
  // A translation allows no moves.
  if (!state.edit?.clipboard?.["cut?"] || shownTranslationId(state)) return undefined;
  const ids = idsOf(cut);
  const undos = state.edit.history?.undos ?? [];
  for (const whole of [ids, ids.slice(0, -1), ids.slice(1), ids.slice(1, -1)]) {
    const isCut = (operation: DocumentOperation): operation is Removal =>
      operation[0] === ":remove-paragraphs-after" && equal(idsOf(operation[1].paragraphs), whole);
    const step = undos.findLastIndex(({ change }) => change.some(isCut));
    if (step < 0) continue;
    const operations = undos
      .slice(step)
      .flatMap(({ change, "remote-opss": remote = [] }) => [...change, ...remote.flat()]);
    const at = operations.findIndex(isCut);
    const removal = operations[at]!;
    const returning = isCut(removal) && bringBack(state, removal, operations.slice(at + 1));
    const lines = cut.flatMap((line) => (whole.includes(line.id) ? [[line.id, line] as const] : []));
    return returning ? { ...returning, cut: new Map(lines) } : undefined;
  }
  return undefined;
}
