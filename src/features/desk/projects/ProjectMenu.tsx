import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItems } from "@client/ui/overlays/menu-item";
import { roleAllows } from "@model/sharing/rights";
import type { LoadedProject } from "./project-records";

export const manageMembers = ({ id }: LoadedProject) =>
  event(":share-modal/toggle", { "open?": true, "project-id": id });

export function ProjectMenu({
  project,
  large,
}: {
  readonly project: LoadedProject;
  readonly large?: boolean;
}) {
  const { text } = useApp();
  const isShowrunner = useQuery(":showrunner?");
  const mayDuplicate = useQuery(":feature-enabled?", ":project-duplication");
  const of = { "project-id": project.id };
  const isArchived = project["archived?"];
  const items: MenuItems = roleAllows(project.role, ":projects/archive")
    ? [
        Boolean(isShowrunner) && {
          label: text("desk/manage-members", "Manage members"),
          "on-click": manageMembers(project),
        },
        { label: text("rename", "Rename"), "on-click": event(":projects/rename-prompt", of) },
        !isArchived && {
          label: text("desk/add-folder", "Add folder"),
          "on-click": event(":folders/add-prompt", of),
        },
        mayDuplicate && {
          label: text("duplicate", "Duplicate"),
          "beta?": true,
          "on-click": event(":projects/create", {
            name: `[COPY] ${project.name}`,
            "duplicate-of": project.id,
          }),
        },
        isArchived
          ? { label: text("unarchive", "Unarchive"), "on-click": event(":projects/unarchive", of) }
          : { label: text("archive", "Archive"), "on-click": event(":projects/archive", of) },
        {
          label: text("delete", "Delete"),
          "label-color": ":red-70",
          "on-click": event(":projects/delete-prompt", of),
        },
      ]
    : [
        {
          label: text("desk/leave-this-project", "Leave this project"),
          "on-click": event(":projects/?leave", of),
        },
      ];
  return (
    <MenuButton
      aria-label={text("desk/project-menu", "Project menu")}
      items={items}
      size={large ? 20 : 16}
      small={!large}
      autoFlip
      preventOverflow
    />
  );
}
