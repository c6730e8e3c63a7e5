import { dict, entries, equal, getIn, hashValue } from "../../data";
import type { Paragraph } from "../../document/paragraph";
import {
  emptyRichText,
  type Field,
  isRichText,
  type ParagraphId,
  splitRichText,
} from "../../document/rich-text";
import { inverse } from "../inverse";
import { applyTextChange, deletionOf, insertionOf, isDelete, replacementOf } from "../text-change";
import type { DocumentOperation, TextChange } from "../types";
import { isArranging, type TransformedPair, transformArrangements } from "./arrange-paragraphs";
import {
  type Insertion,
  isKind,
  orderOf,
  type PairTransform,
  type Split,
  shifted,
  type TextOperation,
} from "./pair-basics";
import { cutOf, handingOver } from "./split-merge-pairs";

const addedParagraphs = (operation: DocumentOperation): readonly Paragraph[] => {
  if (operation[0] === ":cards/add" || operation[0] === ":split") return [operation[1].paragraph];
  return operation[0] === ":insert-paragraphs-after" && !operation[1]["only-refs?"]
    ? operation[1].paragraphs
    : [];
};

/** Deleted letter by letter, a stretch leaves what was typed inside it meanwhile. */
const letterByLetter = (change: TextChange): TextChange =>
  change.flatMap(
    (edit): TextChange => (isDelete(edit) ? Array.from(edit.d, (d) => ({ ...edit, d })) : [edit]),
  );

/** What turns one state of a paragraph into another. */
function patch(old: Paragraph, wanted: Paragraph): readonly DocumentOperation[] {
  const target = { "paragraph-id": wanted.id };
  return Array.from(entries({ ...old, ...wanted })).flatMap(([field]): DocumentOperation[] => {
    const [from, to] = [getIn(old, [field]), getIn(wanted, [field])];
    if (equal(from, to)) return [];
    if (isRichText(from) && isRichText(to))
      return [[":change-content", { ...target, field, change: letterByLetter(replacementOf(from, to)) }]];
    const [before, after] = [from, to].map((value) => dict<Field, unknown>([[field, value ?? null]]));
    return [[":set-fields", { ...target, from: before, to: after, unset: to === undefined ? [field] : [] }]];
  });
}

/** What turns the outcome of one split into that of another with the same two paragraphs. */
function recut(made: Split, wanted: Split): readonly DocumentOperation[] {
  const { "paragraph-id": id, paragraph } = wanted[1];
  const [old, cut] = [cutOf(made), cutOf(wanted)];
  const gained = cut.tail.t.length - old.tail.t.length;
  const [between] = splitRichText(gained > 0 ? cut.tail : old.tail, Math.abs(gained));
  const changes: readonly (readonly [ParagraphId, TextChange])[] = [
    [id, gained > 0 ? shifted(deletionOf(between, 0), cut.at) : insertionOf(between, old.at)],
    [paragraph.id, gained > 0 ? insertionOf(between, 0) : deletionOf(between, 0)],
  ];
  const moved = applyTextChange(made[1].paragraph.content ?? emptyRichText, changes[1]![1]);
  const outcome: Paragraph = { ...made[1].paragraph, content: moved };
  return [
    ...changes
      .filter(([, change]) => change.length > 0)
      .map(
        ([changed, change]): TextOperation => [
          ":change-content",
          { "paragraph-id": changed, change: letterByLetter(change) },
        ],
      ),
    ...patch(outcome, paragraph),
  ];
}

/**
 * Two splits of different paragraphs can't both make the same new one: the later one's gets another id, which every
 * side works out alike. What came to stand in it since moves over.
 */
function renaming(split: Split): readonly [steps: readonly DocumentOperation[], renamed: Split] {
  const { "paragraph-id": id, paragraph } = split[1];
  const suffix = (hashValue([paragraph.id, id]) >>> 0).toString(16).padStart(8, "0");
  const renamed: Split = [
    ":split",
    { ...split[1], paragraph: { ...paragraph, id: paragraph.id.slice(0, -8) + suffix } },
  ];
  const emptied: Paragraph = { ...paragraph, content: emptyRichText };
  return [
    [
      handingOver(renamed, paragraph, paragraph.content),
      [":remove-paragraphs-after", { path: orderOf(split), "after-paragraph-id": id, paragraphs: [emptied] }],
    ],
    renamed,
  ];
}

/** What takes one paragraph of an insertion out again, and the insertion of all the others. */
function withoutCopy([kind, params]: Insertion, copy: Paragraph): readonly [DocumentOperation, Insertion] {
  const at = params.paragraphs.indexOf(copy);
  const after = params.paragraphs[at - 1]?.id ?? params["after-paragraph-id"];
  return [
    inverse([kind, { ...params, "after-paragraph-id": after, paragraphs: [copy] }]),
    [kind, { ...params, paragraphs: params.paragraphs.toSpliced(at, 1) }],
  ];
}

/** A paragraph that was gone on both sides comes back on both, mostly by undoing. The first one's stands. */
export function restoredTwice(
  a: DocumentOperation,
  b: DocumentOperation,
  transform: PairTransform,
): TransformedPair | undefined {
  const [addedByA, addedByB] = [addedParagraphs(a), addedParagraphs(b)];
  if (addedByA.length === 0 || addedByB.length === 0) return undefined;
  const byId = new Map(addedByA.map((paragraph) => [paragraph.id, paragraph]));
  const shared = addedByB.filter(({ id }) => byId.has(id));
  if (shared.length === 0) return undefined;
  const patches = shared.flatMap((paragraph) => patch(paragraph, byId.get(paragraph.id)!));
  if (isArranging(a) && isArranging(b)) {
    const [afterB, afterA] = transformArrangements(a, b);
    // What a container holds can't be set like a field.
    const holdOthers = shared.some((paragraph) =>
      (["paragraph-order", "alts"] as const).some(
        (key) => !equal(paragraph[key], byId.get(paragraph.id)![key]),
      ),
    );
    return [holdOthers ? [inverse(b), a, ...afterA] : [...afterB, ...patches], afterA];
  }
  if (isKind(a, ":cards/add") && isKind(b, ":cards/add")) return [patches, []];
  if (isKind(b, ":insert-paragraphs-after") && addedByB.length > 1) {
    const [removal, others] = withoutCopy(b, shared[0]!);
    const [afterB, afterA] = transform(a, others);
    return [[removal, ...afterB], afterA];
  }
  if (!isKind(b, ":split")) return [[inverse(b), a], []];
  if (isKind(a, ":split") && a[1]["paragraph-id"] === b[1]["paragraph-id"]) return [recut(b, a), []];
  const [steps, renamed] = renaming(b);
  const [afterB, afterA] = transform(a, renamed);
  return [[...steps, ...afterB], afterA];
}
