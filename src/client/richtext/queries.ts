import { query, question } from "@client/core/views/queries";
import { footnoteCitation } from "@model/document/citations/citations";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/views/queries" {
  interface Queries {
    /** What a footnote that cites sources shows in place of its marker. */
    ":richtext/citation": (id: ParagraphId) => string | undefined;
  }
}

query(":richtext/citation", (id) => ({
  inputs: [question(":document")],
  derive: (document: Document | undefined) =>
    footnoteCitation({ document }, id, document?.format?.citations?.style)?.t,
}));
