import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { Modal } from "@client/ui/overlays/Modal";
import { SaveButton } from "@client/ui/overlays/SaveButton";
import { ShootingSettings } from "./ShootingSettings";

const dismiss = event(":schedule/finish-wizard");

function WizardCard() {
  const { dispatch, text } = useApp();
  const settings = useQuery(":schedule/settings");
  const hasBoards = useQuery(":schedule/board-ids").length > 0;
  return (
    <div className="dialog-card schedule-dialog is-wide">
      <h2 id="schedule-wizard-title" className="dialog-title is-bold">
        {text("schedule/wizard-title", "Set up the schedule")}
      </h2>
      <p className="muted f7 lh-control">
        {text(
          "schedule/wizard-info",
          "Shooting days get their dates and times from this. You can change all of it later.",
        )}
      </p>
      <ShootingSettings
        settings={settings}
        onChange={(setting, value) => dispatch(event(":schedule/set-wizard-setting", { setting, value }))}
      />
      <DialogButtons>
        <SaveButton onClick={event(":schedule/finish-wizard", { "confirmed?": true })}>
          {hasBoards ? text("save", "Save") : text("schedule/wizard-create", "Create schedule")}
        </SaveButton>
        <SecondaryButton onClick={dismiss}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}

export function SetupWizard() {
  const isOpen = Boolean(useQuery(":schedule/wizard")?.["open?"]);
  return (
    <Modal open={isOpen} shadowEvent={dismiss} aria-labelledby="schedule-wizard-title">
      <WizardCard />
    </Modal>
  );
}
