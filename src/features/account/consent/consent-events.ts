/*
 * Carries the writer's answer to another website's request for access. Entering the topic without
 * an account leads to the login first, with the full request kept as the address to continue at.
 * Allowing obtains a login token through a mutation, declining needs none, and both end in
 * `:oauth-idp/answered`, where the token alone decides between approval and refusal. Approval
 * leaves by a posted form, refusal by a link in the same window.
 */
import { currentCsrfToken } from "@client/core/channels/csrf-token";
import { type Effects, effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { onTopic, type Topic, topic } from "@client/core/routes/topics";
import { pageInputs } from "@client/core/start/page-inputs";
import { setAt } from "@client/core/state/set-at";
import { entries } from "@model/data";
import { failureNotice } from "../profile/account-changes";

declare module "@client/core/loop/events" {
  interface Events {
    ":oauth-idp/allow": null;
    ":oauth-idp/decline": null;
    /** The window is about to leave for the other website. With a login token the answer is yes. */
    ":oauth-idp/answered": { readonly token?: string };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "post-consent"?: { readonly path: string; readonly token: string };
  }
}

export const answeredFlag = ":oauth-idp/answered?";

/** The path with the request's parameters, each as it came. */
function withRequest(path: string, current: Topic | undefined): string {
  // On another topic the parameters are dropped and the path ends in a bare question mark. With
  // `client_id` "a b", the approval path becomes `/oauth/approve?client_id=a+b`.
  const params = current?.[0] === ":oauth-idp/authorize" ? Array.from(entries(current[1])) : [];
  return `${path}?${new URLSearchParams(params.map(([name, value]) => [name, value]))}`;
}

onTopic(":oauth-idp/authorize", {
  transition(state, entered): Effects {
    // An empty result lets the signed-in writer stay on the screen.
    if (state["current-account"]?.id) return {};
    return {
      "apply-ops": [setAt([":continue-at"], withRequest("/oauth/authorize", entered))],
      dispatch: [event(":transition", { topic: topic(":login") })],
    };
  },
});

handle(":oauth-idp/allow", ({ text }) => ({
  mutate: [
    {
      action: action(":account/login-token"),
      then: event(":oauth-idp/answered", {}),
      "error-notice": failureNotice(text),
    },
  ],
}));

handle(":oauth-idp/decline", () => ({ dispatch: [event(":oauth-idp/answered", {})] }));

// A missing or empty token counts as a refusal, so nothing is approved by accident.
handle(":oauth-idp/answered", ({ state }, { token }): Effects => {
  // Both answers raise the flag that disables the buttons.
  const answered = { dispatch: [event(":ui/toggle-on", { flag: answeredFlag })] };
  return token
    ? { ...answered, "post-consent": { path: withRequest("/oauth/approve", state.topic), token } }
    : {
        ...answered,
        "open-link": { "backend-path": withRequest("/oauth/refuse", state.topic), "same-window?": true },
      };
});

// A form, since the browser itself has to follow the answer to the other website.
effect("post-consent", ({ path, token }, system) => {
  const { window } = system.platform;
  const { document } = window;
  const form = Object.assign(document.createElement("form"), {
    method: "post",
    action: pageInputs(window).url(path),
  });
  const fields = { "__anti-forgery-token": currentCsrfToken(system) ?? "", "login-token": token };
  for (const [name, value] of Object.entries(fields))
    form.append(Object.assign(document.createElement("input"), { type: "hidden", name, value }));
  // Browsers don't submit a form that is outside the document, so it has to be attached first.
  document.body.append(form);
  form.submit();
});
