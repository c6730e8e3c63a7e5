declare module "@client/core/loop/events" {
  interface Events {
    ":notes/show-list": { readonly "focus?"?: boolean; readonly "open?"?: boolean };
    ":notes/create": {
      readonly id?: string;
      readonly title?: string;
      readonly "category-id"?: string | undefined;
      /** The card that it belongs to. */
      readonly "card-id"?: string;
      readonly focus?: ":title" | ":content";
      readonly "no-select?"?: boolean;
    };
    ":notes.list/open-selected": null;
    ":notes.list/reset-filter": null;
    ":notes.list/create-from-search-input": null;
  }
}

export {};
