export {};

declare module "../core/events" {
  interface Events {
    ":sidebar/toggle-support": null;
  }
}
