/*
 * Lists the sessions of the open draft and offers a field for a new question. A row takes its
 * title from the beat or the question it is about, and its outcome from both the session and the
 * present state of the beats that the answer touched. Nothing is decided here: the buttons
 * dispatch events with the session's id, and the handlers change the document and the session,
 * which then come back through the queries.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { Icon } from "@client/ui/icons/Icon";
import { useAnswers } from "@client/ui/use-answers";
import { PromptField } from "@features/context-picker/PromptField";
import type { Keyword } from "@model/data";
import { nameOfBeat } from "@model/document/paragraph-text";
import { pendingChange } from "@model/outline/cards";
import { CardButton } from "../cards/card-parts";
import { QUESTION_ID, type Session } from "./suggestion-events";

const Mark = ({
  icon,
  label,
  color = ":muted",
}: {
  readonly icon: Keyword;
  readonly label: string;
  readonly color?: Keyword;
}) => (
  <span role="img" aria-label={label} className="flex pa1">
    <Icon icon={icon} size={16} color={color} tooltip={label} />
  </span>
);

/**
 * The order of the tests matters, as a session can meet several of them at once.
 */
function Outcome({ session }: { readonly session: Session }) {
  const { text } = useApp();
  // Asked of the beats themselves, not of the session, so decisions taken beat by beat count as
  // well. One beat with a pending change is enough.
  const isPending = useAnswers(":paragraph-raw", session.beats ?? []).some(pendingChange);
  const of = { "session-id": session["session-id"] };
  // Comes before the test for beats: a session that failed without an answer has none and would
  // otherwise show the loading dots for good.
  if (session.status === ":error") return <Mark icon=":ui/warn" label={text("ai/error-title", "AI Error")} />;
  // An answer that touched nothing has an empty list, which is truthy, so it passes this line and
  // ends at the last mark.
  if (!session.beats) return <LoadingDots small />;
  // Pending changes outweigh a stored status: a session marked ":accepted" shows the buttons again
  // if one of its beats has a pending change.
  if (isPending)
    return (
      <>
        <CardButton
          icon=":ui/check"
          hoverColor=":green-50"
          label={text("ai/accept-all", "Accept all suggestions")}
          onClick={event(":ai.outlining.session/accept", of)}
        />
        <CardButton
          icon=":ui/close"
          label={text("ai/discard-all", "Discard all suggestions")}
          onClick={event(":ai.outlining.session/reject", of)}
        />
      </>
    );
  if (session.status === ":accepted")
    return (
      <Mark
        icon=":phosphor/check-circle"
        color=":green-60"
        label={text("ai/suggestion-accepted", "Accepted")}
      />
    );
  if (session.status === ":rejected")
    return (
      <Mark icon=":phosphor/prohibit" color=":red-60" label={text("sidebar/session-rejected", "Rejected")} />
    );
  // Reached when no change is pending and the session has no status, as after its beats were
  // accepted or rejected singly, which sets none.
  return <Mark icon=":ui/check" label={text("ai/all-handled", "All suggestions have been handled")} />;
}

function SessionRow({ session }: { readonly session: Session }) {
  const { text } = useApp();
  const beatId = session["beat-id"];
  // A hook can't be skipped, so a session without a beat asks with an empty id and its result goes
  // unused below.
  const beat = useQuery(":paragraph-raw", beatId ?? "");
  const title = (beat && nameOfBeat(beat)) || text("board/untitled-beat", "Untitled beat");
  return (
    <li>
      <Icon icon={beatId ? ":ui/block" : ":ui/sparkle"} size={14} color=":muted" />
      <span className="flex-g1 truncate">
        {beatId ? title : session.question || text("ai.outlining/question", "How can I improve my outline?")}
      </span>
      <Outcome session={session} />
    </li>
  );
}

/** The questions about the outline, and what has become of their answers. */
export function SuggestionsPanel() {
  const { text } = useApp();
  const sessions = useQuery(":ai.outlining/sessions") ?? [];
  // Shared by the field's submit and the button. Its handler ignores a second run while a question
  // is on its way, so using both asks once.
  const run = event(":ai.outlining.question/run");
  return (
    <div className="suggestions-panel">
      <h2>{text("ai.outlining/prompts", "Outline prompts")}</h2>
      <ul>
        {sessions.map((session) => (
          <SessionRow key={session["session-id"]} session={session} />
        ))}
      </ul>
      <footer>
        <PromptField
          id={QUESTION_ID}
          setting=":ai-outlining-question"
          placeholder={text("ai.outlining/question", "How can I improve my outline?")}
          submit={run}
        />
        <PrimaryButton small icon=":ui/sparkle" onClick={run}>
          {text("ai/ask-ai", "Ask AI")}
        </PrimaryButton>
      </footer>
    </div>
  );
}
