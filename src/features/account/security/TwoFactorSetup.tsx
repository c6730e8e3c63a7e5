import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { useFocusOnce } from "@client/ui/instance";
import { mainModalContent } from "@client/ui/overlays/MainModal";
import { usePending } from "@client/ui/use-pending";
import { useEffect, useState } from "react";
import { closeTwoFactor, type TwoFactorStep, twoFactorModal } from "./two-factor-events";
import "./two-factor.css";

const DIGITS = 6;

/** A text field, since a code may start with a zero. The last digit sends it. */
function CodeField() {
  const { dispatch, text } = useApp();
  const [code, setCode] = useState("");
  const change = (typed: string) => {
    const otp = typed.replace(/\P{Nd}/gu, "").slice(0, DIGITS);
    const isComplete = otp.length === DIGITS;
    setCode(isComplete ? "" : otp);
    if (isComplete) dispatch(event(":desk/send-2fa-code", { otp }));
  };
  return (
    <div>
      <label className="field-label" htmlFor="otp-setup-input">
        {text("desk.2fa/otp", "One-time password:")}
      </label>
      <input
        ref={useFocusOnce<HTMLInputElement>({})}
        id="otp-setup-input"
        name="otp-setup-input"
        className="field is-large code-field"
        inputMode="numeric"
        autoComplete="one-time-code"
        value={code}
        onChange={({ target }) => change(target.value)}
      />
    </div>
  );
}

function PhraseStep({ step }: { readonly step: TwoFactorStep }) {
  const { text } = useApp();
  return (
    <>
      <p className="f7 muted lh-control">
        {text(
          "desk.2fa/phrase-info",
          "In case you lose access to your authenticator app, send the token phrase highlighted below to customer support to re-gain access to your account.",
        )}
      </p>
      <p className="message-box bg-orange-10 orange-90 f7">
        {text(
          "desk.2fa/phrase-warning",
          "Make sure you write it down – if you lose this token phrase, you may lose access to your account.",
        )}
      </p>
      <pre id="otp-reset-token" className="reset-phrase">
        {step["reset-token"]}
      </pre>
      <PrimaryButton fullWidth extraClass="phrase-button" onClick={event(":desk/confirm-2fa")}>
        {text("desk.2fa/wrote-down", "I confirm that I wrote down the reset token above")}
      </PrimaryButton>
    </>
  );
}

function ScanStep({ step }: { readonly step: TwoFactorStep }) {
  const { text } = useApp();
  return (
    <>
      <img
        className="qr-picture"
        src={`data:image/png;base64, ${step["qr-code"]}`}
        alt={text("desk.2fa/qr", "OTP QR Code")}
      />
      <ul className="bullets f7 muted lh-control">
        <li>
          {text(
            "desk.2fa/scan",
            "Scan the QR to generate a confirmation one-time password in your authenticator app",
          )}
        </li>
        <li>
          {text("desk.2fa/type-password", "Type the password in the box to complete the 2FA setup process")}
        </li>
      </ul>
      <CodeField />
    </>
  );
}

function Step({ step }: { readonly step: TwoFactorStep }) {
  if (step.op === ":confirm-reset-token") return <PhraseStep step={step} />;
  return step.op === ":confirm-2fa" ? <ScanStep step={step} /> : <CodeField />;
}

function TwoFactorSetup() {
  const { dispatch, text } = useApp();
  const step = useQuery(":two-factor/setup");
  const isSending = usePending(":accounts/confirm-2fa", ":accounts/remove-2fa");
  // Picture and phrase don't outlive the dialog, however it is closed.
  useEffect(() => () => dispatch(event(":desk/forget-2fa")), [dispatch]);
  return (
    <div className="dialog-card">
      <h2 id="ui-prompt-title" className="dialog-title is-bold">
        {step?.op === ":cancel"
          ? text("confirm-removal", "Confirm removal")
          : text("account/two-factor", "Two-factor authentication")}
      </h2>
      {isSending || !step ? (
        <div className="flex-cc pv4">
          <LoadingDots size={24} color=":primary" />
        </div>
      ) : (
        <Step step={step} />
      )}
      <SecondaryButton fullWidth onClick={closeTwoFactor}>
        {text("cancel", "Cancel")}
      </SecondaryButton>
    </div>
  );
}

mainModalContent(twoFactorModal, TwoFactorSetup);
