import type { State } from "@client/core/state/state";
import { lookup } from "@model/data";
import { draftBeatIds } from "@model/document/beat-links";
import type { DraftId } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

export type EpisodeDraft = {
  readonly "draft-id": DraftId;
  readonly episode: number;
  readonly "locked?": true;
  readonly "remote/last-fetched-at": number | undefined;
  /** None while the draft isn't loaded. */
  readonly "beat-ids": readonly ParagraphId[];
};

/** The main drafts of the numbered scripts in the open draft's project, in the order of their numbers. */
export function episodeMasterDrafts(state: State): readonly EpisodeDraft[] {
  const projectId = lookup(state.scripts, state.edit?.draft?.["script-id"] ?? "")?.["project-id"];
  const scriptIds = lookup(state.projects, projectId ?? "")?.scripts ?? [];
  return [...scriptIds]
    .flatMap((id): EpisodeDraft[] => {
      const { "master-id": draftId, info } = lookup(state.scripts, id) ?? {};
      const episode = Number(info?.episode);
      if (!draftId || !(episode > 0)) return [];
      const draft = lookup(state.drafts, draftId);
      const loaded = {
        "remote/last-fetched-at": draft?.["remote/last-fetched-at"],
        "beat-ids": draft?.document ? draftBeatIds(draft) : [],
      };
      return [{ "draft-id": draftId, episode, "locked?": true, ...loaded }];
    })
    .sort((a, b) => a.episode - b.episode);
}
