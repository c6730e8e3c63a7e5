import type { ShellWindow } from "@desktop-host/shell/shell";
import type { Keyword } from "@model/data";
import type { WindowEvent } from "./window-events";

/** What a window shows, as far as the menu depends on it. */
export type MenuContext = {
  readonly topic?: Keyword;
  readonly "element-kind"?: Keyword | null;
};

export interface WindowRecord {
  readonly id: number;
  readonly window: ShellWindow;
  /** Sends events to the window's client. */
  send(...events: readonly WindowEvent[]): void;
  /** What the window shows: a kind with its arguments. */
  readonly topic?: readonly unknown[];
  readonly menu?: MenuContext;
}

/** Only the loop's handlers change it, by returning a new one. */
export interface LoopState {
  /** In the order in which they were opened. */
  readonly windows: readonly WindowRecord[];
  /** A window has reported that it is ready. */
  readonly isReady: boolean;
  /** Waits for the first window that is ready. */
  readonly deeplink?: unknown;
}

export const windowWith = (state: LoopState, id: number | undefined): WindowRecord | undefined =>
  state.windows.find((window) => window.id === id);
