/**
 * Adds the footnote events and their payloads to the shared `Events`.
 */
declare module "../core/events" {
  interface Events {
    ":footnotes/request": null;
    ":footnotes/insert": { readonly "from-command?"?: boolean };
  }
}

/**
 * Keeps this a module, so that the block above extends the existing declaration.
 */
export {};
