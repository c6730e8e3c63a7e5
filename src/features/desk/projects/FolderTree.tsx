import { event } from "@client/core/loop/events";
import { type Topic, topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import { roleAllows } from "@model/sharing/rights";
import { folderDrag, folderDropHandlers } from "./folder-drags";
import { useMoveToFolder } from "./folder-menu";
import type { Folder, LoadedProject } from "./project-records";

type Props = { readonly project: LoadedProject };

/** Without a folder it is the project's root. */
const topicOf = (project: LoadedProject, folder: Folder | undefined): Topic =>
  folder ? topic(":desk/project-folder", project.id, folder.id) : topic(":desk", ":projects", project.id);

export function ProjectBreadcrumbs({ project }: Props) {
  const { dispatch, transition } = useApp();
  const { path } = useQuery(":desk/folder");
  return (
    <h1 className="desk-crumbs">
      <Icon icon=":phosphor/squares-four" size={20} color=":strong-muted" />
      {[undefined, ...path].map((folder) => {
        const label = folder?.label ?? project.name;
        return (
          <span
            key={folder?.id ?? project.id}
            className="desk-crumb"
            {...folderDropHandlers(dispatch, folder?.id ?? null)}
          >
            {folder === path.at(-1) ? (
              <span className="truncate">{label}</span>
            ) : (
              <>
                <button
                  type="button"
                  className="truncate"
                  onClick={() => transition(topicOf(project, folder))}
                >
                  {label}
                </button>
                <span className="strong-muted">/</span>
              </>
            )}
          </span>
        );
      })}
    </h1>
  );
}

/** The way from the project's root to the current folder, and the folders inside that one. */
export function FolderTree({ project }: Props) {
  const { path, children } = useQuery(":desk/folder");
  return (
    <ul className="desk-tree">
      {[undefined, ...path].map((folder, depth) => (
        <FolderRow key={folder?.id ?? project.id} project={project} folder={folder} depth={depth} isOpen />
      ))}
      {children.map((folder) => (
        <FolderRow key={folder.id} project={project} folder={folder} depth={path.length + 1} />
      ))}
    </ul>
  );
}

type RowProps = Props & {
  readonly folder: Folder | undefined;
  readonly depth: number;
  readonly isOpen?: boolean;
};

function FolderRow({ project, folder, depth, isOpen }: RowProps) {
  const { dispatch, text, transition } = useApp();
  const all = useQuery(":folders/all");
  const isCurrent = folder === useQuery(":desk/folder").path.at(-1);
  const stats = useQuery(":projects/folder-stats", project.id);
  const counts = folder
    ? lookup(stats, folder.id)
    : {
        "child-folders-count": project["folder-ids"]?.filter((id) => !lookup(all, id)?.["parent-id"]).length,
        "descendent-scripts-count": project.scripts?.length,
      };
  const mayChange = roleAllows(project.role, ":folders/rename");
  const of = mayChange && folder && { "folder-id": folder.id };
  const toFolder = useMoveToFolder({
    "project-id": folder?.["project-id"],
    from: folder?.["parent-id"] ?? null,
    ...(folder && { folder }),
    moveTo: (target) => event(":folders/move", { "folder-id": folder!.id, "parent-id": target }),
  });
  return (
    <li
      className={classes("desk-folder", isOpen && "is-open")}
      style={{ paddingLeft: `${0.5 + 1.75 * depth}rem` }}
      draggable={mayChange && folder !== undefined}
      onDragStart={folder && ((drag) => folderDrag(drag, folder.id))}
      {...folderDropHandlers(dispatch, folder?.id ?? null)}
    >
      <div className="desk-row-name">
        <Icon icon={isOpen ? ":phosphor/folder-open" : ":phosphor/folder"} size={20} color=":strong-muted" />
        <button
          type="button"
          className="desk-opener"
          aria-current={isCurrent ? "page" : undefined}
          onClick={() => transition(topicOf(project, folder))}
        >
          <span className="truncate">{folder?.label ?? project.name}</span>
          <i />
        </button>
      </div>
      <span className="desk-folder-count">
        {counts?.["child-folders-count"] ?? 0}
        <Icon icon=":phosphor/folder" size={14} color=":strong-muted" />
      </span>
      <span className="desk-folder-count">
        {counts?.["descendent-scripts-count"] ?? 0}
        <Icon icon=":desk/scripts" size={14} color=":strong-muted" />
      </span>
      <div className="desk-row-end">
        {of && (
          <MenuButton
            aria-label={text("more", "More")}
            autoFlip
            items={[
              { label: text("rename", "Rename"), "on-click": event(":folders/rename-prompt", of) },
              toFolder && { label: toFolder.label, popover: toFolder.popover! },
              {
                label: text("delete", "Delete"),
                "label-color": ":red-70",
                "on-click": event(":folders/delete-prompt", of),
              },
            ]}
          />
        )}
      </div>
    </li>
  );
}
