declare module "@client/core/loop/events" {
  interface Events {
    ":format-check/enable": null;
    ":translation-mode/toggle": { readonly "close?"?: boolean; readonly "keep-sidebar?"?: boolean };
  }
}

export {};
