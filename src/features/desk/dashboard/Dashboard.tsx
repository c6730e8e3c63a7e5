import { useApp, useQuery } from "@client/core/views/view";
import { Placed } from "@client/shell/places";
import { DeskInvitations } from "@features/sharing/DeskInvitations";
import { ScriptSearch } from "../lists/ScriptSearch";
import { ScriptSection } from "../lists/ScriptSection";
import { ScriptRow } from "../scripts/ScriptRow";
import { ProductionBanner, RatingPrompt } from "./Offers";
import { StreakCalendar } from "./StreakCalendar";

export function Dashboard() {
  const { text } = useApp();
  const isSearching = Boolean(useQuery(":desk/scripts-view", ":dashboard")?.query);
  const hasCalendar = useQuery(":feature-enabled?", ":streak-calendar");
  if (useQuery(":desk/script-count") === 0) {
    return (
      <>
        <RatingPrompt />
        <ProductionBanner />
        <DeskInvitations />
        <Placed at="modes/challenge-card" />
        <ScriptSection view=":dashboard" hideSearch noFilters />
      </>
    );
  }
  return (
    <>
      <RatingPrompt />
      <ProductionBanner />
      <DeskInvitations />
      <Placed at="modes/challenge-card" />
      <ScriptSearch view=":dashboard" />
      {hasCalendar && <StreakCalendar />}
      {!isSearching && <UnsyncedChanges />}
      {!isSearching && (
        <ScriptSection
          view=":dashboard"
          title={text("desk/recently-edited", "Recently edited")}
          limit={3}
          hideSearch
          noFilters
          hideShowAll
          listView
        />
      )}
      <ScriptSection view=":dashboard" listId="desk-scripts-list" hideSearch />
    </>
  );
}

function UnsyncedChanges() {
  const { text } = useApp();
  const unsynced = useQuery(":desk/unsynced-scripts");
  if (unsynced.length === 0) return null;
  return (
    <section className="desk-section">
      <h2>
        {text("desk/unsynced", "Unsynced changes")}
        <small>{text("desk/unsynced-hint", "Please open documents to sync")}</small>
      </h2>
      <ul className="desk-rows">
        {unsynced.map(({ script, draftId }) => (
          <ScriptRow key={script.id} script={script} draftId={draftId} />
        ))}
      </ul>
    </section>
  );
}
