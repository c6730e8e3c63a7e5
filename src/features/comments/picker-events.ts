import type { ParagraphId } from "@model/document/rich-text";

// Each opens a picker; the choice comes back to the input as a command that inserts the reference.
declare module "@client/core/loop/events" {
  interface Events {
    ":container-ref/open-picker": { readonly "paragraph-id": ParagraphId; readonly offset: number };
  }
}
