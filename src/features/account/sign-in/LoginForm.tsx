/*
 * Shows the sign-in form and keeps what is typed in the app's state: each change goes out as
 * `:login/update-form`, and the `:login-form` query brings back values, errors and the loading
 * flag. Submitting dispatches only the target, not the credentials. While the form is mounted,
 * each focus of the window also dispatches `:login/adopt` with the same target, so that a sign-in
 * made elsewhere can be taken over.
 */
import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { Select } from "@client/ui/pickers/Select";
import { useEffect } from "react";
import { Field, Form, Note, SubmitButton } from "./form-parts";
import { INDEFINITELY, type LoginTarget } from "./login";

/**
 * Zero is a real choice here, a session that ends with the browser, and the only one that brings
 * up the offline warning.
 */
function Duration({ days }: { readonly days: number }) {
  const { dispatch, text } = useApp();
  // The values are days and go into `max-age` unconverted: choosing "30 days" dispatches 30, not a
  // number of seconds.
  const entries = [
    { value: 0, label: text("session/until-close", "until I close my browser") },
    { value: 30, label: text("session/30-days", "30 days") },
    { value: 90, label: text("session/90-days", "90 days") },
    { value: INDEFINITELY, label: text("session/indefinitely", "indefinitely") },
  ];
  return (
    <>
      <div className="sign-in-stay">
        {text("session/keep-signed-in", "Keep me signed in ")}
        <Select
          aria-label={text("session/duration", "Session duration")}
          entries={entries}
          activeValue={days}
          onSelect={({ value }) => dispatch(event(":login/update-form", { "max-age": Number(value) }))}
        />
      </div>
      {days === 0 && (
        <Note kind="warning">{text("session/offline-warning", "Going offline may lead to data loss.")}</Note>
      )}
    </>
  );
}

/**
 * One shared object, so that the default target is the same on every render. A `{}` written as the
 * default would be new each time, and the effect in `useLoginElsewhere` would remove and add its
 * listener with every render.
 */
const anywhere: LoginTarget = {};

/** Who has signed in in another tab or window meanwhile needn't do it here again. */
export function useLoginElsewhere(target = anywhere): void {
  const { dispatch } = useApp();
  // A caller with a target of its own should keep that object stable too, because a new one
  // restarts the effect.
  useEffect(() => {
    const look = () => dispatch(event(":login/adopt", target));
    window.addEventListener("focus", look);
    // Needs the very function that was added; a listener left behind would go on dispatching an
    // old target.
    return () => window.removeEventListener("focus", look);
  }, [dispatch, target]);
}

export function LoginForm({ target = anywhere }: { readonly target?: LoginTarget | undefined }) {
  const { dispatch, text, transition } = useApp();
  // The password field follows this state, so clearing it there empties the field, while the email
  // takes only its first value from it. A missing `max-age` shows as `INDEFINITELY`, but a chosen
  // 0 stays 0, because `??` replaces only null and undefined.
  const form = useQuery(":login-form") ?? {};
  const leadsOn = useQuery(":continue-at");
  const leftAt = useQuery(":session/left-at");
  const isDesktop = useQuery(":system/desktop?");
  const isRequested = useQuery(":signin-requested?");
  // One message serves the email, the password and the one-time password, which all point to the
  // same note. Without an error this is falsy, and `Field` leaves out its aria attributes.
  const errorId = form.error && "login-error";
  useLoginElsewhere(target);
  return (
    <Form onSubmit={() => dispatch(event(":login/submit", target))}>
      {leadsOn && (
        <Note kind="info">{text("session/will-redirect", "We will redirect you after login")}</Note>
      )}
      {leftAt && (
        <Note kind="info">
          {leftAt.topic[0] === ":welcome"
            ? text(
                "session/ended-at-welcome",
                "You have been signed out. If you have just confirmed your address on another device, choose a password there, then sign in here.",
              )
            : text("session/ended", "You have been signed out. Sign in to go on where you were.")}
        </Note>
      )}
      {form.error && (
        <Note kind="error" id="login-error">
          {form.error}
        </Note>
      )}
      <Field
        id="email"
        type="email"
        label={text("session/email", "Email address")}
        autoComplete="username"
        required
        autoFocus
        defaultValue={form.email ?? ""}
        errorId={errorId}
        onChange={(email) => dispatch(event(":login/update-form", { email }))}
      />
      <Field
        id="password"
        type="password"
        label={text("session/password", "Password")}
        autoComplete="current-password"
        required
        errorId={errorId}
        value={form.password ?? ""}
        onChange={(password) => dispatch(event(":login/update-form", { password }))}
      />
      {form["otp-required?"] && (
        <Field
          id="otp"
          inputMode="numeric"
          // Applications show it as "123 456".
          maxLength={7}
          label={text("session/otp", "One-time password")}
          autoComplete="one-time-code"
          required
          autoFocus
          errorId={errorId}
          onChange={(otp) => dispatch(event(":login/update-form", { otp }))}
        />
      )}
      {!isDesktop && <Duration days={form["max-age"] ?? INDEFINITELY} />}
      <SubmitButton id="login-submit" loading={form["loading?"] || isRequested}>
        {text("session/sign-in", "Sign in")}
      </SubmitButton>
      <LinkButton fontSize="f7" className="self-center" onClick={() => transition(topic(":password-reset"))}>
        {text("session/forgot-password", "Forgot password")}
      </LinkButton>
    </Form>
  );
}
