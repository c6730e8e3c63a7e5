import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeOverEditor } from "@client/shell/places";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { Checkbox } from "@client/ui/inputs/Checkbox";
import { TextArea } from "@client/ui/inputs/TextArea";
import { DialogHeader } from "@client/ui/overlays/DialogHeader";
import { Modal } from "@client/ui/overlays/Modal";
import { usePending } from "@client/ui/use-pending";
import { LocalMailNote } from "@features/account/sign-in/LocalMailNote";
import type { Keyword } from "@model/data";
import {
  assignmentAction,
  assignmentEmails,
  assignmentFlag,
  closeAssignment,
  leftOutFlags,
} from "./assignment-events";

const create = event(":templates.assignment/create");

/** Without a flag it can't be left out. */
function Included({ label, leftOutFlag: flag }: { readonly label: string; readonly leftOutFlag?: Keyword }) {
  const { dispatch } = useApp();
  const isLeftOut = useQuery(":ui/toggled?", flag ?? ":none");
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the box is a button
    <label className="flex-c gap2 f6">
      <Checkbox
        status={isLeftOut ? ":unchecked" : ":checked"}
        disabled={!flag}
        onClick={() => flag && dispatch(event(":ui/toggle", { flag }))}
      />
      {label}
    </label>
  );
}

function AssignmentForm() {
  const { text } = useApp();
  const draftId = useQuery(":edited-draft/id") ?? "";
  const emails = assignmentEmails(draftId);
  const leftOut = leftOutFlags(draftId);
  const typed = useQuery(":ui/setting-value", emails);
  const hasEmails = typeof typed === "string" && typed.trim() !== "";
  const isCreating = usePending(assignmentAction);
  return (
    <div className="dialog-card">
      <DialogHeader
        id="assignment-modal-title"
        title={text("assignment/title", "Create assignment")}
        close={closeAssignment}
      />
      <TextArea
        key={emails}
        target={emails}
        id="assignment-member-emails"
        styled
        className="assignment-emails"
        aria-label={text("assignment/emails", "Student emails")}
        placeholder={text("assignment/emails-placeholder", "Student emails...")}
        spellCheck={false}
        disabled={isCreating}
        keymap={{ "M-Enter": create }}
      />
      <h3 className="f7 semibold mt1">{text("assignment/included", "Included elements")}</h3>
      <Included label={text("assignment/beat-title", "Beat title")} />
      <Included label={text("assignment/synopsis", "Beat synopsis")} leftOutFlag={leftOut["beat-content?"]} />
      <Included label={text("assignment/notes", "Notes")} leftOutFlag={leftOut["notes?"]} />
      <Included label={text("assignment/script", "Script")} leftOutFlag={leftOut["main-order?"]} />
      {hasEmails && <LocalMailNote />}
      <PrimaryButton fullWidth extraClass="mt2" disabled={!hasEmails} loading={isCreating} onClick={create}>
        {text("create", "Create")}
      </PrimaryButton>
    </div>
  );
}

placeOverEditor(() => (
  <Modal open={assignmentFlag} aria-labelledby="assignment-modal-title" shadowEvent={closeAssignment}>
    <AssignmentForm />
  </Modal>
));
