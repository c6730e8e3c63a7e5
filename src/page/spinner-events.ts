declare module "../core/events" {
  interface Events {
    /** Shows that something takes a while, with messages that follow each other. */
    ":spinner/start": {
      readonly title?: string;
      readonly messages?: readonly string[];
      readonly "loop?"?: boolean;
      readonly "modal?"?: boolean;
    };
    ":spinner/stop": null;
  }
}

export {};
