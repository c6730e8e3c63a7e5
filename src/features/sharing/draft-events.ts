declare module "@client/core/loop/events" {
  interface Events {
    /** The collaborators of the open draft have been fetched anew. */
    ":share-modal/reload": null;
  }
}

export {};
