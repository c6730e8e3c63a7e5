import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeOverEditor } from "@client/shell/places";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { Checkbox } from "@client/ui/inputs/Checkbox";
import { useFocusOnce } from "@client/ui/instance";
import { DialogHeader } from "@client/ui/overlays/DialogHeader";
import { Modal } from "@client/ui/overlays/Modal";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { getIn } from "@model/data";
import type { FormEvent } from "react";
import { CREATING, dialogFlag, leftOut, NAME } from "./keeping";

const close = event(":ui/toggle-off", { flag: dialogFlag });

type PartProps = {
  readonly part: keyof typeof leftOut;
  readonly label: string;
  readonly disabled: boolean;
  /** Whether it is included has no meaning now. */
  readonly isOpenQuestion?: boolean;
};

function Part({ part, label, disabled, isOpenQuestion }: PartProps) {
  const { dispatch } = useApp();
  const flag = leftOut[part];
  const status = useOpen(flag) ? ":unchecked" : ":checked";
  const id = `template-part-${part}`;
  return (
    <div className="flex-c gap2">
      <Checkbox
        id={id}
        status={isOpenQuestion ? ":partly-checked" : status}
        disabled={disabled}
        onClick={() => dispatch(event(":ui/toggle", { flag }))}
      />
      <label htmlFor={id} className={classes(disabled ? "strong-muted" : "pointer")}>
        {label}
      </label>
    </div>
  );
}

function CreateTemplateDialog() {
  const { dispatch, text } = useApp();
  const name = useQuery(":ui/setting-value", NAME);
  const isOnlyFormat = useOpen(leftOut.beats);
  const lacksFormat = useOpen(leftOut.format);
  const isCreating = Boolean(getIn(useQuery(":mutation-status", CREATING), [":pending?"]));
  const focusOnce = useFocusOnce<HTMLInputElement>({ select: true });
  const submit = (form: FormEvent) => {
    form.preventDefault();
    dispatch(isOnlyFormat ? event(":template/new") : event(":outline.templates/new"));
  };
  const ofOutline = { disabled: isOnlyFormat, isOpenQuestion: isOnlyFormat };
  return (
    <form className="dialog-card" onSubmit={submit}>
      <DialogHeader
        id="templates-modal-title"
        title={text("templates/create", "Create template")}
        close={close}
      />
      <div>
        <label className="field-label" htmlFor="new-template-name">
          {text("templates/choose-name", "Choose a name")}
        </label>
        <input
          ref={focusOnce}
          id="new-template-name"
          className="field"
          autoComplete="off"
          maxLength={200}
          placeholder={text("templates/my-template", "My Template")}
          defaultValue={String(name ?? "")}
          onChange={({ target }) => dispatch(event(":ui/set-value", { setting: NAME, value: target.value }))}
        />
      </div>
      <fieldset className="template-parts">
        <legend className="field-label">{text("templates/included", "Included elements")}</legend>
        <div>
          <Part part="beats" label={text("templates/beat-title", "Beat title")} disabled={lacksFormat} />
          <Part part="synopsis" label={text("templates/beat-synopsis", "Beat synopsis")} {...ofOutline} />
          <Part part="notes" label={text("notes", "Notes")} {...ofOutline} />
          <Part part="script" label={text("script", "Script")} {...ofOutline} />
        </div>
        <div>
          <Part part="format" label={text("format", "Format")} disabled={isOnlyFormat} />
        </div>
      </fieldset>
      <div className="flex mt2">
        <PrimaryButton submit loading={isCreating}>
          {text("create", "Create")}
        </PrimaryButton>
      </div>
    </form>
  );
}

placeOverEditor(() => (
  <Modal id="templates-modal" open={dialogFlag} shadowEvent={close} aria-labelledby="templates-modal-title">
    <CreateTemplateDialog />
  </Modal>
));
