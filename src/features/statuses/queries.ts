// Which statuses hold is worked out from the records, so that it can't fall behind them.

import {
  editedScriptId,
  findScript,
  knownScript,
  type ProjectId,
  type Script,
  type ScriptId,
} from "@client/core/records/script-records";
import type { EditState, State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Dict, type Keyword, lookup } from "@model/data";
import {
  type CurrentStatus,
  findStatus,
  type Status,
  type Statuses,
  type StatusKind,
  statusesOf,
  statusOrder,
} from "@model/statuses/statuses";

type OfProjects = Dict<ProjectId, Statuses> | undefined;
type Scripts = State["scripts"];

/** Who keeps a table of statuses: the project, and only without one the script. */
export type StatusOwner = {
  readonly "project-id": ProjectId | null;
  readonly "script-id": ScriptId | null;
};

declare module "@features/desk/desk-state" {
  interface DeskState {
    readonly statuses?: { readonly projects?: OfProjects };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":statuses/of-projects": () => OfProjects;
    ":statuses/of-project": (id: ProjectId) => Statuses;
    ":statuses/of-script": (id: ScriptId | undefined) => Statuses;
    ":statuses/owner": () => StatusOwner;
    /** Those of the project whose settings are open, else those of the open script. */
    ":statuses/current": () => Statuses;
    ":statuses/by-id": (kind: StatusKind, id: Keyword) => Status | undefined;
    /** How many scripts or cards have a status, once the service has counted them. */
    ":statuses/uses": (
      kind: StatusKind,
      id: Keyword,
      owner: ProjectId | ScriptId,
    ) => { readonly count?: number };
    ":statuses/script-order": () => readonly Keyword[];
    ":statuses/beat-order": () => readonly Keyword[];
    ":statuses/draft-order": () => readonly Keyword[];
    ":statuses.desk/by-id": (projectId: ProjectId, kind: StatusKind, id: Keyword) => Status | undefined;
    ":statuses.desk/script-order": (projectId: ProjectId) => readonly Keyword[];
    /** The whole record if it is loaded, else the desk's entry. It never fetches. */
    ":scripts/known": (id: ScriptId | undefined) => Script | undefined;
    ":scripts/current-status": (id: ScriptId) => CurrentStatus | undefined;
  }
}

export function statusesOfScript(ofProjects: OfProjects, script: Script | null | undefined): Statuses {
  const projectId = script?.["project-id"];
  return projectId
    ? statusesOf(lookup(ofProjects, projectId))
    : statusesOf(undefined, script?.info?.statuses);
}

function ownerOf(chosen: ProjectId | null | undefined, script: Script | null | undefined): StatusOwner {
  if (chosen && chosen !== script?.["project-id"]) return { "project-id": chosen, "script-id": null };
  return { "project-id": script?.["project-id"] ?? null, "script-id": script?.id ?? null };
}

const statusesAt = (
  ofProjects: OfProjects,
  owner: StatusOwner,
  script: Script | null | undefined,
): Statuses =>
  owner["project-id"]
    ? statusesOf(lookup(ofProjects, owner["project-id"]))
    : statusesOfScript(ofProjects, script);

const openScript = (state: State): Script | undefined => {
  const id = editedScriptId(state);
  return id && findScript(state, id);
};

export const currentStatusOwner = (state: State): StatusOwner =>
  ownerOf(state.edit?.["settings-menu"]?.["project-id"], openScript(state));

/** What `:statuses/current` answers, for handlers. */
export const currentStatuses = (state: State): Statuses =>
  statusesAt(state["desk/state"]?.statuses?.projects, currentStatusOwner(state), openScript(state));

pathQueries({ ":statuses/of-projects": [":desk/state", ":statuses", ":projects"] });

query(":scripts/known", (id) => ({
  inputs: [question(":scripts/all"), question(":scripts/stale-all")],
  derive: (records: Scripts, stubs: State["scripts/stale"]) => id && knownScript(records, stubs, id),
}));
query(":scripts/current-status", (id) => ({
  inputs: [question(":scripts/known", id)],
  derive: (script: Script | null | undefined) => script?.["current-status"] ?? undefined,
}));

query(":statuses/of-project", (id) => ({
  "check-equals?": true,
  inputs: [question(":statuses/of-projects")],
  derive: (ofProjects: OfProjects) => statusesOf(lookup(ofProjects, id)),
}));
query(":statuses/of-script", (id) => ({
  "check-equals?": true,
  inputs: [question(":statuses/of-projects"), question(":scripts/known", id)],
  derive: statusesOfScript,
}));

query(":statuses/owner", () => ({
  "check-equals?": true,
  inputs: [question(":settings-menu"), question(":scripts/all"), question(":edited-script-id")],
  derive: (menu: EditState["settings-menu"], scripts: Scripts, id: ScriptId | undefined) =>
    ownerOf(menu?.["project-id"], id && lookup(scripts, id)),
}));
query(":statuses/current", () => ({
  "check-equals?": true,
  inputs: [question(":statuses/of-projects"), question(":statuses/owner"), question(":scripts/all")],
  derive: (ofProjects: OfProjects, owner: StatusOwner, scripts: Scripts) =>
    statusesAt(ofProjects, owner, lookup(scripts, owner["script-id"] ?? "")),
}));

query(":statuses/uses", (...of) => ({
  remote: [":statuses/uses", ...of],
  path: [":statuses/uses", ...of],
  "max-age": 0,
}));

query(":statuses/by-id", (kind, id) => ({
  inputs: [question(":statuses/current")],
  derive: (statuses: Statuses) => findStatus(statuses, kind, id),
}));
for (const [id, kind] of [
  [":statuses/script-order", ":script"],
  [":statuses/beat-order", ":beat"],
  [":statuses/draft-order", ":draft"],
] as const) {
  query(id, () => ({
    inputs: [question(":statuses/current")],
    derive: (statuses: Statuses) => statusOrder(statuses, kind),
  }));
}

query(":statuses.desk/by-id", (projectId, kind, id) => ({
  inputs: [question(":statuses/of-project", projectId)],
  derive: (statuses: Statuses) => findStatus(statuses, kind, id),
}));
query(":statuses.desk/script-order", (projectId) => ({
  inputs: [question(":statuses/of-project", projectId)],
  derive: (statuses: Statuses) => statusOrder(statuses, ":script"),
}));
