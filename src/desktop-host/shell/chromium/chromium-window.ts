/*
 * Drives one window of Chromium over the shell's shared connection and presents it as a
 * `ShellWindow`. The object exists before the browser's window does: until `attach` has stored the
 * session, commands do nothing. `attach` prepares the waiting page, lets it run and navigates to
 * the application; from then on the shell passes the window's events to `heard`, which updates the
 * shared state and tells the listeners. Two flags govern the end: `isClosing` once the application
 * has agreed, and `isGone`, after which nothing more is sent.
 */
import { setTimeout } from "node:timers/promises";
import type {
  Bounds,
  EditCommand,
  ShellWindow,
  WindowChannel,
  WindowOptions,
} from "@desktop-host/shell/shell";
import type { Connection } from "./connection";
import {
  calling,
  deliver,
  installBridge,
  PAGE_BINDING,
  readScreen,
  type Screen,
  WATCH_BINDING,
  WATCH_WORLD,
  watchWindow,
} from "./page-scripts";

export type Attached = {
  /**
   * Commands to the page are sent with this; those about the browser's window name the `targetId`
   * instead.
   */
  readonly sessionId: string;
  readonly targetInfo: {
    readonly targetId: string;
    readonly type: string;
    readonly url: string;
  };
};

type Context = {
  readonly id: number;
  /**
   * Names the context in calls and events until the contexts are cleared.
   */
  readonly name: string;
  readonly origin: string;
  readonly auxData?: { readonly isDefault?: boolean; readonly frameId?: string };
};

type Placed = {
  readonly windowId: number;
  readonly bounds: Partial<Bounds> & { readonly windowState?: string };
};

/** What all windows of the application have in common. */
export type WindowSettings = {
  readonly connection: Connection;
  readonly origin: string;
  readonly serviceHost: string;
  readonly userAgent: string;
  /** The page asked for another address, or for a window of the browser's. */
  readonly leave: (address: string) => void;
  readonly themeChanged: (isDark: boolean) => void;
  readonly theme: () => "light" | "dark" | "system";
};

export interface ChromiumWindow extends ShellWindow {
  /** Takes over the browser's window as soon as it is there. */
  attach(attached: Attached, settings: WindowSettings): Promise<void>;
  /**
   * This and `frameId` are undefined before `attach`; the shell uses them to find the window that
   * an event or a request belongs to.
   */
  readonly sessionId: () => string | undefined;
  readonly frameId: () => string | undefined;
  applyTheme(): void;
  /** Events of the browser about this window. */
  heard(method: string, params: never): void;
  gone(): void;
}

/**
 * For each command the key, its code, its virtual key code and the name of the browser's editing
 * command. The virtual key code is that of the capital letter, as 90 for Z.
 */
const commandKeys = {
  undo: ["z", "KeyZ", 90, "Undo"],
  redo: ["y", "KeyY", 89, "Redo"],
  cut: ["x", "KeyX", 88, "Cut"],
  copy: ["c", "KeyC", 67, "Copy"],
  paste: ["v", "KeyV", 86, "Paste"],
  selectAll: ["a", "KeyA", 65, "SelectAll"],
} as const satisfies Record<EditCommand, readonly [string, string, number, string]>;

/**
 * The bit for Ctrl in the protocol's `modifiers`.
 */
const CONTROL = 2;

const RETRY_MS = 500;

/**
 * A page that stops right after an answer is reported about 20 seconds later: 5 until the next
 * question and 15 without an answer to it.
 */
const HANGS_AFTER_MS = 15_000;
const LOOK_AGAIN_MS = 5_000;

export function chromiumWindow(
  id: number,
  { bounds: wanted, query, fragment, listeners }: WindowOptions,
): ChromiumWindow {
  let settings: WindowSettings | undefined;
  let attached: Attached | undefined;
  let frameId: string | undefined;
  let browserWindow: number | undefined;
  // The last known place at normal size, which `bounds()` returns without asking the browser.
  let bounds = wanted;
  // Set only while the main frame shows a page of the application; otherwise `send` has no
  // receiver.
  let pageContext: number | undefined;
  let watchContexts = new Set<number>();
  /** Where the page is going: its dialog then asks about a navigation, not about closing. */
  let goingTo: string | undefined;
  let isPlaced = false;
  let isGone = false;
  // The application has agreed to the closing, so `close` doesn't ask it again.
  let isClosing = false;
  /** A dialog of the page's own holds it up until it is answered. */
  let isInDialog = false;
  let hasCrashed = false;

  // Failure and absence both come out as undefined, so callers must treat a missing answer as
  // normal. The exclamation mark holds because `attach` sets `settings` together with `attached`.
  const ask = async <Answer>(method: string, params?: object): Promise<Answer | undefined> => {
    if (!attached || isGone) return undefined;
    try {
      return await settings!.connection.ask<Answer>(method, params, attached.sessionId);
    } catch {
      return undefined; // The window has closed meanwhile, or its page has.
    }
  };
  // Without a session, for commands that concern the browser's window and not its page.
  const askBrowser = async <Answer>(method: string, params: object): Promise<Answer | undefined> => {
    if (isGone) return undefined;
    return settings?.connection.ask<Answer>(method, params).catch(() => undefined);
  };

  /** The browser gives the keyboard to a page that comes after a crash only when it is pressed. */
  async function pressCorner(): Promise<void> {
    const corner = { x: 0, y: 0, button: "left", clickCount: 1 };
    for (const type of ["mousePressed", "mouseReleased"])
      await ask("Input.dispatchMouseEvent", { type, ...corner });
  }

  // Besides returning the place, this keeps the window's number, which `setBounds` needs, so it
  // has to run before the first `setBounds`.
  async function readPlace(): Promise<Placed | undefined> {
    const placed = await askBrowser<Placed>("Browser.getWindowForTarget", {
      targetId: attached?.targetInfo.targetId,
    });
    if (!placed) return undefined;
    browserWindow = placed.windowId;
    // The protocol calls the corner `left` and `top`, where `Bounds` has `x` and `y`.
    const { left, top, width, height, windowState } = placed.bounds as Record<string, number> & {
      windowState?: string;
    };
    // A window that fills the screen comes back at its own size.
    if (windowState === "normal" && width && height) bounds = { x: left ?? 0, y: top ?? 0, width, height };
    return placed;
  }

  const setBounds = (next: object) =>
    askBrowser("Browser.setWindowBounds", { windowId: browserWindow, bounds: next });

  // With a coordinate missing only the size is set, and the browser's choice of place stands. The
  // test is for undefined because 0 is a valid coordinate.
  async function setPlace({ x, y, width, height }: Bounds): Promise<void> {
    await setBounds({ width, height, ...(x === undefined || y === undefined ? {} : { left: x, top: y }) });
  }

  /** A screen that was there at the last start may be gone, with the window's place on it. */
  async function bringBack(): Promise<void> {
    const answer = await ask<{ result: { value?: Screen } }>("Runtime.evaluate", {
      expression: `(${readScreen})()`,
      returnByValue: true,
    });
    const screen = answer?.result.value;
    // Of several screens a page knows only the one that it is on.
    if (!screen || screen.isExtended || wanted.x === undefined || wanted.y === undefined) return;
    // The size is cut to the screen first, so that the place can then be moved inside it. On a
    // screen of 1920 by 1080 at 0, 0, a window of 1400 by 900 wanted at 2500, 100 gets x = 520,
    // which is 1920 - 1400, and keeps y = 100.
    const width = Math.min(wanted.width, screen.width);
    const height = Math.min(wanted.height, screen.height);
    const x = Math.max(screen.left, Math.min(wanted.x, screen.left + screen.width - width));
    const y = Math.max(screen.top, Math.min(wanted.y, screen.top + screen.height - height));
    if (x !== wanted.x || y !== wanted.y) await setPlace({ x, y, width, height });
  }

  /** Closes the window when the application agrees. */
  async function tryToClose(): Promise<boolean> {
    // Read before the application is asked, so that `bounds()` is up to date while it decides.
    await readPlace();
    return listeners.mayClose();
  }

  /** The browser leaves a page that hangs to whoever drives it, and its window couldn't be closed at all. */
  async function watchOver(): Promise<void> {
    while (!isGone) {
      // A failed question counts as an answer too, since `ask` doesn't reject; only silence means
      // that the page hangs.
      const answer = ask("Runtime.evaluate", { expression: "0" }).then(() => true);
      const hangs = !(await Promise.race([answer, setTimeout(HANGS_AFTER_MS, false, { ref: false })]));
      if (hangs && !isInDialog && !isGone) listeners.hangs();
      // After a hang the next question follows at once, so `hangs` is called again about every 15
      // seconds while the silence lasts.
      if (!hangs) await setTimeout(LOOK_AGAIN_MS, undefined, { ref: false });
    }
  }

  // Takes what the script in the watching world reports, as a pair of name and value. Only "dark"
  // uses the value.
  function watched([what, value]: readonly [string, unknown]): void {
    if (what === "focus") listeners.focused();
    else if (what === "blur") listeners.blurred();
    else if (what === "dark") settings?.themeChanged(value === true);
    else if (what === "place") void readPlace();
  }

  // Handlers by the name of the browser's event. The parameters are typed `never` so that handlers
  // with different parameters fit into one record.
  const heard: Readonly<Record<string, (params: never) => void>> = {
    "Runtime.executionContextCreated": ({ context }: { context: Context }) => {
      const { isDefault, frameId: frame } = context.auxData ?? {};
      // Contexts of embedded frames are ignored, so their messages are not taken for the page's.
      if (frame !== frameId) return;
      if (context.name === WATCH_WORLD) watchContexts.add(context.id);
      if (isDefault) pageContext = context.origin === settings?.origin ? context.id : undefined;
    },
    "Runtime.executionContextsCleared": () => {
      pageContext = undefined;
      watchContexts = new Set();
    },
    "Runtime.bindingCalled": (call: { name: string; payload: string; executionContextId: number }) => {
      const { name, payload, executionContextId: context } = call;
      // Each binding counts only when called from its own context: the page's for messages, the
      // watching world's for focus, theme and place.
      if (name === PAGE_BINDING && context === pageContext) listeners.message(payload);
      else if (name === WATCH_BINDING && watchContexts.has(context)) watched(JSON.parse(payload));
    },
    "Page.frameStartedNavigating": ({ frameId: frame, url }: { frameId: string; url: string }) => {
      if (frame === frameId) goingTo = url;
    },
    "Page.frameRequestedNavigation": (asked: { frameId: string; url: string; disposition: string }) => {
      // Other dispositions leave this page where it is.
      if (asked.frameId === frameId && asked.disposition === "currentTab") goingTo = asked.url;
    },
    // It became a download, or was refused.
    "Page.frameStoppedLoading": ({ frameId: frame }: { frameId: string }) => {
      if (frame === frameId) goingTo = undefined;
    },
    "Page.frameNavigated": ({ frame }: { frame: { url: string; parentId?: string } }) => {
      // A frame with a parent is embedded, and its navigation changes nothing for the window.
      if (frame.parentId) return;
      goingTo = undefined;
      // The page that the window starts with is none of the application's.
      if (new URL(frame.url).origin === settings?.origin) listeners.loading();
    },
    "Page.loadEventFired": () => {
      // Without any gesture of the writer a page may not hold up its closing.
      void ask("Runtime.evaluate", { expression: "0", userGesture: true });
      // Only at the first load: after a reload this would move a window that the writer has put
      // elsewhere.
      if (!isPlaced) void bringBack();
      isPlaced = true;
      if (hasCrashed) void pressCorner();
      hasCrashed = false;
    },
    "Page.javascriptDialogOpening": async ({ type, url }: { type: string; url: string }) => {
      const answer = (accept: boolean) => ask("Page.handleJavaScriptDialog", { accept });
      // Just the question before leaving a page is answered here. Other dialogs wait for the
      // writer, and the flag keeps `watchOver` from reporting the held page as hanging.
      isInDialog = type !== "beforeunload";
      if (isInDialog) return;
      // Taken and cleared before anything is awaited, so that a later attempt to close isn't
      // mistaken for this navigation.
      const target = goingTo;
      goingTo = undefined;
      if (target === undefined) {
        const mayClose = await tryToClose();
        // Set before the dialog is answered. After a refusal it is false, and closing can be tried
        // again.
        isClosing = mayClose;
        await answer(mayClose);
      } else {
        const isOurs = new URL(target, url).origin === settings?.origin;
        // For a foreign address the page is kept where it is, and the address goes to `leave`
        // instead.
        await answer(isOurs);
        if (!isOurs) settings?.leave(target);
      }
    },
    "Page.javascriptDialogClosed": () => {
      isInDialog = false;
    },
    "Page.windowOpen": ({ url }: { url: string }) => settings?.leave(url),
    "Inspector.targetCrashed": () => {
      hasCrashed = true;
      listeners.crashed();
    },
  };

  // Does nothing before the window is attached; `attach` calls it again, so a theme set early is
  // not lost.
  const applyTheme = () => {
    const theme = settings?.theme();
    void ask("Emulation.setEmulatedMedia", {
      features: [{ name: "prefers-color-scheme", value: theme === "system" ? "" : theme }],
    });
  };

  const window: ChromiumWindow = {
    id,
    sessionId: () => attached?.sessionId,
    frameId: () => frameId,
    heard: (method, params) => heard[method]?.(params),
    applyTheme,
    gone() {
      // The listener hears of the closing once, even if this is called again.
      if (isGone) return;
      isGone = true;
      listeners.closed();
    },

    async attach(next, common) {
      attached = next;
      settings = common;
      const { origin, serviceHost, userAgent } = common;
      // The frame must be known before "Runtime.enable", because the contexts reported after that
      // are compared with it.
      const tree = await ask<{ frameTree: { frame: { id: string } } }>("Page.getFrameTree");
      frameId = tree?.frameTree.frame.id;
      const setUp = [
        ask("Page.enable"),
        ask("Runtime.enable"),
        ask("Emulation.setUserAgentOverride", { userAgent }),
        ask("Runtime.addBinding", { name: PAGE_BINDING }),
        ask("Runtime.addBinding", { name: WATCH_BINDING, executionContextName: WATCH_WORLD }),
        ask("Page.addScriptToEvaluateOnNewDocument", {
          source: calling(installBridge, PAGE_BINDING, serviceHost, origin),
        }),
        ask("Page.addScriptToEvaluateOnNewDocument", {
          source: calling(watchWindow, WATCH_BINDING),
          worldName: WATCH_WORLD,
        }),
        readPlace().then(() => setPlace(wanted)),
      ];
      applyTheme();
      // The page still waits while bindings and scripts are put in place; released earlier, it
      // could start without the bridge.
      await Promise.all(setUp);
      await ask("Runtime.runIfWaitingForDebugger");
      const url = `${origin}/${query}${fragment && `#${encodeURIComponent(fragment)}`}`;
      // Navigation is tried every half second until it gives no error. When the window is gone
      // `ask` returns undefined, which ends the loop as well.
      const show = () => ask<{ errorText?: string }>("Page.navigate", { url });
      // Escape stops it too, and would leave the window empty.
      while ((await show())?.errorText) await setTimeout(RETRY_MS);
      // Not awaited, since it runs as long as the window exists.
      void watchOver();
    },

    send(channel: WindowChannel, content?: string) {
      // Content for a page that isn't there is dropped, not kept for later.
      if (pageContext === undefined) return;
      void ask("Runtime.callFunctionOn", {
        functionDeclaration: String(deliver),
        executionContextId: pageContext,
        arguments: [{ value: channel }, { value: content ?? null }],
      });
    },
    bounds: () => bounds,
    async focus() {
      const placed = await readPlace();
      if (placed?.bounds.windowState === "minimized") await setBounds({ windowState: "normal" });
      await ask("Page.bringToFront");
    },
    async toggleMaximised() {
      const placed = await readPlace();
      // From any state other than normal, minimized included, the window goes back to normal.
      await setBounds({ windowState: placed?.bounds.windowState === "normal" ? "maximized" : "normal" });
    },
    minimise: () => void setBounds({ windowState: "minimized" }),
    reload: () => void ask("Page.reload", { ignoreCache: true }),
    toggleTools: () => void askBrowser("Target.openDevTools", { targetId: attached?.targetInfo.targetId }),
    async edit(command) {
      const [key, code, windowsVirtualKeyCode, name] = commandKeys[command];
      const press = { key, code, windowsVirtualKeyCode, modifiers: CONTROL };
      // The key press carries the editing command by name: `undo` sends Ctrl with KeyZ, 90 and
      // "Undo". The release follows once the press has been handled.
      await ask("Input.dispatchKeyEvent", { type: "rawKeyDown", ...press, commands: [name] });
      await ask("Input.dispatchKeyEvent", { type: "keyUp", ...press });
    },
    async close() {
      if (isGone || isClosing) return;
      if (!(await tryToClose())) return;
      // Set only after the application has agreed, so a refused closing leaves the window usable
      // and can be repeated.
      isClosing = true;
      await askBrowser("Target.closeTarget", { targetId: attached?.targetInfo.targetId });
    },
  };
  return window;
}
