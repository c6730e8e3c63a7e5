import { event } from "@client/core/loop/events";
import type { ScriptId } from "@client/core/records/script-records";
import { timeAgo } from "@client/core/views/time-text";
import { useClock } from "@client/core/views/use-clock";
import { useMay } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { isPlaced, Placed } from "@client/shell/places";
import { LinkButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { AvatarStack } from "@client/ui/displays/AvatarStack";
import { LoadingDots } from "@client/ui/displays/Dots";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { displayName } from "@client/ui/displays/people";
import { classes } from "@client/ui/styles/colors";
import { implies } from "@model/sharing/roles";
import { findStatus, type StatusChange } from "@model/statuses/statuses";
import { useState } from "react";
import { DeadlineChip } from "./DeadlineChip";
import { StatusView } from "./StatusLabel";

const VIEW = ":sidebar.status/view";
const AUDIT_LOG = "audit-log/panel";
const SHORT_MESSAGE = 40;

function Message({ message }: { readonly message: string }) {
  const { text } = useApp();
  const [isOpen, setIsOpen] = useState(false);
  const isClamped = !isOpen && (message.length > SHORT_MESSAGE || message.includes("\n"));
  return (
    <div>
      <p className={classes("status-message", isClamped && "is-clamped")}>{message}</p>
      {isClamped && (
        <LinkButton fontSize="f8" color=":primary" onClick={() => setIsOpen(true)}>
          {text("status/show-more", "show more")}
        </LinkButton>
      )}
    </div>
  );
}

function HistoryEntry({ change, isNewest }: { readonly change: StatusChange; readonly isNewest: boolean }) {
  const { text } = useApp();
  const { assigned = [], deadline, message, step } = change;
  const statuses = useQuery(":statuses/of-script", change["script-id"]);
  const author = useQuery(":account-info", change["created-by"]);
  const ago = timeAgo(change["inserted-at"], useClock(60_000)) ?? text("just-now", "just now");
  return (
    <li className="status-change">
      <header>
        {step ? (
          <StatusView status={findStatus(statuses, ":script", step) ?? change["step-entry"]} />
        ) : (
          <span className="muted">{text("status/none", "No status")}</span>
        )}
        <small className="truncate">
          {displayName(author)}, {ago}
        </small>
      </header>
      {message && <Message message={message} />}
      {(assigned.length > 0 || deadline) && (
        <footer>
          <AvatarStack accountIds={assigned} size={1.5} overlap={0.5} unsetSize />
          {deadline && <DeadlineChip deadline={deadline} active={isNewest} />}
        </footer>
      )}
    </li>
  );
}

function History({ scriptId }: { readonly scriptId: ScriptId }) {
  const { text } = useApp();
  const history = useQuery(":scripts/status-history", scriptId);
  const changes = history?.changes;
  if (!changes && history?.["remote/error"])
    return (
      <EmptyState
        icon=":phosphor/cloud-slash"
        title={text("status/no-history", "The history could not be loaded.")}
      />
    );
  if (!changes) return <LoadingDots />;
  if (changes.length === 0)
    return (
      <EmptyState icon=":sidebar/status" title={text("status/none-yet", "This script has no status yet.")} />
    );
  return (
    <ol>
      {changes.map((change, index) => (
        <HistoryEntry key={change.id} change={change} isNewest={index === 0} />
      ))}
    </ol>
  );
}

function Body() {
  const { text } = useApp();
  const script = useQuery(":scripts/known", useQuery(":edited-script-id"));
  if (!script?.id) return null;
  if (script.role) return <History scriptId={script.id} />;
  const title = text("status/only-draft", "The status history is for those who share the whole script.");
  return <EmptyState icon=":sidebar/status" title={title} />;
}

export function StatusTab() {
  const { text } = useApp();
  const mayChange = useMay(":scripts/set-status");
  const isOffered = useQuery(":feature-enabled?", ":audit-log") && isPlaced(AUDIT_LOG);
  const isAdmin = implies(useQuery(":drafts/my-role"), "admin");
  const hasLog = isOffered && isAdmin;
  const showsLog = useQuery(":ui/setting-value", VIEW) === ":audit-log" && hasLog;
  return (
    <div id="sidebar-status">
      <header>
        <h2>{text("status", "Status")}</h2>
        {hasLog && (
          <IconButton
            icon=":sidebar/audit-log"
            size={20}
            active={showsLog}
            tooltip={text("audit-log", "Audit log")}
            onClick={event(":ui/set-value", { setting: VIEW, value: showsLog ? ":status" : ":audit-log" })}
          />
        )}
        {mayChange && (
          <SecondaryButton small onClick={event(":script-status/open", {})}>
            {text("status/change", "Change status")}
          </SecondaryButton>
        )}
      </header>
      <div className="status-history">{showsLog ? <Placed at={AUDIT_LOG} /> : <Body />}</div>
    </div>
  );
}
