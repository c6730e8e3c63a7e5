declare module "@client/core/loop/events" {
  interface Events {
    /** Something was typed; "Enter" stands for a new paragraph. */
    ":drunk-mode/stroke": { readonly i: string };
    ":drunk-mode/exit": { readonly "open-merge?"?: boolean };
    /** A key was pressed that would have taken something back. */
    ":drunk-mode/intercepted": { readonly reason?: ":deleted" | ":moved" };
    ":drunk-mode/start": null;
  }
}

export {};
