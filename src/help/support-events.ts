export {};

declare module "../core/events" {
  interface Events {
    ":sidebar/toggle-support": null;
    ":support/open": null;
    ":desk/activate-support": null;
    ":desk/show-release-notes": null;
  }
}
