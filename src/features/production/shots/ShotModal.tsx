import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeOverEditor } from "@client/shell/places";
import { LinkButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { usePlaceName } from "@client/ui/kept-places";
import { Modal } from "@client/ui/overlays/Modal";
import { Select } from "@client/ui/pickers/Select";
import type { ParagraphId } from "@model/document/rich-text";
import type { ShotTarget } from "@model/production/shot-targets";
import { asShot } from "@model/production/shots";
import type { Shot } from "@model/production/types";
import { useFollowedDocument } from "../modes/state";
import { EmptyView } from "../parts/EmptyView";
import { LargeModal } from "../parts/LargeModal";
import { Steps } from "../parts/SceneNavigator";
import { viewModeSetting } from "./modal-events";
import { ShotForm, ShotText } from "./ShotForm";
import { ShotTable } from "./ShotTable";
import { Storyboard } from "./Storyboard";
import { type ShotListView, useShotListView, type ViewMode } from "./view";
import "./shots.css";

type OfView = { readonly view: ShotListView };

const useViewMode = (): ViewMode =>
  useQuery(":ui/setting-value", viewModeSetting) === ":storyboard" ? ":storyboard" : ":table";

const showTarget = (id: ParagraphId | null) => event(":shot-list-mode/set-modal-target", { "target-id": id });

function TargetLabel({ target: { kind, heading } }: { readonly target: ShotTarget }) {
  const { text } = useApp();
  return (
    <span className="production-row">
      {kind === ":day" && <span className="production-count">{text("day", "Day")}</span>}
      {kind === ":sheet" && <span className="production-count">{text("sheet", "Sheet")}</span>}
      <span className="truncate">{heading}</span>
    </span>
  );
}

function Tools({ view: { targets, target, allLabel, activeRow } }: OfView) {
  const { dispatch, text } = useApp();
  const viewMode = useViewMode();
  const modeButton = (mode: ViewMode, icon: IconId, label: string) => (
    <IconButton
      icon={icon}
      size={16}
      small
      active={viewMode === mode && !activeRow}
      tooltip={{ label, placement: ":bottom" }}
      onClick={event(":shot-list-mode/set-modal-view-mode", { mode })}
    />
  );
  return (
    <>
      <Select
        compact
        width={360}
        triggerClass="production-select is-narrow"
        aria-label={text("shot-list/shown", "Shots shown")}
        entries={[
          { key: "all", value: null, label: allLabel },
          ...targets.map((each) => ({ key: each.id, value: each.id, label: <TargetLabel target={each} /> })),
        ]}
        activeValue={target?.id}
        activeLabel={allLabel}
        onSelect={({ value }) => dispatch(showTarget(value ? String(value) : null))}
      />
      <Steps
        previous={[text("previous", "Previous"), event(":shot-list-mode/step-target", { by: -1 })]}
        next={[text("next", "Next"), event(":shot-list-mode/step-target", { by: 1 })]}
      />
      <span className="production-steps ml-auto">
        {modeButton(":table", ":phosphor/table", text("shot-list-mode", "Shot List"))}
        {modeButton(":storyboard", ":phosphor/squares-four", text("storyboard", "Storyboard"))}
      </span>
      <SecondaryButton
        small
        icon=":phosphor/camera-plus"
        disabled={!useQuery(":write-access?")}
        onClick={event(":shot-list-mode/create-shot-from-modal!")}
      >
        {text("shot-list/add-shot", "Add shot")}
      </SecondaryButton>
      <SecondaryButton small icon=":phosphor/printer" onClick={event(":shot-list-mode/print-view")}>
        {text("shot-list/export", "Export current view")}
      </SecondaryButton>
    </>
  );
}

function Crumb({ label, targetId }: { readonly label: string; readonly targetId: ParagraphId | null }) {
  const { dispatch } = useApp();
  return (
    <>
      <button type="button" className="crumb truncate" onClick={() => dispatch(showTarget(targetId))}>
        {label}
      </button>
      <Icon icon=":caret/right" size={12} color=":muted" />
    </>
  );
}

function TitleBar({ view: { target, activeRow, rows }, shot }: OfView & { readonly shot: Shot | undefined }) {
  const { text } = useApp();
  const mayWrite = useQuery(":write-access?");
  const all = text("shot-list/all-shots", "All Shots");
  if (!activeRow || !shot) {
    return (
      <div className="modal-bar">
        {target && <Crumb label={all} targetId={null} />}
        <h3 className="truncate">{target?.heading ?? all}</h3>
      </div>
    );
  }
  return (
    <div className="modal-bar">
      <div className="production-row bar-place">
        <Crumb label={all} targetId={null} />
        <Crumb label={activeRow["target-heading"]} targetId={activeRow["target-id"]} />
        <ShotText
          shot={shot}
          field=":title"
          className="is-title"
          placeholder={text("shot-list/untitled", "Untitled shot")}
        />
        {mayWrite && (
          <IconButton
            icon=":ui/edit"
            size={14}
            small
            className="on-hover"
            tooltip={{ label: text("shot-list/edit-name", "Edit shot name"), placement: ":bottom" }}
            onClick={event(":shot-list-mode/focus-shot-title", { "shot-id": shot.id })}
          />
        )}
      </div>
      <SecondaryButton
        small
        disabled={activeRow === rows[0]}
        onClick={event(":shot-list-mode/step-shot", { by: -1 })}
      >
        {text("shot-list/previous", "Prev. Shot")}
      </SecondaryButton>
      <SecondaryButton
        small
        disabled={activeRow === rows.at(-1)}
        onClick={event(":shot-list-mode/step-shot", { by: 1 })}
      >
        {text("shot-list/next", "Next Shot")}
      </SecondaryButton>
    </div>
  );
}

function EmptyShotList() {
  const { text } = useApp();
  const mayWrite = useQuery(":write-access?");
  return (
    <EmptyView icon=":phosphor/camera" title={text("shot-list/empty", "Empty shot list")}>
      {mayWrite && (
        <LinkButton fontSize="f7" color=":primary" onClick={event(":shot-list-mode/create-shot-from-modal!")}>
          {text("shot-list/add-shot", "Add shot")}
        </LinkButton>
      )}
    </EmptyView>
  );
}

function Body({ view: { rows, activeRow, target }, shot }: OfView & { readonly shot: Shot | undefined }) {
  const viewMode = useViewMode();
  const placeName = usePlaceName(`shots ${viewMode} ${target?.id}`);
  const isSchedule = useQuery(":drafts/schedule?");
  if (shot) {
    return (
      <div className="shot-detail">
        <ShotForm key={shot.id} shot={shot} sheetId={isSchedule ? activeRow?.["target-id"] : undefined} />
      </div>
    );
  }
  if (rows.length === 0) return <EmptyShotList />;
  return viewMode === ":storyboard" ? (
    <Storyboard key={target?.id} rows={rows} placeName={placeName} />
  ) : (
    <ShotTable key={target?.id} rows={rows} placeName={placeName} />
  );
}

const close = event(":shot-list-mode/close-shot-modal");
const TITLE_ID = "shot-modal-title";

function ShotModalContent() {
  useFollowedDocument();
  const { text } = useApp();
  const view = useShotListView();
  const shot = asShot(useQuery(":paragraph-raw", view.activeRow?.["shot-id"] ?? ""));
  return (
    <LargeModal
      className="shot-modal"
      titleId={TITLE_ID}
      title={text("shot-list-mode", "Shot List")}
      tools={<Tools view={view} />}
      close={close}
    >
      <TitleBar view={view} shot={shot} />
      <Body view={view} shot={shot} />
    </LargeModal>
  );
}

const ShotModal = () => (
  <Modal
    open={Boolean(useQuery(":shot-list-mode/state")?.["modal-open?"])}
    zIndex={20000}
    aria-labelledby={TITLE_ID}
    shadowEvent={close}
  >
    <ShotModalContent />
  </Modal>
);

placeOverEditor(ShotModal);
