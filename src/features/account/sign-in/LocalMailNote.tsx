import { useApp } from "@client/core/views/view";
import { Note } from "./form-parts";
import { localMailTexts } from "./local-mail";
import { useServiceFacts } from "./providers";

/** Keeps a writer from waiting for a mail that this service can't send. */
export function LocalMailNote() {
  const { text } = useApp();
  if (!useServiceFacts()["local-mail?"]) return null;
  const [where, why] = localMailTexts(text);
  return (
    <Note kind="info">
      <strong className="semibold">{where}</strong> {why}
    </Note>
  );
}
