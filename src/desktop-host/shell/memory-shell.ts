import type { Bounds, Shell, ShellWindow, WindowChannel, WindowOptions } from "./shell";

type Sent = readonly [channel: WindowChannel, content?: string];

/** A window without a screen: tests play its page and its writer. */
interface MemoryWindow extends ShellWindow {
  readonly options: WindowOptions;
  /** Everything that the host has sent to the page. */
  readonly sent: Sent[];
  /** What was done to the window, in its order: "focus", "reload" and so on. */
  readonly done: string[];
  readonly isClosed: () => boolean;
  moveTo(bounds: Bounds): void;
}

export interface MemoryShell extends Shell {
  readonly windows: MemoryWindow[];
  /** What was asked of the system: the name of the function with its arguments. */
  readonly asked: (readonly [name: string, ...args: readonly unknown[]])[];
  /** What the dialogs answer, one after the other; cancelled when there is nothing left. */
  readonly answers: unknown[];
  makeDark(isDark: boolean): void;
}

export function memoryShell(): MemoryShell {
  const windows: MemoryWindow[] = [];
  const asked: MemoryShell["asked"] = [];
  const answers: unknown[] = [];
  const themeListeners: (() => void)[] = [];
  let isDark = false;
  let last: (() => void) | undefined;

  const note =
    (name: string) =>
    (...args: readonly unknown[]): void => {
      asked.push([name, ...args]);
    };
  const answer =
    (name: string) =>
    async (...args: readonly unknown[]) => {
      asked.push([name, ...args]);
      return answers.shift() as never;
    };

  function openWindow(options: WindowOptions): MemoryWindow {
    let { bounds } = options;
    let isClosed = false;
    const done: string[] = [];
    const sent: Sent[] = [];
    const does = (what: string) => () => {
      if (!isClosed) done.push(what);
    };
    const window: MemoryWindow = {
      id: windows.length + 1,
      options,
      sent,
      done,
      isClosed: () => isClosed,
      send: (...message) => {
        if (!isClosed) sent.push(message);
      },
      bounds: () => bounds,
      moveTo: (next) => {
        bounds = next;
      },
      focus: does("focus"),
      toggleMaximised: does("toggle maximised"),
      minimise: does("minimise"),
      reload: does("reload"),
      toggleTools: does("toggle tools"),
      edit: (command) => does(command)(),
      close() {
        if (isClosed || !options.listeners.mayClose()) return;
        isClosed = true;
        options.listeners.closed();
        if (windows.every((each) => each.isClosed())) last?.();
      },
    };
    windows.push(window);
    return window;
  }

  return {
    windows,
    asked,
    answers,
    openWindow,
    openPage: note("openPage"),
    dialogs: { saveFile: answer("saveFile"), chooseFolder: answer("chooseFolder"), ask: answer("ask") },
    print: answer("print"),
    makePdf: answer("makePdf"),
    openAddress: note("openAddress"),
    showInFolder: note("showInFolder"),
    isDark: () => isDark,
    makeDark(next) {
      isDark = next;
      for (const listener of themeListeners) listener();
    },
    setTheme: note("setTheme"),
    onThemeChange: (listener) => themeListeners.push(listener),
    setCookie: answer("setCookie"),
    removeCookie: answer("removeCookie"),
    registerScheme: note("registerScheme"),
    quit(task) {
      last = task;
      for (const window of windows) window.close();
    },
  };
}
