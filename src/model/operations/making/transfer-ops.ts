import type { Paragraph } from "@model/document/paragraph";
import { fieldValue, isSameField } from "@model/document/paragraph-text";
import { emptyRichText, type Field, type ParagraphId, type RichText } from "@model/document/rich-text";
import { applyTextChange, deletionOf, insertionOf, invertTextChange, isInsert } from "../text/text-change";
import type { DocumentOperation, OperationParams, TextChange, TextInsert } from "../types";

type Operations = readonly DocumentOperation[];
type Step = readonly [":change-content", OperationParams[":change-content"]];

const shifted = (change: TextChange, by: number): TextChange =>
  change.map((edit) => ({ ...edit, p: edit.p + by }));

export const startOfChange = (change: TextChange): number => Math.min(...change.map(({ p }) => p));

/** The text that is inserted; nothing when it comes to several places. */
export function textOf(insertion: readonly TextInsert[]): RichText | undefined {
  const start = startOfChange(insertion);
  let end = start;
  for (const { p, i } of insertion) {
    if (p > end) return undefined;
    end += i.length;
  }
  return applyTextChange(emptyRichText, shifted(insertion, -start));
}

/** The transfer that the two operations make up. */
function transferOf(
  arriving: DocumentOperation,
  leaving: DocumentOperation | undefined,
): DocumentOperation | undefined {
  if (arriving[0] !== ":change-content" || leaving?.[0] !== ":change-content") return undefined;
  const {
    "paragraph-id": to,
    "other-id": from,
    "other-p": _,
    "other-field": __,
    // What is typed goes back with the paragraph that it came out of. A transfer knows its own way.
    "merged-from": ___,
    "parent-id": parent,
    "goes-on?": goesOn,
    field,
    ...own
  } = arriving[1];
  const { change, ...flags } = own;
  const gone = leaving[1];
  if (!from || gone["paragraph-id"] !== from || gone["other-id"] !== to) return undefined;
  if (change.length === 0 || gone.change.length === 0) return undefined;
  const back = invertTextChange(gone.change);
  if (!change.every(isInsert) || !back.every(isInsert)) return undefined;
  const text = textOf(change);
  // What a co-writer has typed inside it stays between its parts.
  if (!text || textOf(back)?.t !== text.t) return undefined;
  return [
    ":transfer",
    {
      ...flags,
      text,
      from: {
        "paragraph-id": from,
        "parent-id": gone["parent-id"],
        field: gone.field,
        p: startOfChange(gone.change),
        "goes-on?": gone["goes-on?"],
      },
      to: { "paragraph-id": to, "parent-id": parent, field, p: startOfChange(change), "goes-on?": goesOn },
    },
  ];
}

/** Makes one operation of the two that take a text from one paragraph to another. */
export function withTransfers(operations: Operations): Operations {
  if (!operations.some(([, params]) => "other-id" in params)) return operations;
  const joined: DocumentOperation[] = [];
  for (let k = 0; k < operations.length; k++) {
    const transfer = transferOf(operations[k]!, operations[k + 1]);
    joined.push(transfer ?? operations[k]!);
    if (transfer) k++;
  }
  return joined;
}

/** A transfer as it is stored, sent and applied: the text comes to the one paragraph, then it goes from the other. */
export function transferSteps({
  from,
  to,
  text,
  ...flags
}: OperationParams[":transfer"]): readonly [arriving: Step, leaving: Step] {
  const step = (at: typeof from, other: typeof to, change: TextChange): Step => {
    const places = {
      "paragraph-id": at["paragraph-id"],
      ...(at["parent-id"] && { "parent-id": at["parent-id"] }),
      ...(at["goes-on?"] && { "goes-on?": true }),
      "other-id": other["paragraph-id"],
      "other-p": other.p,
      ...(!isSameField(at.field, other.field) && { "other-field": other.field ?? ":content" }),
    };
    return [":change-content", { ...flags, ...places, field: at.field, change }];
  };
  return [step(to, from, insertionOf(text, to.p)), step(from, to, shifted(deletionOf(text, 0), from.p))];
}

export const withoutTransfers = (operations: Operations): Operations =>
  operations.some(([kind]) => kind === ":transfer")
    ? operations.flatMap((each) => (each[0] === ":transfer" ? transferSteps(each[1]) : [each]))
    : operations;

/** Takes a whole text to another paragraph, and to the same field unless the place names one. */
export const transferOps = (
  field: Field,
  text: RichText,
  from: ParagraphId,
  to: { readonly "paragraph-id": ParagraphId; readonly field?: Field; readonly p: number },
): readonly Step[] =>
  text.t ? transferSteps({ text, from: { "paragraph-id": from, field, p: 0 }, to: { field, ...to } }) : [];

/** Takes the words in front of a line to an empty one above it, or the words of that back. */
export function frontOps(
  text: RichText,
  from: ParagraphId,
  to: ParagraphId,
  line: ParagraphId,
): readonly Step[] {
  const front = (id: ParagraphId) => ({ "paragraph-id": id, p: 0, "goes-on?": id === line });
  return text.t ? transferSteps({ text, from: front(from), to: front(to) }) : [];
}

/**
 * Gives two paragraphs each other's text. What others write in either goes along, also at its ends. The first one's
 * leaves first: should that line come apart where it was joined, the other text stands in its upper part.
 */
export function swapTextsOps(
  field: Field,
  first: Paragraph,
  second: Paragraph,
  secondField: Field = field,
): Operations {
  const [own, other] = [fieldValue(first, field), fieldValue(second, secondField)];
  return [
    ...transferOps(field, own, first.id, {
      "paragraph-id": second.id,
      field: secondField,
      p: other.t.length,
    }),
    ...transferOps(secondField, other, second.id, { "paragraph-id": first.id, field, p: 0 }),
  ];
}
