declare module "../core/events" {
  interface Events {
    /** Opens an address of the web, or a path of the service. */
    ":open-link": {
      readonly href?: string;
      readonly url?: string;
      readonly "backend-path"?: string;
      readonly path?: string;
      readonly target?: string;
      readonly "same-window?"?: boolean;
    };
  }
}

export {};
