import { type AppEvent, handle } from "../core/events";
import { dict } from "../data";

declare module "../core/events" {
  interface Events {
    /** Keeps what a visitor wanted to do until there is an account for it. */
    ":set-auth-intent": { readonly event: AppEvent };
    ":handle-auth-intent": null;
  }
}

declare module "../core/state" {
  interface State {
    readonly "auth-intent"?: AppEvent | null;
  }
}

// Stored as well: the way to an account may lead through a mail and another tab.
const keep = (intent: AppEvent | null) => ({
  "apply-ops": [{ p: [":auth-intent"], set: intent }],
  storage: { items: dict([["auth-intent", intent]]) },
});

handle(":set-auth-intent", (_, payload) => keep(payload.event));

handle(":handle-auth-intent", ({ state }) => {
  const intent = state["auth-intent"];
  return intent ? { ...keep(null), dispatch: [intent] } : undefined;
});
