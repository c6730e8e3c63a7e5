import { isTrackingChanges, openDraftId } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { type Dict, equal, lookup } from "@model/data";
import type { Document, DraftId } from "@model/document/paragraph";
import type { PathOperation } from "@model/operations/types";

declare module "@client/core/state/state" {
  interface State {
    /** What can be undone and redone in drafts that were left, and the text to which that applies. */
    readonly "kept-steps"?: Dict<
      DraftId,
      { readonly history: EditState["history"]; readonly document: Document }
    >;
  }
}

/** Who only looks at an older version, at another draft or at the desk can still undo what they wrote. */
export function keepStepsOps(state: State): readonly PathOperation[] {
  const id = openDraftId(state);
  const document = isTrackingChanges(state) ? state.edit?.["base-document"] : state.document;
  const { undos, redos } = state.edit?.history ?? {};
  return id && document && undos ? [setAt([":kept-steps", id], { history: { undos, redos }, document })] : [];
}

/** After a change that was made elsewhere, an undo would mean that one, and take back an older one. */
export const forgetSteps = (id: DraftId): PathOperation => ({ p: [":kept-steps"], unset: id });

/** What others write meanwhile comes after the draft has opened, unless it had to be fetched: then the steps are void. */
export function keptStepsOps(state: State): readonly PathOperation[] {
  const id = openDraftId(state);
  const kept = lookup(state["kept-steps"], id ?? "");
  if (!kept) return [];
  return [
    { p: [":kept-steps"], unset: id },
    ...(equal(kept.document, state.document) ? [setAt([":edit", ":history"], kept.history)] : []),
  ];
}
