import type { Script } from "@client/core/records/script-records";
import type { Answer } from "@client/core/views/queries";
import { useQuery } from "@client/core/views/view";
import { useAnswers } from "@client/ui/use-answers";
import { lookup } from "@model/data";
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

const editedAt = (draft: DraftInfo) => Number(draft["last-edited-at"] ?? 0);

/** All that have come with the script: the main draft, and then its copies with the last edited one first. */
export function draftsOf(
  script: Script | undefined,
  infos: Answer<":draft-infos/all">,
): readonly KnownDraft[] {
  const isMain = ({ id }: KnownDraft) => id === script?.["master-id"];
  return [...(script?.["draft-ids"] ?? [])]
    .map((id) => lookup(infos, id))
    .filter((draft): draft is KnownDraft => draft?.id !== undefined)
    .sort((a, b) => Number(isMain(b)) - Number(isMain(a)) || editedAt(b) - editedAt(a));
}

/** Those that can be written in, and the open one in any case. */
export function useDraftsOf(script: Script | undefined): readonly KnownDraft[] {
  const openId = useQuery(":edited-draft/id");
  return draftsOf(script, useQuery(":draft-infos/all")).filter(
    (draft) => draft.id === openId || isLiveDraft(draft),
  );
}
