import type { ValueSet } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { pathQueries } from "./path-queries";

declare module "../queries" {
  interface Queries {
    ":document-order": () => readonly ParagraphId[] | undefined;
    ":notes/ids": () => readonly ParagraphId[] | undefined;
    ":document/cards": () => ValueSet<ParagraphId> | undefined;
    ":bible.notes/category": (key: string) => unknown;
  }
}

pathQueries({
  ":document-order": [":document", ":paragraph-order"],
  ":notes/ids": [":document", ":notes"],
  ":document/cards": [":document", ":cards"],
  ":bible.notes/category": (key) => [":edit", ":bible-script", ":info", ":notes", ":categories", key],
});
