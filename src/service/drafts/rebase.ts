import { finishAtOnce, isKeyword, keys, lookup } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import { hasSoundSettings, isSoundParagraph } from "@model/document/sound-document";
import { applyInSteps, opsParagraphIds } from "@model/operations/applying/document-operations";
import { rebaseEnvelopeInSteps } from "@model/operations/transform";
import type { DocumentOperation } from "@model/operations/types";
import { isTyping } from "@model/operations/undoing/squash";
import { isStorable, MOST_FIELDS } from "@service/requests/request-checks";
import { doublesParagraph } from "./doubled-paragraphs";
import {
  MOST_IN_DRAFT,
  MOST_IN_PARAGRAPH,
  refuseTooMuch,
  TooMuch,
  weighDocument,
  weighInSteps,
  weighOwn,
} from "./weight";

type Operations = readonly DocumentOperation[];

/** Late operations don't fit what others did meanwhile; their writer gets a copy of the draft. */
export class Conflict extends Error {}

/** About two seconds. It takes hours of typing by two in the same paragraph. */
const MOST_WORK = 80_000_000;

type Rebased = { readonly ordered: Operations; readonly late: Operations };

/** Both sides rebased: the ordered operations to follow the late ones, the late ones to follow the ordered. */
export function* rebaseInSteps(ordered: Operations, late: Operations): Generator<undefined, Rebased> {
  let left = MOST_WORK;
  const spend = (work: number): void => {
    left -= work;
    if (left < 0) throw new Error("It would take too long");
  };
  try {
    const { since, lists } = yield* rebaseEnvelopeInSteps(ordered, [late], { spend });
    return { ordered: since, late: lists.flat() };
  } catch (error) {
    throw new Conflict("The operations can't be rebased", { cause: error });
  }
}

export const rebase = (ordered: Operations, late: Operations): Rebased =>
  finishAtOnce(rebaseInSteps(ordered, late));

/** What an earlier build has stored stays as it is, and can be written in. */
function* refuseUnsound(
  before: Document,
  after: Document,
  operations: Operations,
): Generator<undefined, void> {
  const damages = (isSound: (document: Document) => boolean): boolean => !isSound(after) && isSound(before);
  const fail = () => new Conflict("The operations would damage the document");
  for (const id of opsParagraphIds(operations)) {
    const isSound = ({ paragraphs }: Document) => {
      const paragraph = lookup(paragraphs, id);
      return paragraph === undefined || (isSoundParagraph(paragraph) && isStorable(paragraph));
    };
    if (damages(isSound)) throw fail();
    yield;
  }
  const setsOwnFields = operations.some(
    ([kind, params]) => kind === ":set-fields" && !params["paragraph-id"],
  );
  if (setsOwnFields && damages(hasSoundSettings)) throw fail();
}

/** Each field that a record hasn't had copies all the others. */
function refuseManyFields(operations: Operations): void {
  const written = operations.flatMap(([kind, params]) =>
    kind === ":set-fields"
      ? Array.from(keys(params.to), (field) => [params["paragraph-id"] ?? "", ...fieldPath(field)])
      : [],
  );
  if (written.length <= MOST_FIELDS) return;
  const records = new Map<string, Set<string>>();
  for (const path of written)
    for (const [depth, name] of path.entries()) {
      if (!isKeyword(name)) continue;
      const record = path.slice(0, depth).join(" ");
      const fields = records.get(record) ?? new Set();
      records.set(record, fields.add(name));
      if (fields.size > MOST_FIELDS) throw new TooMuch();
    }
}

function* refuseHeavyParagraphs(
  before: Document,
  after: Document,
  operations: Operations,
): Generator<undefined, void> {
  for (const id of opsParagraphIds(operations)) {
    const own = ({ paragraphs }: Document) => weighOwn(lookup(paragraphs, id));
    refuseTooMuch(own(after), () => own(before), MOST_IN_PARAGRAPH);
    yield;
  }
}

const refuseHeavyDocument = (before: Document, after: Document): void =>
  refuseTooMuch(weighDocument(after), () => weighDocument(before), MOST_IN_DRAFT);

function* changedBy(document: Document, operations: Operations): Generator<undefined, Document> {
  try {
    return (yield* applyInSteps({ document }, operations)).document;
  } catch (error) {
    throw new Conflict("The operations don't fit the document", { cause: error });
  }
}

/** The document with the operations, when they fit it and leave nothing in it that a page can't show. */
export function* appliedInSteps(document: Document, operations: Operations): Generator<undefined, Document> {
  refuseManyFields(operations);
  const changed = yield* changedBy(document, operations);
  yield* refuseHeavyParagraphs(document, changed, operations);
  yield* weighInSteps(changed);
  refuseHeavyDocument(document, changed);
  yield;
  if (doublesParagraph(document, changed, operations))
    throw new Conflict("The operations bring a paragraph that is there already");
  yield;
  yield* refuseUnsound(document, changed, operations);
  return changed;
}

export const applied = (document: Document, operations: Operations): Document =>
  finishAtOnce(appliedInSteps(document, operations));

/** The same for a part of what only writes in texts, unless somebody has removed one. All parts are weighed together. */
export function writtenIn(document: Document, texts: Operations): Document {
  if (!isTyping(texts)) return applied(document, texts);
  const changed = finishAtOnce(changedBy(document, texts));
  finishAtOnce(refuseHeavyParagraphs(document, changed, texts));
  finishAtOnce(refuseUnsound(document, changed, texts));
  return changed;
}

/** Tries all parts in steps, and gives for each document on the way the next one. */
export function* writtenInParts(
  document: Document,
  parts: readonly Operations[],
): Generator<undefined, ReadonlyMap<Document, Document>> {
  const next = new Map<Document, Document>();
  let last = document;
  for (const part of parts) {
    const written = writtenIn(last, part);
    // Also after a part whose texts have all been removed, the next one has a document of its own to begin from.
    const changed = written === last ? { ...last } : written;
    next.set(last, changed);
    last = changed;
    yield;
  }
  refuseHeavyDocument(document, last);
  return next;
}
