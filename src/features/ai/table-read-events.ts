import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    /** A soft stop keeps the place where reading stood. */
    ":table-read/stop": { readonly "soft?"?: boolean };
    ":table-read/toggle": { readonly "open?"?: boolean; readonly "close?"?: boolean };
    ":table-read/toggle-export-modal": null;
    ":table-read/play-from": { readonly "paragraph-id"?: ParagraphId; readonly "once?"?: boolean };
  }
}
