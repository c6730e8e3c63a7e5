/*
 * Draws the dialog that offers the desktop app and registers it as content of the main modal, so
 * importing the module is enough to make it available. The component holds no state of its own:
 * the platform and whether a download has started are read from outside, and its buttons merely
 * name the event to dispatch. Once a download has started, a second part appears for launching the
 * app and signing in.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton, PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { Icon } from "@client/ui/icons/Icon";
import { mainModalContent } from "@client/ui/overlays/MainModal";
import { useOpen } from "@client/ui/overlays/open-flag";
import { helpPath } from "@model/help/articles";

function DownloadModal() {
  const { text } = useApp();
  // On a Mac there are two builds to choose from, so this adds a second button that sends `arm?`
  // and a link to help with the choice. Elsewhere a single button sends the event without a
  // payload.
  const isMac = useQuery(":system/platform?", ":mac");
  const hasStarted = useOpen(":download/started?");
  // After the start the download buttons step back to the secondary style, which leaves the launch
  // button as the only primary one. They stay usable, so the download can be repeated.
  const Button = hasStarted ? SecondaryButton : PrimaryButton;
  return (
    <div className="dialog-card">
      <h2 id="ui-prompt-title" className="dialog-title is-bold">
        {text("download/title", "Download the Desktop App")}
      </h2>
      <p className="f6 lh-copy muted">
        {text(
          "download/why",
          "For the best experience with extended offline support, we recommend downloading our app.",
        )}
      </p>
      <div className="flex flex-wrap gap2">
        <Button onClick={event(":open/download")}>
          {isMac ? text("download/intel", "Download Intel") : text("kest/download-now", "Download now")}
        </Button>
        {isMac && (
          <Button onClick={event(":open/download", { "arm?": true })}>
            {text("download/arm", "Download Apple Silicon")}
          </Button>
        )}
      </div>
      <div className="flex gap3">
        {isMac && (
          <LinkButton
            onClick={event(":open-link", {
              "backend-path": helpPath("offline", "which-mac"),
              target: "_blank",
            })}
          >
            {text("kest/download-not-sure", "I'm not sure which I need")}
          </LinkButton>
        )}
        <LinkButton onClick={event(":main-modal/close")}>{text("download/later", "Maybe later")}</LinkButton>
      </div>
      {hasStarted && (
        <>
          <p className="flex-c gap2p5 f6 lh-copy">
            <Icon icon=":things/rocket_launch" size={32} />
            {text(
              "kest/sign-in-after-download",
              "After downloading and installing, click the button below to sign yourself into the app.",
            )}
          </p>
          <PrimaryButton onClick={event(":open-app-with-token", { "current-topic?": true })}>
            {text("kest/launch-app-sign-in-btn", "Launch app & automatically sign in")}
          </PrimaryButton>
        </>
      )}
    </div>
  );
}

// Runs on import. The module exports nothing, so the key `:download` is the way to reach this
// dialog.
mainModalContent(":download", DownloadModal);
