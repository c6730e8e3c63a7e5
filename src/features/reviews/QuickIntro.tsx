/*
 * Shows a short tutorial on giving a review in a modal. Whether it is open follows from the review
 * tools in the state, and closing it sends an event, so nothing is kept here. The first step is
 * worded for an outline or for text, and the shortcut for the platform.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { Modal } from "@client/ui/overlays/Modal";

const close = event(":reviews/close-tutorial");

export function QuickIntro() {
  const { dispatch, text } = useApp();
  // Read on a line of its own because a hook behind the && in isOpen would be skipped on some
  // renders, and React needs the same hooks in the same order each time.
  const isShown = useQuery(":loading-state") === ":done";
  const isOutline = useQuery(":reviews/shown")?.outline;
  const isOpen = useQuery(":review-tools")?.["tutorial?"] && isShown;
  // The array makes both hooks run on each render; with || the second would be left out whenever
  // the first is true.
  const isApple = [useQuery(":system/ios?"), useQuery(":system/platform?", ":mac")].some(Boolean);
  // A click anywhere in the box closes the tutorial. The OK button has no handler because its
  // click bubbles up to the box; giving it one as well would send the event twice.
  return (
    <Modal open={isOpen} shadowEvent={close} aria-labelledby="review-intro-title">
      {/* biome-ignore lint/a11y: the button's click arrives here as well */}
      <div className="review-intro" onClick={() => dispatch(close)}>
        <h2 id="review-intro-title" className="dialog-title is-bold">
          {text("reviews/intro", "Quick intro")}
        </h2>
        <ol>
          <li>
            <p>
              <b>
                {isOutline
                  ? text("reviews/intro-card", "Open a card and click its comment icon ")
                  : text("reviews/intro-select", "Select text ")}
              </b>
              {text("reviews/intro-comment", "to leave a comment – nobody else sees it yet")}
            </p>
          </li>
          <li>
            <div>
              <p>
                {text("reviews/intro-edit", "Leave comments, edit them, or even delete them as necessary")}
              </p>
              <p className="mt1 muted">
                {text("reviews/intro-remarks", "To leave general remarks, hit ")}
                <kbd className="key-cap">{isApple ? "⌘M" : "Ctrl-M"}</kbd>
                {text("reviews/intro-icon", " or click the comment icon in the upper-right corner.")}
              </p>
            </div>
          </li>
          <li>
            <p>
              {text("reviews/intro-done", "Once you're done, ")}
              <b>{text("reviews/intro-click", "click the icon in the upper-right corner")}</b>
              {text(
                "reviews/intro-conclude",
                " and conclude your review – now your comments will be published to all who can read the script",
              )}
            </p>
          </li>
        </ol>
        <PrimaryButton>{text("ok", "OK")}</PrimaryButton>
      </div>
    </Modal>
  );
}
