import type { Dialogs, Shell, WindowOptions } from "@desktop-host/shell/shell";
import type { Log } from "@desktop-host/start/log";
import type { ClientFiles } from "@desktop-host/windows/client-files";
import { askForWindow, type BrowserOptions, startBrowser } from "./browser";
import { type Attached, type ChromiumWindow, chromiumWindow, type WindowSettings } from "./chromium-window";
import type { Connection } from "./connection";
import { type DialogWindow, drawDialog, type OpenDialog, pageDialogs } from "./page-dialogs";
import { calling } from "./page-scripts";
import { printInWindow, printToPdf } from "./printing";
import { allowLocalNetwork, answer, type Paused, type PrintedDocuments } from "./serving";
import { type Launcher, openBySystem, registerLauncher, showInFileManager } from "./system";

export type ChromiumShellOptions = BrowserOptions & {
  readonly log: Log;
  readonly origin: string;
  /** Where the service is, with its scheme. */
  readonly service: string;
  readonly files: ClientFiles;
  /** The desktop's own dialogs; without them the browser shows some. */
  readonly dialogs: Dialogs | undefined;
  readonly launcher: Omit<Launcher, "scheme">;
  readonly dataHome: string;
  /** The last window is closed, or the browser has ended. */
  readonly ended: () => void;
};

/** A window of the browser is told by the page that it starts with, which looks like a page still empty. */
const startPage = (title: string, id: number): string =>
  `data:text/html,${encodeURIComponent(`<title>${title}</title><body bgcolor="#F9FAFC" id="${id}">`)}`;

const DIALOG_BINDING = "tellDialog";

const MOST_FOR_CLOSING_MS = 60_000;

const leavingSchemes = ["http:", "https:", "mailto:"];

/** Windows of the installed Chromium, driven over its control connection. */
export function chromiumShell(options: ChromiumShellOptions): Shell {
  const { log, origin, files } = options;
  const windows: ChromiumWindow[] = [];
  const themeListeners: (() => void)[] = [];
  /** What the next windows of the browser are for, by the page that each starts with. */
  const documents: PrintedDocuments = new Map();
  const expected = new Map<string, (attached: Attached) => void>();
  /** By session; they hear what is pressed, and nothing when the window is closed. */
  const dialogs = new Map<string, (text: string | undefined) => void>();
  let connection: Connection | undefined;
  let userAgent = "";
  let isSystemDark = false;
  let theme: "light" | "dark" | "system" = "system";
  let windowCount = 0;
  let last: (() => void) | undefined;

  const isDark = () => (theme === "system" ? isSystemDark : theme === "dark");

  const leave = (address: string) => {
    const scheme = URL.canParse(address) ? new URL(address).protocol : "";
    if (leavingSchemes.includes(scheme)) shell.openAddress(address);
    else log.warn("A page wanted to open an address of the scheme", scheme);
  };

  const quiet = (work: Promise<unknown>) => void work.catch(() => {});

  async function serve(browser: Connection, paused: Paused): Promise<void> {
    const { requestId, request, resourceType, frameId } = paused;
    if (new URL(request.url).origin !== origin) {
      const isTop = resourceType === "Document" && windows.some((window) => window.frameId() === frameId);
      if (!isTop) return void browser.ask("Fetch.continueRequest", { requestId });
      // Our windows show our pages only.
      await browser.ask("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      return leave(request.url);
    }
    await answer(browser, paused, files, documents);
  }

  function start(page: string): Connection {
    const browser = startBrowser(options, page);
    browser.on<Attached>("Target.attachedToTarget", (attached) => {
      const { url, openerId } = attached.targetInfo;
      const take = expected.get(url);
      expected.delete(url);
      if (take) take(attached);
      // A page opened it, and its address has been told; or it is a window of the browser's own.
      else if (openerId || attached.targetInfo.type === "page")
        quiet(browser.ask("Target.closeTarget", { targetId: attached.targetInfo.targetId }));
      else quiet(browser.ask("Runtime.runIfWaitingForDebugger", {}, attached.sessionId));
    });
    browser.on<{ targetId: string }>("Target.targetDestroyed", ({ targetId }) => closed(targetId));
    browser.on<{ sessionId: string }>("Target.detachedFromTarget", ({ sessionId }) => {
      dialogs.get(sessionId)?.(undefined);
      dialogs.delete(sessionId);
      const window = windows.find((each) => each.sessionId() === sessionId);
      if (window) closed(window.targetId()!);
    });
    browser.on<Paused>("Fetch.requestPaused", (paused) => quiet(serve(browser, paused)));
    for (const method of windowEvents)
      browser.on<never>(method, (params, sessionId) =>
        windows.find((window) => window.sessionId() === sessionId)?.heard(method, params),
      );
    browser.on<{ name: string; payload: string }>("Runtime.bindingCalled", ({ name, payload }, sessionId) => {
      if (name === DIALOG_BINDING) dialogs.get(sessionId ?? "")?.(payload);
    });
    quiet(setUp(browser));
    void browser.ended.then(() => {
      for (const window of [...windows]) window.gone();
      finish();
    });
    return browser;
  }

  async function setUp(browser: Connection): Promise<void> {
    const version = await browser.ask<{ userAgent: string }>("Browser.getVersion");
    userAgent = `${version.userAgent.replace("Headless", "")} kestrane-desktop`;
    await Promise.all([
      browser.ask("Fetch.enable", {
        patterns: [{ urlPattern: `${origin}/*` }, { urlPattern: "*", resourceType: "Document" }],
      }),
      allowLocalNetwork(browser, origin),
    ]);
    await browser.ask("Target.setDiscoverTargets", { discover: true });
    await browser.ask("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
    });
  }

  let isFinished = false;
  function finish(): void {
    if (isFinished) return;
    isFinished = true;
    last?.();
    options.ended();
  }

  function closed(targetId: string): void {
    const index = windows.findIndex((window) => window.targetId() === targetId);
    if (index < 0) return;
    const [window] = windows.splice(index, 1);
    window!.gone();
    if (windows.length === 0) finish();
  }

  const settings = (browser: Connection): WindowSettings => ({
    connection: browser,
    origin,
    serviceHost: options.service,
    userAgent,
    leave,
    theme: () => theme,
    themeChanged(isNowDark) {
      // A page whose theme is set reports that one.
      if (theme !== "system" || isSystemDark === isNowDark) return;
      isSystemDark = isNowDark;
      for (const listener of themeListeners) listener();
    },
  });

  /** Opens a window of the browser and hands it over once it is there. */
  function newBrowserWindow(take: (attached: Attached, browser: Connection) => void): void {
    const page = startPage(options.launcher.name, ++windowCount);
    expected.set(page, (attached) => take(attached, connection!));
    if (!connection) connection = start(page);
    else if (options.isHeadless) quiet(connection.ask("Target.createTarget", { url: page, newWindow: true }));
    else askForWindow(options, page);
  }

  /** Its page has a binding of its own, which no other page gets. */
  const openDialog: OpenDialog = (pressed) => {
    let content: Parameters<DialogWindow["show"]>[0] | undefined;
    let draw = () => {};
    let close = () => {};
    let isClosed = false;
    newBrowserWindow(async ({ sessionId, targetInfo: { targetId } }, browser) => {
      close = () => quiet(browser.ask("Target.closeTarget", { targetId }));
      if (isClosed) return close();
      dialogs.set(sessionId, (text) => {
        if (!isClosed) pressed(text === undefined ? undefined : JSON.parse(text));
      });
      const ask = (method: string, params?: object) => browser.ask(method, params, sessionId);
      await ask("Runtime.enable");
      await ask("Runtime.addBinding", { name: DIALOG_BINDING });
      await ask("Runtime.runIfWaitingForDebugger");
      const placed = await browser.ask<{ windowId: number }>("Browser.getWindowForTarget", { targetId });
      const bounds = { width: 560, height: 420 };
      await browser.ask("Browser.setWindowBounds", { windowId: placed.windowId, bounds });
      draw = () => {
        if (content)
          quiet(ask("Runtime.evaluate", { expression: calling(drawDialog, content, DIALOG_BINDING) }));
      };
      draw();
    });
    return {
      show(next) {
        content = next;
        draw();
      },
      close() {
        isClosed = true;
        close();
      },
    };
  };

  const shell: Shell = {
    openWindow(windowOptions: WindowOptions) {
      const window = chromiumWindow(windowCount + 1, windowOptions);
      windows.push(window);
      newBrowserWindow((attached, browser) => {
        window.attach(attached, settings(browser)).catch((error) => log.error("A window failed", error));
      });
      return window;
    },
    openPage({ address, width, height }) {
      newBrowserWindow(async ({ sessionId, targetInfo: { targetId } }, browser) => {
        const placed = await browser.ask<{ windowId: number }>("Browser.getWindowForTarget", { targetId });
        await browser.ask("Browser.setWindowBounds", {
          windowId: placed.windowId,
          bounds: { width, height },
        });
        await browser.ask("Runtime.runIfWaitingForDebugger", {}, sessionId);
        await browser.ask("Page.navigate", { url: address }, sessionId);
      });
    },
    dialogs: options.dialogs ?? pageDialogs(openDialog),
    print: (document) =>
      new Promise((resolve, reject) => {
        newBrowserWindow(({ sessionId, targetInfo: { targetId } }, browser) => {
          const page = { sessionId, targetId, origin, documents };
          printInWindow(document, browser, page).then(resolve, reject);
        });
      }),
    makePdf: (document) => printToPdf(document, options),
    openAddress: (address) =>
      openBySystem(address, (error) => log.error("No browser could be opened", error)),
    showInFolder: (path) =>
      void showInFileManager(path, (error) => log.error("No file manager could be opened", error)),
    isDark,
    setTheme(next) {
      const wasDark = isDark();
      theme = next;
      for (const window of windows) window.applyTheme();
      if (isDark() !== wasDark) for (const listener of themeListeners) listener();
    },
    onThemeChange: (listener) => themeListeners.push(listener),
    async setCookie(cookie) {
      await connection?.ask("Storage.setCookies", { cookies: [cookie] });
    },
    async removeCookie({ url, name }) {
      const { hostname } = new URL(url);
      await connection?.ask("Storage.setCookies", { cookies: [{ url, name, value: "", expires: 1 }] });
      log.debug("Removed a cookie of", hostname);
    },
    registerScheme: (scheme) =>
      void registerLauncher({ ...options.launcher, scheme }, options.dataHome).catch((error: unknown) =>
        log.error("Error default protocol client", error),
      ),
    quit(task) {
      last = task;
      // A window that stays open has called it off; closed later, it must not start an installation.
      setTimeout(() => {
        last = undefined;
      }, MOST_FOR_CLOSING_MS).unref();
      for (const window of windows) window.close();
    },
  };
  return shell;
}

const windowEvents = [
  "Runtime.executionContextCreated",
  "Runtime.executionContextsCleared",
  "Runtime.bindingCalled",
  "Page.frameStartedNavigating",
  "Page.frameRequestedNavigation",
  "Page.frameStoppedLoading",
  "Page.frameNavigated",
  "Page.loadEventFired",
  "Page.javascriptDialogOpening",
  "Page.windowOpen",
  "Inspector.targetCrashed",
];
