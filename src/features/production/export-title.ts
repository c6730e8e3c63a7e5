import { editedScript, type Script } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { lookup } from "@model/data";
import { fileTitle } from "@model/files/export-form";
import { dateAt } from "@model/schedule/dates";
import type { IsoDate } from "@model/schedule/types";

const fileSafe = (part: string | null | undefined): string => fileTitle((part ?? "").trim()) || "untitled";

/** What the papers of a script or schedule are headed with: a schedule's bear the name of its project. */
export function titleOnPapers(projects: State["projects"], script: Script | null | undefined): string {
  const project = script?.info?.["schedule?"] ? lookup(projects, script["project-id"] ?? "") : undefined;
  return project?.name?.trim() || script?.["project-name"]?.trim() || script?.title?.trim() || "";
}

/** "Saltmarsh_DOOD_All_Days_2027-03-15", without an ending. What isn't for one day has today's date. */
export function productionExportTitle(
  state: State,
  now: number,
  kindLabel: string,
  extra: string | undefined,
  date: IsoDate = dateAt(now),
): string {
  const title = titleOnPapers(state.projects, editedScript(state));
  return [title, kindLabel, extra, date].map(fileSafe).join("_");
}
