/**
 * Adds support events without payload to the shared event map.
 */
export {};

declare module "@client/core/loop/events" {
  interface Events {
    ":support/open": null;
    ":desk/activate-support": null;
    ":desk/show-release-notes": null;
    ":support/toggle": null;
  }
}
