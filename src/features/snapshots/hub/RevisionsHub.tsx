/*
 * Shows the snapshots of a draft that carry a revision colour and lets each be viewed or exported
 * as a PDF. Entering the topic sets the address and fetches the draft's index, which also supplies
 * the script id; until that and the script are there, loading dots are shown. A row fetches its
 * snapshot's data first and starts the export as the follow-up. The list holds which export was
 * asked for last and shares it with its rows, while the highlighted character belongs to a single
 * row.
 */
import { event } from "@client/core/loop/events";
import type { ScriptId } from "@client/core/records/script-records";
import { onTopic, topic, topicUrlPath } from "@client/core/routes/topics";
import { dayText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { Avatar } from "@client/ui/displays/Avatar";
import { LoadingDots } from "@client/ui/displays/Dots";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { useInstanceId } from "@client/ui/instance";
import { FuzzyList } from "@client/ui/lists/FuzzyList";
import { PopoverAround } from "@client/ui/overlays/Popover";
import { colorLabel } from "@client/ui/styles/colors";
import { entries, setOf } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { Snapshot } from "@model/snapshots/snapshots";
import { useState } from "react";
import { RevisionDot } from "../RevisionBadge";
import { fetchIndex, fetchSnapshotData } from "../records";
import { useAnalysedList } from "../use-analysed-list";

// The second part of the topic is the draft id. If the index can't be fetched, the failure is
// reported with the topic that was entered.
onTopic(":revisions/hub", {
  transition: (_, entered) => ({
    "set-browser-path": { path: topicUrlPath(entered), topic: entered },
    dispatch: [fetchIndex(entered[1], { "on-error": event(":drafts/load-failed", { topic: entered }) })],
  }),
});

type CharacterProps = {
  readonly snapshot: Snapshot;
  readonly chosen: string | undefined;
  /**
   * Called without a name, it takes the choice back.
   */
  readonly choose: (name?: string) => void;
};

/**
 * Offers the snapshot's characters with the most lines first: 40 lines for one and 12 for another
 * put the first on top. The chosen name goes up to the row, which needs it for the export.
 */
function CharacterChoice({ snapshot, chosen, choose }: CharacterProps) {
  const { dispatch, text } = useApp();
  // The instance id gives each row a flag of its own; with a shared one, a click would open the
  // popover in every row.
  const flag = [":revisions-hub/character-popover", useInstanceId()];
  const names = [...entries(snapshot.analysis?.characters)]
    .sort(([, a], [, b]) => b.lines - a.lines)
    .map(([name]) => name.trim());
  const list = (
    <FuzzyList
      items={names}
      itemClass="mono ttu"
      onSelect={choose}
      onDismiss={() => dispatch(event(":ui/toggle-off", { flag }))}
    />
  );
  // One button does both: with a name chosen a click clears it, without one it opens the list. To
  // change the name is therefore to clear it and choose again.
  return (
    <PopoverAround open={flag} anchorCorner="bottom left" popoverCorner="top left" shadow content={list}>
      <SecondaryButton small transparent onClick={chosen ? () => choose() : event(":ui/toggle-on", { flag })}>
        {text("revisions-hub/highlight", "Highlight: ")}
        {chosen ? (
          <span className="hub-character">{chosen}</span>
        ) : (
          text("revisions-hub/choose-character", "Choose character")
        )}
      </SecondaryButton>
    </PopoverAround>
  );
}

/**
 * Each row has two export buttons, so the snapshot id alone wouldn't tell which of them was
 * pressed.
 */
type Asked = { readonly revision: string; readonly isClean: boolean };
type RowProps = {
  readonly snapshot: Snapshot;
  /** The export that was last asked for in the list. Only one runs at a time. */
  readonly asked: Asked | undefined;
  readonly setAsked: (asked: Asked) => void;
};

function RevisionRow({ snapshot, asked, setAsked }: RowProps) {
  const { dispatch, navigate, text } = useApp();
  const [character, setCharacter] = useState<string>();
  // This isn't tied to a row: a running export disables the buttons of all rows.
  const isExporting = Boolean(useQuery(":revision-hub/export-params"));
  const account = useQuery(":account-info", snapshot["created-by"]);
  const color = snapshot["revision-color"] ?? "white";
  const revision = topic(":revisions", snapshot.id, snapshot["draft-id"]);
  // The export is passed as `then` of the fetch, so that it starts from data that has arrived; a
  // failed fetch goes to ":export/failed" instead. The clean and the tracked PDF differ only in
  // "change-marking", which is ":none" or ":custom". Without a chosen character the set of
  // highlighted ones is empty.
  const exporting = (isClean: boolean) =>
    fetchSnapshotData(
      { "snapshot-id": snapshot.id, "draft-id": snapshot["draft-id"] },
      {
        "force?": true,
        "on-error": event(":export/failed"),
        then: event(":scripts/export", {
          topic: revision,
          format: ":pdf",
          "export-area": "full",
          "title-page?": true,
          "change-marking": isClean ? ":none" : ":custom",
          "tracking-base-id": null,
          highlight: ":by-revision",
          "show-stars?": true,
          "hide-del?": true,
          "no-character-highlights?": false,
          "highlighted-characters": setOf(character ? [character] : []),
        }),
      },
    );
  // The spinner needs both a running export and a match with what was asked for. After a click on
  // the tracked PDF of one row all export buttons are disabled, but only that one spins.
  const exportButton = (isClean: boolean, label: string) => (
    <SecondaryButton
      small
      icon=":phosphor/file-pdf"
      disabled={isExporting}
      loading={isExporting && asked?.revision === snapshot.id && asked.isClean === isClean}
      onClick={() => {
        setAsked({ revision: snapshot.id, isClean });
        dispatch(exporting(isClean));
      }}
    >
      {label}
    </SecondaryButton>
  );
  // A description of nothing but spaces counts as missing, and the title is then made from the
  // colour's label. Until the account is known, its name stays blank and the avatar is left out.
  return (
    <li className="hub-revision">
      <header>
        <RevisionDot color={color} isLarge />
        <h2>
          {snapshot.description?.trim() ||
            text("revisions-hub/untitled", "%1 Revision", [colorLabel(text, color)])}
        </h2>
        <span className="flex-c gap2 ml-auto f8 muted">
          {text("revisions-hub/exported-by", "exported by ") + (account?.name ?? "")}
          {account?.id && <Avatar member={account} size={1.5} />}
          {dayText(snapshot["taken-at"])}
        </span>
      </header>
      <div className="flex flex-wrap gap2">
        <SecondaryButton small onClick={navigate(revision)}>
          {text("view", "View")}
        </SecondaryButton>
        {exportButton(true, text("revisions-hub/clean", "PDF (clean)"))}
        {exportButton(false, text("revisions-hub/tracked", "PDF (tracked changes)"))}
        <CharacterChoice snapshot={snapshot} chosen={character} choose={setCharacter} />
      </div>
    </li>
  );
}

const Waiting = () => (
  <div className="window-center">
    <LoadingDots color=":primary" />
  </div>
);

function Revisions({ draftId, scriptId }: { readonly draftId: DraftId; readonly scriptId: ScriptId }) {
  const { navigate, text } = useApp();
  const script = useQuery(":scripts", scriptId);
  // Snapshots without a revision colour are dropped here, so a draft can have many snapshots and
  // still show the empty state.
  const revisions = useAnalysedList(draftId).filter((snapshot) => snapshot["revision-color"]);
  const [asked, setAsked] = useState<Asked>();
  // This return has to stay below the hooks, as React needs them called in the same order on every
  // render.
  if (!script?.id) return <Waiting />;
  return (
    <main className="revisions-hub">
      <header>
        <h1>{script.title?.trim() || text("untitled", "Untitled")}</h1>
        <SecondaryButton
          small
          transparent
          icon=":arrow/left"
          extraClass="ml-auto"
          onClick={navigate(topic(":drafts", draftId))}
        >
          {text("revisions-hub/edit", "Edit current draft")}
        </SecondaryButton>
        <SecondaryButton small transparent icon=":arrow/left" onClick={navigate(topic(":desk", ":projects"))}>
          {text("revisions-hub/back", "Back to projects")}
        </SecondaryButton>
      </header>
      {script.subtitle?.trim() && <p className="f5 muted">{script.subtitle}</p>}
      {revisions.length === 0 && (
        <EmptyState
          icon=":phosphor/flag"
          title={text("revisions-hub/none", "This draft has no revisions yet.")}
        >
          {text("revisions-hub/none-info", "Take a snapshot and give it a revision color.")}
        </EmptyState>
      )}
      <ol>
        {revisions.map((snapshot) => (
          <RevisionRow key={snapshot.id} snapshot={snapshot} asked={asked} setAsked={setAsked} />
        ))}
      </ol>
    </main>
  );
}

/**
 * The topic names only the draft, so the script id has to be taken from the index. Revisions is
 * mounted once it is there and can rely on it.
 */
function Hub({ draftId }: { readonly draftId: DraftId }) {
  const scriptId = useQuery(":snapshots/for-draft", draftId)?.["script-id"];
  return (
    <div className="hub-ground">
      {scriptId ? <Revisions draftId={draftId} scriptId={scriptId} /> : <Waiting />}
    </div>
  );
}

/**
 * Renders nothing on other topics. Hub is a component of its own so that its query runs only with
 * a draft id at hand.
 */
function RevisionsHub() {
  const shown = useQuery(":topic");
  return shown?.[0] === ":revisions/hub" ? <Hub draftId={shown[1]} /> : null;
}

placeView("revisions-hub", RevisionsHub);
