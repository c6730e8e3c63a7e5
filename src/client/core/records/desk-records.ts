import { getIn, type Keyword, keywordOf } from "@model/data";
import { event } from "../loop/events";
import type { Topic } from "../routes/topics";
import type { State } from "../state/state";
import type { FolderId, ProjectId } from "./script-records";

/** The project that a topic of the desk shows. */
export function topicProjectId(topic: Topic | undefined): ProjectId | undefined {
  const [kind, second, third] = (topic ?? []) as readonly unknown[];
  if (kind === ":desk/project-folder") return second as ProjectId;
  // As a keyword from code, as a text from the address.
  return kind === ":desk" && (second === ":projects" || second === "projects")
    ? (third as ProjectId | undefined)
    : undefined;
}

export const topicFolderId = (topic: Topic | undefined): FolderId | undefined =>
  topic?.[0] === ":desk/project-folder" ? topic[2] : undefined;

const hasRecord = (state: State, kind: ":projects" | ":folders", id: string | undefined): boolean =>
  id !== undefined && typeof getIn(state, [kind, id, ":id"]) === "string";

/** Whether the project, and the folder if the topic names one, are still there. */
export function topicTargetExists(state: State, topic: Topic | undefined): boolean {
  const folderId = topicFolderId(topic);
  return (
    hasRecord(state, ":projects", topicProjectId(topic)) &&
    (!folderId || hasRecord(state, ":folders", folderId))
  );
}

/** Without a folder: whether the project has any at its root. */
export function hasSubFolders(state: State, projectId: ProjectId, folderId: FolderId | null): boolean {
  const folderIds = getIn(state, [":projects", projectId, ":folder-ids"]);
  const isInside = (id: FolderId) =>
    hasRecord(state, ":folders", id) && (getIn(state, [":folders", id, ":parent-id"]) ?? null) === folderId;
  // A vector or a set, as the service sent it.
  return Array.from((folderIds ?? []) as Iterable<FolderId>).some(isInside);
}

/** Tags nest: "season 1/episode 2". */
export const splitTagPath = (name: string): readonly string[] => name.split("/");

/** A nested tag with all that it lies in, the outermost first. */
export const tagPathPrefixes = (name: string): readonly string[] =>
  splitTagPath(name).map((_, index, pieces) => pieces.slice(0, index + 1).join("/"));

const productionTabs = [
  ":production/revisions",
  ":production/locked-pages",
  ":production/dialog-numbers",
  ":production/numbers",
  ":production/distribution",
  ":production/breakdown",
  ":production/scene-numbers",
  ":production/slugline-colors",
] as const;
type ProductionSettingsTab = (typeof productionTabs)[number];

export const isProductionSettingsTab = (tab: unknown): tab is ProductionSettingsTab =>
  (productionTabs as readonly unknown[]).includes(tab);

export const isDeskTopic = (topic: Topic | null | undefined): boolean =>
  topic?.[0] === ":desk" || topic?.[0] === ":desk/project-folder";

/** The tab that a topic of the desk shows; null is the dashboard. */
export function tabOf(topic: Topic | null | undefined): Keyword | null {
  if (topic?.[0] === ":desk/project-folder") return ":projects";
  if (topic?.[0] !== ":desk" || !topic[1]) return null;
  const tab = keywordOf(topic[1].replace(/^:/, ""));
  return tab === ":scripts" ? ":documents" : tab;
}

/** Fetches the lists only when they are old. */
export const refreshDesk = event(":desk/fetch", { "max-age": 5 * 60_000 });
export const refetchDesk = event(":desk/fetch", { "force?": true });
