export {};

declare module "@client/core/loop/events" {
  interface Events {
    ":search/open": { readonly term?: string };
    ":search/close": null;
    ":search/next-result": { readonly "prev?"?: boolean; readonly "stay?"?: boolean };
    /** Shows the results of the next group only. */
    ":search/next-tab": { readonly "prev?"?: boolean };
    ":search/toggle-replace": null;
    ":search/replace-one": null;
    ":search/replace-all": null;
  }
}
