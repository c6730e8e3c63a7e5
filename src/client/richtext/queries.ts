import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { footnoteCitation } from "@model/document/citations/citations";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/views/queries" {
  interface Queries {
    /** What a reference to a note or card shows. */
    ":richtext/title": (id: ParagraphId) => string | undefined;
    /** What a footnote that cites sources shows in place of its marker. */
    ":richtext/citation": (id: ParagraphId) => string | undefined;
  }
}

pathQueries({
  ":richtext/title": (id) => [":document", ":paragraphs", id, ":title", ":t"],
});

query(":richtext/citation", (id) => ({
  inputs: [question(":document")],
  derive: (document: Document | undefined) =>
    footnoteCitation({ document }, id, document?.format?.citations?.style),
}));
