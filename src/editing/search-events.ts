import type { DocumentOperation } from "../operations/types";

declare module "../core/events" {
  interface Events {
    /** Searches anew when the operations may have changed what was found. */
    ":search/maybe-rebuild-index": { readonly ops: readonly DocumentOperation[] };
  }
}
