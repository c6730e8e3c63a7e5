import { type Dict, dict, entries, equal, lookup, print } from "@model/data";
import { type NewFields, newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  type HoldsDocument,
  mainOrder,
  type NumberRecord,
  type OrderPath,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { inOneLine } from "@model/document/paragraph-text";
import { emptyRichText, type Field, type ParagraphId, splitRichText } from "@model/document/rich-text";
import { inOrder } from "@model/document/screenplay/scene-number";
import { deletionOf, insertionOf } from "../text/text-change";
import type { DocumentOperation } from "../types";
import { transferOps } from "./transfer-ops";

type Split = Extract<DocumentOperation, readonly [":split", unknown]>;
type SetFields = Extract<DocumentOperation, readonly [":set-fields", unknown]>;

/** Moves the text from the offset on into a new paragraph right after this one. */
export function splitParagraphOp(
  path: OrderPath,
  paragraph: Paragraph,
  offset: number,
  fields: NewFields = {},
): Split {
  const { id, kind, content = emptyRichText, "locked-page": lockedPage } = paragraph;
  const [, after] = splitRichText(content, offset);
  const next = newParagraph(kind === ":image" ? ":general" : kind, {
    ...(lockedPage && { "locked-page": lockedPage }),
    ...fields,
    content: after,
  });
  const deletion = deletionOf(content, offset);
  const added = equal(path, mainOrder) ? inOneLine(next) : next;
  return [":split", { "order-path": path, "paragraph-id": id, deletion, paragraph: added }];
}

/**
 * Joins the second paragraph, which follows the first, to that, with its translations and alternates. All of it is one
 * step: what others write in them goes along, and undoing gives each its own.
 */
export function joinOps(
  state: HoldsDocument,
  path: OrderPath,
  first: Paragraph,
  second: Paragraph,
): readonly DocumentOperation[] {
  const [from, to] = [second, first].map(({ id }) => childOrder(id, ":alts"));
  const alternates = orderParagraphs(state, from);
  const ids = alternates.map(({ id }) => id);
  const move = { "from-path": from!, "from-id": null, "to-path": to!, "to-id": first.alts?.at(-1) ?? null };
  const parent = (id: ParagraphId) => dict<Field, unknown>([[":parent-id", id]]);
  const insertion = insertionOf(second.content ?? emptyRichText, first.content?.t.length ?? 0);
  return [
    ...(ids.length > 0 ? [[":paragraphs/move", { ...move, "paragraph-ids": ids }] as const] : []),
    ...ids.map((id): DocumentOperation => {
      return [":set-fields", { "paragraph-id": id, from: parent(second.id), to: parent(first.id) }];
    }),
    ...Array.from(entries(second.translations)).flatMap(([translation, text]) => {
      const p = lookup(first.translations, translation)?.t.length ?? 0;
      const end = { "paragraph-id": first.id, p };
      return transferOps([":translations", translation], text ?? emptyRichText, second.id, end);
    }),
    [":merge", { "base-id": first.id, paragraph: second, insertion, "order-path": path }],
  ];
}

/** A page break inside or before a paragraph, with the number of the page that begins there. */
export type PageBreak = {
  readonly "paragraph-id": ParagraphId;
  readonly offset: number;
  readonly "page*": NumberRecord;
};

/**
 * Cuts every paragraph that runs over a page break, so that each lies on one page. The breaks come back by their
 * paragraph; one that cut it names the new paragraph in `split-id`.
 */
export function splitLockedParagraphs<Break extends PageBreak>(
  state: HoldsDocument,
  path: OrderPath,
  breaks: readonly Break[],
): readonly [
  breaks: Dict<ParagraphId, Break & { readonly "split-id"?: ParagraphId }>,
  operations: readonly Split[],
] {
  const operations: Split[] = [];
  const entries = breaks.map((pageBreak) => {
    const { "paragraph-id": id, offset, "page*": page } = pageBreak;
    const paragraph = offset === 0 ? undefined : paragraphById(state, id);
    if (!paragraph) return [id, pageBreak] as const;
    const fields = { "locked-page": page, "lock-split-from": id };
    const operation = splitParagraphOp(path, paragraph, offset + 1, fields);
    operations.push(operation);
    return [id, { ...pageBreak, "split-id": operation[1].paragraph.id }] as const;
  });
  return [dict(entries), operations];
}

/** The locked page of each paragraph. A lock that a move has put out of order begins none, as on paper. */
export function lockedPagesOf(paragraphs: readonly Paragraph[]): readonly (NumberRecord | undefined)[] {
  const locks: NumberRecord[] = [];
  const places = paragraphs.map(({ "locked-page": lock }) => {
    if (lock && !equal(lock, locks.at(-1))) locks.push(lock);
    return lock ? locks.length - 1 : undefined;
  });
  const inForce = inOrder(locks);
  let page: NumberRecord | undefined;
  return places.map((place) => {
    page = (place !== undefined && inForce[place]) || page;
    return page;
  });
}

/** Whether the paragraphs lie on more than one locked page; nothing while pages are not locked. */
export function spansLockedPages(
  state: HoldsDocument,
  ids: readonly ParagraphId[],
  path?: OrderPath,
): boolean | undefined {
  if (!state.document?.production?.["page-lock-level"]) return undefined;
  const wanted = new Set(ids);
  const pages = new Set<string>();
  const paragraphs = orderParagraphs(state, path);
  for (const [index, page] of lockedPagesOf(paragraphs).entries())
    if (wanted.delete(paragraphs[index]!.id)) pages.add(print([page?.base ?? null, page?.sub ?? []]));
  return pages.size + wanted.size > 1;
}

/** Makes the paragraph start a page, with no space above it. */
export const pageBreakFieldOp = ({ id, format }: Paragraph): SetFields => [
  ":set-fields",
  {
    "paragraph-id": id,
    from: dict<Field, unknown>([
      [[":format", ":page-break?"], format?.["page-break?"] ?? null],
      [[":format", ":top"], format?.top ?? null],
    ]),
    to: dict<Field, unknown>([
      [[":format", ":page-break?"], true],
      [[":format", ":top"], 0],
    ]),
  },
];

const AUTO_CONTD = [":format", ":elements", ":character", ":auto-contd?"] as const;

/** Records whether this script marks a character who speaks on with CONT'D by itself. */
export const characterFormatOp = (isAutomatic: boolean): SetFields => [
  ":set-fields",
  {
    from: dict<Field, unknown>([[AUTO_CONTD, null]]),
    to: dict<Field, unknown>([[AUTO_CONTD, isAutomatic]]),
  },
];

/** For plain texts in which several people may write at the same moment. */
export const asTyped = (operations: readonly DocumentOperation[]): readonly DocumentOperation[] =>
  operations.map((operation) =>
    operation[0] === ":set-fields" ? [operation[0], { ...operation[1], "typed?": true }] : operation,
  );
