import type { Document } from "../../document/paragraph";
import { applyDocumentOperations } from "../../operations/document-operations";
import { rebaseEnvelope } from "../../operations/transform";
import type { DocumentOperation } from "../../operations/types";

type Operations = readonly DocumentOperation[];

/** Late operations don't fit what others did meanwhile; their writer gets a copy of the draft. */
export class Conflict extends Error {}

/** Both sides rebased: the ordered operations to follow the late ones, the late ones to follow the ordered. */
export function rebase(
  ordered: Operations,
  late: Operations,
): { readonly ordered: Operations; readonly late: Operations } {
  try {
    const { since, lists } = rebaseEnvelope(ordered, [late]);
    return { ordered: since, late: lists.flat() };
  } catch (error) {
    throw new Conflict("The operations can't be rebased", { cause: error });
  }
}

export function applied(document: Document, operations: Operations): Document {
  try {
    return applyDocumentOperations({ document }, operations).document;
  } catch (error) {
    throw new Conflict("The operations don't fit the document", { cause: error });
  }
}
