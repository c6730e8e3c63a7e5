import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { SettingRow, SettingSwitch } from "@client/ui/displays/SettingRow";
import { useFocusOnce } from "@client/ui/instance";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { DialogHeader } from "@client/ui/overlays/DialogHeader";
import { Modal } from "@client/ui/overlays/Modal";
import { SaveButton } from "@client/ui/overlays/SaveButton";
import { Select } from "@client/ui/pickers/Select";
import type { StripsTarget } from "@model/schedule/publishing/publish";
import type { BoardInfo } from "@model/schedule/publishing/status";
import type { FormEvent } from "react";
import { boardToUpdate, descriptionInputId, type PublishModal } from "./publish-events";
import { PageLockCheck, SceneNumbersCheck } from "./ReadinessChecks";

type Props = { readonly modal: PublishModal };

const close = event(":schedule.sync/close-publish-modal");

function publishBoardTargetLabel(text: Text, target: StripsTarget, boards: readonly BoardInfo[]): string {
  if (target.kind === ":existing")
    return text("schedule/add-to-board", "Add strips to existing board: %1", [
      boards.find(({ id }) => id === target["board-id"])?.name ?? "",
    ]);
  return target.kind === ":none"
    ? text("schedule/add-to-none", "Don't add strips to any board")
    : text("schedule/add-to-new", "Add strips to a new board");
}

const targetOf = ({ id }: BoardInfo): StripsTarget => ({ kind: ":existing", "board-id": id });

function BoardChoice({ modal }: Props) {
  const { text } = useApp();
  const { boards = [], "update-board?": isUpdating } = modal;
  const updated = boardToUpdate(modal);
  if (!updated || boards.length < 2 || !(isUpdating || modal["add-strips?"])) return null;
  const entryOf = (target: StripsTarget, board?: BoardInfo) => ({
    value: target,
    label: isUpdating ? board?.name : publishBoardTargetLabel(text, target, boards),
    description: board?.description.trim() || undefined,
    "on-click": event(":schedule.sync/set-target", { target }),
  });
  const others = isUpdating ? [] : [entryOf({ kind: ":new" }), entryOf({ kind: ":none" })];
  const label = text("schedule/board", "Schedule board");
  return (
    <SettingRow label={label}>
      <Select
        aria-label={label}
        align=":right"
        entries={[...boards.map((board) => entryOf(targetOf(board), board)), ...others]}
        activeValue={isUpdating ? targetOf(updated) : (modal["add-strips-target"] ?? { kind: ":new" })}
      />
    </SettingRow>
  );
}

function UpdateBoard({ modal }: Props) {
  const { dispatch, text } = useApp();
  const board = boardToUpdate(modal);
  if (!board) return null;
  return (
    <>
      <SettingSwitch
        label={text("schedule/publish-updates-board", "Update schedule board")}
        on={Boolean(modal["update-board?"])}
        onClick={() => dispatch(event(":schedule.sync/toggle-update-board"))}
      />
      {modal["update-board?"] && (
        <p className="message-box bg-orange-10 orange-90 f7 lh-control">
          {text("schedule/update-board-warning", "This publish will replace “%1” with an updated version.", [
            board.name,
          ])}
        </p>
      )}
    </>
  );
}

const MOST_EPISODES = 99_999;

function EpisodeNumber({ modal }: Props) {
  const { dispatch, text } = useApp();
  if ((modal["script-count"] ?? 0) < 2 || modal["script-episode"] !== undefined) return null;
  const change = (typed: string) => {
    const number = Number.parseInt(typed, 10);
    const episode = Number.isNaN(number) ? null : Math.min(Math.max(number, 1), MOST_EPISODES);
    dispatch(event(":schedule.sync/set-episode-number", { "episode-number": episode }));
  };
  return (
    <>
      <SettingSwitch
        label={text("schedule/add-episode-number", "Add an episode number to this script")}
        on={Boolean(modal["add-episode-number?"])}
        onClick={() => dispatch(event(":schedule.sync/toggle-add-episode-number"))}
      />
      {modal["add-episode-number?"] && (
        <input
          id="schedule-sync-episode-number"
          className="field episode-field"
          aria-label={text("schedule/episode-number", "Episode number")}
          type="number"
          min={1}
          step={1}
          value={modal["episode-number"] ?? ""}
          onChange={({ target }) => change(target.value)}
        />
      )}
    </>
  );
}

function PublishForm({ modal }: Props) {
  const { dispatch, text } = useApp();
  const focusOnce = useFocusOnce<HTMLInputElement>({ select: true });
  const missing = modal["auto-taggings-count"] ?? 0;
  const submit = (form: FormEvent) => {
    form.preventDefault();
    dispatch(event(":schedule.sync/confirm-publish"));
  };
  return (
    <form className="publish-form" onSubmit={submit}>
      <div className="publish-checks">
        <SceneNumbersCheck />
        <PageLockCheck />
      </div>
      <div>
        <label className="field-label" htmlFor={descriptionInputId}>
          {text("schedule/version-name", "Name of this script version")}
        </label>
        <input
          ref={focusOnce}
          id={descriptionInputId}
          className="field"
          autoComplete="off"
          maxLength={2000}
          value={modal["snapshot-description"] ?? ""}
          onChange={({ target }) =>
            dispatch(event(":schedule.sync/set-description", { "snapshot-description": target.value }))
          }
        />
      </div>
      <div className="publish-choices">
        {missing > 0 && (
          <SettingSwitch
            label={text("schedule/add-taggings", "Add %1 missing cast and set taggings", [missing])}
            on={Boolean(modal["add-auto-taggings?"])}
            onClick={() => dispatch(event(":schedule.sync/toggle-add-auto-taggings"))}
          />
        )}
        <UpdateBoard modal={modal} />
        <EpisodeNumber modal={modal} />
        <BoardChoice modal={modal} />
      </div>
      <DialogButtons>
        <SaveButton submit>{text("schedule/publish-version", "Publish version")}</SaveButton>
        <SecondaryButton onClick={close}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </form>
  );
}

function Published({ modal }: Props) {
  const { navigate, text } = useApp();
  const focusOnce = useFocusOnce<HTMLButtonElement>();
  const draftId = modal["schedule-master-id"];
  const behind = modal["board-behind"];
  return (
    <>
      <p className="muted f7">{text("schedule/published", "Current snapshot was published to schedule")}</p>
      {behind && (
        <p className="f7">
          {text(
            "schedule/board-behind",
            "“%1” still has the earlier version. Press “Update” in the schedule to change that.",
            [behind],
          )}
        </p>
      )}
      <DialogButtons>
        <PrimaryButton
          ref={focusOnce}
          disabled={!draftId}
          onClick={draftId ? navigate(topic(":drafts", draftId)) : undefined}
        >
          {text("schedule/open", "Open Schedule")}
        </PrimaryButton>
        <SecondaryButton onClick={close}>{text("ok", "OK")}</SecondaryButton>
      </DialogButtons>
    </>
  );
}

const Waiting = ({ words }: { readonly words: string }) => (
  <div role="status" className="publish-waiting">
    <LoadingDots />
    <span className="muted f7">{words}</span>
  </div>
);

function PublishBody({ modal }: Props) {
  const { text } = useApp();
  switch (modal.status) {
    case ":loading":
      return <Waiting words={text("schedule/loading-status", "Loading schedule status...")} />;
    case ":publishing":
      return <Waiting words={text("schedule/publishing", "Publishing to schedule...")} />;
    case ":published":
      return <Published modal={modal} />;
    default:
      return <PublishForm modal={modal} />;
  }
}

export function PublishDialog() {
  const { text } = useApp();
  const modal = useQuery(":schedule.sync/publish-modal");
  if (!modal) return null;
  const title = modal["has-schedule?"]
    ? text("schedule/update-title", "Update schedule based on script or tagging changes")
    : text("schedule/publish-title", "Publish to schedule");
  return (
    <Modal open={Boolean(modal["open?"])} shadowEvent={close} aria-labelledby="publish-title">
      <div className="dialog-card">
        <DialogHeader id="publish-title" title={title} close={modal.status !== ":publishing" && close} />
        <PublishBody modal={modal} />
      </div>
    </Modal>
  );
}
