import type { Script } from "@client/core/records/script-records";
import { useQuery } from "@client/core/views/view";
import { useAnswers } from "@client/ui/use-answers";
import type { DraftId } from "@model/document/paragraph";
import type { DraftInfo } from "./frame-queries";

export type KnownDraft = DraftInfo & { readonly id: DraftId };

/** The script of the open draft, once its record is there. */
export function useOpenScript(): Script | undefined {
  const id = useQuery(":edited-script-id");
  const [script] = useAnswers(":scripts", id ? [id] : []);
  return script?.id ? script : undefined;
}

export const isLiveDraft = (draft: DraftInfo): boolean => !draft["archived?"] && !draft["merged-at"];

/** The script's drafts that can be written in, and the open one in any case. */
export function useDraftsOf(script: Script | undefined): readonly KnownDraft[] {
  const openId = useQuery(":edited-draft/id");
  // Safe: the service answers with these records.
  const drafts = useAnswers(":draft-infos", [...(script?.["draft-ids"] ?? [])]) as readonly (
    | DraftInfo
    | undefined
  )[];
  return drafts.filter(
    (draft): draft is KnownDraft => draft?.id !== undefined && (draft.id === openId || isLiveDraft(draft)),
  );
}
