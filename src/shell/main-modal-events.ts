import type { Keyword } from "../data";

declare module "../core/events" {
  interface Events {
    ":main-modal/open": {
      /** Names what the modal shows. */
      readonly component: Keyword;
      readonly info?: unknown;
      /** A click beside the content closes it. */
      readonly "shadow?"?: boolean;
      readonly "shadow-color"?: string;
      readonly "shadow-event"?: AppEvent;
      readonly dispatch?: AppEvent;
    };
    /** From the shadow it closes only what may be closed that way. */
    ":main-modal/close": { readonly "shadow?"?: boolean };
  }
}
