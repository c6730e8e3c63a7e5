import type { Dialogs, Shell, Theme } from "@desktop-host/shell/shell";
import type { Log } from "@desktop-host/start/log";
import type { ClientFiles } from "@desktop-host/windows/client-files";
import { askForWindow, type BrowserOptions, startBrowser } from "./browser";
import { type Attached, type ChromiumWindow, chromiumWindow, type WindowSettings } from "./chromium-window";
import { dialogWindows } from "./dialog-window";
import { pageDialogs } from "./page-dialogs";
import { printInWindow, printToPdf } from "./printing";
import { allowLocalNetwork, answer, type Paused, type PrintedDocuments } from "./serving";
import { type Launcher, openBySystem, registerLauncher, showInFileManager } from "./system";

type ChromiumShellOptions = BrowserOptions & {
  readonly log: Log;
  readonly origin: string;
  /** Where the service is, with its scheme; asked when a window opens. */
  readonly service: () => string;
  readonly files: ClientFiles;
  /** The desktop's own dialogs; without them the browser shows some. */
  readonly dialogs: Dialogs | undefined;
  readonly launcher: Omit<Launcher, "scheme">;
  readonly dataHome: string;
  /** Until another one is set. */
  readonly theme: Theme;
  /** The last window is closed, or the browser has ended, perhaps before it could show any. */
  readonly ended: (hasShown: boolean) => void;
};

/**
 * A window of the browser is told by the page that it starts with, which looks like a page still empty. Until that has
 * been read, the title bar shows its address as far as the question mark, which so becomes an unseen part of the page.
 */
const startPage = (title: string, id: number, isDark: boolean): string => {
  const color = isDark ? "#101113" : "#F9FAFC";
  const page = `<title>${title}</title><body bgcolor="${color}" text="${color}" id="${id}">`;
  return `data:text/html,?${encodeURIComponent(page)}`;
};

const MOST_FOR_CLOSING_MS = 60_000;

const leavingSchemes = ["http:", "https:", "mailto:"];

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
  "Page.javascriptDialogClosed",
  "Page.windowOpen",
  "Inspector.targetCrashed",
];

const quiet = (work: Promise<unknown>) => void work.catch(() => {});

/** Windows of the installed Chromium, driven over its control connection. It starts at once. */
export function chromiumShell(options: ChromiumShellOptions): Shell {
  const { log, origin, files } = options;
  const windows: ChromiumWindow[] = [];
  const themeListeners: (() => void)[] = [];
  const documents: PrintedDocuments = new Map();
  /** What the next windows of the browser are for, by the page that each starts with. */
  const expected = new Map<string, (attached: Attached) => void>();
  /** Pages that are being closed before they show anything. */
  const strays = new Set<string>();
  let userAgent = "";
  let isSystemDark = false;
  let theme = options.theme;
  let lastId = 0;
  let lastPage = 0;
  let last: (() => void) | undefined;
  let hasEnded = false;

  const isDark = () => (theme === "system" ? isSystemDark : theme === "dark");
  const newPage = () => startPage(options.launcher.name, ++lastPage, isDark());
  // The browser starts with a window that is still empty, and the first one to be opened gets it.
  const firstPage = newPage();
  let first: Promise<Attached> | undefined = new Promise((resolve) => {
    expected.set(firstPage, resolve);
  });
  const browser = startBrowser(options, firstPage);

  const tellTheme = () => {
    for (const listener of themeListeners) listener();
  };

  function finish(): void {
    if (hasEnded) return;
    hasEnded = true;
    last?.();
    options.ended(lastId > 0 && userAgent !== "");
  }

  function closed(window: ChromiumWindow | undefined): void {
    if (!window || !windows.includes(window)) return;
    windows.splice(windows.indexOf(window), 1);
    window.gone();
    if (windows.length === 0) finish();
  }

  const leave = (address: string) => {
    const scheme = URL.canParse(address) ? new URL(address).protocol : "";
    if (leavingSchemes.includes(scheme)) shell.openAddress(address);
    else log.warn("A page wanted to open an address of the scheme", scheme);
  };

  async function serve(paused: Paused): Promise<void> {
    const { requestId, request, resourceType, frameId } = paused;
    if (new URL(request.url).origin === origin) return answer(browser, paused, files, documents);
    const isOurs = windows.some((window) => window.frameId() === frameId);
    if (resourceType !== "Document" || !(isOurs || strays.has(frameId)))
      return void browser.ask("Fetch.continueRequest", { requestId });
    // Our windows show our pages only.
    await browser.ask("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    if (isOurs) leave(request.url);
  }

  async function setUp(): Promise<void> {
    const version = await browser.ask<{ userAgent: string }>("Browser.getVersion");
    userAgent = `${version.userAgent.replace("Headless", "")} kestrane-desktop`;
    await Promise.all([
      browser.ask("Fetch.enable", {
        patterns: [{ urlPattern: `${origin}/*` }, { urlPattern: "*", resourceType: "Document" }],
      }),
      allowLocalNetwork(browser, origin),
    ]);
    const attach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
    await browser.ask("Target.setAutoAttach", attach);
  }

  const ofSession = (id: string | undefined) => windows.find((window) => window.sessionId() === id);
  browser.on<Attached>("Target.attachedToTarget", (attached) => {
    const { url, type, targetId } = attached.targetInfo;
    const take = expected.get(url);
    expected.delete(url);
    if (take) take(attached);
    else {
      // A page wanted to open it, and its address has been told; or it is a window of the browser's own.
      if (type === "page") strays.add(targetId);
      // A window that waits holds up the page that opened it.
      quiet(browser.ask("Runtime.runIfWaitingForDebugger", {}, attached.sessionId));
      if (type === "page") quiet(browser.ask("Target.closeTarget", { targetId }));
    }
  });
  browser.on<{ sessionId: string }>("Target.detachedFromTarget", ({ sessionId }) =>
    closed(ofSession(sessionId)),
  );
  browser.on<Paused>("Fetch.requestPaused", (paused) => quiet(serve(paused)));
  for (const method of windowEvents)
    browser.on<never>(method, (params, sessionId) => ofSession(sessionId)?.heard(method, params));
  setUp().catch((error: unknown) => log.error("Chromium could not be set up", error));
  void browser.ended.then(() => {
    for (const window of [...windows]) closed(window);
    finish();
  });

  const settings = (): WindowSettings => ({
    connection: browser,
    origin,
    serviceHost: options.service(),
    userAgent,
    leave,
    theme: () => theme,
    themeChanged(isNowDark) {
      // A page whose theme is set reports that one.
      if (theme !== "system" || isSystemDark === isNowDark) return;
      isSystemDark = isNowDark;
      tellTheme();
    },
  });

  /** Opens a window of the browser and hands it over once it is there. */
  function newWindow(take: (attached: Attached) => void): void {
    if (first) {
      void first.then(take);
      first = undefined;
      return;
    }
    const page = newPage();
    expected.set(page, take);
    if (options.isHeadless) quiet(browser.ask("Target.createTarget", { url: page, newWindow: true }));
    else askForWindow(options, page);
  }

  async function showPage(
    address: string,
    bounds: object,
    { sessionId, targetInfo }: Attached,
  ): Promise<void> {
    const { targetId } = targetInfo;
    const { windowId } = await browser.ask<{ windowId: number }>("Browser.getWindowForTarget", { targetId });
    await browser.ask("Browser.setWindowBounds", { windowId, bounds });
    await browser.ask("Runtime.runIfWaitingForDebugger", {}, sessionId);
    await browser.ask("Page.navigate", { url: address }, sessionId);
  }

  const shell: Shell = {
    openWindow(windowOptions) {
      const window = chromiumWindow(++lastId, windowOptions);
      windows.push(window);
      newWindow((attached) => {
        window.attach(attached, settings()).catch((error: unknown) => log.error("A window failed", error));
      });
      return window;
    },
    openPage: ({ address, ...bounds }) => newWindow((attached) => quiet(showPage(address, bounds, attached))),
    dialogs: options.dialogs ?? pageDialogs(dialogWindows(browser, newWindow, isDark)),
    print: (document) =>
      new Promise((resolve, reject) => {
        newWindow((attached) => {
          printInWindow(document, browser, { attached, origin, documents }).then(resolve, reject);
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
      if (isDark() !== wasDark) tellTheme();
    },
    onThemeChange: (listener) => themeListeners.push(listener),
    async setCookie(cookie) {
      await browser.ask("Storage.setCookies", { cookies: [cookie] });
    },
    async removeCookie({ url, name }) {
      await browser.ask("Storage.setCookies", { cookies: [{ url, name, value: "", expires: 1 }] });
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
      for (const window of [...windows]) window.close();
    },
  };
  return shell;
}
