declare module "../core/events" {
  interface Events {
    /** Sends the client's state to the service, for the people who look after it. */
    ":dev/upload-state": { readonly "force?"?: boolean; readonly path?: string };
    ":sidebar/close": null;
  }
}

export {};
