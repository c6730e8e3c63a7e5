declare module "../core/events" {
  interface Events {
    ":focus/unset": null;
    /** Goes to where the writer last was in this draft. */
    ":focus/scroll-to-remembered": {
      readonly "conservative?"?: boolean;
      readonly behavior?: ScrollBehavior;
    };
    ":outline/show-board": { readonly layout?: ":treatment" | null };
    ":outline/hide-board": null;
  }
}

export {};
