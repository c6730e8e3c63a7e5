declare module "@client/core/loop/events" {
  interface Events {
    ":dev/inspect": null;
    ":dev/inspect-breadcrumbs": null;
    ":dev/download-state": null;
    ":dev/reload-app": { readonly "force?"?: boolean };
    ":dev/open-console": { readonly "force?"?: boolean };
    ":dev/reset-session": null;
  }
}

export {};
