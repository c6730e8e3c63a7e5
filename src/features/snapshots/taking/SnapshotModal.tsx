import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeOverEditor } from "@client/shell/places";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { InfoButton } from "@client/ui/buttons/InfoButton";
import { Switch } from "@client/ui/inputs/Switch";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { Modal } from "@client/ui/overlays/Modal";
import { getIn } from "@model/data";
import { revisionColors } from "@model/document/colors";
import { capitalised } from "@model/document/text-patterns";
import { roleAllows } from "@model/sharing/rights";
import type { Snapshot } from "@model/snapshots/snapshots";
import { type ReactNode, useId } from "react";
import { RevisionBadge, RevisionDot } from "../RevisionBadge";
import { NAME_FIELD_ID, type RevisionConfig } from "./revision-config";

type Filing = { readonly config: RevisionConfig; readonly snapshot: Snapshot | undefined };

const close = event(":snapshots/close-revision-config");
const save = event(":snapshots/update-info");

function SwitchRow(props: {
  readonly label: string;
  readonly isOn: boolean;
  readonly toggle: AppEvent;
  readonly children?: ReactNode;
}) {
  const { dispatch } = useApp();
  const id = useId();
  return (
    <div className="snapshot-switch">
      <label htmlFor={id} className="medium">
        {props.label}
      </label>
      {props.children}
      <Switch on={props.isOn} id={id} onClick={() => dispatch(props.toggle)} />
    </div>
  );
}

function RevisionMenu({
  config,
  children,
}: {
  readonly config: RevisionConfig;
  readonly children: ReactNode;
}) {
  const { dispatch } = useApp();
  const flag = ":snapshots/revision-color-menu?";
  const items = config.revisions.map(({ id, label, color }) => ({
    key: id,
    label: (
      <span className="flex-c gap2">
        {label}
        <RevisionDot color={color} />
      </span>
    ),
    "on-click": event(":snapshots/select-revision", { id }),
  }));
  const trigger = (
    <button
      type="button"
      aria-haspopup="menu"
      className="flex-c"
      onClick={() => dispatch(event(":ui/toggle", { flag }))}
    >
      {children}
    </button>
  );
  return (
    <MenuButton
      button={trigger}
      popoverFlag={flag}
      anchorCorner="top right"
      menuCorner="top left"
      compact
      preventOverflow
      items={items}
    />
  );
}

function Palette({ config, snapshot }: Filing) {
  const { dispatch } = useApp();
  const colors = revisionColors.filter(
    (color) => color !== "white" || snapshot?.["revision-color"] === "white",
  );
  return (
    <span className="revision-palette">
      {colors.map((color) => (
        <button
          key={color}
          type="button"
          aria-pressed={color === config["revision-color"]}
          onClick={() => dispatch(event(":snapshots/set-revision-color", { color }))}
        >
          <RevisionDot color={color} isLarge />
        </button>
      ))}
    </span>
  );
}

function ColorChoice({ config, snapshot }: Filing) {
  const { text } = useApp();
  const isFiled = Boolean(snapshot?.["revision-color"]);
  const hasRevisions = config.revisions.length > 0;
  const badge = (
    <RevisionBadge
      color={config["revision-color"] ?? snapshot?.["revision-color"]}
      label={config["file-as-label"]}
    />
  );
  const next = config["next-color"];
  return (
    <>
      <div className="snapshot-line">
        {isFiled
          ? text("snapshots/filed-as", "This snapshot is filed as ")
          : text("snapshots/file-as-color", "This will file the snapshot as ")}
        {hasRevisions && !isFiled ? <RevisionMenu config={config}>{badge}</RevisionMenu> : badge}
      </div>
      {isFiled && (
        <div className="snapshot-line">
          {text("snapshots/change-revision-color", "Change revision color")}
          {hasRevisions ? (
            <RevisionMenu config={config}>
              <RevisionDot color={config["revision-color"]} isLarge />
            </RevisionMenu>
          ) : (
            <Palette config={config} snapshot={snapshot} />
          )}
        </div>
      )}
      {!isFiled && next && (
        <div className="snapshot-line">
          {text("snapshots/next-revision", "And start working on the next revision: ")}
          <span className="revision-word" data-revision={next}>
            {config["next-color-label"] ?? capitalised(next)}
          </span>
        </div>
      )}
    </>
  );
}

function ColorBox({ config, snapshot }: Filing) {
  const { text } = useApp();
  const isFiled = Boolean(snapshot?.["revision-color"]);
  const firstHeading = config["has-colored-revisions?"]
    ? text("snapshots/advance-color", "Advance Revision color")
    : text("snapshots/enable-revisions", "Enable Revision Mode");
  const info = useQuery(":plumetta?")
    ? text(
        "snapshots.plumetta/colored-revision-info-text",
        "Activate to assign this snapshot a revision color, for colored revision history.",
      )
    : text(
        "snapshots/colored-revision-info-text",
        "Activate to assign this snapshot a revision color,  for colored pages.",
      );
  return (
    <div className="snapshot-box">
      <SwitchRow
        label={isFiled ? text("snapshots/revision-color", "Revision color") : firstHeading}
        isOn={config["colored-revision?"]}
        toggle={event(isFiled ? ":snapshots/maybe-clear-annotation" : ":snapshots/toggle-colored-revision")}
      >
        <InfoButton label={info} placement=":right" />
      </SwitchRow>
      {config["colored-revision?"] && <ColorChoice config={config} snapshot={snapshot} />}
    </div>
  );
}

function TrackingBox({ config }: { readonly config: RevisionConfig }) {
  const { text } = useApp();
  const label = config["tracked?"]
    ? text("snapshots/change-tracking", "Change tracking")
    : text("snapshots/start-marking-changes", "Start marking changes");
  return (
    <div className="snapshot-box">
      <SwitchRow label={label} isOn={config["track?"]} toggle={event(":snapshots/toggle-track")} />
      {config["track?"] && config["tracked?"] && (
        <div>
          <SwitchRow
            label={text("snapshots/track-new-only", "Mark new changes only")}
            isOn={!config["keep-marks?"]}
            toggle={event(":snapshots/toggle-keep-marks")}
          />
          <p className="f8 muted">
            {text("snapshots/keep-marks", "Turn off to keep marking current changes")}
          </p>
        </div>
      )}
    </div>
  );
}

function SnapshotForm({ config }: { readonly config: RevisionConfig }) {
  const { dispatch, text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const snapshot = useQuery(":snapshots/record", config["draft-id"], config["snapshot-id"]);
  const isSaving = Boolean(getIn(useQuery(":mutation-status", ":snapshots/update-info"), [":pending?"]));
  const namedTitle = snapshot?.description
    ? text("snapshots/change-snapshot", "Change Snapshot")
    : text("snapshots/take", "Take a Snapshot");
  return (
    <div className="dialog-card f6">
      <div>
        <h2 id="snapshot-dialog-title" className="dialog-title is-bold">
          {snapshot?.["revision-color"] ? text("snapshots/change-revision", "Change Revision") : namedTitle}
        </h2>
        <p className="muted">
          {snapshot?.description
            ? text("snapshots/edit-snapshot-description", "Edit the current snapshot description and details")
            : text(
                "snapshots/take-snapshot-description",
                "Capture and file the current state of the document",
              )}
        </p>
      </div>
      <label className="flex-col gap1">
        <span className="medium">{text("snapshots/file-as", "File this draft as...")}</span>
        <span className="f8 muted">
          {text("snapshots/what-changes", "What changes are currently being filed?")}
        </span>
        <input
          key={config["revision-id"]}
          id={NAME_FIELD_ID}
          className="field ph2p5"
          autoComplete="off"
          maxLength={2000}
          placeholder={
            isDocument
              ? text("snapshots/document-name-placeholder", "Second draft, New introduction...")
              : text("snapshots/name-placeholder", "Second Draft, Dialogue edits...")
          }
          defaultValue={config.description}
          onChange={({ target }) =>
            dispatch(event(":snapshots/set-description", { description: target.value }))
          }
          onKeyDown={(key) => {
            if (key.key !== "Enter") return;
            key.preventDefault();
            if (!isSaving) dispatch(save);
          }}
        />
      </label>
      <ColorBox config={config} snapshot={snapshot} />
      {config.intent === ":create" && <TrackingBox config={config} />}
      <DialogButtons>
        <PrimaryButton loading={isSaving} onClick={save}>
          {text("save", "Save")}
        </PrimaryButton>
        <SecondaryButton onClick={close}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}

function SnapshotModal() {
  const config = useQuery(":snapshots/revision-config");
  // The right may be lost while it stands open.
  const mayWrite = roleAllows(useQuery(":drafts/my-role"), ":snapshots/update-info");
  return (
    <Modal
      open={Boolean(config?.["open?"]) && mayWrite}
      shadowEvent={close}
      aria-labelledby="snapshot-dialog-title"
    >
      {config && <SnapshotForm key={config["snapshot-id"]} config={config} />}
    </Modal>
  );
}

placeOverEditor(SnapshotModal);
