import type { Keyword } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { SameLetters } from "../same-letters";
import { deletionOf, exactMarkChange, isDelete, isInsert } from "../text/text-change";
import type { DocumentOperation, TextChange, TextEdit } from "../types";
import type { Of, TextOperation } from "./pair-basics";
import { changedBy } from "./removal-pairs";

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

/** The change of one text as changes of those on the other side, and the exchange after both. */
export function carried(
  exchange: Exchange,
  id: ParagraphId,
  field: Keyword,
  change: TextChange,
  flags: object = {},
): readonly [Exchange, readonly TextOperation[]] {
  let current = exchange;
  const operations: TextOperation[] = [];
  for (const edit of change) {
    const edits = carriedEdit(current[1], id, field, edit);
    const own: TextOperation = [":change-content", { "paragraph-id": id, field, change: [edit] }];
    const others = edits.map(
      ([paragraph, toField, toChange]): TextOperation => [
        ":change-content",
        { ...flags, "paragraph-id": paragraph.id, field: toField, change: toChange },
      ],
    );
    current = withBoth(current, [own], others);
    for (const other of others) {
      const last = operations.at(-1);
      if (last?.[1]["paragraph-id"] === other[1]["paragraph-id"] && last[1].field === other[1].field)
        operations[operations.length - 1] = [
          last[0],
          { ...last[1], change: [...last[1].change, ...other[1].change] },
        ];
      else operations.push(other);
    }
  }
  return [current, operations.filter(([, { change: edits }]) => edits.length > 0)];
}
