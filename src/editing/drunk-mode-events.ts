declare module "../core/events" {
  interface Events {
    /** Something was typed; "Enter" stands for a new paragraph. */
    ":drunk-mode/stroke": { readonly i: string };
  }
}

export {};
