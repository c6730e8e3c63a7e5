import type { Keyword } from "@model/data";

declare module "@client/core/loop/events" {
  interface Events {
    /** The event that the running tour waited for has been handled. */
    ":skills/next-step": { readonly event?: AppEvent };
    ":skills/acquire": { readonly "skill-id": Keyword | readonly Keyword[] };
  }
}
