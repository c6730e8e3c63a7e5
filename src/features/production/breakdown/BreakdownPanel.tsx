/*
 * Builds the sidebar for breaking a script down into tagged elements, scene by scene. The chosen
 * scene decides what is shown: its facts and status above, its taggings below, or a hint when no
 * scene is chosen. One shared mode state tells whether an AI task is running, how far it has come
 * and what it left behind, and the buttons, the synopsis field and the result note all follow it.
 * Changes leave as events, and the panel redraws from the queries.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeSidebarMode } from "@client/shell/sidebar/panels";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { EmptyState } from "@client/ui/displays/EmptyState";
import type { IconId } from "@client/ui/icons/Icon";
import { Select } from "@client/ui/pickers/Select";
import type { ParagraphId } from "@model/document/rich-text";
import type { BreakdownStatus, SceneHeading } from "@model/production/types";
import { useFollowedDocument } from "../modes/state";
import { breakdownStatuses } from "../parts/breakdown-statuses";
import { SavedInput } from "../parts/SavedInput";
import { SceneNavigator } from "../parts/SceneNavigator";
import { SceneTaggings } from "./SceneTaggings";
import { TaggingInspector } from "./TaggingInspector";

type OfScene = { readonly sceneId: ParagraphId };

/**
 * Undefined while the mode has no state, which counts as not busy.
 */
const useIsBusy = () => useQuery(":breakdown-mode/state")?.["auto-running?"];

/**
 * Starts an AI task. While one is running, each of these buttons is disabled and shows as loading,
 * whichever of them started it, because they share one state.
 */
function AiButton({
  label,
  task,
  icon = ":ui/sparkle",
}: {
  readonly label: string;
  readonly task: AppEvent;
  readonly icon?: IconId;
}) {
  const { text } = useApp();
  const isBusy = useIsBusy();
  // The AI tasks write to the document, so without write access there is no button at all. The
  // query stands inside the condition but still runs on each render, as no return comes before it.
  if (!useQuery(":write-access?")) return null;
  return (
    <IconButton
      icon={icon}
      size={16}
      small
      color=":violet-60"
      disabled={isBusy}
      loading={isBusy}
      tooltip={isBusy ? text("breakdown/ai-running", "AI is running...") : label}
      onClick={task}
    />
  );
}

/**
 * Tagging the whole script needs two rights: being an admin is tested here, and write access in
 * the button itself.
 */
function PanelTools() {
  const { text } = useApp();
  // Opens the list of elements at the tag that is active now; it may be undefined.
  const tagId = useQuery(":breakdown-mode/active-tag-id");
  return (
    <div className="panel-tools">
      {useQuery(":admin?") && (
        <AiButton
          icon=":ui/magic_wand"
          label={text("breakdown/whole-script", "Have AI tag the whole script")}
          task={event(":breakdown-mode/ai-tag-script")}
        />
      )}
      <IconButton
        icon=":desk/list"
        size={16}
        small
        tooltip={text("breakdown/view-elements", "View breakdown elements")}
        onClick={event(":breakdown-taggings/open-modal", { "tag-id": tagId })}
      />
      <IconButton
        icon=":phosphor/gear-six"
        size={16}
        small
        tooltip={text("settings", "Settings")}
        onClick={event(":breakdown-mode/open-settings")}
      />
    </div>
  );
}

/**
 * The class comes from the status without its colon: ":none" gives "is-none". The styles therefore
 * depend on the names of the statuses. Without write access the status is still shown but can't be
 * changed.
 */
function StatusPill({ sceneId, status }: OfScene & { readonly status: BreakdownStatus }) {
  const { dispatch, text } = useApp();
  return (
    <Select
      noFrame
      align=":right"
      className={`status-pill is-${status.slice(1)}`}
      aria-label={text("breakdown/status", "Breakdown status")}
      disabled={!useQuery(":write-access?")}
      activeValue={status}
      entries={breakdownStatuses(text).map(({ value, label, icon }) => ({
        value,
        label,
        icon,
        "on-click": () =>
          dispatch(event(":breakdown-mode/set-scene-status", { "scene-id": sceneId, status: value })),
      }))}
    />
  );
}

/**
 * Shows the script day, the synopsis and the status of one scene. Both inputs hand over their text
 * on saving, and the synopsis also sends the text that the typing began from, so its handler can
 * tell what was there before.
 */
export function SceneFacts({ sceneId }: OfScene) {
  const { dispatch, text } = useApp();
  // Safe: the id is a scene's.
  const scene = useQuery(":paragraph-raw", sceneId) as SceneHeading | undefined;
  // Stands in as the placeholder of an empty synopsis. It is display only and isn't saved as the
  // synopsis.
  const preview = useQuery(":analysis/paragraph", sceneId)?.["scene-preview"];
  // Tags are also found without it.
  const hasAi = useQuery(":ai/enabled?");
  // Joined into both save events, so they name the scene this component was drawn for, not the one
  // chosen by the time of saving.
  const own = { "scene-id": sceneId };
  // Each text is used twice, as the visible heading and as the label of its input, which keeps the
  // two the same.
  const [day, synopsis] = [
    text("breakdown/script-day", "Script Day"),
    text("breakdown/synopsis", "Scene Synopsis"),
  ];
  return (
    <>
      <div className="panel-line">
        <h3>{day}</h3>
        <SavedInput
          label={day}
          placeholder="2"
          value={scene?.["script-day"] ?? ""}
          onSave={(typed) => dispatch(event(":scenes/set-script-day", { ...own, "script-day": typed }))}
        />
      </div>
      <div className="panel-line">
        <h3>{synopsis}</h3>
        {hasAi && (
          <AiButton
            label={text("breakdown/ai-synopsis", "Have AI generate a synopsis for this scene")}
            task={event(":breakdown-mode/ai-synopsis")}
          />
        )}
      </div>
      <SavedInput
        isMultiline
        label={synopsis}
        placeholder={preview || text("breakdown/write-synopsis", "Write a scene synopsis...")}
        isDisabled={useIsBusy()}
        value={scene?.synopsis ?? ""}
        onSave={(typed, before) =>
          dispatch(event(":scenes/set-synopsis", { ...own, synopsis: typed, "typed-from": before }))
        }
      />
      <div className="panel-line mt2">
        <h3>{text("tags", "Tags")}</h3>
        <AiButton
          label={text("breakdown/ai-scene", "Have AI tag this scene automagically")}
          task={event(":breakdown-mode/ai-tag-scene")}
        />
        <StatusPill sceneId={sceneId} status={scene?.["breakdown-status"] ?? ":none"} />
      </div>
    </>
  );
}

/**
 * Tells that an automatic breakdown has finished. Closing the note and undoing the breakdown are
 * separate events, so dismissing it leaves the tags in place.
 */
function AutoResultNote() {
  const { text } = useApp();
  return (
    <div role="status" className="auto-result">
      <div className="production-row">
        <h3 className="flex-g1">{text("breakdown-mode/auto-done", "Auto-Breakdown Completed")}</h3>
        <IconButton
          icon=":ui/close"
          size={14}
          small
          aria-label={text("dismiss", "Dismiss")}
          onClick={event(":breakdown-mode/dismiss-auto-result")}
        />
      </div>
      <p>
        {text(
          "breakdown-mode/auto-undo-info",
          "You can remove tags manually or undo the entire auto-breakdown.",
        )}
      </p>
      <SecondaryButton small onClick={event(":breakdown-mode/ai-undo")}>
        {text("undo", "Undo")}
      </SecondaryButton>
    </div>
  );
}

/**
 * Shows the taggings of the scene, and above them the offer to add proposed ones and the note
 * about the last automatic run, where these apply.
 */
function SceneBody({ sceneId }: OfScene) {
  const { text } = useApp();
  const mode = useQuery(":breakdown-mode/state");
  // A scene missing from the analysis and one with no proposals both give false. The conversion
  // also matters for drawing: React would print a bare 0 from the count.
  const hasProposals = Boolean(
    useQuery(":breakdown-mode/analysis")["nav-items"].get(sceneId)?.["auto-taggings"].length,
  );
  const mayWrite = useQuery(":write-access?");
  // The note waits until the run is over and appears just in scenes the run dealt with. With a
  // result for scenes "a" and "b", scene "c" shows none.
  return (
    <>
      {hasProposals && mayWrite && (
        <SecondaryButton
          small
          fullWidth
          extraClass="add-proposals"
          onClick={event(":breakdown-mode/add-auto-taggings")}
        >
          {text("breakdown/add-proposals", "Add Cast and Location taggings from script")}
        </SecondaryButton>
      )}
      {!mode?.["auto-running?"] && mode?.["auto-result"]?.["scene-ids"].includes(sceneId) && (
        <AutoResultNote />
      )}
      <SceneTaggings sceneId={sceneId} />
    </>
  );
}

function BreakdownPanel() {
  useFollowedDocument();
  const { text } = useApp();
  // May be missing, as when nothing is chosen yet; the facts, the body and the hint below all
  // depend on it.
  const sceneId = useQuery(":production/scene-id");
  // The empty object lets the fields be read before the mode has a state; both are then undefined,
  // and neither progress nor inspector is drawn.
  const { "auto-progress": progress, "inspected-tagging-id": inspectedId } =
    useQuery(":breakdown-mode/state") ?? {};
  // The scene's id is the key of the facts, so choosing another scene mounts new inputs instead of
  // carrying half-typed text over to it.
  return (
    <div className="production-panel">
      <PanelTools />
      <div className="panel-facts">
        {progress && (
          <p role="status" className="f8 muted">
            {text("breakdown/progress", "Auto-tagging: %1 of %2 scenes completed", [
              progress.done,
              progress.total,
            ])}
          </p>
        )}
        <SceneNavigator hasStatus />
        {sceneId && <SceneFacts key={sceneId} sceneId={sceneId} />}
      </div>
      <div className="panel-list">
        {sceneId ? (
          <SceneBody sceneId={sceneId} />
        ) : (
          <EmptyState icon=":phosphor/tag" title={text("production/no-scene-chosen", "No scene is chosen.")}>
            {text("breakdown/choose-scene", "Click into a scene to break it down.")}
          </EmptyState>
        )}
      </div>
      {inspectedId && <TaggingInspector id={inspectedId} />}
    </div>
  );
}

// Importing the file is what registers the panel; the component isn't exported and is reached
// through this entry.
placeSidebarMode(":breakdown-mode", {
  title: (text) => text("production/breakdown", "Breakdown"),
  view: BreakdownPanel,
  // Closing uses the mode's toggle event, which assumes that the mode is on when the sidebar asks
  // to close it.
  close: (how) => event(":breakdown-mode/toggle", how),
});
