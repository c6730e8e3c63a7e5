import { has, lookup, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childIds, childOrderFields } from "@model/document/orders";
import {
  type Document,
  mainOrder,
  type OrderPath,
  orderIds,
  type Paragraph,
} from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/document-operations";
import { exactOperations } from "@model/operations/exact-operations";
import type { DocumentOperation } from "@model/operations/types";
import { documentProblems } from "@model/operations/validation";
import { fieldTextOps, withoutChildren } from "./reset";

type Operations = readonly DocumentOperation[];

const BEATS = [":document", ":outline", ":beats"] as const;

const insertion = (
  path: OrderPath,
  after: ParagraphId | undefined,
  paragraphs: readonly Paragraph[],
): DocumentOperation => [
  ":insert-paragraphs-after",
  { path, paragraphs, "after-paragraph-id": after ?? null },
];

/** The alternates and whatever else went with a paragraph. */
function childrenOps(base: Document, current: Document, parent: Paragraph): Operations {
  return childOrderFields.flatMap((field) => {
    const gone = (childIds(parent, field) ?? []).filter((id) => !has(current.paragraphs, id));
    const children = gone.flatMap((id) => lookup(base.paragraphs, id) ?? []).map(withoutChildren);
    return children.length > 0
      ? [insertion([":document", ":paragraphs", parent.id, field], undefined, children)]
      : [];
  });
}

function restoringOps(
  base: Document,
  current: Document,
  paragraph: Paragraph,
  after?: ParagraphId,
): Operations {
  const beat = lookup(base.paragraphs, paragraph["beat-id"] ?? "");
  const isBeatTaken = beat && [...values(current.paragraphs)].some((other) => other["beat-id"] === beat.id);
  const restored = withoutChildren(isBeatTaken ? { ...paragraph, "beat-id": null } : paragraph);
  const lastBeat = orderIds({ document: current }, BEATS).at(-1);
  return [
    insertion(mainOrder, after, [restored]),
    ...childrenOps(base, current, paragraph),
    ...(beat && !has(current.paragraphs, beat.id)
      ? [insertion(BEATS, lastBeat, [withoutChildren(beat)])]
      : []),
  ];
}

function paragraphOps(
  base: Document,
  current: Document,
  shown: readonly ParagraphId[],
  id: ParagraphId,
): Operations {
  const [before, now] = [lookup(base.paragraphs, id), lookup(current.paragraphs, id)];
  if (before && now) return fieldTextOps(now, before);
  const order = current["paragraph-order"];
  if (before) {
    const standing = new Set(order);
    return restoringOps(
      base,
      current,
      before,
      shown.slice(0, shown.indexOf(id)).findLast((each) => standing.has(each)),
    );
  }
  if (!now || !order.includes(id)) return [];
  // A draft always has a line to write on.
  const blank =
    order.length === 1
      ? [insertion(mainOrder, id, [newParagraph(now.kind === ":dual" ? ":action" : now.kind)])]
      : [];
  return [...blank, [":remove-paragraphs-after", { path: mainOrder, paragraphs: [now] }]];
}

/**
 * Exact operations that take back what happened to these paragraphs since the base, and the document after
 * them. `shown` is the order of the comparison, which says where removed paragraphs stood.
 */
export function revertParagraphs(
  base: Document,
  current: Document,
  shown: readonly ParagraphId[],
  ids: readonly ParagraphId[],
): { readonly ops: Operations; readonly document: Document } {
  let state = { document: current };
  // From last to first, so that neighbours that come back after the same paragraph keep their order.
  const ops = ids.toReversed().flatMap((id) => {
    const own = exactOperations(state, paragraphOps(base, state.document, shown, id));
    state = applyDocumentOperations(state, own);
    return own;
  });
  return { ops, document: state.document };
}

/** Whether the second document has damage that the first one hasn't. */
export const addsProblems = (before: Document, after: Document): boolean =>
  documentProblems({ document: after }).length > documentProblems({ document: before }).length;
