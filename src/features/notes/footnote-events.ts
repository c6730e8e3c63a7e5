import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    ":footnotes/request": null;
    /** Copies a citation, else the dragged one, into a note. */
    ":footnotes/copy-citation": {
      readonly "order-path": OrderPath;
      readonly "citation-id"?: ParagraphId;
      readonly "after-paragraph-id"?: ParagraphId;
      readonly "at-end?"?: boolean;
    };
    ":footnotes/insert": { readonly "from-command?"?: boolean };
  }
}
