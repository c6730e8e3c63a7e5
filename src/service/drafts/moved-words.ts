// Making a dual dialogue, or breaking one up, replaces paragraphs by others that hold the same words. What somebody
// else wrote in the old ones at the same time belongs into the new ones.
import { type Keyword, keywordOf, nameOf } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { type RichTextKey, richTextKeys } from "@model/document/paragraph-parts";
import { fieldPath } from "@model/document/paragraph-text";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { applyTextChange, replacementOf } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";

type Operations = readonly DocumentOperation[];
/** Gives the late operations as they follow the ordered ones. */
type Rebase = (ordered: Operations, late: Operations) => Operations;

type Replacement = {
  readonly old: ReadonlyMap<ParagraphId, Paragraph>;
  readonly fresh: readonly Paragraph[];
  /** The places of its first operation, and of the one after its last. */
  readonly start: number;
  readonly end: number;
};

const isDual = ({ kind }: Paragraph): boolean => kind === ":dual";

function replacementsIn(operations: Operations): readonly Replacement[] {
  const found: Replacement[] = [];
  let old: Paragraph[] = [];
  let start = 0;
  for (const [k, [kind, params]] of operations.entries()) {
    if (kind === ":remove-paragraphs-after" && !params["only-refs?"]) {
      if (old.length === 0) start = k;
      old.push(...params.paragraphs);
      continue;
    }
    if (kind === ":insert-paragraphs-after" && old.length > 0) {
      const fresh = params.paragraphs;
      // One that comes back itself is the transform's affair.
      if (!fresh.some(({ id }) => old.some((each) => each.id === id)))
        found.push({ old: new Map(old.map((each) => [each.id, each])), fresh, start, end: k + 1 });
    }
    old = [];
  }
  return found;
}

/** What the new paragraphs lack of the texts that the old ones have by now. */
function missingWords(
  { old, fresh }: Pick<Replacement, "old" | "fresh">,
  textNow: (id: ParagraphId, key: RichTextKey) => RichText | undefined,
): Operations {
  const changes = [...old.values()].flatMap((paragraph) =>
    richTextKeys(paragraph).flatMap((key): Operations => {
      const [was, now] = [paragraph[key], textNow(paragraph.id, key)];
      if (!was?.t || !now || was.t === now.t) return [];
      for (const heir of fresh)
        for (const own of richTextKeys(heir)) {
          const text = heir[own]?.t ?? "";
          // A dual dialogue that was made and broken up in one go leaves only equal texts.
          const at = isDual(paragraph) || isDual(heir) ? text.indexOf(was.t) : text === was.t ? 0 : -1;
          const change = replacementOf(was, now).map((edit) => ({ ...edit, p: edit.p + at }));
          if (at >= 0)
            return [[":change-content", { "paragraph-id": heir.id, field: keywordOf(own), change }]];
        }
      return [];
    }),
  );
  // Several may have become one text. From its end on, each change finds its place.
  return changes.toReversed();
}

/** The words as they follow the operations, which may have replaced their paragraph once more. */
const follow = (ordered: Operations, words: Operations, rebase: Rebase): Operations =>
  words.length > 0 ? [...rebase(ordered, words), ...lateWords(ordered, words, rebase)] : [];

/** What the envelope writes in paragraphs that had been replaced before it came. */
function lateWords(ordered: Operations, envelope: Operations, rebase: Rebase): Operations {
  return replacementsIn(ordered).flatMap((replacement) => {
    const texts = new Map<string, RichText>();
    for (const [kind, params] of rebase(ordered.slice(0, replacement.start), envelope)) {
      const paragraph = kind === ":change-content" ? replacement.old.get(params["paragraph-id"]) : undefined;
      if (kind !== ":change-content" || !paragraph) continue;
      // Safe: text is changed only in fields of text.
      const key = nameOf(fieldPath(params.field)[0] as Keyword) as RichTextKey;
      const text = texts.get(paragraph.id + key) ?? paragraph[key];
      if (text) texts.set(paragraph.id + key, applyTextChange(text, params.change));
    }
    const words = missingWords(replacement, (id, key) => texts.get(id + key));
    return follow(ordered.slice(replacement.end), words, rebase);
  });
}

/** What had been written in paragraphs before an envelope came that replaces them. */
function earlierWords(envelope: Operations, rebased: Operations, rebase: Rebase): Operations {
  const known = replacementsIn(envelope);
  return replacementsIn(rebased).flatMap(({ old, fresh, end }) => {
    const before = known.find((each) => each.fresh[0]?.id === fresh[0]?.id);
    const words = before ? missingWords(before, (id, key) => old.get(id)?.[key]) : [];
    return follow(rebased.slice(end), words, rebase);
  });
}

/** What has to follow an envelope that has been rebased over the ordered operations. */
export const movedWords = (
  ordered: Operations,
  envelope: Operations,
  rebased: Operations,
  rebase: Rebase,
): Operations => [...lateWords(ordered, envelope, rebase), ...earlierWords(envelope, rebased, rebase)];
