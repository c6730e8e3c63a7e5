import type { AppEvent } from "@client/core/loop/events";
import type { FolderId, ProjectId } from "@client/core/records/script-records";
import { type App, useApp, useQuery } from "@client/core/views/view";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { compareNames, values } from "@model/data";
import { type Folder, folderPath } from "./project-records";

type Movable = {
  readonly "project-id": ProjectId | null | undefined;
  /** The folder that it lies in; null is the project's root. */
  readonly from: FolderId | null;
  /** A folder that moves, which can't go into itself. */
  readonly folder?: Folder;
  readonly moveTo: (target: FolderId | null) => AppEvent;
};

const rootLabel = (text: App["text"]) => text("desk/no-folder", "No folder");

/** Does what dragging onto a folder does. Nothing while there is nowhere else to go. */
export function useMoveToFolder({ from, folder, moveTo, ...of }: Movable): MenuItem | undefined {
  const { text } = useApp();
  const all = useQuery(":folders/all");
  const targets = Array.from(values(all))
    .filter((each) => each?.["project-id"] === of["project-id"] && each?.id !== from)
    .map((each) => ({ id: each!.id, path: folderPath(all, each!.id) }))
    .filter(({ path }) => !folder || path.every(({ id }) => id !== folder.id))
    .map(({ id, path }) => ({ id, label: path.map((each) => each.label).join(" / ") }))
    .sort((a, b) => compareNames(a.label, b.label));
  const places = [...(from ? [{ id: null, label: rootLabel(text) }] : []), ...targets];
  if (!of["project-id"] || places.length === 0) return undefined;
  const items = places.map(({ id, label }) => ({ key: id ?? "root", label, "on-click": moveTo(id) }));
  return {
    label: text("desk/move-to-folder", "Move to folder"),
    icon: ":phosphor/folder",
    popover: { items },
  };
}
