declare module "../core/events" {
  interface Events {
    /** Asks for what a new script needs. */
    ":scripts.new/open": null;
    /** Makes a script and opens it; with a `level` it starts with a text for a beginner. */
    ":scripts.new/create": { readonly level?: ":first-script" | ":dabbled" };
  }
}

export {};
