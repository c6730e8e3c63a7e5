/*
 * Fills the sidebar of drafts with either the cards of the script's drafts or the full history of
 * one draft. A setting holds which of the two is chosen, and a flag whether archived drafts are
 * listed; events change them, and the components read them back. The tools from the cards are used
 * a second time for the list of a narrow window. The views are registered under place names as
 * soon as the module is loaded.
 */
import { event, handle } from "@client/core/loop/events";
import { displayTitle } from "@client/core/records/script-records";
import { useApp, useQuery } from "@client/core/views/view";
import { placeView } from "@client/shell/places";
import { draftsOf, useOpenScript } from "@client/shell/use-open-script";
import { IconButton } from "@client/ui/buttons/IconButton";
import { SegmentedGrid } from "@client/ui/buttons/SegmentedGrid";
import { useOpen } from "@client/ui/overlays/open-flag";
import { lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { foldAutosaves, isNamed } from "@model/snapshots/snapshots";
import { useAnalysedList } from "../use-analysed-list";
import { DraftCard, DraftKind, DraftTools } from "./DraftCard";
import { CurrentRow, HistorySnapshotRow } from "./snapshot-rows";

declare module "@client/core/loop/events" {
  interface Events {
    ":drafts-sidebar/set-tab": { readonly tab: ":drafts" | ":history" };
    /** Opens the list of all versions, wherever the sidebar is. */
    ":snapshots/show-history": null;
    /** Lists the archived drafts too. */
    ":drafts-sidebar/show-all": null;
  }
}

const SHOW_ALL = ":drafts-sidebar/show-all?";

handle(":drafts-sidebar/set-tab", (_, { tab }) => ({
  dispatch: [event(":ui/set-value", { setting: ":drafts-sidebar/tab", value: tab })],
}));
// Two tabs are set one after the other: that of the sidebar as a whole, and then the one within
// this view.
handle(":snapshots/show-history", () => ({
  dispatch: [
    event(":sidebar/open", { tab: ":drafts" }),
    event(":drafts-sidebar/set-tab", { tab: ":history" }),
  ],
}));
handle(":drafts-sidebar/show-all", () => ({ dispatch: [event(":ui/toggle-on", { flag: SHOW_ALL })] }));

function Cards() {
  const { dispatch, text } = useApp();
  const script = useOpenScript();
  const showsAll = useOpen(SHOW_ALL);
  const mainId = script?.["master-id"];
  // A merged draft is left out even when all are shown; the flag lets in the archived ones.
  const drafts = draftsOf(script, useQuery(":draft-infos/all")).filter(
    (draft) => !draft["merged-at"] && (showsAll || !draft["archived?"]),
  );
  // Asked when the description is missing or blank. The main draft then goes by the script's
  // title, and any other by a general name.
  const unnamed = (id: DraftId) =>
    id === mainId && script ? displayTitle(script, text) : text("drafts/unnamed", "Branch copy");
  return (
    <>
      <div className="drafts-head">
        <h2>{text("drafts", "Drafts")}</h2>
        <SegmentedGrid
          items={[
            { label: text("current", "Current"), value: false },
            { label: text("all", "All"), value: true },
          ]}
          active={showsAll}
          onChange={(all) =>
            dispatch(all ? event(":drafts-sidebar/show-all") : event(":ui/toggle-off", { flag: SHOW_ALL }))
          }
        />
      </div>
      <div className="drafts-list">
        {drafts.map((draft) => (
          <DraftCard
            key={draft.id}
            draft={draft}
            isMain={draft.id === mainId}
            name={draft.description?.trim() || unnamed(draft.id)}
          />
        ))}
      </div>
    </>
  );
}

function FullHistory({ id }: { readonly id: DraftId }) {
  const { text } = useApp();
  const all = useAnalysedList(id);
  const folded = foldAutosaves(all);
  // Unnamed entries are handed to the row of the current version instead of getting rows of their
  // own. Each is put before its autosaves, so A with a1 and a2, followed by B without any, becomes
  // A, a1, a2, B.
  const recent = folded.filter((entry) => !isNamed(entry)).flatMap((entry) => [entry, ...entry.autosaves]);
  // Taken from the list before folding, since its last entry may be an autosave that folding has
  // put inside another. An empty list gives no closing row.
  const first = all.at(-1);
  return (
    <>
      <div className="drafts-head is-history">
        <IconButton
          id="drafts--history-back-btn"
          icon=":arrow/left"
          size={16}
          small
          aria-label={text("back", "Back")}
          onClick={event(":drafts-sidebar/set-tab", { tab: ":drafts" })}
        />
        <div>
          <div className="draft-kind">
            <DraftKind isMain={useOpenScript()?.["master-id"] === id} />
          </div>
          <h2>{text("snapshots/history-title", "Full History")}</h2>
        </div>
      </div>
      <ol className="drafts-list">
        <CurrentRow autosaves={recent} />
        {folded.filter(isNamed).map((entry) => (
          <HistorySnapshotRow key={entry.id} snapshot={entry} autosaves={entry.autosaves} />
        ))}
        {first && <HistorySnapshotRow snapshot={first} />}
      </ol>
    </>
  );
}

function DraftsSidebar() {
  const id = useQuery(":topic/draft-id");
  // History may be the chosen tab where the topic has no draft; the cards are shown then.
  const showsHistory = useQuery(":ui/setting-value", ":drafts-sidebar/tab") === ":history";
  return <div className="drafts-sidebar">{showsHistory && id ? <FullHistory id={id} /> : <Cards />}</div>;
}

/** Under the row of the draft on the screen, in the list of a narrow window. */
function NarrowDraftTools() {
  const id = useQuery(":topic/draft-id");
  const draft = lookup(useQuery(":draft-infos/all"), id ?? "");
  const isOpen = useQuery(":topic/draft?");
  const isMain = useOpenScript()?.["master-id"] === id;
  // Stands after the hooks, which must run in the same order in every render.
  if (!id || !draft?.id) return null;
  return (
    <div className="drafts-list is-narrow-tools">
      <DraftTools draft={{ ...draft, id }} isMain={isMain} isOpen={isOpen} />
    </div>
  );
}

// These calls run on import, so the module has to be loaded before the places can show anything
// from it.
placeView("snapshots/drafts-sidebar", DraftsSidebar);
placeView("snapshots/narrow-tools", NarrowDraftTools);
