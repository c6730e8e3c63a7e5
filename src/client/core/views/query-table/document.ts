/*
 * Declares and registers queries that each read one place of the state, in the open document or in
 * the notes of the bible script. Loading the module registers them, so it must happen before one
 * is looked up.
 */
import type { Dict } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { pathQueries } from "./path-queries";

declare module "../queries" {
  interface Queries {
    /** Changes with every key; only an input of other queries. */
    ":document": () => Document | undefined;
    ":paragraph/text": (id: ParagraphId, field?: string) => string | undefined;
    ":document-order": () => readonly ParagraphId[] | undefined;
    ":notes/ids": () => readonly ParagraphId[] | undefined;
    ":bible.notes/categories": () => Dict<string, unknown> | undefined;
    ":bible.notes/category": (key: string) => unknown;
  }
}

// Without a field, the text of paragraph `id` is read at `:document`, `:paragraphs`, `id`,
// `:content`, `:t`.
pathQueries({
  ":document": [":document"],
  ":paragraph/text": (id, field = ":content") => [":document", ":paragraphs", id, field, ":t"],
  ":document-order": [":document", ":paragraph-order"],
  ":notes/ids": [":document", ":notes"],
  ":bible.notes/categories": [":edit", ":bible-script", ":info", ":notes", ":categories"],
  ":bible.notes/category": (key) => [":edit", ":bible-script", ":info", ":notes", ":categories", key],
});
