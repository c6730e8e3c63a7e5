/*
 * Shows the question that the state holds as current and sends the writer's answer on as an event.
 * A question with answers becomes a row of buttons; one without becomes a text field, whose value
 * is first kept among the UI settings under the question's path, where the answer handler looks
 * for it.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { nameOf } from "@model/data";
import { useEffect, useRef } from "react";
import { Field, Form, SubmitButton } from "../sign-in/form-parts";
import type { AskedQuestion } from "./questions";

function Question({ asked }: { readonly asked: AskedQuestion }) {
  const { dispatch, text } = useApp();
  const heading = useRef<HTMLHeadingElement>(null);
  const { answers, "setting-path": setting } = asked;
  const key = `welcome.${setting.map(nameOf).join(".")}`;
  const question = text(`${key}/question`, asked.question);
  const isChoice = answers.length > 0;
  // The button that had the focus has gone with its question.
  useEffect(() => {
    // Just for buttons, since the text field takes the focus itself. A heading can't be focused by
    // default, hence its tabIndex of -1.
    if (isChoice) heading.current?.focus();
  }, [isChoice]);
  return (
    <div className="sign-in-form welcome-rows">
      <hgroup className="welcome-question">
        <p>{text(`${key}/pretext`, asked.pretext, [asked.name])}</p>
        <h1 ref={heading} tabIndex={-1}>
          {question}
        </h1>
        <p>{text(`${key}/subtitle`, asked.subtitle)}</p>
      </hgroup>
      {isChoice ? (
        <div className="welcome-answers welcome-rows">
          {answers.map(({ answer, text: label }) => (
            <button
              key={`a-${answer}`}
              type="button"
              aria-pressed={answer === asked.chosen}
              // The second half of a double click would answer the next question, unread.
              onClick={(click) => click.detail < 2 && dispatch(event(":welcome/answer", { answer }))}
            >
              {text(`${key}/${nameOf(answer)}`, label)}
            </button>
          ))}
        </div>
      ) : (
        <Form onSubmit={() => dispatch(event(":welcome/answer", {}))}>
          <Field
            id="answer"
            aria-label={question}
            autoComplete="off"
            autoFocus
            onChange={(value) => dispatch(event(":ui/set-value", { setting, value }))}
          />
          <SubmitButton>{text("welcome/send", "Send")}</SubmitButton>
        </Form>
      )}
    </div>
  );
}

export function QuestionStep() {
  const asked = useQuery(":welcome/current-question");
  // The key makes React mount a fresh component when the question changes. Without it, two button
  // questions in a row would leave isChoice unchanged, so the effect wouldn't run and the heading
  // wouldn't get the focus.
  return asked ? <Question key={asked.question} asked={asked} /> : null;
}
