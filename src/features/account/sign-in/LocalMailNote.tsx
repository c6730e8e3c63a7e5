import { useApp } from "@client/core/views/view";
import { appName } from "@model/product/build";
import { Note } from "./form-parts";
import { useServiceFacts } from "./providers";

/** Keeps a writer from waiting for a mail that this service can't send. */
export function LocalMailNote() {
  const { text } = useApp();
  if (!useServiceFacts()["local-mail?"]) return null;
  return (
    <Note kind="info">
      <strong className="semibold">
        {text("session/local-mail", "Look in the terminal where %1 was started.", [appName])}
      </strong>{" "}
      {text(
        "session/local-mail-info",
        "This installation sends no email: it shows the message there, and keeps a copy in its “mails” folder. If somebody else runs it, ask them for the message.",
      )}
    </Note>
  );
}
