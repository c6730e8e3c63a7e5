import { lookup } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { hasSoundSettings, isSoundParagraph } from "@model/document/sound-document";
import { applyDocumentOperations, opsParagraphIds } from "@model/operations/document-operations";
import { rebaseEnvelope } from "@model/operations/transform";
import type { DocumentOperation } from "@model/operations/types";
import { isStorable } from "@service/requests/request-checks";
import { doublesParagraph } from "./doubled-paragraphs";

type Operations = readonly DocumentOperation[];

/** Late operations don't fit what others did meanwhile; their writer gets a copy of the draft. */
export class Conflict extends Error {}

/** About two seconds, during which everybody waits. It takes hours of typing by two in the same paragraph. */
const MOST_WORK = 80_000_000;

/** Both sides rebased: the ordered operations to follow the late ones, the late ones to follow the ordered. */
export function rebase(
  ordered: Operations,
  late: Operations,
): { readonly ordered: Operations; readonly late: Operations } {
  let left = MOST_WORK;
  const spend = (work: number): void => {
    left -= work;
    if (left < 0) throw new Error("It would take too long");
  };
  try {
    const { since, lists } = rebaseEnvelope(ordered, [late], { spend });
    return { ordered: since, late: lists.flat() };
  } catch (error) {
    throw new Conflict("The operations can't be rebased", { cause: error });
  }
}

function isSoundAfter(document: Document, operations: Operations): boolean {
  for (const id of opsParagraphIds(operations)) {
    const paragraph = lookup(document.paragraphs, id);
    if (paragraph !== undefined && !(isSoundParagraph(paragraph) && isStorable(paragraph))) return false;
  }
  const setsOwnFields = operations.some(
    ([kind, params]) => kind === ":set-fields" && !params["paragraph-id"],
  );
  return !setsOwnFields || hasSoundSettings(document);
}

/** The document with the operations, when they fit it and leave nothing in it that a page can't show. */
export function applied(document: Document, operations: Operations): Document {
  let changed: Document;
  try {
    changed = applyDocumentOperations({ document }, operations).document;
  } catch (error) {
    throw new Conflict("The operations don't fit the document", { cause: error });
  }
  if (doublesParagraph(document, changed, operations))
    throw new Conflict("The operations bring a paragraph that is there already");
  if (!isSoundAfter(changed, operations)) throw new Conflict("The operations would damage the document");
  return changed;
}
