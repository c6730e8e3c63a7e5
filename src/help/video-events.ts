import type { Keyword } from "../data";

export type Video = { readonly "video-id": string; readonly title?: string; readonly "direct-url"?: string };

declare module "../core/events" {
  interface Events {
    ":videos/open": { readonly id: Keyword; readonly "confirm-close?"?: boolean };
  }
}

declare module "../core/effects" {
  interface Effects {
    /** Plays the video above the page. */
    readonly "vimeo-overlay"?: Video;
  }
}
