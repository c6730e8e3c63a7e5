import { editedScript } from "@client/core/records/script-records";
import { isScheduleMode } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { lookup } from "@model/data";
import { fileTitle } from "@model/files/export-form";
import { dateAt } from "@model/schedule/dates";

const fileSafe = (part: string | null | undefined): string => fileTitle((part ?? "").trim()) || "untitled";

/** "Saltmarsh_DOOD_All_Days_2027-03-15", without an ending. */
export function productionExportTitle(
  state: State,
  now: number,
  kindLabel: string,
  extra: string | undefined,
): string {
  const script = editedScript(state);
  const project = isScheduleMode(state) ? lookup(state.projects, script?.["project-id"] ?? "") : undefined;
  return [project?.name?.trim() || script?.title, kindLabel, extra, dateAt(now)].map(fileSafe).join("_");
}
