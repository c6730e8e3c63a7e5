import type { DraftId } from "@model/document/paragraph";
import type { KnownDraft } from "../use-open-script";

/** The assistant is still writing it. */
export const isInProgress = ({ info }: KnownDraft): boolean =>
  Boolean(info?.["ai.edits/mode"]) && info?.["ai.edits/status"] !== ":done";

/** The branch copy that has a button, which is the open one or else the first, and the others. */
export function branchCopies(
  drafts: readonly KnownDraft[],
  mainId: DraftId | undefined,
  openId: DraftId | undefined,
) {
  const copies = drafts.filter(
    (draft) => draft.id !== mainId && (draft.id === openId || !isInProgress(draft)),
  );
  const shown = copies.find(({ id }) => id === openId) ?? copies[0];
  return { shown, more: copies.filter((draft) => draft !== shown) };
}
