import {
  changedKeys,
  entriesOf,
  equal,
  getIn,
  isEmptyMap,
  isMap,
  type Keyword,
  lookup,
  type PathSegment,
  putAll,
  setIn,
} from "@model/data";
import type { Document } from "@model/document/paragraph";
import { isRichText, type ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "../types";
import { applyDocumentOperations } from "./document-operations";

type Operations = readonly DocumentOperation[];

export type DocumentDifference = {
  readonly "paragraph-ids": readonly ParagraphId[];
  /** Keys of the document besides its paragraphs, such as `":paragraph-order"`. */
  readonly keys: readonly Keyword[];
};

type RebuiltDocument = {
  /** The document as the service has it now: the base of the next rebuilding. */
  readonly base: Document;
  /** What to show; the very document that is shown already when there is no difference. */
  readonly document: Document;
  readonly difference: DocumentDifference | null;
};

/** A field that has nothing any more is as good as one that was never set: null, or an empty map, order or text. */
function withoutEmpty(value: unknown): unknown {
  if (value === null) return undefined;
  if (Array.isArray(value)) return value.length > 0 ? value : undefined;
  if (!isMap(value)) return value;
  if (isRichText(value) && value.t === "") return undefined;
  let map = value as object; // safe: this has just been tested
  for (const [key, old] of entriesOf(value)) map = setIn(map, [key as PathSegment], withoutEmpty(old));
  return isEmptyMap(map) ? undefined : map;
}

const isSame = (a: unknown, b: unknown): boolean => equal(a, b) || equal(withoutEmpty(a), withoutEmpty(b));

/** Where two documents differ. For two that come from one, only what was touched since is compared. */
export function documentDifference(a: Document, b: Document): DocumentDifference | null {
  const ids = changedKeys(a.paragraphs, b.paragraphs).filter(
    (id) => !isSame(lookup(a.paragraphs, id), lookup(b.paragraphs, id)),
  );
  // Safe: a document is a record, whose keys are keywords.
  const allKeys = new Set([...entriesOf(a), ...entriesOf(b)].map(([key]) => key as Keyword));
  const keys = [...allKeys].filter(
    (key) => key !== ":paragraphs" && !isSame(getIn(a, [key]), getIn(b, [key])),
  );
  return ids.length > 0 || keys.length > 0 ? { "paragraph-ids": ids, keys } : null;
}

export const applied = (document: Document, operations: Operations): Document =>
  applyDocumentOperations({ document }, operations).document;

/**
 * What a writer has to see after an acknowledgement: the document at the old `base`, with the operations since
 * then as the service `ordered` them, and the `unsent` ones, already rebased, on top. `shown` is what the
 * transformed operations made of the writer's own document. Throws when the operations don't fit.
 */
export function rebuildDocument(from: {
  readonly base: Document;
  readonly ordered: Operations;
  readonly unsent: Operations;
  readonly shown: Document;
}): RebuiltDocument {
  const { shown, unsent } = from;
  const base = applied(from.base, from.ordered);
  const rebuilt = applied(base, unsent);
  const difference = documentDifference(shown, rebuilt);
  const document = difference ? corrected(shown, rebuilt, difference) : shown;
  // One object for both where they are equal, so that the next comparison starts from nothing.
  return { base: unsent.length === 0 ? document : base, document, difference };
}

/** Whatever is equal stays the same object and isn't drawn again. */
function corrected(shown: Document, rebuilt: Document, difference: DocumentDifference): Document {
  const paragraphs = putAll(
    shown.paragraphs,
    // Safe: a paragraph that isn't there takes its key away.
    difference["paragraph-ids"].map((id) => [id, lookup(rebuilt.paragraphs, id)!] as const),
  );
  return difference.keys.reduce((document, key) => setIn(document, [key], getIn(rebuilt, [key])), {
    ...shown,
    paragraphs,
  });
}
