declare module "../core/events" {
  interface Events {
    /** Forgets paragraphs that were cut and not pasted yet. */
    ":clipboard/reset-cut": null;
  }
}

export {};
