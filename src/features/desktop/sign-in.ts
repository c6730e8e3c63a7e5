// The desktop application signs in through the system's browser, which hands the login back with a link.

import { sendToHost } from "@client/core/channels/host";
import { effect } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { receivedTopic, type Topic } from "@client/core/routes/topics";
import { pageInputs } from "@client/core/start/page-inputs";
import type { UrlTarget } from "@client/core/state/initial-state";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { equal, getIn, isKeyword, isRecord } from "@model/data";
import { displayModeForHost } from "./environment";

declare module "@client/core/loop/events" {
  interface Events {
    /** The browser has had its time, and the writer may want to try again. */
    ":app/auth-waited": null;
    /** Nobody has come back from the browser; a link that comes now may be anybody's. */
    ":app/auth-given-up": null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** The login for addresses of the service that the application opens by itself; null takes it away. */
    readonly "auth-cookie"?: { readonly token: string | null };
  }
}

declare module "@client/core/state/state" {
  interface State {
    /** This window has sent the writer to the browser, so the link that comes back is wanted. */
    readonly "signin-expected?"?: boolean;
  }
}

const WAITING_MS = 20_000;
/** Enough to sign up and to confirm the address. */
const GIVEN_UP_MS = 30 * 60_000;

handle(":app/open-auth", (_, how) => ({
  "apply-ops": [setAt([":signin-requested?"], true)],
  "open-link": { "backend-path": how?.["signup?"] ? "/signup?app=1" : "/login?app=1", target: "_blank" },
  dispatch: [event(":app/expect-signin"), { event: event(":app/auth-waited"), "delay-ms": WAITING_MS }],
}));

handle(":app/expect-signin", () => ({
  "apply-ops": [setAt([":signin-expected?"], true)],
  dispatch: [{ event: event(":app/auth-given-up"), "delay-ms": GIVEN_UP_MS }],
}));

handle(":app/auth-given-up", () => ({ "apply-ops": [setAt([":signin-expected?"], false)] }));

handle(":app/auth-waited", () => ({ "apply-ops": [setAt([":signin-requested?"], false)] }));

handle(":app/request-signin", (_, request) => ({ "host/events": [[":app/request-signin", request]] }));

effect("auth-cookie", ({ token }, { platform: { window } }) => {
  const url = pageInputs(window).url("/");
  sendToHost(
    window,
    token === null
      ? [":cookies/remove-auth-token", { url }]
      : [":cookies/set-auth-token", { url, "auth-token": token }],
  );
});

handle(":app/set-auth-token", ({ state }) => {
  const token = state["auth-token"];
  return token ? { "auth-cookie": { token }, "host/events": [displayModeForHost(state)] } : undefined;
});

handle(":app/remove-auth-token", () => ({ "auth-cookie": { token: null } }));

const topicIn = (value: unknown): Topic | undefined =>
  Array.isArray(value) && isKeyword(value[0]) ? receivedTopic(value[0], ...value.slice(1)) : undefined;

/** The topic that a path such as "drafts/42" names. */
function topicOfPath(path: string | null): Topic | undefined {
  const [kind, id] = (path ?? "").split("/");
  if (kind === "drafts" && id) return receivedTopic(":drafts", id);
  return kind === "desk" ? receivedTopic(":desk") : undefined;
}

/** With the place in the draft as an address has it, since another window may be the one that goes there. */
function enter({ topic: open }: State, topic: Topic, view: unknown): AppEvent {
  const places = Object.entries(isRecord(view) ? view : {}).flatMap(([name, place]) =>
    typeof place === "string" ? [[name, place === ":footnote" ? "footnote" : place]] : [],
  );
  if (places.length === 0) return event(":transition", { topic });
  const query = `?${new URLSearchParams(places)}`;
  return event(":transition", { topic, "url-query": query, "app-ok?": equal(topic, open) });
}

handle(":app/deeplink", ({ state }, { path, params }) => {
  const target = topicIn(getIn(params, [":to-topic"])) ?? topicOfPath(path);
  const view = getIn(params, [":view-state"]);
  // Whoever is signed in stays so: any web page can hold a link with somebody else's token.
  if (state["current-account"]?.id) return { dispatch: target ? [enter(state, target, view)] : [] };
  const token = getIn(params, [":token"]);
  if (typeof token !== "string") return;
  const login = {
    token,
    ...(target && { "next-topic": target }),
    // Safe: the fields are read one by one, and each may be anything.
    ...(isRecord(view) && { "pending-view": view as UrlTarget }),
  };
  return state["signin-expected?"]
    ? { "apply-ops": [setAt([":signin-expected?"], false)], dispatch: [event(":login/submit", login)] }
    : { dispatch: [event(":login/ask-link", login)] };
});
