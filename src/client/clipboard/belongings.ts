// What belongs to a line beside its text goes along with a copy, as far as the other draft can take it.
import { isDocumentFlavour } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import type { Alternates } from "@model/alternates/alternates";
import { dict, entries, getIn } from "@model/data";
import { orderParagraphs, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { Field, ParagraphId, RichText } from "@model/document/rich-text";
import type { ReadParagraph } from "@model/files/markdown-reader";
import { neededDefinitions } from "@model/merge/definitions";
import type { Operations } from "@model/outline/beat-ops";
import { checkedParagraphs } from "./checked-paragraphs";
import { type Copied, isAway } from "./copied";

/** A part of a line has other words than its translations and alternates. */
export const wholeLines = (state: State, copied: readonly Paragraph[]): Copied["whole"] =>
  copied.flatMap(({ id, content, alts }) =>
    paragraphById(state, id)?.content === content
      ? [{ id, alternates: orderParagraphs(state, null, alts ?? []) }]
      : [],
  );

type Copies = {
  readonly paragraphs: readonly ReadParagraph[];
  readonly alternates: Alternates;
  /** Tells the draft of the languages of their translations. */
  readonly definitions: Operations;
};

/** The paragraphs of a paste with what belongs to them. `copied` has their originals; what was moved has all. */
export function withBelongings(
  state: State,
  copied: Copied | undefined,
  pasted: readonly ReadParagraph[],
  trusted: readonly string[] | undefined,
): Copies {
  const alternates = new Map<ParagraphId, readonly Paragraph[]>();
  if (!copied) return { paragraphs: pasted, alternates, definitions: [] };
  const whole = new Map(copied.whole.map((line) => [line.id, line.alternates]));
  const checkedText = (content: RichText) =>
    checkedParagraphs(state, [{ kind: ":general", content }], trusted)[0]?.content;
  const paragraphs = pasted.map((copy, index): ReadParagraph => {
    const original = copied.paragraphs[index]!;
    const own = whole.get(original.id);
    const isBack = trusted && isAway(state, original.id);
    // An empty line that is still there was only the end of the selection.
    if (!own || copy.id === original.id || !(isBack || !trusted || original.content?.t)) return copy;
    const versions = checkedParagraphs(state, own, trusted).map((each, k): Paragraph => {
      const isRight = own[k]?.["right?"];
      return { ...each, "alt?": true, "parent-id": copy.id, ...(isRight && { "right?": isRight }) };
    });
    alternates.set(copy.id, versions);
    const texts = [...entries(original.translations)].flatMap(([id, text]) => {
      const checked = text?.t ? checkedText(text) : undefined;
      return checked ? [[id, checked] as const] : [];
    });
    const typed = ["synopsis", "script-day"].flatMap((key) => {
      const text = getIn(original, [`:${key}`]);
      return text ? [[key, text]] : [];
    });
    // An empty heading up to which was cut has been joined to the line where that began, which got its card. In a document
    // the block has got that line's name, too, and stays there.
    const keepsCard = original.content?.t || !isDocumentFlavour(state);
    const { alts: _, "beat-id": card, "locked-page": _page, ...others } = original;
    return {
      ...(isBack && others),
      ...copy,
      ...(texts.length > 0 && { translations: dict(texts) }),
      ...Object.fromEntries(typed),
      ...(isBack && keepsCard && card && { "beat-id": card }),
    };
  });
  const needed = neededDefinitions({ translations: copied.translations }, state.document, paragraphs);
  // Safe: a field's path may name what the document defines.
  const to = dict(needed.map(([path, value]) => [path as unknown as Field, value]));
  return { paragraphs, alternates, definitions: needed.length > 0 ? [[":set-fields", { to }]] : [] };
}
