/*
 * Registers two queries that read straight from the state: the ids of the document's stashed
 * paragraphs and the editor's own stash state.
 */
import { pathQueries } from "../../core/query-table/path-queries";
import type { EditState } from "../../core/state";
import type { ParagraphId } from "../../document/rich-text";

declare module "../../core/queries" {
  interface Queries {
    /** The newest first. */
    ":stash/ids": () => readonly ParagraphId[] | undefined;
    ":stash/state": () => EditState["stash"];
  }
}

pathQueries({ ":stash/ids": [":document", ":stash"], ":stash/state": [":edit", ":stash"] });
