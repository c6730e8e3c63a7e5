import { event } from "@client/core/loop/events";
import { onTopic, topic } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { serviceFacts } from "@model/product/service-facts";
import { forgetCredentials } from "./sign-in/login";

/** Reloaded, the page still has to know that an app waits for the login. */
const pathFor = (state: State, path: string): string =>
  serviceFacts(state["extra-data"])["from-app?"] ? `${path}?app=1` : path;

// Reloading the page leads back to the same screen; a password is reset from the login.
onTopic(":login", {
  transition: (state) => ({ "set-browser-path": { path: pathFor(state, "/login"), topic: topic(":login") } }),
  exit: (_, entered) =>
    entered[0] === ":login"
      ? undefined
      : { "apply-ops": [...forgetCredentials, setAt([":login-form", ":error"], null)] },
});
onTopic(":signup", {
  transition: (state, entered) => ({
    "set-browser-path": { path: pathFor(state, "/signup"), topic: entered },
  }),
});
onTopic(":invites", {
  transition: (_, entered) => ({ "set-browser-path": { path: `/invites/${entered[1]}`, topic: entered } }),
});
onTopic(":password-reset", {
  transition: () => ({
    "apply-ops": [setAt([":password-reset"], {})],
    "set-browser-path": { path: "/login", topic: topic(":password-reset") },
  }),
});
onTopic(":session/oauth", {
  transition(state) {
    const token = state.session?.["login-token"];
    const isOwn = token && state.session?.["own-login-token?"];
    return {
      "apply-ops": [setAt([":session", ":login-token"], null)],
      // The token must not stay in the browser's history.
      "set-browser-path": { path: "/login", topic: topic(":login"), "replace?": true },
      dispatch: isOwn
        ? [event(":login/submit", { token })]
        : [
            event(":transition", { topic: topic(":login") }),
            ...(token ? [event(":login/ask-link", { token })] : []),
          ],
    };
  },
});
