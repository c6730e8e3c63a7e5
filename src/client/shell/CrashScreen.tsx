/*
 * Draws the alert that follows a failure, using general texts where `crash` has none. Which parts
 * appear depends on flags in `crash`: the support form, the thanks and the choice of buttons.
 * Clicks mostly dispatch events and change nothing here, so their results must come back through
 * the props. Only the opened details are kept in the component itself.
 */
import type { CrashData } from "@client/core/errors/crash-events";
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { useState } from "react";
import { MessageForm } from "./MessageForm";

type CrashScreenProps = {
  /**
   * May be missing, and the screen must still work then: it shows the general title and message,
   * and offers the desk and the support button.
   */
  readonly crash: CrashData | null | undefined;
  /** Draws again what failed; for failures of views, which the state knows nothing of. */
  readonly retry?: () => void;
};

/** Covers the window after a failure and leads back to the desk. */
export function CrashScreen({ crash, retry }: CrashScreenProps) {
  const { dispatch, text } = useApp();
  // Local state, so the details are closed again whenever the screen is mounted anew.
  const [areDetailsOpen, setDetailsOpen] = useState(false);
  const isFormOpen = crash?.["support-form-open?"];
  // Changes only the label to "Reload"; the click still runs `toDesk`.
  const isOutdated = useQuery(":app-update")?.["forced?"];
  // The event goes out first, so the desk has been asked for before the failed view is drawn
  // again. Without `retry` the event alone does the work.
  const toDesk = () => {
    dispatch(event(":crash/back-to-desk"));
    retry?.();
  };
  // An open form hides the whole button row, so its own cancel event is the way back to the other
  // choices. In an unsupported browser the download takes the place of the way to the desk. Once a
  // message is sent, the support button goes, and "support-message-kept?" decides whether the
  // thanks speak of saving or of sending.
  return (
    <div
      className="crash-screen"
      role="alertdialog"
      aria-labelledby="crash-title"
      aria-describedby="crash-text"
    >
      <div className="crash-card">
        <h1 id="crash-title" className="f4 mb2">
          <button
            type="button"
            className="crash-title"
            aria-expanded={areDetailsOpen}
            onClick={() => setDetailsOpen(!areDetailsOpen)}
          >
            {crash?.title ?? text("error", "Error")}
          </button>
        </h1>
        <p id="crash-text" className="muted mb3">
          {crash?.message ??
            text("crash/message", "An error occurred. Please contact support if you require assistance.")}
        </p>
        {areDetailsOpen && (
          <div className="mb3">
            <p className="f7 mb2">{crash?.["error-message"]}</p>
            <SecondaryButton
              fullWidth
              onClick={() => dispatch(event(":dev/upload-state", { "force?": true }))}
            >
              {text("crash/upload-state", "Upload State")}
            </SecondaryButton>
          </div>
        )}
        {isFormOpen && (
          <div className="mb3">
            <p className="mb2">{text("crash/describe", "Describe the issue you encountered:")}</p>
            <MessageForm
              action=":support/create-request"
              send={event(":crash/send-support-message")}
              cancel={event(":crash/toggle-support-form")}
              placeholder={text(
                "crash/describe-hint",
                "Please describe what you were doing when this error occurred...",
              )}
            />
          </div>
        )}
        {crash?.["support-message-sent?"] && (
          <p className="mb3" role="status">
            {crash["support-message-kept?"]
              ? text("crash/message-kept-thanks", "Thank you! Your message has been saved.")
              : text("crash/message-sent-thanks", "Thank you! Your message has been sent to support.")}
          </p>
        )}
        {!isFormOpen && (
          <div className="crash-buttons">
            {crash?.["unsupported-browser?"] ? (
              <PrimaryButton
                onClick={() => dispatch(event(":open-link", { href: "/download", target: "_blank" }))}
              >
                {text("download-app", "Download App")}
              </PrimaryButton>
            ) : (
              <PrimaryButton fullWidth onClick={toDesk}>
                {isOutdated ? text("reload", "Reload") : text("connection/to-desk", "Back to Desk")}
              </PrimaryButton>
            )}
            {!crash?.["support-message-sent?"] && (
              <SecondaryButton onClick={() => dispatch(event(":crash/toggle-support-form"))}>
                {text("crash/ask-for-help", "I require assistance")}
              </SecondaryButton>
            )}
          </div>
        )}
      </div>
    </div>
  );
}
