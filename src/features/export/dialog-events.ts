import type { Keyword } from "@model/data";

declare module "@client/core/loop/events" {
  interface Events {
    ":export-dialog/toggle": { readonly "close?"?: boolean };
    ":doc-menu.export/set-format": { readonly format: Keyword };
    ":scripts/export": null;
    /** Exports with the last settings. */
    ":scripts/quick-export": null;
  }
}
