import type { ShellWindow } from "@desktop-host/shell/shell";
import type { DeepLink } from "@desktop-host/start/deep-links";
import { type Keyword, replaceById } from "@model/data";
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
  /** When its client has last said anything, in milliseconds since 1970. */
  lastHeard(): number;
  /** Its client has started, and can be asked. */
  readonly isReady?: boolean;
  /** When its page has last crashed, in milliseconds since 1970. */
  readonly crashedAt?: number;
  /** What the window shows: a kind with its arguments. */
  readonly topic?: readonly unknown[];
  readonly menu?: MenuContext;
  /** What a transition wanted of the window; its client gets it with its first screen. */
  readonly waiting?: Readonly<Record<string, unknown>>;
}

/** Only the loop's handlers change it, by returning a new one. */
export interface LoopState {
  /** In the order in which they were opened. */
  readonly windows: readonly WindowRecord[];
  /** A window has reported that it is ready. */
  readonly isReady: boolean;
  /** Waits for the first window that is ready. */
  readonly deeplink?: DeepLink | undefined;
  /** Who is signed in, for reports of crashes. */
  readonly accountId?: string | undefined;
}

export const windowWith = (state: LoopState, id: number | undefined): WindowRecord | undefined =>
  state.windows.find((window) => window.id === id);

/** The state with the window's record changed. */
export const withWindow = (
  state: LoopState,
  id: number,
  change: Partial<Omit<WindowRecord, "id" | "window" | "send" | "lastHeard">>,
): LoopState => ({
  ...state,
  windows: replaceById(state.windows, id, (window) => ({ ...window, ...change })),
});
