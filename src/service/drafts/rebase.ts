import type { Document } from "../../document/paragraph";
import { applyDocumentOperations } from "../../operations/document-operations";
import type { DocumentOperation } from "../../operations/types";

type Operations = readonly DocumentOperation[];

/** Late operations can't be fitted to what others did meanwhile; their writer gets a copy of the draft. */
export class Conflict extends Error {}

/** Both sides rebased: the ordered operations to follow the late ones, the late ones to follow the ordered. */
export function rebase(
  ordered: Operations,
  late: Operations,
): { readonly ordered: Operations; readonly late: Operations } {
  if (ordered.length === 0 || late.length === 0) return { ordered, late };
  throw new Conflict("Not yet");
}

export function applied(document: Document, operations: Operations): Document {
  try {
    return applyDocumentOperations({ document }, operations).document;
  } catch (error) {
    throw new Conflict("The operations don't fit the document", { cause: error });
  }
}
