import { type Keyword, keys, merge } from "@model/data";
import { derivedId, newParagraph } from "@model/document/new-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import { emptyRichText, type Field, type ParagraphId } from "@model/document/rich-text";
import { keptName, partsOfKeptName, spokenOf } from "@model/document/screenplay/dual-dialogue";
import { lettersOf, SameLetters, textFieldsOf } from "../making/same-letters";
import { applyTextOp, deletionOf, exactMarkChange, isDelete, isInsert } from "../text/text-change";
import type { DocumentOperation, TextChange, TextEdit } from "../types";
import { changedBy, type Insertion, type Of, type TextOperation } from "./pair-basics";

export type Exchange = Of<":exchange">;

export const withParts = ([kind, params]: Exchange, parts: Partial<Exchange[1]>): Exchange => [
  kind,
  { ...params, ...parts },
];

/** The exchange with both sides as these operations leave them, the ones for its old side and those for the new. */
export const withBoth = (
  exchange: Exchange,
  onOld: readonly DocumentOperation[],
  onFresh: readonly DocumentOperation[],
): Exchange =>
  withParts(exchange, {
    old: exchange[1].old.map((each) => onOld.reduce(changedBy, each)),
    fresh: exchange[1].fresh.map((each) => onFresh.reduce(changedBy, each)),
  });

/** The texts that the other side has, too: those that are shown, and the translations before and after a change. */
export const sharedFieldsOf = (paragraph: Paragraph, after = paragraph): readonly Field[] => [
  ...textFieldsOf(paragraph),
  ...Array.from(keys(merge(paragraph.translations, after.translations)), (name) => [":translations", name]),
];

/** Only the speeches of a dual dialogue have lines. */
export const isSpeech = (field: Keyword): boolean => field === ":content" || field === ":right-content";

const spaced = (letters: string): string => letters.replace(/[\r\n]/g, " ");

/** The edit of one text as edits of those on the other side. */
function carriedEdit(
  { old, fresh }: Exchange[1],
  id: ParagraphId,
  field: Keyword,
  edit: TextEdit,
): readonly (readonly [Paragraph, Keyword, TextChange])[] {
  const letters = new SameLetters(old, fresh);
  const slot = letters.slotOf(id, field);
  const target = (to: number) => {
    const { id: toId, field: toField } = letters.to[to]!;
    return [fresh.find((each) => each.id === toId)!, toField] as const;
  };
  if (isInsert(edit)) {
    const { slot: to, p, beside } = letters.placeOf(slot, edit.p);
    const [paragraph, toField] = target(to);
    const typed = paragraph.kind === ":dual" ? edit.i : spaced(edit.i);
    const i = beside ? (beside === ":end" ? ` ${typed}` : `${typed} `) : typed;
    return [[paragraph, toField, [{ ...edit, p, i }]]];
  }
  const end = edit.p + (isDelete(edit) ? edit.d.length : edit.l);
  // From the end, so that each place is still right when its turn comes.
  return letters
    .stretches(slot, edit.p, end)
    .toReversed()
    .map(({ l, to }) => {
      const [paragraph, toField] = target(to.slot);
      const value = fieldValue(paragraph, toField);
      const change = isDelete(edit)
        ? deletionOf(value, to.p, to.p + l)
        : exactMarkChange(value, { ...edit, p: to.p, l });
      return [paragraph, toField, change] as const;
    });
}

/**
 * What is typed in an empty line of a dual dialogue whose speeches have no such line, as when somebody puts a second
 * speaker beside the first: a new paragraph, as breaking it up would make one.
 */
function newSpeech(
  [, { old, fresh, path, "after-paragraph-id": after }]: Exchange,
  id: ParagraphId,
  field: Keyword,
  edit: TextEdit,
  flags: object,
): Insertion | undefined {
  const dual = old.find((each) => each.id === id && each.kind === ":dual");
  if (!dual || fresh[0]?.kind === ":dual" || !isInsert(edit) || !edit.i.trim()) return undefined;
  const letters = new SameLetters(old, fresh);
  const { slot, p, beside } = letters.placeOf(letters.slotOf(id, field), edit.p);
  // Inside a paragraph it would part the words.
  if (!beside || (beside === ":end" && letters.to[slot]!.t.slice(p).trim())) return undefined;
  const content = applyTextOp(emptyRichText, { ...edit, p: 0, i: spaced(edit.i) });
  const kind = isSpeech(field) ? ":dialogue" : ":character";
  const newId = derivedId(id, field, lettersOf(old), edit.i);
  return [
    ":insert-paragraphs-after",
    {
      ...flags,
      path,
      "after-paragraph-id": beside === ":end" ? letters.to[slot]!.id : after,
      paragraphs: [newParagraph(kind, { content, "force-id": newId })],
    },
  ];
}

/** The translation on the other side that is the same one, or of the speech when its line has gone. */
function translationBeside(
  { old, fresh }: Exchange[1],
  id: ParagraphId,
  name: string,
): readonly [ParagraphId, name: string] {
  // Safe: neither side is without a paragraph.
  const [from, to] = [old[0]!, fresh[0]!];
  if ((from.kind === ":dual") === (to.kind === ":dual")) return [to.id, name];
  if (to.kind === ":dual") return [to.id, keptName(id, name)];
  const [speech, translation] = partsOfKeptName(name);
  return [(fresh.find((each) => each.id === speech) ?? spokenOf(fresh)!).id, translation];
}

/** The change of a translation as one on the other side. Where lines were joined, what is typed goes to the end. */
function carriedTranslation(
  exchange: Exchange,
  id: ParagraphId,
  name: string,
  change: TextChange,
  flags: object,
): readonly [Exchange, readonly TextOperation[]] {
  const writing = (at: ParagraphId, translation: string, edits: TextChange): TextOperation => [
    ":change-content",
    { ...flags, "paragraph-id": at, field: [":translations", translation], change: edits },
  ];
  const textOf = (paragraphs: readonly Paragraph[], at: ParagraphId, translation: string): string => {
    const paragraph = paragraphs.find((each) => each.id === at);
    return fieldValue(paragraph, [":translations", translation]).t;
  };
  const [toId, toName] = translationBeside(exchange[1], id, name);
  const other = textOf(exchange[1].fresh, toId, toName);
  const typed = change.map((edit) => (isInsert(edit) ? edit.i : "")).join("");
  const atEnd = typed ? [{ p: other.length, i: typed }] : [];
  const edits = textOf(exchange[1].old, id, name) === other ? change : atEnd;
  const others = edits.length > 0 ? [writing(toId, toName, edits)] : [];
  return [withBoth(exchange, [writing(id, name, change)], others), others];
}

/** The change of one text as changes of those on the other side, and the exchange after both. */
export function carried(
  exchange: Exchange,
  id: ParagraphId,
  field: Field,
  change: TextChange,
  flags: object = {},
): readonly [Exchange, readonly (TextOperation | Insertion)[]] {
  if (typeof field !== "string") return carriedTranslation(exchange, id, field[1]!, change, flags);
  let current = exchange;
  const operations: (TextOperation | Insertion)[] = [];
  for (const edit of change) {
    const own: TextOperation = [":change-content", { "paragraph-id": id, field, change: [edit] }];
    const speech = newSpeech(current, id, field, edit, flags);
    if (speech) {
      const { fresh } = current[1];
      const at = fresh.findIndex((each) => each.id === speech[1]["after-paragraph-id"]) + 1;
      current = withParts(withBoth(current, [own], []), {
        fresh: fresh.toSpliced(at, 0, ...speech[1].paragraphs),
      });
      operations.push(speech);
      continue;
    }
    const edits = carriedEdit(current[1], id, field, edit);
    const others = edits.map(
      ([paragraph, toField, toChange]): TextOperation => [
        ":change-content",
        { ...flags, "paragraph-id": paragraph.id, field: toField, change: toChange },
      ],
    );
    current = withBoth(current, [own], others);
    for (const other of others) {
      const last = operations.at(-1);
      if (
        last?.[0] === other[0] &&
        last[1]["paragraph-id"] === other[1]["paragraph-id"] &&
        last[1].field === other[1].field
      )
        operations[operations.length - 1] = [
          last[0],
          { ...last[1], change: [...last[1].change, ...other[1].change] },
        ];
      else operations.push(other);
    }
  }
  return [current, operations.filter((each) => each[0] !== ":change-content" || each[1].change.length > 0)];
}
