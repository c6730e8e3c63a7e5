declare module "../core/events" {
  interface Events {
    ":comments/open": { readonly "comment-id": string };
    ":comments/add": { readonly "from-selection?"?: boolean };
  }
}

export {};
