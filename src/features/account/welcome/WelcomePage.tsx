/*
 * Draws the onboarding screen for the stage that the welcome state names, with a spinner while
 * there is none. The steps don't choose what comes next: they put typed values into the UI
 * settings and dispatch events, whose handlers read those values and change the stage. That change
 * comes back through the query and swaps the component inside the frame.
 */
import { event } from "@client/core/loop/events";
import type { MutationStatus } from "@client/core/records/mutate";
import { topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { LegalLinks, useHasLegalPages } from "@client/shell/LegalLinks";
import { accountScreen, Placed } from "@client/shell/places";
import { LinkButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { SpinnerPanel } from "@client/ui/displays/SpinnerPanel";
import { FormErrorList } from "@client/ui/displays/small-views";
import { useEffect } from "react";
import { GuestAccessNotice } from "../GuestAccessNotice";
import { Field, Form, SubmitButton } from "../sign-in/form-parts";
import { LocalMailNote } from "../sign-in/LocalMailNote";
import { useServiceFacts } from "../sign-in/providers";
import { SignInFrame } from "../sign-in/SignInFrame";
import { QuestionStep } from "./QuestionStep";

function ConfirmToken() {
  const { dispatch, text, transition } = useApp();
  const own = useQuery(":current-account")?.email;
  const typed = useQuery(":signup-form")?.email;
  const hasMail = !useServiceFacts()["local-mail?"];
  // The signed-in account's address wins over the one typed at sign-up. With neither, the text
  // falls back to "your email address".
  const email = own ?? typed;
  // The mail's link opens another tab; a writer who comes back to this one shouldn't be asked again.
  useEffect(() => {
    const look = () =>
      dispatch(event(":desk/refresh-current-account", { then: event(":initial-account/refreshed") }));
    // Browsers fire focus on the window when the writer returns to its tab. The cleanup must get
    // the same function, or the listener would outlive this step and go on refreshing the account.
    window.addEventListener("focus", look);
    return () => window.removeEventListener("focus", look);
  }, [dispatch]);
  return (
    <div className="sign-in-form welcome-rows">
      <hgroup>
        <h1>{text("welcome/set-up", "Let's get you set up")}</h1>
        <p>{text("welcome/confirm-email", "Please confirm your email")}</p>
      </hgroup>
      <p className="tc">
        {text("welcome/enter-token", "Enter the special token we sent to")}
        {email ? (
          <>
            : <span className="db muted">{email}</span>
          </>
        ) : (
          text("welcome/your-address", " your email address")
        )}
      </p>
      <LocalMailNote />
      <Form onSubmit={() => dispatch(event(":welcome/reconfirm"))}>
        <Field
          id="token"
          placeholder="paper-moon-river-lantern"
          aria-label={text("welcome/token", "Confirmation token")}
          aria-describedby="welcome-confirmation-help"
          autoComplete="off"
          autoCapitalize="none"
          spellCheck={false}
          autoFocus
          onChange={(value) => dispatch(event(":ui/set-value", { setting: ":welcome/token", value }))}
        />
        <SubmitButton>{text("welcome/confirm", "Confirm")}</SubmitButton>
      </Form>
      <p id="welcome-confirmation-help" className="tc muted f7">
        {hasMail && (
          <span className="db">{text("welcome/check-spam", "Don't forget to check your spam folder!")}</span>
        )}
        <LinkButton fontSize="f7" className="sign-in-other" onClick={event(":welcome/already-confirmed")}>
          {text("welcome/already-confirmed", "I already confirmed it")}
        </LinkButton>
      </p>
      <div>
        <SecondaryButton
          transparent
          icon=":arrow/left"
          iconOpts={{ size: 20 }}
          color=":muted"
          onClick={() => transition(topic(":signup"))}
        >
          {text("ui/back", "Back")}
        </SecondaryButton>
      </div>
    </div>
  );
}

function NameAndPassword() {
  const { dispatch, text } = useApp();
  const account = useQuery(":current-account");
  const hasLegalPages = useHasLegalPages();
  // The submit handler checks the pending state of this same mutation and ignores a second submit,
  // so the button just shows what is enforced there.
  const status = useQuery(":mutation-status", ":accounts/edit") as MutationStatus | null | undefined;
  const isEdited = useQuery(":ui/set", ":welcome/edited?");
  // Whoever came from another provider has one already.
  const name = (useQuery(":ui/set", ":welcome/name") as string | null | undefined) ?? account?.name ?? "";
  const errors = (useQuery(":ui/set", ":welcome/errors") as readonly string[] | null | undefined) ?? [];
  // The errors are those of the last submit. A keystroke sets the edited flag, which hides them; a
  // submit with mistakes sets it back to false together with a new list.
  const errorId = !isEdited && errors.length > 0 && "welcome-errors";
  // A field that was emptied holds "", and ?? falls back to the account's name just for null or
  // undefined, so clearing the field does count as a missing name.
  const isNameWrong = !name.trim();
  // The list has at most one error for the name and one for the password, and doesn't say which is
  // which. A missing name accounts for one of them: two errors mean that the password is wrong too
  // (2 > 1), a single one that it isn't (1 > 1 fails). With a name filled in, a single error must
  // be the password's (1 > 0).
  const isPasswordWrong = errors.length > (isNameWrong ? 1 : 0);
  const setter = (setting: ":welcome/name" | ":welcome/password") => (value: string) => {
    dispatch(event(":ui/set-value", { setting: ":welcome/edited?", value: true }));
    dispatch(event(":ui/set-value", { setting, value }));
  };
  return (
    <div className="sign-in-form welcome-rows">
      <hgroup>
        <h1>{text("welcome/email-confirmed", "Email confirmed!")}</h1>
        <p>{text("welcome/enter-name", "Enter your name and password")}</p>
      </hgroup>
      <Form onSubmit={() => dispatch(event(":welcome/set-name-and-password"))}>
        <Field
          id="name"
          label={text("welcome/your-name", "Your name")}
          placeholder={text("welcome/your-name", "Your name")}
          autoComplete="name"
          autoFocus
          defaultValue={name}
          errorId={isNameWrong && errorId}
          onChange={setter(":welcome/name")}
        />
        {/* A password manager would otherwise keep the name as the login. */}
        <input hidden readOnly type="email" autoComplete="username" value={account?.email ?? ""} />
        <Field
          id="password"
          type="password"
          label={text("welcome/your-password", "Your password")}
          placeholder={text("welcome/your-password", "Your password")}
          autoComplete="new-password"
          errorId={isPasswordWrong && errorId}
          onChange={setter(":welcome/password")}
        />
        {errorId && (
          <div id={errorId}>
            <FormErrorList errors={errors} />
          </div>
        )}
        {hasLegalPages && (
          <p className="sign-in-legal">
            {text("welcome/legal", "By clicking “Agree & Continue” you’re agreeing to our ")}
            <LegalLinks
              terms={text("welcome/terms", "Terms of Service")}
              privacy={text("session/privacy", "Privacy Policy")}
              and={text("session/and", " and ")}
            />
            .
          </p>
        )}
        <SubmitButton loading={Boolean(status && "pending?" in status)}>
          {hasLegalPages ? text("welcome/agree", "Agree & Continue") : text("ui/continue", "Continue")}
        </SubmitButton>
      </Form>
    </div>
  );
}

/**
 * Reached when the writer agrees to connect Zotero. Continue has to pass the skip flag, whether or
 * not a connection was made: the stored answer is still ":yes", so a plain finish would open the
 * same prompt again.
 */
function ZoteroStep() {
  const { text } = useApp();
  return (
    <>
      <h1>{text("zotero/reference-library", "Your reference library")}</h1>
      <Placed at="notes/zotero" />
      <SecondaryButton
        extraClass="sign-in-button"
        onClick={event(":welcome/finish", { "skip-zotero?": true })}
      >
        {text("ui/continue", "Continue")}
      </SecondaryButton>
    </>
  );
}

/**
 * The keys are the stages of the Welcome type, and a new stage needs an entry here. The components
 * are rendered without props, so they fetch what they need through hooks.
 */
const steps = {
  ":confirm": ConfirmToken,
  ":set-name": NameAndPassword,
  ":questions": QuestionStep,
  ":guest": GuestAccessNotice,
  ":zotero": ZoteroStep,
};

function WelcomePage() {
  const welcome = useQuery(":welcome");
  // There is no stage before the first one is chosen, nor after the topic is left, when the
  // welcome state is emptied. The capital letter matters: JSX takes a lower-case name for an HTML
  // tag.
  const Step = welcome?.stage ? steps[welcome.stage] : SpinnerPanel;
  return (
    <SignInFrame percentage={welcome?.percentage}>
      <Step />
    </SignInFrame>
  );
}

// The page isn't exported, so this call is what connects it to the topic, and the module must be
// imported for that to happen.
accountScreen(":welcome", WelcomePage);
