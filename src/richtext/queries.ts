import { pathQueries } from "../core/query-table/path-queries";
import type { ParagraphId } from "../document/rich-text";

declare module "../core/queries" {
  interface Queries {
    /** What a reference to a note or card shows. */
    ":richtext/title": (id: ParagraphId) => string | undefined;
  }
}

pathQueries({ ":richtext/title": (id) => [":document", ":paragraphs", id, ":title", ":t"] });
