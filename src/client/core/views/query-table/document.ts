import type { ParagraphId } from "@model/document/rich-text";
import { pathQueries } from "./path-queries";

declare module "../queries" {
  interface Queries {
    ":notes/ids": () => readonly ParagraphId[] | undefined;
  }
}

pathQueries({
  ":notes/ids": [":document", ":notes"],
});
