import type { FolderId, ProjectId, Script, ScriptId } from "@client/core/records/script-records";
import { compareNames, type Dict, dict, lookup } from "@model/data";
import { implies } from "@model/sharing/roles";

export type Project = {
  readonly id?: ProjectId;
  readonly name?: string;
  /** At every depth. */
  readonly "folder-ids"?: readonly FolderId[];
  readonly "member-ids"?: readonly string[];
  readonly scripts?: readonly ScriptId[];
  /** The signed-in account's. */
  readonly role?: string;
  readonly "bible-id"?: ScriptId | null;
  readonly "schedule-script-id"?: ScriptId | null;
  readonly "inserted-at"?: Date;
  readonly "archived?"?: boolean;
  readonly "audit-log-enabled?"?: boolean;
  readonly info?: {
    readonly "default-template-id"?: string | null;
    readonly api?: { readonly "enabled?"?: boolean };
  };
};

/** While a project is being fetched its place holds a record without an id. */
export type LoadedProject = Project & { readonly id: ProjectId; readonly name: string };
export const isLoadedProject = (project: Project | null | undefined): project is LoadedProject =>
  Boolean(project?.id);

/** The projects that the writer may put scripts into, by their names. */
export const writableProjects = (projects: readonly LoadedProject[]): readonly LoadedProject[] =>
  projects
    .filter((project) => !project["archived?"] && implies(project.role, "author"))
    .sort((a, b) => compareNames(a.name, b.name));

export type Membership = { readonly id: string; readonly "account-id": string };

export type Folder = {
  readonly id: FolderId;
  readonly "project-id": ProjectId;
  /** Null at the project's root. */
  readonly "parent-id": FolderId | null;
  readonly label: string;
};

export type Folders = Dict<FolderId, Folder | null> | undefined;

export const foldersOf = (project: Project | null | undefined, all: Folders): readonly Folder[] =>
  (project?.["folder-ids"] ?? []).flatMap((id) => lookup(all, id) ?? []);

/** The folder with all that it lies in, the outermost first. */
export function folderPath(all: Folders, id: FolderId | null | undefined): readonly Folder[] {
  const path: Folder[] = [];
  let folder = id && lookup(all, id);
  // Records that arrived at different times may form a ring.
  while (folder && !path.includes(folder)) {
    path.unshift(folder);
    folder = folder["parent-id"] && lookup(all, folder["parent-id"]);
  }
  return path;
}

export type FolderCounts = {
  readonly "child-folders-count": number;
  readonly "direct-scripts-count": number;
  readonly "descendent-scripts-count": number;
};

/** What lies in each folder of a project that can be reached from its root. */
export function folderTreeCounts(
  projectId: ProjectId,
  folders: readonly Folder[],
  scripts: readonly Script[],
): Dict<FolderId, FolderCounts> {
  const isOwn = (record: Folder | Script) => record["project-id"] === projectId;
  const ownFolders = folders.filter(isOwn);
  const ownScripts = scripts.filter(isOwn);
  const childrenOf = (id: FolderId | null) =>
    ownFolders.filter((folder) => (folder["parent-id"] ?? null) === id);
  const counts: [FolderId, FolderCounts][] = [];
  function count({ id }: Folder): number {
    const children = childrenOf(id);
    const direct = ownScripts.filter((script) => script["folder-id"] === id).length;
    const all = children.reduce((sum, child) => sum + count(child), direct);
    counts.push([
      id,
      {
        "child-folders-count": children.length,
        "direct-scripts-count": direct,
        "descendent-scripts-count": all,
      },
    ]);
    return all;
  }
  for (const root of childrenOf(null)) count(root);
  return dict(counts);
}
