/*
 * Shows the sign-up form, with its values and errors held in the app's state: changes go out as
 * `:signup/update-form`, and `:signup-form` brings the result back. If the service has a site key,
 * `Captcha` is shown and the button stays disabled until the form holds its response. Submitting
 * dispatches only the target.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Captcha } from "./Captcha";
import { Field, Form, Note, SubmitButton } from "./form-parts";
import type { LoginTarget } from "./login";
import { Providers, useServiceFacts } from "./providers";

export function SignupForm({ target = {} }: { readonly target?: LoginTarget | undefined }) {
  const { dispatch, text } = useApp();
  const form = useQuery(":signup-form") ?? {};
  const via = useQuery(":session/query-param", "via");
  const isRequested = useQuery(":signin-requested?");
  const siteKey = useServiceFacts()["captcha-site-key"];
  // What the form state holds wins over the `via` parameter of the address, which counts only
  // while the form has no referrer.
  const referrer = form.referrer ?? via;
  const shown = useQuery(":topic");
  // `:current` means the topic on screen, so `Providers` gets that topic itself; any other value
  // passes unchanged, and a missing one stays undefined. The submit event carries the target as it
  // came, with `:current` unresolved.
  const next = target["next-topic"] === ":current" ? shown : target["next-topic"];
  // Belongs to the email field alone and is shown under it, apart from `form.error`, which stands
  // above the whole form.
  const emailError = form.errors?.email;
  return (
    <Form onSubmit={() => dispatch(event(":signup/submit", target))}>
      {form.error && <Note kind="error">{form.error}</Note>}
      {/* For programs that fill in every field. Inert, so that neither the tab key nor autofill gets there. */}
      <div className="sign-in-trap" inert aria-hidden>
        <label htmlFor="name">Your name</label>
        <input
          id="name"
          name="name"
          type="text"
          autoComplete="off"
          tabIndex={-1}
          onChange={() => dispatch(event(":signup/update-form", { "trap-filled?": true }))}
        />
      </div>
      <Field
        id="email"
        type="email"
        placeholder={text("session/email-placeholder", "Email Address")}
        aria-label={text("session/email", "Email address")}
        autoComplete="email"
        required
        autoFocus
        defaultValue={form.email ?? ""}
        errorId={emailError && "signup-email-error"}
        onChange={(email) => dispatch(event(":signup/update-form", { email }))}
      >
        {emailError && (
          <p id="signup-email-error" role="alert" className="field-hint is-error">
            {emailError}
          </p>
        )}
      </Field>
      {referrer && <p className="muted f7">{text("session/via", "Via %1", [referrer])}</p>}
      {/* An answer counts once, so each refused sign-up gets a new widget. */}
      {siteKey && !form["submitted?"] && <Captcha siteKey={siteKey} />}
      {form["turnstile-error"] && <Note kind="error">{form["turnstile-error"]}</Note>}
      <SubmitButton
        id="login-submit"
        loading={form["submitted?"] || isRequested}
        disabled={Boolean(siteKey) && !form["cf-turnstile-response"]}
      >
        {text("session/create-account", "Create an account")}
      </SubmitButton>
      <Providers nextTopic={next} />
    </Form>
  );
}
