/** The place of a window on the screen, in pixels; without a position the system chooses one. */
export type Bounds = {
  readonly x?: number;
  readonly y?: number;
  readonly width: number;
  readonly height: number;
};

/** What a window's page hears beside the events of "app-dispatch", which are Transit JSON. */
export type WindowChannel = "focused" | "blured" | "will-quit" | "app-dispatch";

export type EditCommand = "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll";

/** One window of the application. What is asked of a closed window does nothing. */
export interface ShellWindow {
  readonly id: number;
  send(channel: WindowChannel, content?: string): void;
  bounds(): Bounds;
  /** Brings it to the front, also from its icon. */
  focus(): void;
  /** Fills the screen, or gives a window that does its size back. */
  toggleMaximised(): void;
  minimise(): void;
  /** Loads the page anew, past the cache. */
  reload(): void;
  toggleTools(): void;
  /** Does in the page what the command's keys would do. */
  edit(command: EditCommand): void;
  /** Tries to close it as a click on its close button does: `mayClose` is asked. */
  close(): void;
}

export interface WindowListeners {
  /** A message of the page, as it wrote it. */
  message(text: string): void;
  focused(): void;
  blurred(): void;
  /** The window is about to close; false keeps it open. Its bounds are those of now. */
  mayClose(): boolean;
  closed(): void;
  /** The page is gone and can't answer any more, until it is loaded again. */
  crashed(): void;
  /** The page has done nothing for a while, so it can't tell either that its window is being closed. */
  hangs(): void;
  /** The page starts anew, also after a crash. */
  loading(): void;
}

export type WindowOptions = {
  readonly bounds: Bounds;
  /** The query of the page's address with its "?"; "" for none. */
  readonly query: string;
  /** What follows "#" in the address of the page; "" for none. */
  readonly fragment: string;
  readonly listeners: WindowListeners;
};

export interface Dialogs {
  /** The path to write to, or nothing when the writer cancels. Replacing a file has been confirmed. */
  saveFile(options: {
    readonly title: string;
    readonly folder?: string;
    readonly name: string;
  }): Promise<string | undefined>;
  chooseFolder(options: { readonly title: string; readonly folder?: string }): Promise<string | undefined>;
  /**
   * The index of the chosen button. The first one of several must do no harm: some systems answer with it when the
   * dialog is closed without a choice, others with nothing.
   */
  ask(options: {
    readonly title: string;
    readonly message: string;
    readonly buttons: readonly string[];
  }): Promise<number | undefined>;
}

export type Theme = "light" | "dark" | "system";

export type PrintOptions = { readonly html: string; readonly isLandscape: boolean };

/** What the host needs from the desktop around it. Nothing here holds up the windows. */
export interface Shell {
  openWindow(options: WindowOptions): ShellWindow;
  /** A page of the product's site without a bridge to the host, such as a help video. */
  openPage(options: { readonly address: string; readonly width: number; readonly height: number }): void;
  readonly dialogs: Dialogs;
  /** Opens the system's print dialog for a document, in which no script runs. */
  print(options: PrintOptions): Promise<void>;
  /** The document as PDF on Letter paper, with its backgrounds; no script runs in it. */
  makePdf(options: PrintOptions): Promise<Uint8Array>;
  /** Opens an address in the system's browser or mail program. The caller has checked its scheme. */
  openAddress(address: string): void;
  showInFolder(path: string): void;
  isDark(): boolean;
  setTheme(theme: Theme): void;
  /** The listener learns whenever `isDark` has changed. */
  onThemeChange(listener: () => void): void;
  setCookie(cookie: { readonly url: string; readonly name: string; readonly value: string }): Promise<void>;
  removeCookie(cookie: { readonly url: string; readonly name: string }): Promise<void>;
  /** Makes this application the one that opens links of the scheme. Throws when the system refuses. */
  registerScheme(scheme: string): void;
  /**
   * Closes every window as its writer would. `last` runs once none is left, right before the process ends; it
   * doesn't when a window stays open.
   */
  quit(last?: () => void): void;
}
