import { type HttpFailure, isUnanswered } from "@client/core/channels/backend-request";
import { type Effects, effect } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { type Topic, topic } from "@client/core/routes/topics";
import { isChannelConnected, isOutboxEmpty, isWipPersisted } from "@client/core/state/accessors";
import { type Account, isGuest } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { DatabaseResult } from "@client/core/storage/database-commands";
import { OPEN_SESSION } from "@client/core/storage/local-storage";
import type { Text } from "@client/core/views/translation";
import { listenOnPage } from "@client/core/window/page-listeners";
import { dict, encode, keywordOf } from "@model/data";
import type { PathOperation } from "@model/operations/types";

export type StoredWork = DatabaseResult<":db/read-all-wips">;

type Logout = {
  readonly "prompt?"?: boolean;
  /** By itself: the session has ended, whether the writer wants that or not. */
  readonly "force?"?: boolean;
  /** The service doesn't know the login. It may have gone with all since the last backup. */
  readonly "unknown?"?: boolean;
  /** The writer has given up what isn't synced. */
  readonly "discard?"?: boolean;
  /** Where an ended login leads instead of the sign-in screen. */
  readonly next?: AppEvent;
};

declare module "@client/core/loop/events" {
  interface Events {
    ":logout": Logout;
    /** The session has ended, and the last field has handed over what was typed. */
    ":logout/ended": Pick<Logout, "next" | "unknown?">;
    /** Without `data` the browser database couldn't be read. */
    ":logout/wips-loaded": Logout & { readonly data?: StoredWork };
    /** Unless the writer has given it up, unsent work stays: another tab may have stored it a moment ago. */
    ":logout/complete": Pick<Logout, "discard?" | "next">;
    ":logout/rescue-work": { readonly account: Account | null; readonly data?: StoredWork };
    ":logout/forget-records": null;
    /** Tells the service that the login is over; without an answer it hears of it with the next connection. */
    ":logout/end-session": { readonly token: string };
    ":logout/end-unanswered": { readonly token: string; readonly reply?: HttpFailure };
    ":logout/end-open-session": null;
  }
}

declare module "@client/core/state/state" {
  interface Session {
    readonly "logging-out?"?: boolean;
    /** Where the account was when the service ended its login. */
    readonly "left-at"?: {
      readonly "account-id": string;
      readonly topic: Topic;
      /** What that account, and nobody else, had come for. */
      readonly "auth-intent"?: AppEvent | null;
    } | null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "forget-login"?: { readonly token: string | null | undefined };
    readonly "open-session/end"?: true;
  }
}

effect("forget-login", ({ token }, system) => {
  const storage = system[":editor.system/storage"];
  // Another tab may have signed in anew since this one did.
  if ((storage.read("auth-token") ?? token) === token) storage.clearAll();
  storage.use(":local");
  system[":editor.system/!breadcrumbs"].clear();
});

// The service ends the login of the other tabs, too, but can't tell them without a line.
listenOnPage(({ dispatch, ":app-state": state, platform: { window } }) => {
  window.addEventListener("storage", ({ key, oldValue, newValue, storageArea }) => {
    const token = state.value["auth-token"];
    if (key !== "auth-token" || newValue !== null || storageArea !== window.localStorage || !token) return;
    if (oldValue === encode(token)) dispatch(event(":logout", { "force?": true }));
  });
});

export const readWork = (account: Account | null, then: AppEvent): Effects => ({
  db: [{ event: [":db/read-all-wips", { "account-id": account?.id }], then, "on-error": then }],
});

export const hasWork = (data: StoredWork | undefined): boolean => Boolean(data?.wips?.length);

const upload = (data: StoredWork | undefined, account: Account | null | undefined) =>
  ({
    method: ":post",
    uri: "/wips",
    "gives-up?": true,
    params: { ...data, account: account?.id ?? null },
  }) as const;

/** Asks before a step that gives up what the service doesn't have yet. */
export const unsyncedPrompt = (text: Text, then: AppEvent): AppEvent =>
  event(":ui.prompt/open", {
    message: text(
      "session/unsynced-changes",
      "You have unsynced changes. Please sync them and try again. Forcing the logout may lose unsynced data.",
    ),
    "required-toggle": {
      label: text("session/force-logout-toggle", "Force logout – discard my data"),
      "toggle-key": ":logout/discard?",
    },
    "ok-label": text("session/force-logout", "Force logout"),
    then,
  });

/** Whoever is thrown out in the middle of their work is told so, and finds back to it. */
function endedOps(state: State, account: Account | null): readonly PathOperation[] {
  const { topic: left, "auth-intent": intent = null } = state;
  return account && left && !isGuest(account)
    ? [setAt([":session", ":left-at"], { "account-id": account.id, topic: left, "auth-intent": intent })]
    : [];
}

const storeWork = (state: State): readonly AppEvent[] => {
  const isUnstored = state.topic && !isOutboxEmpty(state) && !isWipPersisted(state);
  return [
    event(":sync/store-rescued-work"),
    ...(isUnstored ? [event(":db.wip/init", { topic: state.topic, context: "logout" })] : []),
  ];
};

handle(":logout", ({ state }, logout = {}) => {
  const account = state["current-account"] ?? null;
  // Nobody is signed in. Stored work belongs to another tab, or to a writer who is about to sign in again.
  if (!account?.id && !state["auth-token"]) return { "db/clear": { "cache-only?": true } };
  if (state.session?.["logging-out?"]) return;
  // What follows from leaving the field still needs the account, to wait for its next login.
  if (logout["force?"] && !logout["discard?"])
    return {
      "leave-field": true,
      dispatch: [
        {
          event: event(":logout/ended", { next: logout.next, "unknown?": logout["unknown?"] }),
          "delay-ms": 0,
        },
      ],
    };
  return {
    "dispatch-first": storeWork(state),
    ...readWork(account, event(":logout/wips-loaded", logout)),
  };
});

handle(":logout/ended", ({ state }, { next, "unknown?": isUnknown }) => {
  const account = state["current-account"] ?? null;
  if (!account?.id && !state["auth-token"]) return; // told twice
  return {
    "apply-ops": endedOps(state, account),
    "drop-typing": true,
    "dispatch-first": [
      ...(isUnknown ? [event(":sync/keep-text")] : []),
      ...storeWork(state),
      event(":logout/complete", { next }),
    ],
    ...readWork(account, event(":logout/rescue-work", { account })),
  };
});

handle(":logout/wips-loaded", ({ state, text }, { data, "force?": isForced, "prompt?": asks }) => {
  const complete = event(":logout/complete", { "discard?": Boolean(isForced) });
  if (isForced && hasWork(data)) {
    return {
      "apply-ops": [setAt([":session", ":logging-out?"], true)],
      http: { ...upload(data, state["current-account"]), then: complete, "on-error": complete },
    };
  }
  if (!isForced && (hasWork(data) || !isOutboxEmpty(state))) {
    return { dispatch: [unsyncedPrompt(text, event(":logout", { "force?": true, "discard?": true }))] };
  }
  const question = { message: text("ui/are-you-sure", "Are you sure?"), then: complete };
  return { dispatch: [asks ? event(":ui.prompt/open", question) : complete] };
});

// Nobody gave this work up, so it stays in the browser for its writer's next login. They may never come back
// to this device: support gets a copy.
handle(":logout/rescue-work", (_, { account, data }) =>
  hasWork(data) ? { http: upload(data, account) } : undefined,
);

handle(":logout/complete", ({ state }, payload) => {
  const token = state["auth-token"];
  return {
    // The screen is left first: a draft stores its last edits on the way out.
    "dispatch-first": [event(":transition", { topic: topic(":login"), "force?": true })],
    "apply-ops": [
      setAt([":auth-token"], null),
      setAt([":current-account"], null),
      setAt([":auth-intent"], null),
      setAt([":session", ":logging-out?"], false),
    ],
    connect: { "auth-token": null },
    "forget-login": { token },
    "db/clear": {
      "cache-only?": !payload?.["discard?"],
      "account-id": state["current-account"]?.id,
    },
    dispatch: [
      ...(token ? [event(":logout/end-session", { token })] : []),
      ...(state["env-info"]?.["desktop?"] ? [event(":app/remove-auth-token")] : []),
      // When the views that show them have gone.
      { event: event(":logout/forget-records"), "delay-ms": 0 },
      ...(payload?.next ? [{ event: payload.next, "delay-ms": 0 }] : []),
    ],
  };
});

handle(":logout/end-session", (_, { token }) => ({
  http: {
    method: ":post",
    uri: "/logout",
    "gives-up?": true,
    headers: { Authorization: `Bearer ${token}` },
    "on-error": event(":logout/end-unanswered", { token }),
  },
}));

handle(":logout/end-unanswered", (_, { token, reply }) =>
  isUnanswered(reply) ? { "local-storage": { items: dict([[OPEN_SESSION, token]]) } } : undefined,
);

handle(":logout/end-open-session", ({ state }) => ({
  "open-session/end": isChannelConnected(state) || undefined,
}));
afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":logout/end-open-session"));

effect("open-session/end", (_, system) => {
  const storage = system[":editor.system/storage"];
  const token = storage.readLocal(OPEN_SESSION);
  if (typeof token !== "string") return;
  storage.clearLocal(OPEN_SESSION);
  system.dispatch(event(":logout/end-session", { token }));
});

/** What belongs to the window and not to whoever was signed in. */
const lasting: ReadonlySet<string> = new Set([
  "app",
  "app-menu",
  "app-update",
  "csrf-token",
  "env-info",
  "extra-data",
  "login-form",
  "session",
  "source",
  "storage",
  "topic",
]);

handle(":logout/forget-records", ({ state }) => ({
  "reset-ops": [
    ...Object.keys(state)
      .filter((name) => !lasting.has(name))
      .map((name) => ({ p: [keywordOf(name)], set: null })),
    setAt([":env-info", ":storage"], null),
  ],
}));
