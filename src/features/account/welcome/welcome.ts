// The steps of a new account: confirm the address, choose name and password, answer the questions.

import type { HttpFailure } from "@client/core/channels/backend-request";
import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { action } from "@client/core/records/mutations";
import type { PathValues } from "@client/core/records/remote-data";
import { onTopic, topic } from "@client/core/routes/topics";
import { uiSetting } from "@client/core/state/accessors";
import { type Account, isGuest } from "@client/core/state/account";
import { setAt, setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { Text } from "@client/core/views/translation";
import { dict, getIn, type Keyword, lookup, nameOf } from "@model/data";
import { serviceFailure } from "../sign-in/login";
import { loginSuccessEffects } from "../sign-in/login-success";
import { type AskedQuestion, nextWelcomeQuestion } from "./questions";

/**
 * The state of the onboarding while its topic is open. The next-stage event sets ":confirm",
 * ":set-name" and ":questions"; entering the topic as a guest sets ":guest", and agreeing to
 * connect Zotero sets ":zotero". Leaving the topic empties it.
 */
export type Welcome = {
  readonly stage?: ":confirm" | ":set-name" | ":questions" | ":guest" | ":zotero";
  /**
   * Set to 30 for the confirmation, 60 for name and password, and from 60 to below 100 during the
   * questions.
   */
  readonly percentage?: number;
  readonly "current-question"?: AskedQuestion | null;
  /** From the confirmation until name and password are set. */
  readonly "confirmation-token"?: string | null;
  /** An answer is on its way to the service. */
  readonly "saving?"?: boolean;
  /** The service was asked to end the onboarding. */
  readonly "finishing?"?: boolean;
};

declare module "@client/core/state/state" {
  interface State {
    readonly welcome?: Welcome;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    /**
     * The answer has a token unless this browser was signed in to that account already. It only says whose the link is
     * when another account is signed in and the writer hasn't agreed to leave it.
     */
    ":accounts/confirm-email": (params: { readonly token: string; readonly "switch?"?: boolean }) => {
      readonly token?: string;
      readonly "belongs-to"?: string;
    };
    ":accounts/edit": (params: {
      readonly name?: string;
      readonly password?: string;
      readonly "old-password"?: string;
      /**
       * The confirmation token, not a session's. Null when the address was confirmed without this
       * page holding the token, for example in another browser.
       */
      readonly token?: string | null;
    }) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":welcome/next-stage": null;
    /** Without a token it takes the typed one. */
    ":welcome/reconfirm": { readonly token?: string; readonly "switch?"?: boolean };
    ":welcome/confirmed": {
      /**
       * The token from the mail, carried over from the request because the password step needs it
       * again. The plain token below is the service's answer and signs the writer in.
       */
      readonly "confirmation-token": string;
      readonly token?: string;
      readonly "belongs-to"?: string;
      readonly answer?: { readonly "state-updates"?: PathValues };
    };
    ":welcome/confirmation-error": { readonly answer?: HttpFailure };
    /** The writer says that they have confirmed the address, perhaps in another tab or browser. */
    ":welcome/already-confirmed": null;
    ":welcome/confirmation-checked": null;
    ":welcome/set-name-and-password": null;
    ":welcome/name-and-password-set": null;
    /** Without an answer it takes the typed one. */
    ":welcome/answer": { readonly answer?: Keyword };
    ":welcome/answer-sent": { readonly "failed?"?: boolean };
    ":welcome/set-experience": { readonly level: Keyword };
    ":welcome/reset": null;
  }
}

/**
 * The error message names the number 6 in its own text, so the two have to change together.
 */
const MIN_PASSWORD_LENGTH = 6;

/**
 * Callers count on the keys they don't name staying as they are: the confirmation token, for one,
 * has to survive the change of stage until the password is sent.
 */
export const changeWelcome = (changes: Welcome) => setKeysAt([":welcome"], changes);

/**
 * Null makes the typed value read as missing, which the handlers turn into an empty string.
 */
const clearValues = (...settings: readonly Keyword[]) =>
  settings.map((setting) => setAt([":edit", ":ui", ":settings", setting], null));

const typed = (value: unknown): string => (typeof value === "string" ? value : "");

/**
 * Gives a list, so that callers can spread it; it is empty when nobody is signed in.
 */
const fetchDesk = (state: State) =>
  state["current-account"]?.id ? [event(":desk/fetch", { "force?": true, "max-age": 0 })] : [];

// Entering sets the address and lets the next-stage event choose the step; leaving clears what was
// typed.
onTopic(":welcome", {
  transition(state, entered): Effects {
    const account = state["current-account"];
    const [, token] = entered;
    // Guests don't go through the stages, so neither the address nor the desk is touched for them.
    if (isGuest(account)) return { "apply-ops": changeWelcome({ stage: ":guest" }) };
    // A writer with a name who is in the middle of another sign-in isn't held up by questions.
    if (account?.name && state["auth-intent"]) return { "dispatch-after": [event(":welcome/finish")] };
    const path = token ? `/welcome/${token}` : "/welcome";
    // Moving within the topic replaces the history entry, so Back doesn't lead through old welcome
    // addresses. A token in the link is sent for confirmation, while the stage is chosen from what
    // is known so far.
    return {
      "set-browser-path": { path, topic: entered, "replace?": state.topic?.[0] === ":welcome" },
      "dispatch-after": [event(":welcome/next-stage")],
      dispatch: [...fetchDesk(state), ...(token ? [event(":welcome/reconfirm", { token })] : [])],
    };
  },
  // Entering the same topic again keeps the state. That matters after a confirmation that signs
  // the writer in, as the token stored just before is still needed for the password. Otherwise the
  // typed token and password don't stay behind in the state.
  exit: (_, entered) =>
    entered[0] === ":welcome"
      ? undefined
      : {
          "apply-ops": [
            setAt([":welcome"], {}),
            ...clearValues(":welcome/token", ":welcome/password", ":welcome/errors"),
          ],
        },
});

// Works out the stage from the account alone, apart from a held confirmation token, so it can be
// sent at any time and lands on the first step that is still open.
handle(":welcome/next-stage", ({ state }): Effects | undefined => {
  const account = state["current-account"];
  if (isGuest(account)) return undefined;
  // The question is reset to null on the other stages, so no old one lingers in the state.
  const show = (stage: NonNullable<Welcome["stage"]>, percentage: number, question?: AskedQuestion) => ({
    "apply-ops": changeWelcome({ stage, percentage, "current-question": question ?? null }),
  });
  // A held token is as good as a confirmed account here, because the account in the state may not
  // show the confirmation yet.
  if (!account?.["confirmed-at"] && !state.welcome?.["confirmation-token"]) return show(":confirm", 30);
  // The comparison with true is strict: an account whose password state is unknown is asked for
  // one.
  if (!account?.name || account["has-password?"] !== true) return show(":set-name", 60);
  const question = nextWelcomeQuestion(state.app, account);
  // The questions fill the last 40 points. A progress of 0.5, for example, gives 60 + 40 * 0.5 =
  // 80. With no question left the onboarding ends.
  return question
    ? show(":questions", 60 + 40 * question.progress, question)
    : { "dispatch-after": [event(":welcome/finish")] };
});

handle(":welcome/reconfirm", ({ state }, payload) => {
  // A token from a link comes in the payload, a typed one from the UI settings. Spaces around a
  // pasted token are dropped.
  const token = (payload?.token ?? typed(uiSetting(state, ":welcome/token"))).trim();
  return {
    mutate: [
      {
        action: action(":accounts/confirm-email", {
          token,
          ...(payload?.["switch?"] && { "switch?": true }),
        }),
        then: event(":welcome/confirmed", { "confirmation-token": token }),
        "on-error": event(":welcome/confirmation-error"),
      },
    ],
  };
});

const notConfirmed = (text: Text): AppEvent =>
  event(":notifications/show", {
    kind: ":warn",
    message: text(
      "errors/could-not-confirm-email",
      "Could not confirm your email address. Don't forget to check your spam folder.",
    ),
  });

/**
 * One fixed id lets a later successful confirmation take down the notice of an earlier refusal.
 */
const REFUSAL_NOTICE = "confirmation-refused";

handle(":welcome/confirmation-error", ({ state, text }, { answer }) => {
  // These two statuses are read as a wrong token. Anything else, including a failure without an
  // answer, gets the general message.
  const isRefused = answer?.status === 422 || answer?.status === 400;
  // The mail's link has done its work and was opened once more.
  if (isRefused && state["current-account"]?.["confirmed-at"]) return undefined;
  const message = isRefused ? text("errors/wrong-token", "Wrong token.") : serviceFailure(text);
  const notice = { "notification-id": REFUSAL_NOTICE, kind: ":warn", "disappear-after": 10_000 } as const;
  return { dispatch: [event(":notifications/show", { ...notice, message })] };
});

/**
 * Accepting repeats the confirmation with the same token, this time with leave to switch accounts.
 * Declining sends no event from here, so the present account stays signed in.
 */
const switchPrompt = (text: Text, email: string, token: string): AppEvent =>
  event(":ui.prompt/open", {
    message: text("session/link-of-other-account", "Leave your account?"),
    info: text(
      "session/link-of-other-account-info",
      "This link belongs to the new account of %1. Go on only if that is you: you will be signed in there.",
      [email],
    ),
    "ok-label": text("session/sign-in", "Sign in"),
    then: event(":welcome/reconfirm", { token, "switch?": true }),
  });

handle(":welcome/confirmed", ({ state, text }, confirmed) => {
  const { answer, token, "belongs-to": other, "confirmation-token": confirmation } = confirmed;
  // Has to come first: the link is another account's, so its token must not be stored for the one
  // that is signed in now.
  if (other) return { dispatch: [switchPrompt(text, other, confirmation)] };
  // Safe: the service puts the account at this path.
  const account = lookup(answer?.["state-updates"], [":current-account"]) as Account | undefined;
  // An answer without an account can't be built on, so it is reported as a failed confirmation.
  if (!account) return { dispatch: [notConfirmed(text)] };
  const welcome = topic(":welcome");
  // The token is kept in either case, since setting the password sends it again. With a session
  // token the writer is signed in and comes back to this topic; without one the browser already
  // has the session, and just the address and the stage need to change.
  return mergeEffects(
    {
      "apply-ops": [
        ...changeWelcome({ "confirmation-token": confirmation }),
        ...clearValues(":welcome/token"),
      ],
      dispatch: [event(":notifications/dismiss", { "notification-id": REFUSAL_NOTICE, "force?": true })],
    },
    token
      ? loginSuccessEffects(state, { account, token, topic: welcome })
      : {
          // The link stops working with the password, so a reload must not come back to it.
          "set-browser-path": { path: "/welcome", topic: welcome, "replace?": true },
          storage: { items: dict([["last-topic", welcome]]) },
          "dispatch-after": [event(":welcome/next-stage")],
        },
  );
});

// Without an account there is nothing to refresh, as when the writer confirmed in another browser,
// so the login page comes next.
handle(":welcome/already-confirmed", ({ state }) => ({
  dispatch: [
    state["current-account"]?.id
      ? event(":desk/refresh-current-account", { then: event(":welcome/confirmation-checked") })
      : event(":transition", { topic: topic(":login") }),
  ],
}));

// Runs after the refresh, so the date it looks at is the service's latest word and not what this
// tab knew before.
handle(":welcome/confirmation-checked", ({ state, text }) => ({
  "dispatch-after": [
    state["current-account"]?.["confirmed-at"] ? event(":welcome/next-stage") : notConfirmed(text),
  ],
}));

handle(":welcome/set-name-and-password", ({ state, text }) => {
  // A second submit during the request would send the same edit twice.
  if (getIn(state, [":edit", ":mutations", ":accounts/edit", ":pending?"])) return;
  // A field the writer never touched gives the account's name, one that was emptied gives "" and
  // so an error. A name of spaces alone is trimmed to "" too.
  const name = typed(uiSetting(state, ":welcome/name") ?? state["current-account"]?.name).trim();
  // Not trimmed, unlike the name: spaces are part of a password and count towards its length.
  const password = typed(uiSetting(state, ":welcome/password"));
  // The page tells the errors apart by their number, so there must be at most one for the name and
  // one for the password. A blank name with the password "abc" gives two, a filled-in name with
  // "abc" gives one.
  const errors = [
    ...(name ? [] : [text("session/name-required", "Name cannot be empty")]),
    ...(password.length < MIN_PASSWORD_LENGTH
      ? [text("session/min-password-length", "Password needs 6 characters minimum")]
      : []),
  ];
  if (errors.length > 0) {
    // Resetting the edited flag is what makes the page show the errors again after typing has
    // hidden them.
    return {
      dispatch: [
        event(":ui/set-value", { setting: ":welcome/edited?", value: false }),
        event(":ui/set-value", { setting: ":welcome/errors", value: errors }),
      ],
    };
  }
  return {
    mutate: [
      {
        action: action(":accounts/edit", {
          name,
          password,
          token: state.welcome?.["confirmation-token"] ?? null,
        }),
        then: event(":welcome/name-and-password-set"),
        "error-notice": {
          "default-message": text("errors/set-up-account-again", "Error setting up account, try again."),
        },
      },
    ],
  };
});

// The token has served its purpose and the password needn't stay in the state. From here the
// next-stage event goes by the account's own confirmation date. Showrunners are stored as
// professionals and skip the questions, as does anyone in the middle of another sign-in, who keeps
// no experience from this.
handle(":welcome/name-and-password-set", ({ state }) => ({
  "apply-ops": [...changeWelcome({ "confirmation-token": null }), ...clearValues(":welcome/password")],
  dispatch: fetchDesk(state),
  "dispatch-after": [
    state["current-account"]?.info?.["showrunner?"]
      ? event(":welcome/set-experience", { level: ":professional" })
      : state["auth-intent"]
        ? event(":welcome/finish")
        : event(":welcome/next-stage"),
  ],
}));

// Setting the experience stands in for the questionnaire: the level is saved and the onboarding
// finishes without asking more.
handle(":welcome/set-experience", (_, { level }) => ({
  "dispatch-after": [event(":settings/set", { p: [":experience"], v: level })],
  dispatch: [event(":welcome/finish")],
}));

handle(":welcome/answer", ({ state }, payload) => {
  const { welcome } = state;
  const { "setting-path": path, answers } = welcome?.["current-question"] ?? {};
  // Guards against a second answer while the first is being saved, which would be stored under a
  // question the writer has already answered.
  if (!path || welcome?.["saving?"] || welcome?.["finishing?"]) return;
  // What is asked in one's own words may stay without an answer, which is stored so that it isn't asked again.
  const isFree = answers?.length === 0;
  // The whole path is one key among the UI settings, just as the text field stored it. "  Reddit "
  // becomes "Reddit" and a blank field becomes "". For a question with buttons and no answer in
  // the payload the result is false, and the event is dropped.
  const answer =
    payload?.answer ?? (isFree && typed(getIn(state, [":edit", ":ui", ":settings", path])).trim());
  if (answer === false) return;
  // The choice is marked at once, before the service replies. If saving fails it stays marked, and
  // the same question can be answered again.
  return {
    "apply-ops": [
      ...changeWelcome({ "saving?": true }),
      setAt([":welcome", ":current-question", ":chosen"], payload?.answer ?? null),
    ],
    metrics: [["questionnaire", { "question-key": path.map(nameOf).join("-"), "answer-value": answer }]],
    "dispatch-after": [
      event(":settings/set", {
        p: path,
        v: answer,
        then: event(":welcome/answer-sent", {}),
        "on-error": event(":welcome/answer-sent", { "failed?": true }),
      }),
    ],
  };
});

// After a failure the stage isn't worked out anew, so the question stays where it is. After a
// success the saved answer makes the next-stage event pass over it.
handle(":welcome/answer-sent", ({ text }, { "failed?": hasFailed }) => ({
  "apply-ops": changeWelcome({ "saving?": false }),
  "dispatch-after": [hasFailed ? errorNotice(serviceFailure(text)) : event(":welcome/next-stage")],
}));

// Starts the questionnaire over. Null counts as unanswered, so overwriting the stored values is
// enough to bring the questions back.
handle(":welcome/reset", ({ state }) => {
  const answered = Object.keys(state["current-account"]?.settings?.onboarding ?? {});
  // The stored names have no leading colon but the paths need one: "ai-usage" becomes
  // [":onboarding", ":ai-usage"]. Flags kept beside the answers, such as "done?", are cleared
  // along with them.
  const paths = [[":experience"], ...answered.map((name) => [":onboarding", `:${name}`])];
  // The answers have to be cleared before the topic is entered again, since entering it picks the
  // next question from them.
  return {
    "dispatch-first": paths.map((p) => event(":settings/set", { p, v: null })),
    "dispatch-after": [event(":transition", { topic: topic(":welcome"), "force?": true })],
  };
});
