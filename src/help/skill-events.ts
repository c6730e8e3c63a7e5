import type { Keyword } from "../data";

declare module "../core/events" {
  interface Events {
    /** The event that the running tour waited for has been handled. */
    ":skills/next-step": { readonly event?: AppEvent };
    ":skills/acquire": { readonly "skill-id": Keyword | readonly Keyword[] };
  }
}
