import { event } from "@client/core/loop/events";
import { dayText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { useOpenScript } from "@client/shell/use-open-script";
import { ColorPill } from "@client/ui/displays/Pill";
import { useContextMenu } from "@client/ui/overlays/ContextMenu";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItems } from "@client/ui/overlays/menu-item";
import { Tooltip } from "@client/ui/overlays/Tooltip";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import { defaultFormat } from "@model/document/document-format";
import { pageEighthsLabel } from "@model/document/screenplay/page-eighths";
import { assistantAccountId } from "@model/product/assistant";
import { type FoldedSnapshot, productionRevision, type Snapshot } from "@model/snapshots/snapshots";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { RevisionBadge, RevisionDot } from "../RevisionBadge";
import { topicSnapshot } from "../records";
import { dateTimeText, snapshotName } from "../texts";
import { useCardSnapshotMenu, useSnapshotMenu } from "./menus";

const serviceAccounts: readonly string[] = [assistantAccountId, "OXKiu9"];

function useEditorNames(snapshots: readonly Snapshot[]): readonly string[] {
  const ids = new Set(snapshots.flatMap(({ analysis }) => [...(analysis?.editors ?? [])]));
  const accounts = useAnswers(
    ":account-info",
    [...ids].filter((id) => !serviceAccounts.includes(id)),
  );
  return accounts.flatMap((account) => account?.name ?? []);
}

/** "you", or the name of somebody else. */
export function useWhoIs(accountId: string | undefined): string {
  const { text } = useApp();
  const ownId = useQuery(":current-account")?.id;
  const [account] = useAnswers(":account-info", accountId && accountId !== ownId ? [accountId] : []);
  return !accountId || accountId === ownId ? text("you", "you") : (account?.name ?? "");
}

const useIsSelected = ({ id }: Snapshot): boolean =>
  topicSnapshot(useQuery(":topic"))?.["snapshot-id"] === id;

function SnapshotTitle({ snapshot }: { readonly snapshot: Snapshot }) {
  const { description, "revision-color": color } = snapshot;
  const label = productionRevision(useOpenScript()?.info?.production, snapshot.info["revision-id"])?.label;
  const saysRevision = Boolean(label) && description?.toLowerCase() === label?.toLowerCase();
  return (
    <>
      <span className="truncate">{snapshotName(snapshot)}</span>
      {saysRevision ? <RevisionDot color={color} /> : <RevisionBadge color={color} label={label} />}
    </>
  );
}

type RowProps = {
  readonly snapshot: Snapshot;
  readonly items: MenuItems;
  readonly className?: string | undefined;
  readonly children?: ReactNode;
  /** Under the row, beside its line. */
  readonly below?: ReactNode;
};

function Row({ snapshot, items, className, children, below }: RowProps) {
  const { onEvent, text } = useApp();
  const isSelected = useIsSelected(snapshot);
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (isSelected) row.current?.scrollIntoView({ block: "nearest" });
  }, [isSelected]);
  const open = onEvent(
    event(":snapshots/open-version", { "snapshot-id": snapshot.id, "draft-id": snapshot["draft-id"] }),
  );
  return (
    <li
      className={classes("snapshot-item", className, isSelected && "is-selected")}
      onContextMenu={useContextMenu(items)}
    >
      <div ref={row} className="snapshot-row">
        <div className="snapshot-title">
          <button type="button" className="covers-row" aria-current={isSelected} onClick={open}>
            <SnapshotTitle snapshot={snapshot} />
          </button>
          <MenuButton
            buttonClass="row-menu"
            aria-label={text("snapshots/menu", "Snapshot menu")}
            autoFlip
            items={items}
          />
        </div>
        {children}
      </div>
      {below}
    </li>
  );
}

function EditedBy({ names }: { readonly names: readonly string[] }) {
  const { text } = useApp();
  if (names.length === 0) return null;
  if (names.length <= 2)
    return <p>{text("sidebar.snapshots/edited-by", "Edited by %1", [names.join(", ")])}</p>;
  return (
    <Tooltip label={names.join(", ")} placement=":right">
      <p className="relative">{`${text("sidebar.snapshots/edited-by", "Edited by %1", [names[0]])}, ${text("sidebar.snapshots/more-editors", "+%1 More", [names.length - 1])}`}</p>
    </Tooltip>
  );
}

export function CardSnapshotRow({ snapshot }: { readonly snapshot: FoldedSnapshot }) {
  const { text } = useApp();
  const { "snapshots-in-range": range, "base-snapshot-id": baseId } = useQuery(":snapshots/comparison") ?? {};
  const scriptCreator = useOpenScript()?.["created-by"];
  const creator = useWhoIs(snapshot["prev-id"] ? snapshot["created-by"] : scriptCreator);
  const editors = useEditorNames([snapshot, ...snapshot.autosaves]);
  const className = classes(range?.has(snapshot.id) && "is-in-range", baseId === snapshot.id && "is-base");
  return (
    <Row snapshot={snapshot} items={useCardSnapshotMenu(snapshot)} className={className}>
      <p>{`${dayText(snapshot["taken-at"])} ${text("by", "by")} ${creator}`}</p>
      {snapshot["prev-id"] && <EditedBy names={editors} />}
    </Row>
  );
}

/** Small changes aren't worth a figure. */
function ChangeSize({ snapshot }: { readonly snapshot: Snapshot }) {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const { change = 0, remove = 0, insert = 0 } = snapshot.analysis?.stats ?? {};
  if (change + remove + insert < defaultFormat.page.lines / 2) return null;
  const linesText = (count: number) =>
    count === 1 ? text("snapshots/one-line", "1 line") : text("snapshots/n-lines", "%1 lines", [count]);
  const pill = (color: "blue" | "red" | "green", sign: string, lines: number) =>
    lines > 0 && (
      <ColorPill color={color} className="ph1p5" fontSize="f9">
        {sign}
        {isDocument ? linesText(Math.round(lines)) : pageEighthsLabel(lines)}
      </ColorPill>
    );
  return (
    <div className="flex gap1 mt1">
      {pill("blue", "~", change)}
      {pill("red", "−", remove)}
      {pill("green", "+", insert)}
    </div>
  );
}

type AutosavesProps = {
  readonly snapshots: readonly Snapshot[];
  /** How many of the newest are always in sight. */
  readonly listed?: number;
};

function Autosaves({ snapshots, listed = 0 }: AutosavesProps) {
  const { text } = useApp();
  const openId = topicSnapshot(useQuery(":topic"))?.["snapshot-id"];
  const [isUnfolded, setUnfolded] = useState(false);
  const isWhole = isUnfolded || snapshots.slice(listed).some(({ id }) => id === openId);
  const shown = isWhole ? snapshots : snapshots.slice(0, listed);
  const folded = snapshots.slice(shown.length);
  return (
    <>
      {shown.length > 0 && (
        <ol className="autosaves">
          {shown.map((snapshot) => (
            <HistorySnapshotRow key={snapshot.id} snapshot={snapshot} />
          ))}
        </ol>
      )}
      {folded.length > 0 && (
        <button type="button" className="folded-autosaves" onClick={() => setUnfolded(true)}>
          {folded.slice(0, 3).map(({ id }) => (
            <i key={id} />
          ))}
          {text("sidebar.snapshots/autosave-count", "%1 autosave(s)", [folded.length])}
        </button>
      )}
    </>
  );
}

type HistoryRowProps = { readonly snapshot: Snapshot; readonly autosaves?: readonly Snapshot[] };

export function HistorySnapshotRow({ snapshot, autosaves = [] }: HistoryRowProps) {
  const { text } = useApp();
  const editors = useEditorNames([snapshot, ...autosaves]);
  return (
    <Row
      snapshot={snapshot}
      items={useSnapshotMenu(snapshot)}
      below={autosaves.length > 0 && <Autosaves snapshots={autosaves} />}
    >
      {snapshot.description && <p>{dateTimeText(snapshot["taken-at"])}</p>}
      {editors.length > 0 && <p>{`${text("by", "by")} ${editors.join(", ")}`}</p>}
      <ChangeSize snapshot={snapshot} />
    </Row>
  );
}

/**
 * The draft as it is now, with what was saved since its newest named snapshot. Whoever has lost something looks for
 * one of these.
 */
export function CurrentRow({ autosaves }: { readonly autosaves: readonly Snapshot[] }) {
  const { onEvent, text } = useApp();
  const isOpen = useQuery(":topic/draft?");
  return (
    <li className={classes("snapshot-item", isOpen && "is-selected")}>
      <div className="snapshot-row">
        <div className="snapshot-title">
          <button
            type="button"
            className="covers-row i"
            aria-current={isOpen}
            onClick={onEvent(event(":snapshots/back-to-draft"))}
          >
            {text("snapshots/current", "Current Snapshot")}
          </button>
        </div>
        {isOpen && <p>{text("sidebar.snapshots/editing-now", "Editing now...")}</p>}
      </div>
      <Autosaves snapshots={autosaves} listed={5} />
    </li>
  );
}
