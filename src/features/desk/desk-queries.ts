// What follows from the records is worked out here, so that it can't fall behind them.

import { isDeskTopic, tabOf, topicFolderId, topicProjectId } from "@client/core/records/desk-records";
import {
  editedAt,
  type FolderId,
  knownScript,
  type ProjectId,
  type Script,
  type ScriptId,
} from "@client/core/records/script-records";
import type { Topic } from "@client/core/routes/topics";
import type { AccountSettings } from "@client/core/state/account";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Dict, type Keyword, lookup, size, values } from "@model/data";
import { serviceFacts } from "@model/product/service-facts";
import type { DeskData } from "./desk-state";
import {
  type Folder,
  type FolderCounts,
  type Folders,
  folderPath,
  foldersOf,
  folderTreeCounts,
  isLoadedProject,
  type LoadedProject,
  type Membership,
  type Project,
} from "./projects/project-records";
import { type TagIndex, tagIndex } from "./scripts/tags";

type Scripts = State["scripts"];
type Projects = Dict<ProjectId, Project | null> | undefined;

/** Where a project's page stands. */
type CurrentFolder = {
  /** Null at the project's root. */
  readonly "folder-id": FolderId | null;
  /** From the outermost folder down to the current one. */
  readonly path: readonly Folder[];
  readonly children: readonly Folder[];
};

declare module "@client/core/views/queries" {
  interface Queries {
    /** The desk's data as it is, without fetching it. */
    ":desk/data": () => DeskData | undefined;
    ":desk/previous-topic": () => Topic | undefined;
    /** The topic that the desk shows, also while it fades out behind the next screen. */
    ":desk/topic": () => Topic | undefined;
    ":desk/tab": () => Keyword | null;
    ":desk/loaded?": () => boolean;
    ":desk/imports?": () => boolean;
    ":desk/scripts": () => readonly Script[];
    ":desk/script-count": () => number;
    /** Without the archived ones, the last edited first. */
    ":desk/pinned-scripts": () => readonly Script[];
    ":desk/tags": () => TagIndex;
    /** The account's projects, the newest first. */
    ":desk/projects": () => readonly LoadedProject[];
    ":desk/project": () => LoadedProject | undefined;
    ":desk/folder": () => CurrentFolder;
    ":projects": (id: ProjectId) => Project | undefined;
    ":projects/all": () => Projects;
    ":projects/members-all": () => Dict<string, Membership> | undefined;
    ":projects/folder-stats": (id: ProjectId) => Dict<FolderId, FolderCounts>;
    ":desk/host-ready?": () => boolean | undefined;
    ":folders/all": () => Folders;
  }
}

pathQueries({
  ":desk/data": [":desk"],
  ":desk/previous-topic": [":previous-topic"],
  ":desk/host-ready?": [":env-info", ":host-ready?"],
  ":projects/all": [":projects"],
  ":projects/members-all": [":projects/members"],
  ":folders/all": [":folders"],
});

query(":projects", (id) => ({
  remote: question(":projects", id),
  path: [":projects", id],
  "max-age": 6 * 60_000,
}));

query(":desk/topic", () => ({
  inputs: [question(":topic"), question(":desk/previous-topic")],
  derive: (...topics: (Topic | undefined)[]) => topics.find(isDeskTopic),
}));
query(":desk/tab", () => ({ inputs: [question(":desk/topic")], derive: tabOf }));

// The list is made of the entries: without them a full desk would look empty.
query(":desk/loaded?", () => ({
  inputs: [
    question(":desk/data"),
    question(":scripts/stale-all"),
    question(":system/desktop?"),
    question(":desk/host-ready?"),
  ],
  derive: (desk: DeskData | undefined, stubs: Scripts, isDesktop: unknown, isHostReady: unknown) =>
    Boolean((desk?.["script-ids"] || desk?.["remote/fetched-at"]) && stubs && (!isDesktop || isHostReady)),
}));

query(":desk/imports?", () => ({
  inputs: [question(":extra-data")],
  derive: (data: unknown) => Boolean(serviceFacts(data)["imports?"]),
}));

query(":desk/scripts", () => ({
  inputs: [question(":scripts/all"), question(":scripts/stale-all")],
  derive: (records: Scripts, stubs: State["scripts/stale"]) =>
    [...values(stubs)].flatMap((stub) => (stub?.id && knownScript(records, stubs, stub.id)) || []),
}));
query(":desk/script-count", () => ({
  inputs: [question(":scripts/stale-all")],
  derive: (stubs: Scripts) => (stubs ? size(stubs) : 0),
}));
query(":desk/tags", () => ({ inputs: [question(":desk/scripts")], derive: tagIndex }));

query(":desk/pinned-scripts", () => ({
  inputs: [question(":desk/scripts"), question(":settings")],
  derive(scripts: readonly Script[], settings: AccountSettings | undefined) {
    const pinned = new Set<ScriptId | undefined>(settings?.["pinned-script-ids"] ?? []);
    return scripts
      .filter((script) => pinned.has(script.id) && !script["archived?"])
      .sort((a, b) => editedAt(b) - editedAt(a));
  },
}));

query(":desk/projects", () => ({
  inputs: [question(":desk/data"), question(":projects/all")],
  derive: (desk: DeskData | undefined, all: Projects) =>
    (desk?.["project-ids"] ?? [])
      .map((id) => lookup(all, id))
      .filter(isLoadedProject)
      .sort((a, b) => Number(a["inserted-at"]) - Number(b["inserted-at"]))
      .reverse(),
}));

query(":desk/project", () => ({
  inputs: [question(":desk/topic"), question(":projects/all")],
  derive(topic: Topic | undefined, all: Projects) {
    const id = topicProjectId(topic);
    const project = id && lookup(all, id);
    return isLoadedProject(project) ? project : undefined;
  },
}));

query(":desk/folder", () => ({
  inputs: [question(":desk/topic"), question(":desk/project"), question(":folders/all")],
  derive(topic: Topic | undefined, project: Project | undefined, all: Folders) {
    const id = topicFolderId(topic) ?? null;
    const children = foldersOf(project, all).filter((folder) => (folder["parent-id"] ?? null) === id);
    return { "folder-id": id, path: folderPath(all, id), children };
  },
}));

query(":projects/folder-stats", (id) => ({
  inputs: [question(":projects/all"), question(":folders/all"), question(":desk/scripts")],
  derive: (projects: Projects, folders: Folders, scripts: readonly Script[]) =>
    folderTreeCounts(id, foldersOf(lookup(projects, id), folders), scripts),
}));
