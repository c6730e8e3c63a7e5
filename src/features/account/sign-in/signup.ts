/*
 * Takes a signup from the typed form to the first screen of the new account. A submit is checked,
 * marked as submitted and posted, and the answer removes the mark again. With a reply, success
 * uses the same effects as a login but always aims at the welcome screen, while the place the
 * visitor wanted is kept as an intent. A failure is sorted into an error at the email field or one
 * for the whole form.
 */
import type { HttpFailure } from "@client/core/channels/backend-request";
import { refusalText } from "@client/core/errors/refusal-text";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { topic } from "@client/core/routes/topics";
import { setKeysAt } from "@client/core/state/set-at";
import type { SignupForm, State } from "@client/core/state/state";
import type { Text } from "@client/core/views/translation";
import { entries, getIn } from "@model/data";
import { serviceFacts } from "@model/product/service-facts";
import { keepIntent } from "../intent";
import { type LoginTarget, serviceFailure } from "./login";
import { type Login, loginSuccessEffects } from "./login-success";

declare module "@client/core/state/state" {
  interface SignupForm {
    readonly referrer?: string;
    /** Something typed into the field that people don't see. */
    readonly "trap-filled?"?: boolean;
    /**
     * Set from an accepted submit until its answer; meanwhile another submit is ignored.
     */
    readonly "submitted?"?: boolean;
    readonly error?: string | null;
    readonly errors?: { readonly email?: string } | null;
    readonly "cf-turnstile-response"?: string | null;
    readonly "turnstile-error"?: string | null;
  }
}

type SignupTarget = Pick<LoginTarget, "next-topic">;

declare module "@client/core/loop/events" {
  interface Events {
    ":signup/update-form": Pick<SignupForm, "email" | "referrer" | "trap-filled?">;
    /** Without a token the captcha counts as unanswered. */
    ":signup/captcha": { readonly token?: string; readonly error?: string };
    ":signup/submit": SignupTarget;
    ":signup/success": SignupTarget & { readonly reply?: Login };
    ":signup/fail": { readonly reply?: HttpFailure };
  }
}

const change = (changes: SignupForm) => setKeysAt([":signup-form"], changes);

handle(":signup/update-form", (_, fields) => ({ "apply-ops": change(fields) }));

handle(":signup/captcha", (_, { token = null, error = null }) => ({
  "apply-ops": change({ "cf-turnstile-response": token, "turnstile-error": error }),
}));

/** What brought the visitor here. */
function origin(state: State) {
  const query = Array.from(entries(state.session?.query));
  const from = state.topic;
  // Keys without a value are left out altogether. A query with “via” as “a” becomes the JSON
  // {"via":"a"} and is sent as %7B%22via%22%3A%22a%22%7D.
  return {
    ...(query.length > 0 && { attribution: encodeURIComponent(JSON.stringify(Object.fromEntries(query))) }),
    ...(from?.[0] === ":invites" && { "invite-id": from[1] }),
  };
}

handle(":signup/submit", ({ state, text }, target = {}) => {
  const form = state["signup-form"] ?? {};
  if (form["submitted?"]) return;
  const answer = form["cf-turnstile-response"];
  // An answer is required only if the service has a site key. The check comes before the form is
  // marked as submitted, so the visitor can try again at once.
  if (serviceFacts(state["extra-data"])["captcha-site-key"] && !answer) {
    const error = text("errors/captcha-required", "Please complete the verification before signing up.");
    return { "apply-ops": change({ "turnstile-error": error }) };
  }
  const submitted = change({ error: null, errors: null, "submitted?": true });
  // Nothing is sent in this case. The success event without a reply leads to the welcome screen,
  // but no account and no token are stored.
  if (form["trap-filled?"]) return { "apply-ops": submitted, dispatch: [event(":signup/success", {})] };
  const { email, referrer } = form;
  return {
    "apply-ops": submitted,
    http: {
      method: ":post",
      uri: "/signup",
      params: { email, referrer, ...(answer && { "cf-turnstile-response": answer }), ...origin(state) },
      then: event(":signup/success", target),
      "on-error": event(":signup/fail"),
    },
  };
});

handle(":signup/success", ({ state }, { reply, "next-topic": wanted }) => {
  const welcome = topic(":welcome");
  // Prepared for both ways out, so the form can be submitted again after either.
  const ready = { "apply-ops": change({ "submitted?": false, "trap-filled?": false }) };
  if (!reply) return { ...ready, dispatch: [event(":transition", { topic: welcome })] };
  // A new account is set up first; where the visitor wanted to go waits until then.
  const invitations = state.topic?.[0] === ":invites" ? topic(":desk") : undefined;
  // The current page or a requested topic goes first. Somebody who signs up on an invitation
  // without such a wish gets the desk. Otherwise this stays undefined, and the address to continue
  // at is used, if there is one.
  const next = wanted === ":current" ? state.topic : (wanted ?? invitations);
  const href = state["continue-at"];
  const intent = next
    ? event(":transition", { topic: next })
    : href && event(":open-link", { href, "same-window?": true });
  // The address is taken out of the state for this call. Left in, it would be opened right away,
  // before the welcome screen, although the intent already holds it.
  return mergeEffects(
    ready,
    loginSuccessEffects({ ...state, "continue-at": null }, { ...reply, topic: welcome }),
    // Stored with the login: an event would wait for the features, which may never come to this page.
    intent ? keepIntent(intent) : undefined,
  );
});

/**
 * Gives undefined for anything but a text, so that “??” below can go on to the next source.
 */
const reasonAt = (text: Text, body: unknown, ...path: readonly `:${string}`[]) => {
  const value = getIn(body, path);
  return typeof value === "string" ? refusalText(text, value) : undefined;
};

handle(":signup/fail", ({ text }, { reply }) => {
  const email = reasonAt(text, reply?.response, ":errors", ":email");
  // An error for the whole form wins if the reply has one. With only an email error this is null,
  // so the field's message stands alone. With neither, the general text appears, or the one about
  // the connection for status 0.
  const error = reasonAt(text, reply?.response, ":error") ?? (email ? null : serviceFailure(text, reply));
  return { "apply-ops": change({ "submitted?": false, error, errors: email ? { email } : null }) };
});
