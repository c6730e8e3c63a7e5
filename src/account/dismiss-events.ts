declare module "../core/events" {
  interface Events {
    /** The message with this key is not shown to the account again. */
    ":account/dismiss": { readonly "dismiss-key": string };
  }
}

export {};
