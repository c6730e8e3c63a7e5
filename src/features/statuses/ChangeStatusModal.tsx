import { event } from "@client/core/loop/events";
import { todayPlainDate } from "@client/core/views/calendar";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { Avatar } from "@client/ui/displays/Avatar";
import { displayName } from "@client/ui/displays/people";
import { DateInput } from "@client/ui/inputs/DateInput";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { Popover } from "@client/ui/overlays/Popover";
import { SaveButton } from "@client/ui/overlays/SaveButton";
import { CollaboratorSelect } from "@features/sharing/CollaboratorSelect";
import { getIn } from "@model/data";
import { statusList } from "@model/statuses/statuses";
import { useRef } from "react";
import { StatusView } from "./StatusLabel";
import type { EditedStatus } from "./script-status-events";

type Props = { readonly edited: EditedStatus };

const togglePicker = event(":script-status/toggle-assign-picker");

function Assignee({ id }: { readonly id: string }) {
  const account = useQuery(":account-info", id);
  return (
    <span className="flex-c gap1p5 minw-0 f7">
      <Avatar member={{ ...account, id }} size={1.5} />
      <span className="truncate">{displayName(account)}</span>
    </span>
  );
}

function Assignees({ edited }: Props) {
  const { dispatch, text } = useApp();
  const anchor = useRef<HTMLDivElement>(null);
  // Fetching the script brings its collaborators, which the desk has only for some.
  const collaboratorIds = useQuery(":scripts", edited["script-id"])?.["collab-ids"] ?? [];
  const { assigned = [] } = edited.values;
  return (
    <div>
      <span className="field-label">{text("sidebar.status/assigned-people", "Assigned people")}</span>
      <div className="status-assignees">
        {assigned.map((id) => (
          <Assignee key={id} id={id} />
        ))}
        <div ref={anchor}>
          <SecondaryButton small onClick={togglePicker}>
            {text("change", "Change")}
          </SecondaryButton>
        </div>
      </div>
      <Popover
        open={Boolean(edited["assign-picker-open?"])}
        anchor={anchor}
        anchorCorner="bottom left"
        popoverCorner="top left"
        zIndex={20010}
        shadowEvent={togglePicker}
      >
        <div className="panel mv1">
          <CollaboratorSelect
            collaboratorIds={collaboratorIds}
            selected={assigned}
            onSelect={(id) => dispatch(event(":script-status/toggle-assignee", { "user-id": id }))}
            onDismiss={togglePicker}
          />
        </div>
      </Popover>
    </div>
  );
}

function Steps({ edited }: Props) {
  const { dispatch, text } = useApp();
  const statuses = statusList(useQuery(":statuses/of-script", edited["script-id"]), ":script");
  const { step } = edited.values;
  return (
    <fieldset className="status-steps">
      <legend className="field-label">{text("status/next-step", "Next step")}</legend>
      {statuses.map((status) => {
        const isChosen = status.status === step;
        // A second click takes the step back, which is how a card gets to "No status" without dragging.
        const choose = event(":script-status/set-value", {
          key: ":step",
          value: isChosen ? null : status.status,
        });
        return (
          <button key={status.status} type="button" aria-pressed={isChosen} onClick={() => dispatch(choose)}>
            <StatusView status={status} muted={Boolean(step) && !isChosen} />
          </button>
        );
      })}
    </fieldset>
  );
}

export function ChangeStatusModal() {
  const { dispatch, text } = useApp();
  const edited = useQuery(":scripts/edited-status");
  const isSaving = Boolean(getIn(useQuery(":mutation-status", ":scripts/set-status"), [":pending?"]));
  if (!edited) return null;
  const dueDate = text("status/due-date", "Due date");
  const message = text("status/message", "Status message");
  return (
    <div className="dialog-card">
      <h2 id="ui-prompt-title" className="dialog-title is-bold">
        {text("status/change", "Change status")}
      </h2>
      <Assignees edited={edited} />
      <div>
        <span className="field-label">{dueDate}</span>
        <DateInput
          aria-label={dueDate}
          date={edited.values.deadline}
          disabled={{ before: todayPlainDate() }}
          onSelect={(date) => dispatch(event(":script-status/set-deadline", { date }))}
        />
      </div>
      <Steps edited={edited} />
      <div>
        <label className="field-label" htmlFor="status-message">
          {message}
        </label>
        <textarea
          id="status-message"
          className="field status-message-field"
          rows={3}
          maxLength={10_000}
          placeholder={`${message}...`}
          onChange={({ target }) =>
            dispatch(event(":script-status/set-value", { key: ":message", value: target.value }))
          }
        />
      </div>
      <DialogButtons>
        <SaveButton loading={isSaving} disabled={isSaving} onClick={event(":scripts/set-status", {})}>
          {text("status/update", "Update status")}
        </SaveButton>
        <SecondaryButton onClick={event(":script-status/close")}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}
