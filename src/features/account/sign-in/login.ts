/*
 * Signs a visitor in with a password, a one-time token, the login of another tab or a provider's
 * page. A submit posts to the service, whose answer returns as a success or a failure event; an
 * adopted login enters at the success event without a request. Success builds on the shared login
 * effects and adds the cleanup of the form. The handlers share the login form in the state, and
 * its loading flag keeps a second submit out until an answer resets it. The way through a provider
 * leaves the page, so it first stores what has to outlast it.
 */
import type { HttpFailure } from "@client/core/channels/backend-request";
import { effect } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { urlWithQuery } from "@client/core/routes/addresses";
import { type Topic, topic } from "@client/core/routes/topics";
import { isGuest, isOnboarded } from "@client/core/state/account";
import type { UrlTarget } from "@client/core/state/initial-state";
import { setAt, setKeysAt } from "@client/core/state/set-at";
import { dict, getIn, lookup, nameOf } from "@model/data";
import { type Provider, serviceFacts } from "@model/product/service-facts";
import { type Login, loginSuccessEffects } from "./login-success";

type LoginFields = {
  readonly email?: string;
  readonly password?: string | null;
  /** A text: it may start with a zero. */
  readonly otp?: string | null;
  readonly "max-age"?: number;
};

export type LoginForm = LoginFields & {
  readonly "loading?"?: boolean;
  readonly error?: string | null;
  readonly "otp-required?"?: boolean;
};

/** Where a login leads. */
export type LoginTarget = {
  readonly "next-topic"?: Topic | ":current";
  readonly "pending-view"?: UrlTarget;
  readonly "max-age"?: number;
};

declare module "@client/core/state/state" {
  interface State {
    readonly "login-form"?: LoginForm;
    /** One of our apps has sent the writer to the system's browser to sign in there. */
    readonly "signin-requested?"?: boolean;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":login/update-form": LoginFields;
    /** With a one-time `token` the form isn't needed. */
    ":login/submit": LoginTarget & { readonly token?: string };
    /** Asks first: any web page can hold a link with somebody else's token. */
    ":login/ask-link": LoginTarget & { readonly token: string };
    ":login/success": LoginTarget & { readonly reply?: Login };
    /** A form says so itself; by a token there is none. */
    ":login/fail": { readonly "by-token?"?: boolean; readonly reply?: HttpFailure };
    /** Takes over the login of another tab, if there is one. */
    ":login/adopt": LoginTarget;
    /** Leaves for the provider's page; `event` follows the login. */
    ":login/oauth": { readonly provider: Provider; readonly event?: AppEvent };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "adopt-login"?: LoginTarget | false;
  }
}

/**
 * In days, like every “max-age” here: ten years of 365 days.
 */
export const INDEFINITELY = 3650;

const change = (changes: LoginForm) => setKeysAt([":login-form"], changes);

/**
 * The email isn't among these keys: the page for resetting a password starts with it.
 */
export const forgetCredentials = setKeysAt([":login-form"], {
  password: null,
  otp: null,
  "otp-required?": false,
});

const wrongCredentials = (text: HandlerContext["text"]) =>
  text("errors/wrong-credentials", "Wrong email or password.");

/**
 * Status 0 gets the text about the connection. Any other status, or no reply at all, gets the
 * general one; the password reset passes no reply.
 */
export const serviceFailure = (text: HandlerContext["text"], reply?: { readonly status?: number }) =>
  reply?.status === 0
    ? text("errors/unreachable", "The service can't be reached. Please check your connection and try again.")
    : text("errors/our-end", "Something went wrong on our end, please try again later.");

handle(":login/update-form", (_, fields) => ({ "apply-ops": change(fields) }));

handle(":login/submit", ({ state, text }, payload) => {
  // The token is split off, so that the success event carries only the target and not the token.
  const { token, ...target } = payload ?? {};
  const form = state["login-form"] ?? {};
  // An empty string counts as missing here. A token makes both fields unnecessary.
  if (!token && !(form.email && form.password))
    return { "apply-ops": change({ error: wrongCredentials(text) }) };
  // Dropped without a message while a request is running; the success and failure handlers set the
  // flag back.
  if (form["loading?"]) return;
  // The form wins over the target. With “??” a 0 survives and later selects the storage of the
  // tab; “||” would turn it into 3650.
  const maxAge = form["max-age"] ?? target["max-age"] ?? INDEFINITELY;
  const { email, password, otp } = form;
  // The same “max-age” goes to the service and to the success event, so both sides work with one
  // duration. Whether a token was used is noted in the failure event, because the reply doesn't
  // say it.
  return {
    "apply-ops": change({ "loading?": true, error: null }),
    http: {
      method: ":post",
      uri: "/login",
      "gives-up?": true,
      params: { email, password, otp, token, "max-age": maxAge, "next-topic": target["next-topic"] },
      then: event(":login/success", { ...target, "max-age": maxAge }),
      "on-error": event(":login/fail", { "by-token?": Boolean(token) }),
    },
  };
});

handle(":login/ask-link", ({ text }, login) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: text("session/link-sign-in", "Sign in with this link?"),
      info: text(
        "session/link-sign-in-info",
        "A link asks this application to sign in. Go on only if you have just opened it yourself.",
      ),
      "ok-label": text("session/sign-in", "Sign in"),
      then: event(":login/submit", login),
    }),
  ],
}));

handle(":login/success", ({ state }, { reply, "next-topic": next, ...target }) => {
  // An answer without an account or a token ends as a failure. It passes no reply and no token
  // flag, so the form shows the general error text.
  if (!reply?.account || !reply.token) return { "dispatch-after": [event(":login/fail", {})] };
  const home = isOnboarded(reply.account) || isGuest(reply.account) ? topic(":desk") : topic(":welcome");
  const left = state.session?.["left-at"];
  // The place that was left counts only for the same account; somebody else who signs in here
  // doesn't land on it.
  const own = left?.["account-id"] === reply.account.id ? left : undefined;
  const intent = state["auth-intent"] ?? own?.["auth-intent"];
  // The intent is put into a copy of the state because the login effects look for it there. The
  // target is spread after the reply and wins over it. The topic is the requested one, then the
  // place that was left, then home.
  const effects = loginSuccessEffects(
    { ...state, "auth-intent": intent },
    { ...reply, ...target, topic: next ?? own?.topic ?? home },
  );
  // Both lists replace those from the spread above, so they have to repeat the earlier entries;
  // without that the new token and account would never reach the state. The place that was left is
  // cleared, so it is used for one login only.
  return {
    ...effects,
    "dispatch-after": [
      ...(intent ? [event(":set-auth-intent", { event: intent })] : []),
      ...(effects["dispatch-after"] ?? []),
    ],
    "apply-ops": [
      ...(effects["apply-ops"] ?? []),
      ...forgetCredentials,
      ...change({ "loading?": false }),
      setAt([":session", ":left-at"], null),
    ],
  };
});

effect("adopt-login", (target, system) => {
  const storage = system[":editor.system/storage"];
  // Account and token are needed together; with only one of them nothing happens. The stored pair
  // has no “max-age”, so the session goes to local storage again unless the target says 0.
  const [account, token] = [storage.readLocal("current-account"), storage.readLocal("auth-token")];
  // Safe: only this client writes these keys, with what the service sent.
  if (account && token)
    system.dispatch(event(":login/success", { ...target, reply: { account, token } as unknown as Login }));
});

// The effect gets false when somebody is signed in already or a login request is running, so an
// adopted login can't cut in.
handle(":login/adopt", ({ state }, target) => ({
  "adopt-login": !state["current-account"]?.id && !state["login-form"]?.["loading?"] && target,
}));

handle(":login/fail", ({ state, text }, { "by-token?": isByToken, reply }) => {
  // A login by token can fail on a page without the form. Then the error is a general one and the
  // visitor is taken to the login page, where it can be read.
  const hasForm = !isByToken || state.topic?.[0] === ":login";
  const needsOtp = Boolean(getIn(reply?.response, [":otp-required?"]));
  // The order matters. A 401 is reported as wrong credentials before one-time passwords are
  // considered. A reply that only asks for a one-time password gives no error, while one that also
  // calls it wrong does.
  const error = (): string | null => {
    if (!hasForm) return text("errors/login-failed", "Login failed.");
    if (reply?.status === 401) return wrongCredentials(text);
    if (getIn(reply?.response, [":wrong-otp?"])) return text("errors/wrong-otp", "Wrong one-time-password");
    return needsOtp ? null : serviceFailure(text, reply);
  };
  // The flag for the one-time password is only ever set here, never taken back: a later failure
  // that doesn't mention it leaves the field required. It is reset with the credentials.
  return {
    "apply-ops": change({ "loading?": false, error: error(), ...(needsOtp && { "otp-required?": true }) }),
    dispatch: hasForm ? [] : [event(":transition", { topic: topic(":login") })],
  };
});

handle(":login/oauth", ({ state }, { provider, event: intent }) => {
  const info = state["env-info"];
  const query = state.session?.query;
  // A referrer in the signup form goes before the “via” of the address, and that before
  // “utm_source”.
  const via = state["signup-form"]?.referrer ?? lookup(query, "via") ?? lookup(query, "utm_source");
  const handsBack = info?.["desktop?"] || serviceFacts(state["extra-data"])["from-app?"];
  const path = urlWithQuery(provider === ":apple" ? "/auth/apple" : "/auth/google-signin", [
    ...(handsBack ? [["app", 1] as const] : []),
    ...(via ? [["via", via] as const] : []),
  ]);
  // The state is lost when the page is left, so the address and the place that was left are stored
  // first. If an app waits for the login, the address is stored as null. On iOS the app itself is
  // asked to sign in, instead of a link being opened.
  return {
    "dispatch-first": intent ? [event(":set-auth-intent", { event: intent })] : [],
    // The service itself sends a login back to the app.
    storage: {
      items: dict<string, unknown>([
        ["continue-at", handsBack ? null : (state["continue-at"] ?? null)],
        ["left-at", state.session?.["left-at"] ?? null],
      ]),
    },
    dispatch: [
      ...(info?.["desktop?"] ? [event(":app/expect-signin")] : []),
      info?.["ios?"]
        ? event(":app/request-signin", { provider: nameOf(provider) })
        : event(":open-link", { "same-window?": true, "backend-path": path }),
    ],
  };
});
