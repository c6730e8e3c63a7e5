import { event } from "@client/core/loop/events";
import type { Script } from "@client/core/records/script-records";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { statusesOfScript } from "@features/statuses/queries";
import { StatusView } from "@features/statuses/StatusLabel";
import { roleAllows } from "@model/sharing/rights";
import { findStatus, statusName } from "@model/statuses/statuses";

type Props = {
  readonly script: Script;
  /** In a kanban column the heading tells the status. */
  readonly noLabel?: boolean | undefined;
};

/** A script's status, which those who may write can press to change it. */
export function StatusButton({ script, noLabel }: Props) {
  const { dispatch, text } = useApp();
  const statuses = statusesOfScript(useQuery(":statuses/of-projects"), script);
  const status = noLabel ? undefined : findStatus(statuses, ":script", script["current-status"]?.step);
  if (script["archived?"] || !roleAllows(script.role, ":scripts/set-status"))
    return <StatusView status={status} />;
  const change = text("status/change", "Change status");
  return (
    <button
      type="button"
      className={classes("desk-status-button", !status && "is-quiet")}
      aria-label={status ? text("labelled", "%1: %2", [statusName(status, text), change]) : change}
      aria-haspopup="dialog"
      onClick={() => dispatch(event(":script-status/open", { "script-id": script.id }))}
    >
      {status ? (
        <StatusView status={status} />
      ) : (
        <>
          <Icon icon=":phosphor/circle-dashed" size={14} noColor />
          {text("status", "Status")}
        </>
      )}
    </button>
  );
}
