import { event } from "@client/core/loop/events";
import type { Script } from "@client/core/records/script-records";
import { useMay } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItem, MenuItems } from "@client/ui/overlays/menu-item";
import { useMoveToFolder } from "../projects/folder-menu";
import { standsOnTop } from "../projects/SeriesCards";
import { writableProjects } from "./script-events";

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
  const of = { "script-id": script.id! };
  const isAdmin = useMay(":scripts/archive", of);
  const mayRename = useMay(":scripts/update", of);
  const mayFile = useMay(":scripts/set-folder", of);
  const mayMove = useMay(":scripts/move-to-project", of);
  const mayDelete = useMay(":scripts/delete", of);
  if (!script.id) return null;
  const isPinned = [...(account?.settings?.["pinned-script-ids"] ?? [])].includes(script.id);
  const canMove = mayMove && writableProjects(projects).length > 0 && !script.info?.["bible?"];

  const adminOnly = !isAdmin && { "disabled?": true, description: text("desk/admin-only", "Admin only") };

  const duplicate: MenuItem = {
    label: text("duplicate", "Duplicate"),
    icon: ":phosphor/copy",
    "on-click": event(":scripts/duplicate", {
      ...of,
      title: `${script.title || text("untitled", "Untitled")} (copy)`,
    }),
    ...adminOnly,
  };
  const ofArchived: MenuItems = [
    duplicate,
    {
      label: text("unarchive", "Unarchive"),
      icon: ":snapshots/archive",
      "on-click": event(":scripts/unarchive", of),
      ...adminOnly,
    },
  ];
  const ofActive: MenuItems = [
    !script.info?.["schedule?"] && {
      label: text("rename", "Rename"),
      icon: ":ui/edit",
      "disabled?": !mayRename,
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
      ...adminOnly,
    },
    {
      label: text("desk/move-to-project", "Move script to project"),
      icon: ":format/redo",
      "disabled?": !canMove,
      "on-click": event(":scripts/?move-to-project", of),
    },
    Boolean(toFolder && !standsOnTop(script)) && {
      ...toFolder!,
      "disabled?": !mayFile,
    },
    Boolean(isPlumetta && !isIos) && {
      label: text("desk/export", "Export"),
      icon: ":phosphor/export",
      "on-click": event(":scripts/desk-export", of),
    },
    hasChallenge && {
      label: text("nanowrimo/mark", "Mark as NaNoWriMo"),
      icon: ":ui/target-bold",
      "on-click": event(":nanowrimo/mark-script", of),
    },
    { label: ":separator" },
    {
      label: text("delete", "Delete"),
      icon: ":phosphor/trash",
      "icon-color": ":red-70",
      "label-color": ":red-70",
      "on-click": event(":scripts/request-delete", of),
      ...(!mayDelete && { "disabled?": true, description: text("desk/owner-only", "Owner only") }),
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
