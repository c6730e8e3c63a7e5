/*
 * Runs the one video overlay, whose whole state is a single value in the client's state. Opening
 * writes that value and leaves playing to an event for after the drawing, because the player is
 * looked up in the page by its id. Closing and ending both pass through `:videos/-close`, which
 * clears the value and records the video as watched; a failure clears it without that record.
 */
import { effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { windowDimensions } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Keyword, nameOf } from "@model/data";
import { helpPath } from "@model/help/articles";
import { hasVideo, videoPath } from "./files";

export type Video = { readonly "video-id": string; readonly title?: string; readonly "direct-url"?: string };

type OpenVideo = {
  readonly "open?": boolean;
  readonly id: Keyword;
  /** A path of the service. */
  readonly url: string;
  /** In pixels; the height follows from it. */
  readonly width: number;
  readonly "confirm-close?": boolean;
  /** What its end teaches. */
  readonly "skill-id"?: Keyword | undefined;
};

declare module "@client/core/state/state" {
  interface State {
    readonly "video-overlay"?: OpenVideo | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** With `confirm-close?` the video comes by itself, and closing it needs a second word. */
    ":videos/open": {
      readonly id: Keyword;
      readonly "confirm-close?"?: boolean;
      readonly "skill-id"?: Keyword;
    };
    ":videos/play": null;
    ":videos/pause": null;
    ":videos/close": null;
    ":videos/-close": { readonly "premature?"?: boolean; readonly "ended?"?: boolean };
    ":videos/ended": null;
    ":videos/failed": null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Plays a video above the page. */
    readonly "vimeo-overlay"?: Video;
    readonly "video-player"?: { readonly command: readonly [":play" | ":pause"] };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":videos/state": () => OpenVideo | null | undefined;
    ":videos/open?": () => boolean | undefined;
    ":videos/url": () => string | undefined;
  }
}

const overlay = [":video-overlay"] as const;

pathQueries({
  ":videos/state": overlay,
  ":videos/open?": [...overlay, ":open?"],
  ":videos/url": [...overlay, ":url"],
});

/** The element that plays; the overlay draws it, and the browser loads and ends the video with it. */
export const PLAYER_ID = "vimeo-player";

// The id arrives without a colon and gets one here, since events take keywords: `tour` becomes
// `:tour`.
effect("vimeo-overlay", ({ "video-id": id }, { dispatch }) =>
  dispatch(event(":videos/open", { id: `:${id}` })),
);

// The element exists only while the overlay is drawn, so a command that comes too late finds null
// and does nothing.
effect("video-player", ({ command: [command] }, { platform }) => {
  const player = platform.window.document.getElementById(PLAYER_ID) as HTMLVideoElement | null;
  if (command === ":pause") player?.pause();
  // A browser that lets no video start by itself leaves that to the player's own button.
  else player?.play().catch(() => player.pause());
});

/**
 * Sets the same flag that `introductionTo` reads, which keeps an introduction from coming a second
 * time.
 */
const watched = (id: Keyword) =>
  event(":settings/toggle", { path: [":videos", ":watched", id], "on?": true });

const ASPECT = 16 / 9;

handle(":videos/open", ({ state }, { id, "confirm-close?": comesByItself = false, "skill-id": skillId }) => {
  const name = nameOf(id);
  if (!hasVideo(state, name)) {
    // Whoever asked for the introduction to the assistant gets it to read.
    if (comesByItself || id !== ":ai") return;
    const article = event(":open-link", { "backend-path": helpPath("assistant"), target: "_blank" });
    // Reading counts as watching, so the flag is set although no video has opened.
    return { dispatch: [article, watched(id)] };
  }
  const [width, height] = windowDimensions(state) ?? [1024, 768];
  // The width is nine tenths of the largest 16:9 frame that fits the window. At 1024 by 768 the
  // width is the limit, because 768 × 16/9 is about 1365, and the result is 921.6; at 1600 by 600
  // the height is, and 1066.7 gives 960.
  const opened: OpenVideo = {
    "open?": true,
    id,
    url: videoPath(name),
    width: 0.9 * Math.min(width, height * ASPECT),
    "confirm-close?": comesByItself,
    "skill-id": skillId,
  };
  return {
    "apply-ops": [setAt(overlay, opened)],
    metrics: [["videos--started", { "video-id": id }]],
    "when-drawn": [event(":videos/play")],
  };
});

handle(":videos/play", () => ({ "video-player": { command: [":play"] } }));
handle(":videos/pause", () => ({ "video-player": { command: [":pause"] } }));

// A video that somebody asked for closes without a question. One that came by itself is paused
// first, and then the prompt decides: continuing plays it again, cancelling sends the same close
// event.
handle(":videos/close", ({ state, text }) => {
  const close = event(":videos/-close", { "premature?": true });
  if (!state["video-overlay"]?.["confirm-close?"]) return { "dispatch-after": [close] };
  const question = event(":ui.prompt/open", {
    message: text("videos/recommended", "We highly recommend watching this video"),
    info: text(
      "videos/recommended-info",
      "Our distraction-free interface makes it easy to miss advanced features!",
    ),
    then: event(":videos/play"),
    "ok-label": text("videos/continue", "Continue watching"),
    "cancel-label": text("videos/close", "Close video"),
    "cancel-event": close,
  });
  return { dispatch: [event(":videos/pause"), question] };
});

handle(":videos/-close", ({ state }, { "premature?": isPremature, "ended?": hasEnded }) => {
  const video = state["video-overlay"];
  // A second close finds no overlay and stops here, so that nothing is counted or marked twice.
  if (!video) return;
  // Only a video that ran to its end completes its skill, while one closed early still counts as
  // watched.
  const skillId = hasEnded && video["skill-id"];
  return {
    "apply-ops": [setAt(overlay, null)],
    metrics: [["videos--closed", { "video-id": video.id, "premature?": isPremature, "ended?": hasEnded }]],
    dispatch: [watched(video.id), ...(skillId ? [event(":skills/complete", { id: skillId })] : [])],
  };
});

// An ended video skips `:videos/close`, and with it the prompt to go on watching.
handle(":videos/ended", () => ({ "dispatch-after": [event(":videos/-close", { "ended?": true })] }));

handle(":videos/failed", ({ state, text }) =>
  state["video-overlay"]
    ? {
        "apply-ops": [setAt(overlay, null)],
        dispatch: [
          event(":notifications/show", {
            kind: ":error",
            message: text("videos/failed", "This video could not be played."),
          }),
        ],
      }
    : undefined,
);
