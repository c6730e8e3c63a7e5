import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { type Forms, useForm } from "@client/ui/forms";
import { Checkbox } from "@client/ui/inputs/Checkbox";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { Modal } from "@client/ui/overlays/Modal";
import { SaveButton } from "@client/ui/overlays/SaveButton";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import { ChoiceMenu, entryChoices, entryLabel } from "../bars/parts";
import type { ScheduledScript } from "../queries";
import { useScheduledScripts } from "../views/use-item";
import { ShootingSettings } from "./ShootingSettings";

const form = ":schedule/new-board";
const cancel = event(":schedule/new-board-cancel");

type OfForm = { readonly values: Forms[typeof form] };

function ScriptRow({ script: { id, title }, values }: OfForm & { readonly script: ScheduledScript }) {
  const { dispatch } = useApp();
  const entries = useQuery(":schedule/script-entries", id);
  const isExcluded = values["excluded-script-ids"]?.has(id);
  const chosen = entries.find((entry) => entry.id === lookup(values.entry, id)) ?? entries.at(-1);
  return (
    <li>
      <Checkbox
        status={isExcluded ? ":unchecked" : ":checked"}
        aria-label={title}
        onClick={() =>
          dispatch(
            event(isExcluded ? ":forms/rem" : ":forms/add", { form, key: ":excluded-script-ids", item: id }),
          )
        }
      />
      <span className={classes("truncate flex-g1", isExcluded && "strong-muted")}>{title}</span>
      <ChoiceMenu
        label={entryLabel(chosen)}
        disabled={isExcluded}
        items={entryChoices(entries, (entry) =>
          event(":forms/set-field", { form, key: [":entry", id], value: entry.id }),
        )}
      />
    </li>
  );
}

function Card({ values }: OfForm) {
  const { dispatch, text } = useApp();
  const nameLabel = text("schedule/board-name", "Board name");
  return (
    <div className="dialog-card schedule-dialog is-wide is-form">
      <h2 id="new-version-title" className="dialog-title is-bold">
        {text("schedule/new-version", "Create a new Version")}
      </h2>
      <input
        className="field"
        autoComplete="off"
        placeholder={nameLabel}
        aria-label={nameLabel}
        onChange={({ target }) =>
          dispatch(event(":forms/set-field", { form, key: ":name", value: target.value }))
        }
        onKeyDown={({ key }) => key === "Enter" && dispatch(event(":schedule/create-version"))}
      />
      <ul className="version-scripts">
        {useScheduledScripts().map((script) => (
          <ScriptRow key={script.id} script={script} values={values} />
        ))}
      </ul>
      <ShootingSettings
        settings={values}
        onChange={(key, value) => dispatch(event(":forms/set-field", { form, key, value }))}
      />
      <DialogButtons>
        <SaveButton onClick={event(":schedule/create-version")}>{text("create", "Create")}</SaveButton>
        <SecondaryButton onClick={cancel}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}

export function NewVersionDialog() {
  const values = useForm(form);
  return (
    <Modal open={Boolean(values?.["open?"])} shadowEvent={cancel} aria-labelledby="new-version-title">
      {values && <Card values={values} />}
    </Modal>
  );
}
