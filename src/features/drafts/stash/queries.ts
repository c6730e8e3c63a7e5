import type { EditState } from "@client/core/state/state";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/views/queries" {
  interface Queries {
    /** The newest first. */
    ":stash/ids": () => readonly ParagraphId[] | undefined;
    ":stash/state": () => EditState["stash"];
  }
}

pathQueries({ ":stash/ids": [":document", ":stash"], ":stash/state": [":edit", ":stash"] });
