import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { SettingsHeading } from "@client/ui/displays/SettingRow";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { usePending } from "@client/ui/use-pending";
import { useEffect, useState } from "react";

const cancel = event(":desk/toggle-delete-account", { "close?": true });

export function AccountDeletion() {
  const { dispatch, text } = useApp();
  const [reason, setReason] = useState("");
  const [isConfirming, setIsConfirming] = useState(false);
  const isDeleting = usePending(":accounts/delete");
  // Whoever comes back to the profile later isn't met by this.
  useEffect(() => () => dispatch(cancel), [dispatch]);
  const keep = (
    <SecondaryButton disabled={isDeleting} onClick={cancel}>
      {text("account/keep", "Keep my account")}
    </SecondaryButton>
  );

  if (isConfirming) {
    return (
      <div className="flex-col gap3">
        <p role="alert" className="message-box bg-orange-10 orange-90 f6">
          {text("account/irreversible", "Deleting your account is irreversible.")}
        </p>
        <p className="f7 muted lh-control">
          {text(
            "account/what-goes",
            "Scripts that you share pass to a co-writer with an account. Those that only you and guests have are removed for good.",
          )}
        </p>
        <DialogButtons key="confirm">
          <PrimaryButton loading={isDeleting} onClick={event(":accounts/?delete", { reason })}>
            {text("account/delete", "Delete my account")}
          </PrimaryButton>
          {keep}
        </DialogButtons>
      </div>
    );
  }
  const title = text("account/why-leaving", "Why are you leaving?");
  return (
    <div className="flex-col gap2">
      <SettingsHeading
        label={title}
        description={text(
          "account/feedback",
          "Please help us improve the product with some honest feedback:",
        )}
      />
      <textarea
        // biome-ignore lint/a11y/noAutofocus: the button that led here has gone
        autoFocus
        rows={4}
        maxLength={10_000}
        aria-label={title}
        className="field farewell-field"
        value={reason}
        onChange={({ target }) => setReason(target.value)}
      />
      <DialogButtons>
        <PrimaryButton onClick={() => setIsConfirming(true)}>
          {text("account/continue-deleting", "Continue Deleting")}
        </PrimaryButton>
        {keep}
      </DialogButtons>
    </div>
  );
}
