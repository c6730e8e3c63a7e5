/*
 * Declares, in types alone, the event `:videos/open` and the effect `vimeo-overlay`, whose value
 * is a `Video` that needs only its `video-id`.
 */
import type { Keyword } from "@model/data";

export type Video = { readonly "video-id": string; readonly title?: string; readonly "direct-url"?: string };

declare module "@client/core/loop/events" {
  interface Events {
    ":videos/open": { readonly id: Keyword; readonly "confirm-close?"?: boolean };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Plays the video above the page. */
    readonly "vimeo-overlay"?: Video;
  }
}
