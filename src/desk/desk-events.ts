declare module "../core/events" {
  interface Events {
    /** Fetches the desk's records; with `max-age` only when they are older than so many milliseconds. */
    ":desk/fetch": { readonly "force?"?: boolean; readonly "max-age"?: number };
  }
}

export {};
