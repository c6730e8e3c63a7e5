declare module "../core/events" {
  interface Events {
    /** Whether the tools beside the paragraph under the pointer are unfolded. */
    ":focus/expand-hover": boolean;
  }
}

export {};
