import { type AppEvent, event, handle } from "@client/core/loop/events";
import { type Topic, topic } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import { dict } from "@model/data";

declare module "@client/core/loop/events" {
  interface Events {
    /** Keeps what a visitor wanted to do until there is an account for it. */
    ":set-auth-intent": { readonly event: AppEvent };
    ":handle-auth-intent": null;
    ":request-login-then-event": { readonly event: AppEvent };
    ":request-signup-then-event": { readonly event: AppEvent };
  }
}

declare module "@client/core/state/state" {
  interface State {
    readonly "auth-intent"?: AppEvent | null;
  }
}

// Stored as well: the way to an account may lead through a mail and another tab.
export const keepIntent = (intent: AppEvent | null) => ({
  "apply-ops": [setAt([":auth-intent"], intent)],
  storage: { items: dict([["auth-intent", intent]]) },
});

handle(":set-auth-intent", (_, payload) => keepIntent(payload.event));

const askFor = (screen: Topic, intent: AppEvent) => ({
  ...keepIntent(intent),
  dispatch: [event(":transition", { topic: screen })],
});

handle(":request-login-then-event", (_, payload) => askFor(topic(":login"), payload.event));
handle(":request-signup-then-event", (_, payload) => askFor(topic(":signup"), payload.event));

handle(":handle-auth-intent", ({ state }) => {
  const intent = state["auth-intent"];
  return intent ? { ...keepIntent(null), dispatch: [intent] } : undefined;
});
