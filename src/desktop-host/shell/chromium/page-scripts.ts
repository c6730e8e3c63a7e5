// These functions run in the pages of the windows, so each has to stand alone: their text is what gets there.

/** The name under which the page's messages reach the host. */
export const PAGE_BINDING = "sendToDesktopHost";
/** The name under which our own script beside the page reports what happens to the window. */
export const WATCH_BINDING = "reportToShell";
export const WATCH_WORLD = "desktop-shell";

type Receiver = (channel: string, content: unknown) => void;

/** Runs before the page: its end of the bridge, and where the service is. */
export function installBridge(binding: string, serviceHost: string, origin: string): void {
  const page = window as unknown as Record<string, unknown>;
  const send = page[binding] as ((text: string) => void) | undefined;
  if (window.top !== window || location.origin !== origin || !send) return;
  delete page[binding];
  const channels = ["focused", "blured", "will-quit", "app-dispatch"];
  const receivers = new Map<string, Receiver[]>();
  const early: [channel: string, content: unknown][] = [];
  page["serviceHost"] = serviceHost;
  page["desktopHost"] = Object.freeze({
    sendEvent: (text: string) => send(String(text)),
    receive(channel: string, receiver: Receiver) {
      if (!channels.includes(channel)) return;
      receivers.set(channel, [...(receivers.get(channel) ?? []), receiver]);
      // What came before anybody listened.
      const waiting = early.filter(([name]) => name === channel);
      for (const message of waiting) {
        early.splice(early.indexOf(message), 1);
        receiver(...message);
      }
    },
    deliver(channel: string, content: unknown) {
      const listening = receivers.get(channel);
      if (!listening) early.push([channel, content]);
      for (const receiver of listening ?? []) receiver(channel, content);
    },
  });
}

/** The host's messages arrive here, as arguments. */
export function deliver(this: unknown, channel: string, content: unknown): void {
  (window as unknown as { desktopHost?: { deliver: Receiver } }).desktopHost?.deliver(channel, content);
}

/**
 * Runs beside the page, which can't reach it: asks before the window closes, tells of focus and place, and keeps
 * the browser's own keys and menus away.
 */
export function watchWindow(binding: string): void {
  if (window.top !== window) {
    window.addEventListener("contextmenu", (click) => click.preventDefault());
    return;
  }
  const report = (window as unknown as Record<string, (text: string) => void>)[binding]!;
  const tell = (what: string, value?: unknown) => report(JSON.stringify([what, value]));

  window.addEventListener("beforeunload", (closing) => closing.preventDefault());
  window.addEventListener("focus", () => tell("focus"));
  window.addEventListener("blur", () => tell("blur"));

  const dark = window.matchMedia("(prefers-color-scheme: dark)");
  dark.addEventListener("change", () => tell("dark", dark.matches));
  tell("dark", dark.matches);

  let last = "";
  const tellPlace = () => {
    const place = [window.screenX, window.screenY, window.outerWidth, window.outerHeight];
    if (place.join() === last) return;
    last = place.join();
    tell("place", place);
  };
  for (const name of ["resize", "focus", "pointerdown", "keydown"])
    window.addEventListener(name, tellPlace, { capture: true, passive: true });

  window.addEventListener("contextmenu", (click) => click.preventDefault());

  // What the browser does with keys: its windows and tabs, bookmarks, history, downloads, search, tools and printing.
  const alone = ["F1", "F3", "F7", "F12"];
  const plain = ["f", "g", "n", "t", "d", "h", "j", "u", "o", "s", "p"];
  const shifted = ["g", "n", "t", "o", "b", "d", "delete", "i", "j", "c"];
  const isOfBrowser = (press: KeyboardEvent) => {
    // It would stop the loading, and nothing would start the client.
    if (press.key === "Escape") return document.readyState !== "complete";
    if (alone.includes(press.key)) return true;
    const keys = press.shiftKey ? shifted : plain;
    // The browser goes by the Latin letter, whatever alphabet the key writes.
    const isLetter = press.keyCode >= 65 && press.keyCode <= 90;
    const key = isLetter ? String.fromCharCode(press.keyCode) : press.key;
    return (press.ctrlKey || press.metaKey) && !press.altKey && keys.includes(key.toLowerCase());
  };
  const keep = (press: KeyboardEvent) => {
    if (!isOfBrowser(press)) return;
    // Added now, it comes after every listener of the page, which may want the key and leaves a prevented one alone.
    const prevent = (same: KeyboardEvent) => same === press && same.preventDefault();
    window.addEventListener("keydown", prevent, { once: true });
  };
  window.addEventListener("keydown", keep, { capture: true });
}

export type Screen = {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  /** There are others beside it. */
  readonly isExtended: boolean;
};

export function readScreen(): Screen {
  const screen = window.screen as globalThis.Screen & {
    availLeft?: number;
    availTop?: number;
    isExtended?: boolean;
  };
  return {
    left: screen.availLeft ?? 0,
    top: screen.availTop ?? 0,
    width: screen.availWidth,
    height: screen.availHeight,
    isExtended: screen.isExtended ?? false,
  };
}

/** The text of a function with its arguments, to be run in a page. */
export const calling = <Args extends readonly unknown[]>(
  run: (...args: Args) => void,
  ...args: Args
): string => `(${run})(${args.map((each) => JSON.stringify(each)).join(", ")})`;
