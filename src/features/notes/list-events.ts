declare module "@client/core/loop/events" {
  interface Events {
    ":notes/show-list": { readonly "focus?"?: boolean; readonly "open?"?: boolean };
    ":notes/create": null;
    ":notes.list/open-selected": null;
    ":notes.list/reset-filter": null;
    ":notes.list/create-from-search-input": null;
  }
}

export {};
