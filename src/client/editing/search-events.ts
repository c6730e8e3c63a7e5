import type { DocumentOperation } from "@model/operations/types";

declare module "@client/core/loop/events" {
  interface Events {
    /** Searches anew when the operations may have changed what was found. */
    ":search/maybe-rebuild-index": { readonly ops: readonly DocumentOperation[] };
    ":search/open": null;
    ":search/close": null;
    ":search/next-result": { readonly "prev?"?: boolean };
    /** Shows the results of the next group only. */
    ":search/next-tab": { readonly "prev?"?: boolean };
    ":search/toggle-replace": null;
    ":search/replace-one": null;
    ":search/replace-all": null;
  }
}
