import { editedAt, isOfProject, type Script, type SeriesIds } from "@client/core/records/script-records";
import { type Dict, lookup, parseNumber } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { DraftInfo } from "../frame-queries";
import { isLiveDraft } from "../use-open-script";

type RecentDraft = {
  readonly id: DraftId;
  readonly script: Script;
  /** The name of a branch copy. */
  readonly branch: string | undefined;
  readonly editedAt: number;
};

/** The five drafts edited last, without the open one. A main draft is known by its script alone. */
export function recentDrafts(
  scripts: readonly Script[],
  infos: Dict<DraftId, DraftInfo> | undefined,
  openId: DraftId | undefined,
): readonly RecentDraft[] {
  const draftsOf = (script: Script) =>
    [...(script["draft-ids"] ?? [])].flatMap((id): RecentDraft[] => {
      const info = lookup(infos, id);
      const isMain = id === script["master-id"];
      if (id === openId || (info?.id ? !isLiveDraft(info) : !isMain)) return [];
      const branch = isMain ? undefined : (info?.description ?? "");
      return [{ id, script, branch, editedAt: Number(info?.["last-edited-at"] ?? editedAt(script)) }];
    });
  return scripts
    .filter((script) => !script["archived?"])
    .flatMap(draftsOf)
    .sort((a, b) => b.editedAt - a.editedAt)
    .slice(0, 5);
}

const episodeOf = (script: Script): number => parseNumber(script.info?.episode) ?? Number.MAX_SAFE_INTEGER;

/** A project's schedule, its bible, the episodes in their order, then the rest with the last edited first. */
export function projectScripts(
  project: SeriesIds | null | undefined,
  records: readonly (Script | null | undefined)[],
): readonly Script[] {
  const scripts = records.filter((script): script is Script => Boolean(script?.id) && !script?.["archived?"]);
  const schedule = scripts.filter(({ id }) => id === project?.["schedule-script-id"]);
  const bible = scripts.filter(({ id }) => id === project?.["bible-id"]);
  const others = scripts
    .filter((script) => !isOfProject(project, script))
    .sort((a, b) => episodeOf(a) - episodeOf(b) || editedAt(b) - editedAt(a));
  return [...schedule, ...bible, ...others];
}
