/*
 * Takes a free-text message and reports each step through events. Every change of the field goes
 * two ways: into local state, which draws the field, and into `:support/set-body`. On submit the
 * form dispatches `send` exactly as the caller built it, without adding the text. The outcome
 * comes back through the status of `action`, which turns into an error line or a loading button.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import type { MutationStatus } from "@client/core/records/mutate";
import type { MutationId } from "@client/core/records/mutations";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { useFocusOnce } from "@client/ui/instance";
import { useId, useState } from "react";

type MessageFormProps = {
  /** The action by which the message leaves; the form shows what becomes of it. */
  readonly action: MutationId;
  readonly send: AppEvent;
  readonly cancel: AppEvent;
  readonly cancelLabel?: string;
  readonly placeholder?: string;
  readonly errorId?: string;
};

/**
 * A message to whoever runs the service. The crash screen has it too, so it needs little: its field keeps what is
 * typed by itself.
 */
export function MessageForm({ action, send, cancel, cancelLabel, placeholder, ...ids }: MessageFormProps) {
  const { dispatch, text } = useApp();
  const stored = useQuery(":ui/setting-value", ":support/body");
  const status = useQuery(":mutation-status", action) as MutationStatus | null | undefined;
  // The stored text is read only on mount, and null or undefined becomes an empty field. Later
  // changes to the stored value don't reach a form that is already open.
  const [body, setBody] = useState(() => String(stored ?? ""));
  const ownId = useId();
  const focusOnce = useFocusOnce<HTMLTextAreaElement>();
  // The generated id keeps the link between field and error line unique when the caller gives no
  // id.
  const errorId = ids.errorId ?? ownId;
  // An empty error text counts as no error, so neither the alert nor `aria-invalid` appears for
  // it.
  const error = (status && "error" in status && (status.error as string)) || undefined;
  const details = text("support/more-details", "More details");
  return (
    <form
      className="message-form"
      onSubmit={(submit) => {
        // Otherwise the browser would submit the form itself and load a page, dropping the local
        // state.
        submit.preventDefault();
        dispatch(send);
      }}
    >
      {error && (
        <p id={errorId} role="alert" className="red-70 f7">
          {error === ":error" ? text("error/send-request", "Error sending request") : error}
        </p>
      )}
      <textarea
        ref={focusOnce}
        className="text-area field"
        rows={4}
        aria-label={details}
        aria-invalid={Boolean(error)}
        aria-describedby={error ? errorId : undefined}
        placeholder={placeholder ?? `${details}...`}
        value={body}
        onChange={({ currentTarget: { value } }) => {
          setBody(value);
          dispatch(event(":support/set-body", { value }));
        }}
      />
      <div className="message-buttons">
        <PrimaryButton submit disabled={!body.trim()} loading={Boolean(status && "pending?" in status)}>
          {text("send", "Send")}
        </PrimaryButton>
        <SecondaryButton onClick={cancel}>{cancelLabel ?? text("cancel", "Cancel")}</SecondaryButton>
      </div>
    </form>
  );
}
