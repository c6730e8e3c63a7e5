/*
 * Two full-window screens for a client that has to be updated. One follows the progress of
 * `:app-update` and offers a download and the support form as ways out; the other only tells the
 * writer to go to the store. Neither starts an update: they read state, and the buttons of the
 * first dispatch events.
 */
import { event } from "@client/core/loop/events";
import { pageInputs } from "@client/core/start/page-inputs";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { serviceFacts } from "@model/product/service-facts";
import { Logo } from "./Logo";

/** Shown while the service demands a newer client than this one. */
export function UpgradingScreen() {
  const { dispatch, text } = useApp();
  // May still be empty, in which case the logo stands alone. The percentage is cut, not rounded,
  // so 41.9 reads as 41%, and a missing one reads as 0%.
  const update = useQuery(":app-update");
  // Only the hint about downloading again depends on this; the link to support is there with any
  // update.
  const hasDownload = serviceFacts(useQuery(":extra-data"))["download?"];
  return (
    <div className="window-center">
      <Logo />
      {update && (
        <>
          <p className="f5" role="status">
            {text("update/running", "Upgrading... %1%", [Math.trunc(update.percent ?? 0)])}
          </p>
          <p>{update.reason}</p>
          {hasDownload && (
            <p className="muted f7">
              {text("update/stuck", "Should your auto-upgrade get stuck, re-download from")}{" "}
              <LinkButton
                fontSize="f7"
                onClick={() =>
                  dispatch(event(":open-link", { "backend-path": "/download", target: "_blank" }))
                }
              >
                {pageInputs(window).url("/download")}
              </LinkButton>
            </p>
          )}
          <LinkButton fontSize="f7" onClick={() => dispatch(event(":support/toggle"))}>
            {text("contact-support", "Contact Support")}
          </LinkButton>
        </>
      )}
    </div>
  );
}

/** For the shells whose store updates them: the writer has to do it there. */
export function UpdateRequired() {
  // Needs nothing but the translations, since there is no progress to show here.
  const { text } = useApp();
  return (
    <div className="window-center">
      <div className="update-required">
        <h1 className="f4 mb2">{text("error/update-required", "Update required")}</h1>
        <p>{text("update/in-store", "Please upgrade in the App Store to continue.")}</p>
      </div>
    </div>
  );
}
