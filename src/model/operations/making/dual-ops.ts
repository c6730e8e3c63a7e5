import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { opOrderPath } from "../applying/document-operations";
import type { DocumentOperation, DualText, OperationParams } from "../types";
import { haveSameLetters, SameLetters } from "./same-letters";

type Place = { readonly "paragraph-id": ParagraphId; readonly field: Field; readonly offset: number };

/** Where a place of a removed paragraph is now; nothing when its text went altogether. */
export function placeInCopy(
  texts: readonly DualText[] | undefined,
  { "paragraph-id": id, field, offset }: Place,
): Place | undefined {
  for (const text of texts?.toReversed() ?? []) {
    const part = { "paragraph-id": text["paragraph-id"], field: ":content", offset: text.p } as const;
    const dual = { "paragraph-id": text["dual-id"], field: text["dual-field"], offset: text["dual-p"] };
    const [from, to] = id === part["paragraph-id"] ? [part, dual] : [dual, part];
    if (from["paragraph-id"] === id && from.field === field && from.offset <= offset)
      return { ...to, offset: to.offset + Math.min(offset - from.offset, text.l) };
  }
  return undefined;
}

/** The texts that both sides of an exchange have in common, in their order. */
function dualTextsOf(old: readonly Paragraph[], fresh: readonly Paragraph[]): readonly DualText[] {
  const letters = fresh[0]?.kind === ":dual" ? new SameLetters(old, fresh) : new SameLetters(fresh, old);
  return letters.from.flatMap(({ id, field, t }, slot) => {
    if (field !== ":content") return [];
    const stretches = letters.stretches(slot, 0, t.length);
    const texts = stretches.length > 0 ? stretches : [{ p: 0, l: 0, to: letters.placeOf(slot, 0) }];
    return texts.map(({ p, l, to }): DualText => {
      const { id: dualId, field: dualField } = letters.to[to.slot]!;
      return { "paragraph-id": id, p, l, "dual-id": dualId, "dual-field": dualField, "dual-p": to.p };
    });
  });
}

type Operations = readonly DocumentOperation[];

/** The exchange that the two operations make up, as they are or undone. */
function exchangeOf(insertion: DocumentOperation, removal: DocumentOperation | undefined) {
  if (insertion[0] !== ":insert-paragraphs-after" || removal?.[0] !== ":remove-paragraphs-after")
    return undefined;
  const {
    paragraphs: fresh,
    "after-paragraph-id": above = null,
    "dual-texts": texts,
    ...flags
  } = insertion[1];
  const { paragraphs: old, "after-paragraph-id": aboveOld = null } = removal[1];
  if (!texts || !removal[1]["dual-texts"] || !haveSameLetters(old, fresh)) return undefined;
  const isUndone = above !== null && above === old.at(-1)?.id;
  if (!isUndone && aboveOld !== fresh.at(-1)?.id) return undefined;
  const place = { path: opOrderPath(insertion[1]), "after-paragraph-id": isUndone ? aboveOld : above };
  return [":exchange", { ...flags, ...place, old, fresh }] as const;
}

/** Makes one operation of the two that exchange a dual dialogue and its speeches. */
export function withExchanges(operations: Operations): Operations {
  const isPart = ([kind, params]: DocumentOperation) =>
    kind === ":no-op" ? params.exchange : kind === ":remove-paragraphs-after" && params["dual-texts"];
  if (!operations.some(isPart)) return operations;
  const joined: DocumentOperation[] = [];
  for (let k = 0; k < operations.length; k++) {
    const operation = operations[k]!;
    const exchange = exchangeOf(operation, operations[k + 1]);
    if (exchange) k++;
    const absent = operation[0] === ":no-op" && operation[1].exchange;
    joined.push(exchange ?? (absent ? [":exchange", absent] : operation));
  }
  return joined;
}

export const withoutExchanges = (operations: Operations): Operations =>
  operations.some(([kind]) => kind === ":exchange")
    ? operations.flatMap((each) => (each[0] === ":exchange" ? exchangeSteps(each[1]) : [each]))
    : operations;

/** An exchange as it is stored, sent and applied: the new paragraphs come, then the old ones go. */
function exchangeSteps(exchange: OperationParams[":exchange"]): Operations {
  if (exchange["absent?"]) return [[":no-op", { exchange }]];
  const { old, fresh, path, "after-paragraph-id": after, "absent?": _, ...flags } = exchange;
  const common = { ...flags, path, "dual-texts": dualTextsOf(old, fresh) };
  const last = fresh.at(-1)?.id ?? after;
  return [
    [":insert-paragraphs-after", { ...common, "after-paragraph-id": after, paragraphs: fresh }],
    [":remove-paragraphs-after", { ...common, "after-paragraph-id": last, paragraphs: old }],
  ];
}

/** Puts a dual dialogue in the place of the speeches that it holds, or the other way round. */
export const exchangeDualOps = (
  place: { readonly path: OrderPath; readonly "after-paragraph-id": ParagraphId | null },
  old: readonly Paragraph[],
  fresh: readonly Paragraph[],
): Operations => exchangeSteps({ ...place, old, fresh });
