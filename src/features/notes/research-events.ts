declare module "@client/core/loop/events" {
  interface Events {
    /** Without a question it takes what is typed in the palette. */
    ":research/quick-start": { readonly question?: string };
    ":research/prepare": { readonly then: AppEvent };
    ":research/delve-deeper": { readonly "open?"?: boolean };
    ":research/continue-note": null;
  }
}

export {};
