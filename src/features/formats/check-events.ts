declare module "@client/core/loop/events" {
  interface Events {
    ":format-check/next-issue": null;
    ":format-check/fix-from-shortcut": null;
  }
}

export {};
