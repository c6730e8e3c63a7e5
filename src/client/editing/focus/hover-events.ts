declare module "@client/core/loop/events" {
  interface Events {
    /** Whether the tools beside the paragraph under the pointer are unfolded; without an answer they change over. */
    ":focus/expand-hover": boolean | undefined;
  }
}

export {};
