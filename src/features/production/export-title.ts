import { editedScript } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { lookup } from "@model/data";
import { dateAt } from "@model/schedule/dates";

const fileSafe = (part: string | null | undefined): string =>
  (part ?? "").trim().replace(/[^\p{L}\p{N}-]+/gu, "_") || "untitled";

/** "Saltmarsh_DOOD_All_Days_2027-03-15", without an ending. */
export function productionExportTitle(
  state: State,
  now: number,
  kindLabel: string,
  extra: string | undefined,
): string {
  const script = editedScript(state);
  const project = state.edit?.["schedule?"]
    ? lookup(state.projects, script?.["project-id"] ?? "")
    : undefined;
  return [project?.name?.trim() || script?.title, kindLabel, extra, dateAt(now)].map(fileSafe).join("_");
}
