// One comparison takes the place of another that is nearly the same.
import type { Effects } from "@client/core/loop/effects";
import { event } from "@client/core/loop/events";
import { changedKeys, dict, entries, equal, lookup, putAll } from "@model/data";
import type { Document, Paragraph } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";

const MOST_SINGLE_CHANGES = 200;

const differingIds = (a: Document, b: Document): readonly ParagraphId[] =>
  changedKeys(a.paragraphs, b.paragraphs).filter(
    (id) => !equal(lookup(a.paragraphs, id), lookup(b.paragraphs, id)),
  );

/** The shown document with the paragraphs of the next one; what is equal stays the same object and isn't drawn again. */
export const withParagraphsOf = (shown: Document, next: Document): Document => ({
  ...next,
  // Safe: a paragraph that isn't there takes its key away.
  paragraphs: putAll(
    shown.paragraphs,
    differingIds(shown, next).map((id) => [id, lookup(next.paragraphs, id)!] as const),
  ),
});

function replacementOp(from: Paragraph, to: Paragraph): DocumentOperation {
  const changed = [...entries(to)].filter(([key, value]) => !equal(lookup(from, key), value));
  const unset = [...entries(from)].map(([key]) => key).filter((key) => lookup(to, key) === undefined);
  return [":set-fields", { "paragraph-id": to.id, to: dict<Field, unknown>(changed), unset }];
}

export const analyseAnew: Effects = {
  "dispatch-after": [event(":analyzer/init-order-path", { "load-draft?": true, "no-clean?": true })],
};

/** The analyzer counts marked lines and deleted text, so its copy follows. */
export function analyzerEffects(before: Document, after: Document): Effects {
  const pairs = differingIds(before, after).map(
    (id) => [lookup(before.paragraphs, id), lookup(after.paragraphs, id)] as const,
  );
  const isSmall = pairs.length <= MOST_SINGLE_CHANGES && pairs.every(([from]) => from);
  if (!isSmall || !equal(before["paragraph-order"], after["paragraph-order"])) return analyseAnew;
  const ops = pairs.flatMap(([from, to]) => (from && to ? [replacementOp(from, to)] : []));
  return ops.length > 0 ? { analyzer: [[":analyzer/remote-ops", ops]] } : {};
}
