/*
 * Draws the pages for signing in, signing up and resetting a password, and the view that sends app
 * users to the browser. The pages share one frame and offer the way to another page in its footer.
 * They read queries and send events, while requests and checks happen in the handlers; only the
 * reset page keeps a typed value of its own. The calls at the end register the pages, so this
 * module has to be imported before they can be shown.
 */
import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { accountScreen, placeView } from "@client/shell/places";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { appName } from "@model/product/build";
import { useState } from "react";
import { Field, Form, Note, OtherWay, SubmitButton } from "./form-parts";
import { LocalMailNote } from "./LocalMailNote";
import { LoginForm, useLoginElsewhere } from "./LoginForm";
import { LegalNotice, Providers } from "./providers";
import { SignInFrame } from "./SignInFrame";
import { SignupForm } from "./SignupForm";

/**
 * The question comes in already translated, because the signup and the reset page ask different
 * ones. The explicit space is needed: JSX drops white space that contains a line break.
 */
function ToLogin({ question }: { readonly question: string }) {
  const { text, transition } = useApp();
  return (
    <>
      {question}{" "}
      <OtherWay onClick={() => transition(topic(":login"))}>
        {text("session/to-sign-in", "Sign in.")}
      </OtherWay>
    </>
  );
}

/**
 * The providers get no next topic here, so a login through them sets no intent, and their buttons
 * show just the name.
 */
function SignInPage() {
  const { text, transition } = useApp();
  const footer = (
    <>
      {text("session/new-to", "New to %1?", [appName])}{" "}
      <OtherWay onClick={() => transition(topic(":signup"))}>
        {text("session/to-sign-up", "Create an account.")}
      </OtherWay>
    </>
  );
  return (
    <SignInFrame footer={footer}>
      <h1>{text("session/sign-in", "Sign in")}</h1>
      <LoginForm />
      <Providers />
      <LegalNotice />
    </SignInFrame>
  );
}

function SignupPage() {
  const { text } = useApp();
  // Title and subtitle come from one condition, so they can't be mixed. While the query gives no
  // answer, the second pair is shown.
  const [title, subtitle] = useQuery(":plumetta?")
    ? [
        text("session/signup-title-plumetta", "Create a free Plumetta account"),
        text(
          "session/signup-subtitle-plumetta",
          "Plumetta is the all-in-one writing app built for productivity, collaboration, and more joyful writing.",
        ),
      ]
    : [
        text("session/signup-title", "Start writing for free"),
        text(
          "session/signup-subtitle",
          "Kestrane is the new industry standard in screenwriting. We go beyond formatting, with intuitive story building tools and real-time collaboration.",
        ),
      ];
  return (
    <SignInFrame footer={<ToLogin question={text("session/have-account", "Have an account?")} />}>
      <hgroup>
        <h1>{title}</h1>
        <p>{subtitle}</p>
      </hgroup>
      <SignupForm />
      <LegalNotice />
    </SignInFrame>
  );
}

/** In our own apps the login happens in the system's browser. */
function ContinueInBrowser() {
  const { dispatch, text } = useApp();
  const form = useQuery(":login-form");
  // Two phases look the same to the user: waiting for the browser, and the login request after
  // that. Without the second part the buttons would be free again while the request is still
  // running.
  const isWaiting = useQuery(":signin-requested?") || form?.["loading?"];
  const isDesktop = useQuery(":system/desktop?");
  useLoginElsewhere();
  // The browser's link doesn't come back on every system. While it is waited for, the form would take nothing.
  const signInHere = () => {
    dispatch(event(":app/auth-waited"));
    dispatch(event(":ui/toggle-on", { flag: ":session/sign-in-here?" }));
  };
  // False outside the desktop app, which React renders as nothing.
  const footer = isDesktop && (
    <OtherWay onClick={signInHere}>{text("session/sign-in-here", "Sign in here instead")}</OtherWay>
  );
  // A failed login writes its error into the login form's state even though no form is drawn here,
  // so it is read from there. While waiting, the first button shows the loading state and the
  // second is disabled, so no second attempt starts from them.
  return (
    <SignInFrame footer={footer}>
      <h1>{text("session/continue-to", "Continue to %1", [appName])}</h1>
      {form?.error && <Note kind="error">{form.error}</Note>}
      <PrimaryButton extraClass="sign-in-button" loading={isWaiting} onClick={event(":app/open-auth")}>
        {text("session/log-in", "Log in")}
      </PrimaryButton>
      <SecondaryButton
        extraClass="sign-in-button"
        disabled={isWaiting}
        onClick={event(":app/open-auth", { "signup?": true })}
      >
        {text("session/sign-up", "Sign up")}
      </SecondaryButton>
      <Providers spelledOut />
      <LegalNotice />
    </SignInFrame>
  );
}

function PasswordResetPage() {
  const { dispatch, text } = useApp();
  const reset = useQuery(":session/password-reset");
  // The email from the login form is only the starting value. React ignores it after the first
  // render, so a later change of that form doesn't overwrite what was typed here.
  const [email, setEmail] = useState(useQuery(":login-form")?.email ?? "");
  // The typed email travels in the event and isn't written back to the login form. The ids tie the
  // hint and the error to the field, and the error's id is passed only while there is an error to
  // point to.
  return (
    <SignInFrame footer={<ToLogin question={text("session/remembered", "Remembered your password?")} />}>
      <h1>{text("session/reset-title", "Reset Your Password")}</h1>
      <Form onSubmit={() => dispatch(event(":session/password-reset", { email }))}>
        <Field
          id="email"
          inputMode="email"
          label={text("session/your-email", "Your email address")}
          autoComplete="username"
          required
          autoFocus
          value={email}
          aria-describedby="password-reset-help"
          errorId={reset?.error && "password-reset-error"}
          onChange={setEmail}
        >
          <p id="password-reset-help" className="field-hint">
            {text("session/reset-help", "We will send you a link where you can reset your password.")}
          </p>
          {reset?.error && (
            <p id="password-reset-error" role="alert" className="field-hint is-error">
              {reset.error}
            </p>
          )}
        </Field>
        <LocalMailNote />
        <SubmitButton loading={reset?.["loading?"]}>
          {text("session/reset-send", "Send password reset email")}
        </SubmitButton>
      </Form>
    </SignInFrame>
  );
}

// The topics are what the links in the footers and the handlers lead to, so they have to match
// here.
accountScreen(":login", SignInPage);
accountScreen(":signup", SignupPage);
accountScreen(":password-reset", PasswordResetPage);
// Registered under a name instead of a topic: this view has no topic of its own to go to.
placeView("app-sign-in", ContinueInBrowser);
