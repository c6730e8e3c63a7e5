import { type Dict, entries, lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { ProductionTag } from "@model/production/types";
import type { IsoDate } from "../types";
import type { StripsTarget } from "./publish";

export type BoardInfo = {
  readonly id: ParagraphId;
  readonly name: string;
  /** The versions that it shoots. */
  readonly description: string;
  readonly "main?": boolean;
  readonly "script-ids": readonly string[];
};

export type ScriptStatus = {
  readonly episode?: number;
  /** What was published last. */
  readonly "draft-id"?: string | null;
  readonly "change-id"?: number | null;
  /** What the main draft's present state is called, when it has a snapshot. */
  readonly "snapshot-description"?: string;
};

/** What somebody who is about to publish needs to know of a project. */
export type ScheduleStatus = {
  readonly "schedule-master-id"?: string;
  /** Without the bible and the schedule. */
  readonly "script-count": number;
  readonly boards: readonly BoardInfo[];
  readonly "script-infos": Dict<string, ScriptStatus>;
  /** Missing until the project has its own. */
  readonly tags?: readonly ProductionTag[];
};

/** For a script without a number. One that is published counts as an episode, whether it has a number or not. */
export function suggestedEpisode(infos: Dict<string, ScriptStatus>, scriptId: string): number {
  const isPublished = (info: ScriptStatus | undefined) => Boolean(info?.["draft-id"]);
  const others = Array.from(entries(infos)).flatMap(([id, info]) => (id === scriptId ? [] : info));
  const taken = others.flatMap(({ episode }) => episode ?? []);
  if (!isPublished(lookup(infos, scriptId))) return Math.max(others.filter(isPublished).length, ...taken) + 1;
  let free = 1;
  while (taken.includes(free)) free++;
  return free;
}

/** What a writer chooses in the dialog. */
export type PublishChoices = {
  readonly "snapshot-description": string;
  readonly "episode-number"?: number;
  readonly "add-strips-target"?: StripsTarget;
  /** The board that is replaced by one with this version. */
  readonly "update-board-id"?: ParagraphId;
};

export type PublishRequest = PublishChoices & {
  readonly "draft-id": string;
  readonly "change-id": number;
  /** On the writer's calendar. */
  readonly today: IsoDate;
};
