// The modals that stop the writing. None of them can be clicked away.

import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import type { Standby } from "@client/sync/health";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { mainModalContent } from "@client/ui/overlays/MainModal";
import { Modal } from "@client/ui/overlays/Modal";
import { classes } from "@client/ui/styles/colors";
import type { ReactNode } from "react";

/**
 * The card takes the focus, not its button, which the next typed space would press. Without a button the dialog itself
 * has it, and what is typed waits for the text.
 */
function takeFocus(card: HTMLElement | null): void {
  // React calls a ref with null when the card goes away, which ends here too.
  if (!card?.querySelector("button")) return;
  // Lets the card hold the focus without becoming a stop for the Tab key.
  card.tabIndex = -1;
  // Written on the element by hand, because React answers its own `autoFocus` prop with a call to
  // focus and leaves no attribute for a dialog to find when it opens.
  card.setAttribute("autofocus", "");
}

type CardProps = {
  readonly id: string;
  readonly title: ReactNode;
  readonly isError?: boolean;
  readonly children: ReactNode;
};

/**
 * Kept apart from the modal around it, because `ServiceMessage` is put into a modal that it
 * doesn't draw itself.
 */
const Card = ({ id, title, isError, children }: CardProps) => (
  <div ref={takeFocus} className="dialog-card interruption">
    <h2 id={id} className={classes("dialog-title is-bold", isError && "red-70")}>
      {title}
    </h2>
    {children}
  </div>
);

/**
 * It is open for as long as it is rendered and passes the modal no way to close, so it leaves only
 * when the state behind it changes. The card's id labels the dialog and must reach the heading
 * unchanged.
 */
const Interruption = (card: CardProps) => (
  <Modal open role="alertdialog" aria-labelledby={card.id}>
    <Card {...card} />
  </Modal>
);

/**
 * Chooses what the writer can do about a standby: the offline flag decides first, then the status
 * of the error report. A connection that isn't known yet counts as none, so the desk is then
 * reached by a transition and not by a refresh.
 */
function WayOut({ standby }: { readonly standby: Standby }) {
  const { text } = useApp();
  const status = useQuery(":report-status");
  const back = text("back-to-desk", "Back to desk");
  // Without a connection the page would not come back from a reload.
  const toDesk = useQuery(":connected?")
    ? event(":dev/refresh-desk")
    : event(":transition", { topic: topic(":desk") });
  const retry = (
    <PrimaryButton onClick={event(":dev/upload-state", { "force?": true })}>
      {text("report/retry", "Retry sending report")}
    </PrimaryButton>
  );
  // Comes before the report status, which plays no part here. This is the only case that offers to
  // go on writing.
  if (standby["offline?"])
    return (
      <div className="flex flex-wrap gap2">
        <PrimaryButton onClick={event(":standby/continue")}>{text("continue", "Continue")}</PrimaryButton>
        <SecondaryButton onClick={toDesk}>{back}</SecondaryButton>
      </div>
    );
  switch (status) {
    // There is no button while the report is on its way, so the dialog itself holds the focus if
    // it opens in this state.
    case ":running":
      return <p>{text("error/sending-report", "Sending error report")}...</p>;
    case ":done":
      return (
        <>
          <p>
            {text(
              "error/report-sent",
              "Error report sent. Please contact support if you need to recover data.",
            )}
          </p>
          <SecondaryButton onClick={toDesk}>{back}</SecondaryButton>
        </>
      );
    // Offers only another attempt. The desk button comes with ":done", or with ":refused", where
    // repeating may not help.
    case ":error":
      return (
        <>
          <p>
            {text(
              "error/send-error-report",
              "Sending report failed. Please check your internet connection and retry.",
            )}
          </p>
          {retry}
        </>
      );
    // Trying again may fail for days. Leaving the draft keeps its unsent edits.
    case ":refused":
      return (
        <>
          <p>
            {text("error/report-refused", "The service can't take the report at present.")}{" "}
            {text("error/changes-stay", "Your unsent changes stay on this device until they can be sent.")}
          </p>
          <div className="flex flex-wrap gap2">
            {retry}
            <SecondaryButton onClick={toDesk}>{back}</SecondaryButton>
          </div>
        </>
      );
    // Also covers a status that isn't set, so a standby without any report still has a way out.
    default:
      return <PrimaryButton onClick={toDesk}>{back}</PrimaryButton>;
  }
}

/**
 * Each text in `info` serves as its own key, so the texts of one message must differ.
 */
function Shutdown({ standby }: { readonly standby: Standby }) {
  return (
    <Interruption id="standby-title" title={standby.message} isError>
      {standby.info?.map((paragraph) => (
        <p key={paragraph}>{paragraph}</p>
      ))}
      <WayOut standby={standby} />
    </Interruption>
  );
}

/**
 * Shows at most one modal, the first that applies: a standby, then a draft that can't be saved,
 * then a running fork. All the queries stand above the first return, because React needs the same
 * hooks in the same order on each render.
 */
export function Interruptions() {
  const { text } = useApp();
  const standby = useQuery(":standby");
  const isForking = useQuery(":drafts/forking?");
  const isDraft = useQuery(":topic/draft?");
  // Before the first attempt has ended it is neither true nor false.
  const hasLostLine = useQuery(":connected?") === false;
  const hasDatabase = useQuery(":db/ready?");
  if (standby?.["active?"]) return <Shutdown standby={standby} />;
  // All three must hold. A lost connection alone doesn't stop the writing while the database is
  // ready, and a missing database doesn't while the line isn't known to be lost.
  if (isDraft && hasLostLine && !hasDatabase)
    return (
      <Interruption id="offline-title" title={text("cant-offline", "Can't work offline")} isError>
        <p>
          {text(
            "error/cant-write-to-disk",
            "We couldn't write to your disk, so we cannot save your changes locally. Please go back online to continue editing.",
          )}
        </p>
        <p>
          {text(
            "error/disk-access",
            "Please make sure that Kestrane can access your disk. (Maybe you have to free up some space?)",
          )}
        </p>
      </Interruption>
    );
  if (!isForking) return null;
  return (
    <Interruption
      id="conflicts-title"
      title={text("editor/resolving-conflicts", "Resolving editing conflicts...")}
    >
      <LoadingDots />
    </Interruption>
  );
}

function ServiceMessage() {
  const { text } = useApp();
  const message = useQuery(":backend-message");
  if (!message) return null;
  // An empty list is treated like a missing one, so there is always a button that dismisses the
  // message.
  const buttons = message.buttons?.length
    ? message.buttons
    : [{ label: text("ok", "OK"), "primary-button?": true }];
  return (
    <Card id="ui-prompt-title" title={message.title}>
      <p>{message.message}</p>
      <div className="flex flex-wrap gap2">
        {buttons.map(({ label, events = [], event: last, "primary-button?": isPrimary }) => {
          // Each button dismisses the message first and then sends its own events, with the single
          // `event` at the end: `events` [a, b] and `event` c give dismiss, a, b, c. The label is
          // the key, so two buttons of one message need different labels.
          const Button = isPrimary ? PrimaryButton : SecondaryButton;
          return (
            <Button
              key={label}
              onClick={[event(":backend/dismiss-message"), ...events, ...(last ? [last] : [])]}
            >
              {label}
            </Button>
          );
        })}
      </div>
    </Card>
  );
}

// Runs when the module is loaded; without that import the main modal has no content for
// ":backend-message".
mainModalContent(":backend-message", ServiceMessage);
