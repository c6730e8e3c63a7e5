// Ways into the system's browser and into the desktop app that take the login along, as a token for one use.

import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { urlWithQuery } from "@client/core/routes/addresses";
import type { Topic } from "@client/core/routes/topics";
import { isUiToggled, uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { signInLink } from "@model/account/sign-in-link";
import { getIn } from "@model/data";
import { serviceFacts } from "@model/product/service-facts";

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":account/login-token": () => { readonly token: string };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Follows the action that makes the token. */
    ":open-browser-with-token": {
      readonly token?: string;
      readonly path?: string;
      /**
       * Where to go on after the login. It travels in the address as `continue_at`.
       */
      readonly "continue-at"?: string;
      readonly "once?"?: boolean;
      readonly "same-window?"?: boolean;
      /**
       * Dispatched along with opening the link, so not at all when the token is missing.
       */
      readonly "follow-up"?: readonly AppEvent[];
    };
    ":open-path-in-browser": {
      readonly path: string;
      readonly "once?"?: boolean;
      readonly "same-window?"?: boolean;
    };
    /** One of our apps has opened this page and waits for its login. */
    ":hand-over-to-app": null;
    ":open-feature-requests": null;
    ":open-forum": { readonly "forum-url": string; readonly "age-confirmed?"?: boolean };
    /** Fetches a token first when it has none. */
    ":open-app-with-token": {
      readonly token?: string;
      readonly "to-topic"?: Topic | undefined;
      readonly "current-topic?"?: boolean;
    };
  }
}

/**
 * Asks for a token and has `then` follow. Callers build that event without a token, and the
 * handlers below look for one in its payload, so the answer has to be merged into it on the way.
 */
const withToken = (then: AppEvent): Effects => ({
  mutate: [{ action: action(":account/login-token"), then }],
});

handle(":open-browser-with-token", (_, payload) => {
  const { token, path = "/oauth/complete", "continue-at": next } = payload;
  // Unlike `:open-app-with-token`, this doesn't fetch a token when it has none.
  // `:open-path-in-browser` is the way to start without one.
  if (!token) return;
  // Options that are off add no parameter. Token `t` with a `continue-at` of `f` and no path leads
  // to `/oauth/complete` with `login-token` as `t` and `continue_at` as `f`.
  const address = urlWithQuery(path, [
    ["login-token", token],
    ...(next ? [["continue_at", next] as const] : []),
    ...(payload["once?"] ? [["once", true] as const] : []),
  ]);
  return {
    "open-link": { "backend-path": address, "same-window?": payload["same-window?"] },
    dispatch: payload["follow-up"] ?? [],
  };
});

handle(":open-path-in-browser", (_, where) => withToken(event(":open-browser-with-token", where)));

// Goes through both events above: the first gets the token, and the second loads `/auth/open-app`
// with it in this same window.
handle(":hand-over-to-app", () => ({
  dispatch: [event(":open-path-in-browser", { path: "/auth/open-app", "same-window?": true })],
}));

// The contact form needs no login elsewhere, so no token is made for it.
handle(":open-feature-requests", ({ state, text }) =>
  serviceFacts(state["extra-data"])["feature-requests?"]
    ? withToken(event(":open-browser-with-token", { path: "/feature_requests" }))
    : {
        dispatch: [event(":support/contact", { title: text("support/request-feature", "Feature request") })],
      },
);

// May run twice. Without a confirmation it only opens the prompt, whose `then` is this same event
// with `age-confirmed?` set. That second run opens the forum and stores the answer, and later
// calls find it in the settings and write nothing.
handle(":open-forum", ({ state, text }, payload) => {
  const isConfirmedNow = payload["age-confirmed?"];
  if (isConfirmedNow || getIn(state, [":current-account", ":settings", ":age-confirmed?"])) {
    return {
      ...withToken(event(":open-browser-with-token", { "continue-at": payload["forum-url"] })),
      "dispatch-after": isConfirmedNow
        ? [event(":settings/toggle", { path: [":age-confirmed?"], "on?": true })]
        : [],
    };
  }
  const prompt = event(":ui.prompt/open", {
    message: text("forum/age-question", "Are you 13 years or older?"),
    info: text(
      "forum/age-info",
      "You must be 13 or older to proceed. Please confirm that you are or  hit cancel.",
    ),
    "ok-label": text("forum/age-confirm", "I confirm that I am 13 or older"),
    then: event(":open-forum", { ...payload, "age-confirmed?": true }),
  });
  return { "dispatch-after": [prompt] };
});

/**
 * A comment id of null becomes undefined here, and the board layout counts only while the board is
 * switched on.
 */
const viewState = (state: State) => ({
  "comment-id": state.edit?.comments?.["open-comment-id"] ?? undefined,
  "note-id": uiSetting(state, ":notes/selected"),
  view: isUiToggled(state, ":outline/board?") ? uiSetting(state, ":board-layout") : undefined,
});

/** Whether the service offers an installer for this system. Elsewhere its page says what else there is. */
const hasBuildFor = (state: State): boolean =>
  Boolean(serviceFacts(state["extra-data"])["download?"]) &&
  [":mac", ":win"].includes(state["env-info"]?.platform ?? "");

handle(":open-app-with-token", ({ state, text }, payload) => {
  const { token, "to-topic": given, "current-topic?": isCurrent } = payload ?? {};
  const target = given ?? (isCurrent ? state.topic : undefined);
  // The target is settled before the token is asked for, and `current-topic?` isn't passed on.
  // Somebody who moves to another topic while the token is on its way still gets the one they
  // asked from.
  if (!token) return withToken(event(":open-app-with-token", { "to-topic": target }));
  const link = { token, "to-topic": target, "view-state": viewState(state) };
  // Comes up whether or not the app has opened, since nothing here finds that out. On `:mac` or
  // `:win`, if the service has a download, the button leads to `:welcome/offer-app`, and otherwise
  // to the download page.
  const prompt = event(":ui.prompt/open", {
    message: text("download/opened-app", "We opened the app"),
    info: text(
      "download/opened-app-info",
      "Please check for blocked popup warnings and allow popups if required. If it did not appear, please download and install it first.",
    ),
    buttons: [
      {
        label: text("download/download", "Download"),
        event: hasBuildFor(state) ? event(":welcome/offer-app") : event(":open-link", { path: "/download" }),
        "primary-button?": true,
      },
    ],
  });
  return {
    // The page stays, since the address is the app's; a new window, long after the click, would be blocked.
    "open-url": {
      href: signInLink(link),
      "same-window?": true,
    },
    dispatch: [prompt],
  };
});
