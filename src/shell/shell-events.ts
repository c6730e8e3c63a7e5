declare module "../core/events" {
  interface Events {
    /** Sends the client's state to the service, for the people who look after it. */
    ":dev/upload-state": { readonly "force?"?: boolean; readonly path?: string };
    ":support/toggle": null;
    /** Files are over the window; with `leave?` they have gone. */
    ":paragraphs/drag-over-file": { readonly "leave?"?: boolean };
    /** What the shell around the page knows about the system; a plain browser tells that there is none. */
    ":app/system-config": {
      readonly "app-store?"?: boolean;
      readonly "reset?"?: boolean;
      readonly "tablet?"?: boolean;
      readonly theme?: "night" | "day";
      readonly "os-info"?: object;
    };
    /** Half a minute after the start, when the writer no longer waits for anything. */
    ":after-init": null;
  }
}

export {};
