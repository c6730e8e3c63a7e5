import type { HttpRequest } from "../core/backend-request";

declare module "../core/events" {
  interface Events {
    /** Fetches a new CSRF token, then sends `redo` again and dispatches `then`. */
    ":login/hello": {
      readonly redo?: HttpRequest;
      readonly "on-error"?: AppEvent;
      readonly then?: AppEvent;
      /** The token that the refused request carried. */
      readonly "csrf-token"?: string | null;
    };
    ":logout": { readonly "prompt?"?: boolean; readonly "force?"?: boolean };
  }
}
