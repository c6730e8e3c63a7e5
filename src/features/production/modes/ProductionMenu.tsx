import { event } from "@client/core/loop/events";
import type { ProductionMode } from "@client/core/state/editor-view";
import { useApp, useQuery } from "@client/core/views/view";
import { menuEntry } from "@client/shell/menu-entries";
import { placeView } from "@client/shell/places";
import { useOpenScript } from "@client/shell/use-open-script";
import { IconButton } from "@client/ui/buttons/IconButton";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import { implies } from "@model/sharing/roles";

const icons = { ":breakdown-mode": ":phosphor/tag", ":shot-list-mode": ":phosphor/camera" } as const;
const menuFlag = ":nav-bar/production-mode";
const separator = { label: ":separator" };

function useScheduleEntries() {
  const { text } = useApp();
  const script = useOpenScript();
  // Instead of a deleted one, it asks for a new one.
  const projectId = script?.["project-deleted?"] ? undefined : script?.["project-id"];
  const project = lookup(useQuery(":projects/all"), projectId ?? "");
  const hasSchedule = Boolean(project?.["schedule-script-id"]);
  const mayPublish = useQuery(":write-access?") && (!projectId || implies(project?.role, "author"));
  const isDisabled = !useQuery(":edited-draft")?.master || !mayPublish;
  const label = hasSchedule
    ? text("schedule/update", "Update Schedule...")
    : text("schedule/publish", "Publish Schedule");
  const publish = menuEntry(label, ":phosphor/calendar-plus", event(":production/publish"), {
    "disabled?": Boolean(isDisabled),
  });
  const open = event(":breakdown-mode/open-schedule", { "new-window?": true });
  return [
    publish && separator,
    publish,
    hasSchedule && menuEntry(text("schedule/open", "Open Schedule"), ":phosphor/calendar", open),
  ];
}

function ProductionMenu() {
  const { text } = useApp();
  const scriptId = useQuery(":edited-script-id");
  const stored = useQuery(":settings/value", [":scripts", scriptId ?? "", ":production-mode"]);
  const remembered = stored === ":breakdown-mode" || stored === ":shot-list-mode" ? stored : undefined;
  const isOpen = useQuery(":production/mode-open?");
  const isAvailable = useQuery(":feature-enabled?", ":breakdown-mode");
  const isSchedule = useQuery(":drafts/schedule?");
  const scheduleEntries = useScheduleEntries();
  if (!isAvailable || isSchedule) return null;
  const labels = {
    ":breakdown-mode": text("breakdown-mode", "Breakdown Mode"),
    ":shot-list-mode": text("production/shot-list-mode", "Shot List Mode"),
  };
  const modeEntry = (mode: ProductionMode) =>
    menuEntry(labels[mode], icons[mode], event(":nav-bar/production-mode", { mode, "from-menu?": true }));
  const items = [
    modeEntry(":breakdown-mode"),
    modeEntry(":shot-list-mode"),
    separator,
    menuEntry(
      text("production/manage-breakdown", "Manage breakdown"),
      ":phosphor/list-bullets",
      event(":breakdown-mode/manage-elements"),
    ),
    ...scheduleEntries,
    separator,
    menuEntry(
      text("production/settings", "Production Settings"),
      ":phosphor/gear-six",
      event(":settings/open", { tab: ":production", "open?": true }),
    ),
  ];
  return (
    <div className={classes("production-menu", isOpen && "is-open")}>
      <IconButton
        icon={icons[remembered ?? ":breakdown-mode"]}
        size={16}
        small
        keepFocus
        tooltip={remembered ? labels[remembered] : text("production", "Production")}
        onClick={
          remembered
            ? event(":nav-bar/production-mode", { mode: remembered })
            : event(":ui/toggle", { flag: menuFlag })
        }
      />
      <MenuButton
        icon=":caret/down"
        size={12}
        small
        popoverFlag={menuFlag}
        aria-label={text("production/menu", "Production menu")}
        items={items}
      />
    </div>
  );
}

placeView("production-modes", ProductionMenu);
