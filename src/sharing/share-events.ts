declare module "../core/events" {
  interface Events {
    /** For the project when one is named, else for the open draft. Without `open?` or `close?` it flips. */
    ":share-modal/toggle": {
      readonly "project-id"?: string | undefined;
      readonly "open?"?: boolean;
      readonly "close?"?: boolean;
    };
    /** By its token, or by its id when it was sent to this account. Its status key has the same. */
    ":invitations/accept": { readonly token: string } | { readonly id: string };
  }
}

export {};
