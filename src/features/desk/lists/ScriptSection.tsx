import { event } from "@client/core/loop/events";
import type { Script, ScriptId } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { Placed } from "@client/shell/places";
import { LinkButton, PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { Icon } from "@client/ui/icons/Icon";
import { BoardScripts } from "../kanban/board-scripts";
import type { ScriptsViewKind } from "./filtered-scripts";
import { ListControls, useScriptsView } from "./ListControls";
import { ScriptList } from "./ScriptList";
import { ScriptSearch } from "./ScriptSearch";

type Props = {
  readonly view: ScriptsViewKind;
  readonly title?: string;
  readonly limit?: number;
  /** Only these, in the list's own order. */
  readonly scriptIds?: ReadonlySet<ScriptId | undefined>;
  readonly noFilters?: boolean;
  readonly hideSearch?: boolean;
  readonly hideShowAll?: boolean;
  /** Rows also where the writer has chosen cards. */
  readonly listView?: boolean;
  readonly listId?: string;
  /** There are folders to drag a script to. */
  readonly folders?: boolean;
};

const toAllScripts = event(":transition", { topic: topic(":desk", ":documents") });

export function ScriptListHeader({ view }: Pick<Props, "view">) {
  const { text } = useApp();
  const count = useQuery(":desk/script-count");
  if (view === ":starred") return <h1>{text("desk/pinned-scripts", "Pinned scripts")}</h1>;
  return (
    <h1>
      {text("desk/your-scripts", "Your scripts")} <span className="desk-count">{count}</span>
    </h1>
  );
}

export function ScriptSection(props: Props) {
  const { view, title, noFilters } = props;
  const { text } = useApp();
  const isEmpty = useQuery(":desk/script-count") === 0;
  // The settings also name pinned scripts that were deleted since.
  const hasPinned = useQuery(":desk/filtered-scripts", ":starred", true).scripts.length > 0;
  return (
    <section className="desk-section">
      {title && <h2>{title}</h2>}
      {!props.hideSearch && <ScriptSearch view={view} />}
      {!noFilters && <ArchiveNotice />}
      {!noFilters && <ListControls view={view} />}
      {view === ":starred" && !hasPinned ? (
        <EmptyState
          icon=":phosphor/push-pin"
          title={text(
            "desk/no-pinned-scripts",
            'You currently have no scripts pinned. Pin them through the "..." menu.',
          )}
        >
          <LinkButton fontSize="f7" color=":primary" onClick={toAllScripts}>
            {text("desk/show-all", "Show all scripts")}
          </LinkButton>
        </EmptyState>
      ) : isEmpty ? (
        <GetStarted />
      ) : (
        <ListBody {...props} />
      )}
    </section>
  );
}

function GetStarted() {
  const { text } = useApp();
  return (
    <div className="desk-get-started">
      <Icon icon=":phosphor/file" color=":ui-gray" />
      <h2>{text("desk/get-started-script", "Get started on your first script")}</h2>
      <PrimaryButton onClick={event(":scripts/new")}>
        {text("desk/start-script", "Start a new script")}
      </PrimaryButton>
    </div>
  );
}

function ListBody({ view, limit, scriptIds, noFilters, hideShowAll, listView, listId, folders }: Props) {
  const { text } = useApp();
  const result = useQuery(":desk/filtered-scripts", view, Boolean(noFilters));
  const all = useQuery(":desk/filtered-scripts", view, true).scripts;
  const count = useQuery(":desk/script-count");
  const isNarrow = useQuery(":window/narrow?");
  const { listing, "filter-id": filter } = useScriptsView(view);
  const isHere = ({ id }: Script) => scriptIds?.has(id) ?? true;
  const found = result.scripts.filter(isHere);
  const scripts = found.slice(0, limit);
  const here = all.filter((script) => isHere(script) && (filter === ":archived" || !script["archived?"]));
  const hidden = noFilters ? 0 : here.length - found.length;
  const showsCards = isNarrow || (listing === ":card" && !listView);
  const hasMore = !hideShowAll && limit !== undefined && result["total-count"] > limit;
  return (
    <>
      {scripts.length > 0 && listing === ":kanban" && (
        <BoardScripts value={{ scripts, listId }}>
          <Placed at="desk/kanban" />
        </BoardScripts>
      )}
      {scripts.length > 0 && listing !== ":kanban" && (
        <ScriptList scripts={scripts} id={listId} showsCards={showsCards} folders={folders} />
      )}
      {hasMore && (
        <LinkButton fontSize="f8" className="mt2p5" onClick={toAllScripts}>
          {text("desk/show-all-n", "Show all scripts (%1)", [count])}
        </LinkButton>
      )}
      {!noFilters && here.length === 0 && (
        <p className="mt3 f7 tc strong-muted">
          {text("desk/all-archived", "All scripts here are archived.")}
        </p>
      )}
      {!hasMore && hidden > 0 && (
        <p className="mt3 f7 tc strong-muted">
          {hidden === 1
            ? text("desk/filtered-out-one", "1 script has been filtered out.")
            : text("desk/filtered-out", "%1 scripts have been filtered out.", [hidden])}{" "}
          <LinkButton fontSize="f7" color=":primary" onClick={event(":desk/clear-filters", { key: view })}>
            {text("desk/remove-filters", "Remove all filters.")}
          </LinkButton>
        </p>
      )}
    </>
  );
}

function ArchiveNotice() {
  const { text } = useApp();
  if (!useQuery(":settings")?.["show-archive-info"]) return null;
  return (
    <div className="desk-notice">
      <Icon icon=":snapshots/archive" size={16} noColor />
      <p>{text("desk/archived-notice", "Some of your scripts have been archived due to inactivity.")}</p>
      <LinkButton fontSize="f8" onClick={event(":settings/set", { p: [":show-archive-info"], v: false })}>
        {text("desk/dismiss-message", "Dismiss this message")}
      </LinkButton>
      <SecondaryButton
        small
        onClick={[toAllScripts, event(":desk/set-filter-id", { key: ":documents", id: ":archived" })]}
      >
        {text("desk/show-archive", "Show Archive")}
      </SecondaryButton>
    </div>
  );
}
