export {};

declare module "../core/events" {
  interface Events {
    ":support/open": null;
    ":desk/activate-support": null;
    ":desk/show-release-notes": null;
    ":support/toggle": null;
  }
}
