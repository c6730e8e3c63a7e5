import { editedAt, isOfProject, type Script } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { shortDayText } from "@client/core/views/time-text";
import { useApp } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { dayOfMoment } from "@client/ui/pickers/days";
import type { ReactNode } from "react";
import { scriptIcon } from "../scripts/script-parts";
import type { Project } from "./project-records";

/**
 * The project's season outline and schedule have cards of their own above the folders. Once archived they are found in
 * the list's archive.
 */
export const standsOnTop = (project: Project | null | undefined, script: Script): boolean =>
  isOfProject(project, script) && !script["archived?"];

type CardProps = { readonly script: Script; readonly title: string; readonly children?: ReactNode };

function SeriesCard({ script, title, children }: CardProps) {
  const { navigate, text } = useApp();
  const draftId = script["master-id"];
  if (!draftId) return null;
  const day = shortDayText(dayOfMoment(new Date(editedAt(script))));
  return (
    <button type="button" className="desk-series-card" onClick={navigate(topic(":drafts", draftId))}>
      <Icon icon={scriptIcon(script)} size={24} color=":primary" />
      <span className="flex-g1 minw-0">
        <b className="truncate">{title}</b>
        <small className="truncate">{text("desk/last-updated-at", "Last updated at %1", [day])}</small>
      </span>
      {children}
    </button>
  );
}

type Props = {
  readonly project: Project;
  /** All of the project. */
  readonly scripts: readonly Script[];
  readonly listedCount: number;
};

export function SeriesCards({ project, scripts, listedCount }: Props) {
  const { text } = useApp();
  const onTop = scripts.filter((script) => standsOnTop(project, script));
  const bible = onTop.find(({ id }) => id === project["bible-id"]);
  const schedule = onTop.find(({ id }) => id === project["schedule-script-id"]);
  if (!bible && !schedule) return null;
  return (
    <div className="desk-series">
      {bible && (
        <SeriesCard script={bible} title={text("desk/bible", "Season Outline & Bible")}>
          <span className="desk-folder-count" title={text("scripts", "Scripts")}>
            <Icon icon=":desk/scripts" size={14} noColor />
            {listedCount}
          </span>
          <span className="desk-folder-count" title={text("desk/open-comments", "Open comments")}>
            <Icon icon=":sidebar/comments" size={14} noColor />
            {bible["comments-count"] ?? 0}
          </span>
        </SeriesCard>
      )}
      {schedule && <SeriesCard script={schedule} title={text("schedule", "Schedule")} />}
    </div>
  );
}
