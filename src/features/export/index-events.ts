declare module "@client/core/loop/events" {
  interface Events {
    /** Works out the element kinds of the open document anew. */
    ":document/index": null;
  }
}

export {};
