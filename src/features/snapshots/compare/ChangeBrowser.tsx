/*
 * Lets the user walk through the changes between two snapshots. ChangeBrowser offers a button
 * until the change log is there, then hands over to Log, which lists the starting snapshot, the
 * changes and the final snapshot. Rows and controls keep no position themselves: they dispatch
 * events, and the `applied` count in the queried log decides which rows are marked.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { dayText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import type { IconId } from "@client/ui/icons/Icon";
import { useContextMenu } from "@client/ui/overlays/ContextMenu";
import { InfoBubble } from "@client/ui/overlays/InfoBubble";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItems } from "@client/ui/overlays/menu-item";
import { classes } from "@client/ui/styles/colors";
import { descriptions } from "@model/operations/description";
import { roleAllows } from "@model/sharing/rights";
import type { Snapshot } from "@model/snapshots/snapshots";
import { memo, useEffect, useRef } from "react";
import { type OfSnapshot, topicSnapshot } from "../records";
import { snapshotName } from "../texts";
import type { ChangeLog } from "./change-log";

/**
 * `click` is an event to dispatch, not a handler. Without `items` a row has neither a context menu
 * nor a menu button.
 */
type RowProps = {
  readonly label: string;
  readonly aside?: string | null | undefined;
  readonly isSelected: boolean;
  readonly isActive?: boolean;
  readonly isUnnamed?: boolean;
  readonly click: AppEvent;
  readonly items?: MenuItems | undefined;
};

function ChangeRow({ label, aside, isSelected, isActive, isUnnamed, click, items }: RowProps) {
  const { dispatch, text } = useApp();
  // The hook has to run on every render, even without items; the handler it returns is attached
  // only when there are some.
  const openMenu = useContextMenu(items);
  const row = useRef<HTMLLIElement>(null);
  // Keeps the current change in sight while stepping or playing. With "nearest" a row that is
  // already visible does not move.
  useEffect(() => {
    if (isActive) row.current?.scrollIntoView({ block: "nearest" });
  }, [isActive]);
  return (
    <li
      ref={row}
      className={classes("change-row", isSelected && "is-selected")}
      onContextMenu={items && openMenu}
    >
      <button type="button" aria-current={isActive} onClick={() => dispatch(click)}>
        <span className={classes("truncate", isUnnamed && "i")}>{label}</span>
        <span className="change-row-aside">{aside}</span>
      </button>
      {items && (
        <MenuButton size={12} noFrame aria-label={text("changes/menu", "Change menu")} items={items} />
      )}
    </li>
  );
}

type EntryProps = {
  readonly entry: NonNullable<ChangeLog["changes"]>[number];
  readonly isSelected: boolean;
  readonly isActive: boolean;
};

/**
 * Memoised because each step changes the flags of few rows. The two booleans are worked out by the
 * parent, so a row whose flags and entry stay the same is skipped.
 */
const EntryRow = memo(function EntryRow({ entry, isSelected, isActive }: EntryProps) {
  const { text } = useApp();
  // Saving is offered on the active row only, and only to a role that may update snapshot info.
  const mayWrite = roleAllows(useQuery(":drafts/my-role"), ":snapshots/update-info");
  const at = { "log-id": entry["log-id"] };
  const save = {
    label: text("changes/save", "Save as Snapshot"),
    icon: ":phosphor/camera-plus",
    "on-click": event(":snapshots/save-change", at),
  } as const;
  // One entry can hold several operations. Each description is translated under its own key, with
  // the description itself as the fallback text, and the results are joined with commas.
  return (
    <ChangeRow
      label={descriptions(entry.ops)
        .map((words) => text(`operations/${words}`, words))
        .join(", ")}
      aside={entry["gap-label"]}
      isSelected={isSelected}
      isActive={isActive}
      click={event(":snapshots/apply-nav-change", at)}
      items={isActive && mayWrite ? [save] : undefined}
    />
  );
});

/**
 * Used for both ends of the list. It renders nothing while the record is missing, so the changes
 * can appear before their snapshots do.
 */
function SnapshotRow({
  snapshot,
  ...row
}: Pick<RowProps, "isSelected" | "click"> & { readonly snapshot: Snapshot | undefined }) {
  if (!snapshot) return null;
  // An empty description counts as unnamed too. Such a row gets its own style and no day beside
  // the name.
  const isUnnamed = !snapshot.description;
  return (
    <ChangeRow
      {...row}
      label={snapshotName(snapshot)}
      aside={isUnnamed ? null : dayText(snapshot["taken-at"])}
      isUnnamed={isUnnamed}
    />
  );
}

function Log({ of, log }: { readonly of: OfSnapshot; readonly log: ChangeLog }) {
  const { text } = useApp();
  // `applied` counts changes from the start of the list, so it is also the index of the first
  // change not yet applied. The defaults give an empty list with nothing applied.
  const { changes = [], applied = 0, "playing?": isPlaying } = log;
  const from = useQuery(":snapshots/record", of["draft-id"], log["from-snapshot-id"] ?? "");
  const to = useQuery(":snapshots/record", of["draft-id"], of["snapshot-id"]);
  // The last change leads to the final snapshot, so the closing row stands for that state and
  // applies this change when clicked. Without changes there is no closing row.
  const last = changes.at(-1);
  const control = (icon: IconId, label: string, click: AppEvent) => (
    <IconButton icon={icon} size={16} tooltip={{ label, placement: ":bottom" }} onClick={click} />
  );
  // With three changes and two applied, rows 0 and 1 are selected and row 1 is active. With all
  // three applied, every row is selected but none of the changes is active, because the last one
  // leaves that state to the snapshot row. With none applied, only the starting snapshot is
  // selected.
  return (
    <>
      <div className="flex justify-center gap1 pv1">
        {control(
          ":caret/double-left",
          text("changes/earlier", "Earlier Snapshot"),
          event(":snapshots/step-snapshot"),
        )}
        {control(
          ":caret/up-bold",
          text("changes/previous", "Previous change"),
          event(":snapshots/step-change", { "previous?": true }),
        )}
        {isPlaying
          ? control(":control/pause", text("pause", "Pause"), event(":snapshots/stop-playing"))
          : control(":control/play", text("play", "Play"), event(":snapshots/play"))}
        {control(
          ":caret/down-bold",
          text("changes/next", "Next change"),
          event(":snapshots/step-change", { "previous?": false }),
        )}
        {control(
          ":caret/double-right",
          text("changes/later", "Later Snapshot"),
          event(":snapshots/step-snapshot", { "next?": true }),
        )}
      </div>
      <ol className="change-rows">
        <SnapshotRow snapshot={from} isSelected click={event(":snapshots/reset-to-base-snapshot")} />
        {changes.map((entry, index) => (
          <EntryRow
            key={entry["log-id"]}
            entry={entry}
            isSelected={index < applied}
            isActive={index === applied - 1 && entry !== last}
          />
        ))}
        {last && (
          <SnapshotRow
            snapshot={to}
            isSelected={applied === changes.length}
            click={event(":snapshots/apply-nav-change", { "log-id": last["log-id"] })}
          />
        )}
      </ol>
    </>
  );
}

function ChangeBrowser() {
  const { text } = useApp();
  const of = topicSnapshot(useQuery(":topic"));
  const log = useQuery(":snapshots/nav-changes");
  // This return must stay below the queries, since hooks have to run in the same order on each
  // render. Further down, an empty `changes` array still counts as loaded and shows the log; only
  // a missing one shows the button.
  if (!of) return null;
  return (
    <div className="change-browser">
      {log?.changes ? (
        <Log of={of} log={log} />
      ) : (
        <>
          <InfoBubble title={text("changes/beta", "This feature is in beta")} />
          <SecondaryButton
            extraClass="mh3 mt2"
            loading={log?.["loading?"]}
            onClick={event(":snapshots/load-nav-changes")}
          >
            {text("changes/browse", "Browse changes")}
          </SecondaryButton>
        </>
      )}
    </div>
  );
}

// The name has to equal the one given to lateView for the changes tab.
placeView("snapshots/change-browser", ChangeBrowser);
