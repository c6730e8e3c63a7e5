import { event } from "@client/core/loop/events";
import { editedAt, type Script } from "@client/core/records/script-records";
import { timeAgo } from "@client/core/views/time-text";
import { useClock } from "@client/core/views/use-clock";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { DeadlineChip } from "@features/statuses/DeadlineChip";
import { getIn } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { roleAllows } from "@model/sharing/rights";
import { memo, useEffect } from "react";
import { ScriptMenu } from "./ScriptMenu";
import { StatusButton } from "./StatusButton";
import { loadScript, ScriptBadges, type ScriptItemProps, ScriptTitle, useScriptItem } from "./script-parts";

type Props = ScriptItemProps & {
  /** It stands in a column of the board. */
  readonly kanban?: boolean;
};

export const ScriptCard = memo(function ScriptCard(props: Props) {
  const { script, kanban } = props;
  const { text } = useApp();
  const { title, projectName, draftId, isLast, isPinned, drag } = useScriptItem(props);
  const isStale = script["scripts/stale?"];
  const comments = script["comments-count"] ?? 0;
  const deadline = script["current-status"]?.deadline;
  const Card = kanban ? "article" : "li";
  return (
    <Card
      className={classes("desk-card", isStale && "is-stale", script["archived?"] && "is-archived")}
      {...drag}
    >
      <header>
        <ScriptTitle script={script} draftId={draftId}>
          {title}
        </ScriptTitle>
        <span className="mr-auto" />
        <ScriptBadges script={script} isLast={isLast} />
        {isPinned && <Icon icon=":sidebar/pin-fill" size={14} className="desk-pinned" noColor />}
      </header>
      {projectName && projectName !== script.subtitle && (
        <p className="truncate">{text("desk/in-project", "in %1", [projectName])}</p>
      )}
      <p className="desk-card-facts">
        <StatusButton script={script} noLabel={kanban} />
        <span className="mr-auto" />
        {comments > 0 && (
          <span className="flex-c gap1 f8">
            <Icon icon=":sidebar/comments" size={14} noColor />
            {comments}
          </span>
        )}
        {deadline && <DeadlineChip deadline={deadline} active />}
      </p>
      <footer>
        <CardFooter script={script} draftId={draftId} />
        {!isStale && <ScriptMenu script={script} />}
      </footer>
    </Card>
  );
});

function CardFooter({ script, draftId }: { readonly script: Script; readonly draftId: DraftId | undefined }) {
  const { text } = useApp();
  const isDesktop = useQuery(":system/desktop?");
  const { id } = script;
  if (id && script["scripts/stale?"]) {
    return (
      <LinkButton fontSize="f8" onClick={loadScript(id)}>
        {text("desk/load-script", "Load script")}
      </LinkButton>
    );
  }
  if (id && script["archived?"]) {
    return (
      <SecondaryButton
        small
        disabled={!roleAllows(script.role, ":scripts/unarchive")}
        onClick={event(":scripts/unarchive", { "script-id": id })}
      >
        {text("unarchive", "Unarchive")}
      </SecondaryButton>
    );
  }
  return isDesktop && draftId ? (
    <OfflineStatus script={script} draftId={draftId} />
  ) : (
    <LastUpdated script={script} />
  );
}

function LastUpdated({ script }: { readonly script: Script }) {
  const { text } = useApp();
  // The service's clock may be ahead of this one.
  const ago = timeAgo(new Date(editedAt(script)), useClock(30_000)) ?? text("just-now", "just now");
  return <span className="truncate">{text("desk/last-updated", "Last updated %1", [ago])}</span>;
}

function OfflineStatus({ script, draftId }: { readonly script: Script; readonly draftId: DraftId }) {
  const { dispatch, text } = useApp();
  const cached = useQuery(":desk/cached-change-id", draftId) ?? null;
  const newest = getIn(useQuery(":draft-infos", draftId), [":change-id"]);
  const isFetching = Boolean(useQuery(":desk/fetching-draft?", draftId));
  // All of the text has to be read for it, so only a card that shows it asks, and again when a new copy has come.
  useEffect(() => {
    if (!isFetching) dispatch(event(":db/add-cache", { item: [":drafts", draftId] }));
  }, [dispatch, draftId, isFetching]);
  if (cached !== null && cached === newest) return <LastUpdated script={script} />;
  const path = [":drafts", draftId] as const;
  const fetch = event(":remote/fetch", {
    path,
    remote: path,
    "force?": true,
    then: event(":db/add-cache", { item: path }),
    "on-error": event(":notifications/show", {
      kind: ":error",
      message: text("desk/draft-failed", "Error loading draft"),
    }),
  });
  return (
    <SecondaryButton small loading={isFetching} onClick={fetch}>
      {cached === null
        ? text("desk/make-offline", "Make available offline")
        : text("desk/sync-latest", "Sync latest version")}
    </SecondaryButton>
  );
}
