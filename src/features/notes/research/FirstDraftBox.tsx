import { event } from "@client/core/loop/events";
import { timeAgo } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { Icon } from "@client/ui/icons/Icon";
import type { Paragraph } from "@model/document/paragraph";
import { firstDraftInfo } from "@model/notes/note-ops";
import { Spinner } from "../parts";
import { useTextSetting } from "../state";
import { FACT_CHECK } from "./first-draft-events";

function Decisions({ note }: { readonly note: Paragraph }) {
  const { text } = useApp();
  const mayWrite = useQuery(":write-access?");
  const isDocument = useQuery(":plumetta?");
  const isChecked = useTextSetting(FACT_CHECK) === note.id;
  // Only there the lines of the parent show what was checked.
  const researchedId = useQuery(":research-mode/note-id");
  const isBesideParent = Boolean(researchedId) && researchedId === note["parent-note-id"];
  const { status, "accepted-at": acceptedAt } = firstDraftInfo(note);
  const of = { "note-id": note.id };
  const reject = (label: string) =>
    mayWrite && (
      <SecondaryButton small icon=":ui/trash" onClick={event(":notes.flesh-out/reject", of)}>
        {label}
      </SecondaryButton>
    );
  if (status === ":error") return reject(text("discard", "Discard"));
  if (status === ":loading")
    return (
      <>
        <Spinner />
        <em>{text("loading", "Loading")}</em>
      </>
    );
  const check = event(":ui/set-value", { setting: FACT_CHECK, value: isChecked ? null : note.id });
  return (
    <>
      {isBesideParent && (
        <SecondaryButton
          small
          icon=":phosphor/list-magnifying-glass"
          active={isChecked}
          aria-pressed={isChecked}
          onClick={check}
        >
          {text("ai/check-facts", "Check facts")}
        </SecondaryButton>
      )}
      {mayWrite && (
        <SecondaryButton
          small
          icon=":phosphor/thumbs-up"
          iconOpts={{ color: ":green-80" }}
          active={Boolean(acceptedAt)}
          disabled={Boolean(acceptedAt)}
          onClick={event(":notes.flesh-out/accept", of)}
        >
          {text("accept", "Accept")}
        </SecondaryButton>
      )}
      {reject(text("reject", "Reject"))}
      {acceptedAt && isDocument && mayWrite && (
        <SecondaryButton small icon=":desk/scripts" onClick={event(":notes/move-contents-to-script", of)}>
          {text("notes/move-to-script", "Move contents to script")}
        </SecondaryButton>
      )}
      {acceptedAt && (
        <span className="ml-auto">
          {text("ai/accepted", "Accepted %1", [timeAgo(acceptedAt) ?? text("just-now", "just now")])}
        </span>
      )}
    </>
  );
}

export const FirstDraftBox = ({ note }: { readonly note: Paragraph }) => (
  <div className="note-block first-draft-box">
    <h3 className="note-line">
      <Icon icon=":ui/sparkle" size={16} noColor />
      {useApp().text("ai/draft", "AI Draft")}
    </h3>
    <div className="note-line">
      <Decisions note={note} />
    </div>
  </div>
);
