import { event } from "@client/core/loop/events";
import type { Script } from "@client/core/records/script-records";
import { useApp, useQuery } from "@client/core/views/view";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItem, MenuItems } from "@client/ui/overlays/menu-item";
import { type ActionId, roleAllows } from "@model/sharing/rights";
import { useMoveToFolder } from "../projects/folder-menu";
import { writableProjects } from "../projects/project-records";
import { standsOnTop } from "../projects/SeriesCards";

export function ScriptMenu({ script }: { readonly script: Script }) {
  const { text } = useApp();
  const account = useQuery(":current-account");
  const projects = useQuery(":desk/projects");
  const isPlumetta = useQuery(":plumetta?");
  const isIos = useQuery(":system/ios?");
  const hasChallenge = useQuery(":nanowrimo/offered?");
  const toFolder = useMoveToFolder({
    "project-id": script["project-id"],
    from: script["folder-id"] ?? null,
    moveTo: (target) => event(":scripts/set-folder", { "script-id": script.id!, "folder-id": target }),
  });
  if (!script.id) return null;
  const of = { "script-id": script.id };
  const project = projects.find(({ id }) => id === script["project-id"]);
  const may = (id: ActionId) => roleAllows(script.role, id);
  const isAdmin = may(":scripts/move-to-project");
  // Others put it away on their own desk alone, and so does the teacher of a student.
  const isForAll = isAdmin && script["shared?"] && !script.info?.["assigned-to"];
  const isPinned = [...(account?.settings?.["pinned-script-ids"] ?? [])].includes(script.id);
  const canMove =
    isAdmin &&
    !script.info?.["bible?"] &&
    writableProjects(projects).some((project) => project.id !== script["project-id"]);

  const duplicate: MenuItem = {
    label: text("duplicate", "Duplicate"),
    icon: ":phosphor/copy",
    "on-click": event(":scripts/duplicate", {
      ...of,
      title: text("scripts/copy-title", "%1 (copy)", [script.title || text("untitled", "Untitled")]),
    }),
    ...(!isAdmin && { "disabled?": true, description: text("desk/admin-only", "Admin only") }),
  };
  const ofArchived: MenuItems = [
    duplicate,
    {
      label: text("unarchive", "Unarchive"),
      icon: ":snapshots/archive",
      "on-click": event(":scripts/unarchive", of),
      "disabled?": !may(":scripts/unarchive"),
    },
  ];
  const ofActive: MenuItems = [
    !script.info?.["schedule?"] && {
      label: text("rename", "Rename"),
      icon: ":ui/edit",
      "disabled?": !may(":scripts/update"),
      "on-click": event(":scripts/start-rename", of),
    },
    {
      ...(isPinned
        ? {
            label: text("pinned", "Pinned"),
            icon: ":sidebar/pin-fill",
            "icon-color": ":orange-60",
            "label-color": ":orange-60",
          }
        : { label: text("pin", "Pin"), icon: ":phosphor/push-pin" }),
      "on-click": event(":scripts/toggle-pin", of),
    },
    duplicate,
    {
      label: text("archive", "Archive"),
      icon: ":phosphor/tray-arrow-down",
      "on-click": event(":scripts/archive", of),
      "disabled?": !may(":scripts/archive"),
      ...(isForAll && { description: text("desk/for-everybody", "For everybody") }),
    },
    {
      label: text("desk/move-to-project", "Move script to project"),
      icon: ":format/redo",
      "disabled?": !canMove,
      "on-click": event(":scripts/?move-to-project", of),
    },
    Boolean(toFolder && !standsOnTop(project, script)) && {
      ...toFolder!,
      "disabled?": !may(":scripts/set-folder"),
    },
    Boolean(isPlumetta && !isIos) && {
      label: text("desk/export", "Export"),
      description: text("desk/export-all", "With notes and stash"),
      icon: ":phosphor/export",
      "on-click": event(":scripts/desk-export", of),
    },
    hasChallenge && {
      label: text("nanowrimo/mark", "Mark as NaNoWriMo"),
      icon: ":ui/target-bold",
      "on-click": event(":nanowrimo/mark-script", of),
      "disabled?": !may(":nanowrimo/set-script"),
    },
    { label: ":separator" },
    {
      label: text("delete", "Delete"),
      icon: ":phosphor/trash",
      "icon-color": ":red-70",
      "label-color": ":red-70",
      "on-click": event(":scripts/request-delete", of),
      ...(!may(":scripts/delete") && {
        "disabled?": true,
        description: text("desk/owner-only", "Owner only"),
      }),
    },
  ];
  return (
    <MenuButton
      aria-label={text("more", "More")}
      items={script["archived?"] ? ofArchived : ofActive}
      autoFlip
      preventOverflow
    />
  );
}
