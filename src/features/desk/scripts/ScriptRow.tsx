import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { memo } from "react";
import { ScriptMenu } from "./ScriptMenu";
import { StatusButton } from "./StatusButton";
import {
  loadScript,
  ScriptBadges,
  type ScriptItemProps,
  ScriptTitle,
  scriptIcon,
  useScriptItem,
} from "./script-parts";

export const ScriptRow = memo(function ScriptRow(props: ScriptItemProps) {
  const { script } = props;
  const { text } = useApp();
  const { title, projectName, draftId, isLast, drag } = useScriptItem(props);
  const isStale = script["scripts/stale?"];
  const isPlumetta = useQuery(":plumetta?");
  const hasProjectCell = useQuery(":desk/tab") !== ":projects";
  // These have the same title in every project.
  const needsProject = !isPlumetta && (script.info?.["bible?"] || script.info?.["schedule?"]);
  return (
    <li className={classes("desk-row", script["archived?"] && "is-archived")} {...drag}>
      <div className="desk-row-name">
        <Icon icon={scriptIcon(script)} size={20} color=":strong-muted" />
        <ScriptTitle script={script} draftId={draftId}>
          {needsProject && projectName ? `${title} – ${projectName}` : title}
        </ScriptTitle>
        <ScriptBadges script={script} isLast={isLast} />
      </div>
      <span className="desk-status">
        <StatusButton script={script} />
      </span>
      {hasProjectCell && (
        <span className="desk-where is-extra">
          {projectName && script["access-level"] === ":project" && (
            <>
              <Icon icon=":phosphor/squares-four" size={16} noColor />
              <span className="truncate">{projectName}</span>
            </>
          )}
        </span>
      )}
      <div className="desk-row-end is-wide">
        {isStale && script.id ? (
          <SecondaryButton small extraClass="desk-on-hover" onClick={loadScript(script.id)}>
            {text("desk/load-info", "Load info")}
          </SecondaryButton>
        ) : (
          script["access-level"] !== ":draft" && <ScriptMenu script={script} />
        )}
      </div>
    </li>
  );
});
