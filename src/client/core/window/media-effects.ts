import { imageScaleFactor, type Pixels } from "@model/document/lines/image-size";
import { withEntry } from "../channels/backend-request";
import { log } from "../errors/log";
import { component, kept } from "../loop/components";
import { effect } from "../loop/effects";
import { answering } from "../loop/event-loop";
import type { AppEvent } from "../loop/events";

const NAMESPACE = "editor.state.effects";

/** The events get the address as `url`, and a failure as `error`. */
export type AudioCommand =
  | readonly [
      ":play",
      {
        readonly url: string;
        readonly speed?: number;
        readonly "on-play"?: AppEvent;
        readonly "on-ended"?: AppEvent;
      },
    ]
  | readonly [":pause"]
  | readonly [
      ":load",
      {
        readonly items: readonly { readonly url: string }[];
        readonly "on-loaded": AppEvent;
        readonly "on-error"?: AppEvent;
      },
    ];

type AudioPlayer = (command: AudioCommand) => void;

type ResizeImage = {
  readonly "image-file": Blob;
  /** Gets the picture as `upload-file` and its size as `image-size`. */
  readonly then: AppEvent;
  readonly "on-error": AppEvent;
};

declare module "../loop/components" {
  interface Components {
    readonly ":audio-player": (dispatch: (event: AppEvent) => void) => AudioPlayer;
  }
}

declare module "../loop/effects" {
  interface Effects {
    readonly "audio-player"?: readonly AudioCommand[] | null | false;
    readonly "resize-image"?: ResizeImage | null | false;
    /** Offers the page element of this id as a picture to download. */
    readonly "save-element-image"?: string | null | false;
  }
}

/** Plays one sound at a time; sounds that were loaded before start at once. */
export function audioPlayer(
  createAudio: (url: string) => HTMLAudioElement,
  dispatch: (event: AppEvent) => void,
): AudioPlayer {
  const cache = new Map<string, HTMLAudioElement>();
  const heard = new WeakSet<HTMLAudioElement>();
  let playing: HTMLAudioElement | undefined;

  /** Lets go of the sound's data. */
  const drop = (audio: HTMLAudioElement) => {
    for (const [url, cached] of cache) if (cached === audio) cache.delete(url);
    audio.removeAttribute("src");
    audio.load();
  };

  return (command) => {
    switch (command[0]) {
      case ":pause":
        playing?.pause();
        return;
      case ":play": {
        const { url, speed = 1, "on-play": onPlay, "on-ended": onEnded } = command[1];
        const audio = cache.get(url) ?? createAudio(url);
        playing?.pause();
        if (playing && playing !== audio) drop(playing);
        cache.set(url, audio);
        if (onEnded && !heard.has(audio)) {
          heard.add(audio);
          audio.addEventListener("ended", () => dispatch(withEntry(onEnded, ":url", url)));
        }
        audio.playbackRate = speed;
        audio.currentTime = 0;
        audio.play().catch((error: unknown) => log.warn(NAMESPACE, "audio", url, error));
        playing = audio;
        if (onPlay) dispatch(withEntry(onPlay, ":url", url));
        return;
      }
      case ":load": {
        const { items, "on-loaded": onLoaded, "on-error": onError } = command[1];
        for (const { url } of items) {
          const audio = createAudio(url);
          cache.set(url, audio);
          audio.addEventListener("canplaythrough", () => dispatch(withEntry(onLoaded, ":url", url)), {
            once: true,
          });
          audio.addEventListener("error", () => {
            // A dropped sound has no address any more; that is no failure to load.
            if (!onError || cache.get(url) !== audio) return;
            const error = audio.error?.message ?? null;
            log.warn(NAMESPACE, ":editor.state.effects/audio.load-error", { url, error });
            dispatch(withEntry(withEntry(onError, ":url", url), ":error", error));
          });
          audio.load();
        }
        return;
      }
      default:
        log.warn(NAMESPACE, "Unknown audio command", command);
    }
  };
}

async function loadImage(document: Document, address: string): Promise<HTMLImageElement> {
  const image = document.createElement("img");
  image.src = address;
  await image.decode();
  return image;
}

/** The picture, drawn by `draw` on a canvas of that size. */
async function drawn(
  document: Document,
  [width, height]: Pixels,
  draw: (context: CanvasRenderingContext2D) => void,
  type = "image/png",
): Promise<Blob> {
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  draw(canvas.getContext("2d")!);
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.9));
  if (!blob) throw new Error("no-blob-returned");
  return blob;
}

/**
 * A picture that fits the largest page. A smaller one stays as it came, but for a photo: a phone writes into it where it
 * was taken. Drawing leaves that out, and turns the picture as it is to be seen.
 */
export async function fitImage(
  document: Document,
  file: Blob,
): Promise<{ readonly file: Blob; readonly size: Pixels }> {
  const address = URL.createObjectURL(file);
  try {
    const image = await loadImage(document, address);
    const original: Pixels = [image.naturalWidth, image.naturalHeight];
    const isPhoto = /jpe?g$/.test(file.type);
    const factor = imageScaleFactor(original) ?? (isPhoto ? 1 : undefined);
    if (factor === undefined) return { file, size: original };
    // A line of a thousand pixels by one would vanish altogether.
    const size: Pixels = [
      Math.max(1, Math.floor(original[0] * factor)),
      Math.max(1, Math.floor(original[1] * factor)),
    ];
    log.info("editor.state.effects.images", ":editor.state.effects.images/resizing", original, "->", size);
    const draw = (context: CanvasRenderingContext2D) => context.drawImage(image, 0, 0, ...size);
    return { file: await drawn(document, size, draw, isPhoto ? "image/jpeg" : undefined), size };
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** A copy that looks the same without the page's style sheets. */
function withOwnStyles(element: Element): Element {
  const copy = element.cloneNode(true) as Element;
  const copies = [copy, ...copy.querySelectorAll("*")];
  const originals = [element, ...element.querySelectorAll("*")];
  originals.forEach((original, index) => {
    const style = getComputedStyle(original);
    const text = Array.from(style, (name) => `${name}:${style.getPropertyValue(name)}`).join(";");
    copies[index]!.setAttribute("style", text);
  });
  return copy;
}

/** Draws a page element at twice its size. */
export async function elementToPng(document: Document, element: HTMLElement): Promise<Blob> {
  const { width, height } = element.getBoundingClientRect();
  const copy = withOwnStyles(element);
  copy.setAttribute("xmlns", "http://www.w3.org/1999/xhtml");
  const html = new XMLSerializer().serializeToString(copy);
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" width="${2 * width}" height="${2 * height}">` +
    `<foreignObject width="100%" height="100%"><div xmlns="http://www.w3.org/1999/xhtml" style="width:${width}px;` +
    `height:${height}px;transform:scale(2);transform-origin:top left">${html}</div></foreignObject></svg>`;
  const image = await loadImage(document, `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`);
  const size: Pixels = [Math.round(2 * width), Math.round(2 * height)];
  return drawn(document, size, (context) => context.drawImage(image, 0, 0, ...size));
}

// One player for the life of the window; it gets the dispatcher with the first command.
component(":audio-player", {
  start(_, { window }) {
    let player: AudioPlayer | undefined;
    return (dispatch) => {
      player ??= audioPlayer((url) => new window.Audio(url), dispatch);
      return player;
    };
  },
  resume: kept,
});

effect("audio-player", (commands, system) => {
  const play = system[":audio-player"](system.dispatch);
  for (const command of commands) play(command);
});

effect("resize-image", ({ "image-file": file, then, "on-error": onError }, system) => {
  const dispatch = answering(system);
  fitImage(system.platform.window.document, file).then(
    (fitted) => dispatch(withEntry(withEntry(then, ":upload-file", fitted.file), ":image-size", fitted.size)),
    (error: unknown) => {
      log.warn(NAMESPACE, "resize-image", error);
      dispatch(onError);
    },
  );
});

effect("save-element-image", (id, { platform }) => {
  const { document } = platform.window;
  const element = document.getElementById(id);
  if (!element) return;
  elementToPng(document, element).then(
    (picture) => {
      const link = document.createElement("a");
      link.href = URL.createObjectURL(picture);
      link.download = "image.png";
      link.click();
      setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
    },
    (error: unknown) => log.warn(NAMESPACE, "save-element-image", error),
  );
});
