import type { AppEvent } from "../core/events";

declare module "../core/events" {
  interface Events {
    /** Keeps what a visitor wanted to do until there is an account for it. */
    ":set-auth-intent": { readonly event: AppEvent };
    ":handle-auth-intent": null;
    /** Follows the start of the client with somebody signed in. */
    ":signed-in-start": null;
  }
}

declare module "../core/state" {
  interface State {
    readonly "auth-intent"?: AppEvent | null;
  }
}
