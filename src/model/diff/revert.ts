import { entries, getIn, has, lookup, remembered, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childIds, childOrderFields } from "@model/document/orders";
import { gapOfCut } from "@model/document/page-cuts";
import {
  type Document,
  mainOrder,
  type OrderPath,
  orderIds,
  type Paragraph,
} from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import { footnoteIds, inOneLine } from "@model/document/paragraph-text";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { translationField } from "@model/modes/translations";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { transferOps } from "@model/operations/making/transfer-ops";
import type { DocumentOperation } from "@model/operations/types";
import { documentProblems } from "@model/operations/validation";
import { unOmitScene } from "@model/production/numbers";
import type { TextPair } from "./diff-info";
import { handedFields, handedFrom } from "./handed-names";
import { withHiddenMarks } from "./hidden-marks";
import { textGroups } from "./hunks";
import { withLaterCuts } from "./later-cuts";
import { fieldTextOps, homesIn, otherFieldOps, withoutChildren } from "./reset";
import { withStrayedMarks } from "./strayed-marks";

type Operations = readonly DocumentOperation[];
type Order = readonly ParagraphId[];
/** What is brought back, and what it began with. */
type Versions = { readonly base: Document; readonly start: Document };

const BEATS = [":document", ":outline", ":beats"] as const;
const FOOTNOTES = [":document", ":footnotes"] as const;

/** What `isThere` already only gets its place. */
const insertion = (
  path: OrderPath,
  after: ParagraphId | undefined,
  paragraphs: readonly Paragraph[],
  isThere = false,
): DocumentOperation => [
  ":insert-paragraphs-after",
  { path, paragraphs, "after-paragraph-id": after ?? null, ...(isThere && { "only-refs?": true }) },
];

/** The alternates and whatever else went with a paragraph. Those of a deleted line are still there, and stand nowhere. */
function childrenOps(versions: Versions, current: Document, parent: Paragraph): Operations {
  const { base } = versions;
  return childOrderFields.flatMap((field) => {
    const path: OrderPath = [":document", ":paragraphs", parent.id, field];
    const gone = (childIds(parent, field) ?? []).filter((id) => !homeNow(versions, current, id));
    // From last to first, each comes before the others.
    return gone.toReversed().flatMap((id): Operations => {
      const left = lookup(current.paragraphs, id);
      const child = left ?? lookup(base.paragraphs, id);
      return child ? [insertion(path, undefined, [left ?? withoutChildren(child)], left !== undefined)] : [];
    });
  });
}

/** Those of the text that comes back, where they were deleted after it. */
const footnoteOps = (versions: Versions, current: Document, paragraph: Paragraph): Operations =>
  footnoteIds([paragraph])
    .filter((id) => !has(current.paragraphs, id))
    .flatMap((id) => lookup(versions.base.paragraphs, id) ?? [])
    .flatMap((footnote) => [
      insertion(FOOTNOTES, undefined, [withoutChildren(footnote)]),
      ...childrenOps(versions, current, footnote),
    ]);

/** The next card has got the name of an act or sequence whose first one had gone, and gives it back as it is called now. */
function cardOps(base: Document, current: Document, card: Paragraph): Operations {
  const names = handedFields.flatMap((field) => {
    const [, ...heirs] = handedFrom(base, current, card.id, field);
    return heirs.map((heir) => [field, heir, lookup(current.paragraphs, heir)?.[field]] as const);
  });
  const own = Object.fromEntries(names.map(([field, , name]) => [field, name]));
  const there = lookup(current.paragraphs, card.id);
  return [
    ...(there
      ? otherFieldOps(there, { ...there, ...own })
      : [
          insertion(BEATS, orderIds({ document: current }, BEATS).at(-1), [
            { ...withoutChildren(card), ...own },
          ]),
        ]),
    ...names.map(([field, heir]) => [":set-fields", { "paragraph-id": heir, unset: [`:${field}`] }] as const),
  ];
}

function restoringOps(
  versions: Versions,
  current: Document,
  paragraph: Paragraph,
  after?: ParagraphId,
): Operations {
  const { base } = versions;
  const beat = lookup(base.paragraphs, paragraph["beat-id"] ?? "");
  const isBeatTaken = beat && [...values(current.paragraphs)].some((other) => other["beat-id"] === beat.id);
  const restored = inOneLine(withoutChildren(isBeatTaken ? { ...paragraph, "beat-id": null } : paragraph));
  return [
    insertion(mainOrder, after, [restored]),
    ...childrenOps(versions, current, paragraph),
    ...(beat && !(isBeatTaken && has(current.paragraphs, beat.id)) ? cardOps(base, current, beat) : []),
  ];
}

/** The place in the order of a version where a paragraph belongs now: behind the last one that still stands there. */
const placeIn = (order: readonly ParagraphId[], current: readonly ParagraphId[], id: ParagraphId) => {
  const standing = new Set(current);
  return order.slice(0, order.indexOf(id)).findLast((each) => standing.has(each));
};

const homesOf = remembered(homesIn);

/** The order that holds the paragraph. Nearly always it is the text, and then the others needn't be read. */
const homeOf = (document: Document, id: ParagraphId): OrderPath | undefined =>
  document["paragraph-order"].includes(id) ? mainOrder : homesOf(document).get(id)?.[0];

/** Reverting brings nothing to a new place, so after each of its steps the old ones tell enough. */
const homeNow = ({ base, start }: Versions, current: Document, id: ParagraphId): OrderPath | undefined =>
  current["paragraph-order"].includes(id)
    ? mainOrder
    : [start, base]
        .flatMap((version) => homesOf(version).get(id) ?? [])
        .find((path) => orderIds({ document: current }, path).includes(id));

/** What went with a deleted note stands nowhere, and the text that it takes back would go with it. */
function returnOps(versions: Versions, current: Document, shown: Order, paragraph: Paragraph): Operations {
  const { base } = versions;
  const home = homeOf(base, paragraph.id);
  if (!home || homeNow(versions, current, paragraph.id)) return [];
  const path = getIn({ document: current }, home) ? home : mainOrder;
  const was = path === home && home !== mainOrder ? orderIds({ document: base }, home) : shown;
  const after = placeIn(was, orderIds({ document: current }, path), paragraph.id);
  return [insertion(path, after, [paragraph], true)];
}

/** What was tagged or commented on since stays so. */
const taggedTexts = (before: Paragraph, now: Paragraph) =>
  Object.fromEntries(
    richTextKeys(before).flatMap((key) => {
      const [old, own] = [before[key], now[key]];
      return old && own ? [[key, withHiddenMarks(old, old, own)]] : [];
    }),
  );

function paragraphOps(
  versions: Versions,
  current: Document,
  shown: readonly ParagraphId[],
  id: ParagraphId,
): Operations {
  const { base } = versions;
  const [before, now] = [lookup(base.paragraphs, id), lookup(current.paragraphs, id)];
  const order = current["paragraph-order"];
  if (before && now)
    return [
      ...otherFieldOps(now, before, [":kind", ":format"]),
      ...fieldTextOps(now, { ...before, ...taggedTexts(before, now) }),
      ...returnOps(versions, current, shown, now),
    ];
  if (before) {
    // Text may have come out of a note, and goes back there.
    const home = shown.includes(id) ? undefined : homeOf(base, id);
    if (!home || home === mainOrder || !getIn({ document: current }, home))
      return restoringOps(versions, current, before, placeIn(shown, order, id));
    const [was, is] = [base, current].map((document) => orderIds({ document }, home)) as [Order, Order];
    return [insertion(home, placeIn(was, is, id), [withoutChildren(before)])];
  }
  // What has come and gone since is only named, so that nobody's undo brings it back.
  if (!now) return [[":set-fields", { "paragraph-id": id }]];
  // The heading of an omitted scene goes when that comes back.
  const omitted = now["placeholder-for-stash"];
  const returning = omitted && unOmitScene({ document: current }, omitted);
  if (returning) return returning.operations;
  const path = homeNow(versions, current, id);
  if (!path) return [];
  // A draft always has a line to write on.
  const blank =
    order.length === 1 && order[0] === id
      ? [insertion(mainOrder, id, [newParagraph(now.kind === ":dual" ? ":action" : now.kind)])]
      : [];
  return [...blank, [":remove-paragraphs-after", { path, paragraphs: [now] }]];
}

/** What was translated of the rest of a line goes back with it, right behind what the line has itself. */
function translationOps({ base, start }: Versions, group: Order, id: ParagraphId): Operations {
  const rest = lookup(start.paragraphs, id);
  if (!rest?.translations || has(base.paragraphs, id)) return [];
  const order = start["paragraph-order"];
  const isLine = (each: ParagraphId) => group.includes(each) && has(base.paragraphs, each);
  const above = order.slice(0, order.indexOf(id)).findLast(isLine) ?? order.find(isLine);
  if (!above) return [];
  const own = lookup(start.paragraphs, above)?.translations;
  return [...entries(rest.translations)].flatMap(([name, text]): Operations => {
    const [before, field] = [lookup(own, name) ?? emptyRichText, translationField(name)];
    const p = before.t.length;
    const gap = before.t && text?.t && gapOfCut(before, text);
    return [
      ...transferOps(field, text ?? emptyRichText, id, { "paragraph-id": above, p }),
      ...(gap
        ? [[":change-content", { "paragraph-id": above, field, change: [{ p, i: gap }] }] as const]
        : []),
    ];
  });
}

/**
 * Exact operations that take back what happened to these paragraphs since the base, and the document after
 * them. `shown` is the order of the comparison, which says where removed paragraphs stood. Those between which text
 * went, by the `pairs` of the summary, go together: one half alone would double the text, or lose it.
 */
export function revertParagraphs(
  given: Document,
  current: Document,
  shown: readonly ParagraphId[],
  ids: readonly ParagraphId[],
  pairs: Iterable<TextPair> = [],
): { readonly ops: Operations; readonly document: Document } {
  const base = withLaterCuts(given, current);
  const versions = { base, start: current };
  let state = { document: current };
  const groups = textGroups(pairs, () => true);
  const wanted = new Set(ids.flatMap((id) => groups.get(id) ?? [id]));
  const inText = shown.filter((id) => wanted.has(id));
  // From last to first, so that neighbours that come back after the same paragraph keep their order.
  const ops = [...new Set([...inText.toReversed(), ...wanted])].flatMap((id) => {
    const before = lookup(base.paragraphs, id);
    const own = exactOperations(state, [
      ...translationOps(versions, groups.get(id) ?? [], id),
      ...paragraphOps(versions, state.document, shown, id),
      ...(before ? footnoteOps(versions, state.document, before) : []),
    ]);
    state = applyDocumentOperations(state, own);
    return own;
  });
  for (const group of new Set([...wanted].flatMap((id) => [groups.get(id) ?? []]))) {
    const [before, other, now] = [base, current, state.document].map(({ paragraphs }) =>
      group.flatMap((id) => lookup(paragraphs, id) ?? []),
    ) as [Paragraph[], Paragraph[], Paragraph[]];
    const own = withStrayedMarks(before, other, now).flatMap((each) =>
      fieldTextOps(lookup(state.document.paragraphs, each.id)!, each),
    );
    state = applyDocumentOperations(state, own);
    ops.push(...own);
  }
  return { ops, document: state.document };
}

/** Whether the second document has damage that the first one hasn't. */
export function addsProblems(before: Document, after: Document): boolean {
  const count = before === after ? 0 : documentProblems({ document: after }).length;
  return count > 0 && count > documentProblems({ document: before }).length;
}
