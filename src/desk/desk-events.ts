declare module "../core/events" {
  interface Events {
    ":desk/add-draft-to-history": { readonly "draft-id": string };
    /** The message with this key is not shown on this device again. */
    ":desk/dismiss": { readonly item: string };
    /** Fetches the desk's records; with `max-age` only when they are older than so many milliseconds. */
    ":desk/fetch": { readonly "force?"?: boolean; readonly "max-age"?: number };
  }
}

export {};
