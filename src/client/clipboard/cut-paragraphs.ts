import type { State } from "@client/core/state/state";
import { shownTranslationId } from "@client/core/state/translation-mode";
import type { Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { bringBack, type Returning } from "@model/operations/undoing/undo";

/** With what they were when they were cut. A line of which a part has stayed isn't among them. */
export type CutParagraphs = Returning & { readonly cut: ReadonlyMap<ParagraphId, Paragraph> };

/** What brings back whole paragraphs that were cut. Only the first paste takes them; a later one brings copies. */
export function cutParagraphs(state: State, cut: readonly Paragraph[]): CutParagraphs | undefined {
  const { clipboard, history } = state.edit ?? {};
  // A translation allows no moves.
  if (!clipboard?.["cut?"] || clipboard["elsewhere?"] || shownTranslationId(state)) return undefined;
  const [cutting, ...later] = history?.undos?.slice(clipboard["after-steps"]) ?? [];
  const { change = [], "remote-opss": remote = [] } = cutting ?? {};
  const at = change.findIndex(([kind]) => kind === ":remove-paragraphs-after");
  const removal = change[at];
  if (removal?.[0] !== ":remove-paragraphs-after") return undefined;
  const since = [
    ...change.slice(at + 1),
    ...remote.flat(),
    ...later.flatMap((step) => [...step.change, ...(step["remote-opss"] ?? []).flat()]),
  ];
  const whole = new Set(removal[1].paragraphs.map(({ id }) => id));
  const lines = cut.flatMap((line) => (whole.has(line.id) ? [[line.id, line] as const] : []));
  const returning = lines.length === whole.size && bringBack(state, removal, since);
  return returning ? { ...returning, cut: new Map(lines) } : undefined;
}
