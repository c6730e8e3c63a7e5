/*
 * Collects a request to support: the kind of problem, leave to look at the script, and the
 * message. The choices are held in interface settings rather than in the components, and the send
 * event carries no payload because its handler gathers them from there. Choosing a problem writes
 * both a title and the kind; a page reached with only a title shows that title as the subject.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { MessageForm } from "@client/shell/MessageForm";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { Checkbox } from "@client/ui/inputs/Checkbox";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { appName } from "@model/product/build";
import { type Problem, problems, translated } from "./problems";

/** Whoever goes on to another script hasn't granted access to that. */
const GRANT = closesWithScreen(":support/grant-access?");

/**
 * Drawn only for a problem with the script. Choosing another problem merely hides the box, so the
 * send handler checks the kind of problem as well as this flag.
 */
function Grant() {
  const { dispatch, text } = useApp();
  const isGranted = useQuery(":ui/toggled?", GRANT);
  return (
    <div className="support-grant">
      <Checkbox
        id="support-grant"
        status={isGranted ? ":checked" : ":unchecked"}
        onClick={() => dispatch(event(":ui/toggle", { flag: GRANT }))}
      />
      <label htmlFor="support-grant" className="f7">
        {text(
          "support/grant-temp-access",
          "I hereby grant the %1 development team access to my script for debugging purposes. Access is granted temporarily  (for the duration necessary to resolve my issue) and confidentially  (all developers who are granted access must be under an NDA).",
          [appName],
        )}
      </label>
    </div>
  );
}

/** Tells what is wrong, with as much as support needs to know. */
export function ProblemPage() {
  const { dispatch, text } = useApp();
  const chosen = useQuery(":ui/setting-value", ":support/problem");
  const title = useQuery(":ui/setting-value", ":support/title");
  // An idea is known only by its translated title. The key and the English text must match those
  // that set the title, or the question about the trouble would appear for an idea as well.
  const isIdea = !chosen && title === text("support/request-feature", "Feature request");
  const choose = (problem: Problem) => {
    // The key goes into the text without its colon, so ":billing" gives "Problem with billing" in
    // English. For ":other" that would make no sense, so its own request title is taken.
    const subject =
      problem === ":other"
        ? translated(text, problems[problem].request)
        : text("support/problem-with", "Problem with %1", [problem.slice(1)]);
    dispatch(event(":ui/set-value", { setting: ":support/title", value: subject }));
    dispatch(event(":ui/set-value", { setting: ":support/problem", value: problem }));
  };
  // Cancelling sets the page to no value, upon which the panel falls back to its search.
  return (
    <>
      {!chosen && typeof title === "string" && title.trim() && (
        <p className="semibold">{text("support/subject", "Subject: %1", [title])}</p>
      )}
      {!isIdea && (
        <>
          <p id="support-trouble">{text("support/what-trouble", "What are you having trouble with?")}</p>
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame of its own */}
          <div role="group" aria-labelledby="support-trouble" className="support-problems">
            {(Object.keys(problems) as Problem[]).map((problem) => (
              <SecondaryButton
                key={problem}
                aria-pressed={chosen === problem}
                active={chosen === problem}
                onClick={() => choose(problem)}
              >
                {translated(text, problems[problem].label)}
              </SecondaryButton>
            ))}
          </div>
        </>
      )}
      {chosen === ":script" && <Grant />}
      <MessageForm
        action=":support/send-message"
        send={event(":support/send-message")}
        cancel={event(":ui/set-value", { setting: ":support/page" })}
        cancelLabel={text("support/go-back", "Go back to search")}
        errorId="support-error"
      />
    </>
  );
}
