import type { Components } from "@desktop-host/start/components";
import type { Host } from "@desktop-host/start/host";
import { isRecord, type Keyword } from "@model/data";
import type { HostEvent } from "./host-events";
import type { LoopState, WindowRecord } from "./loop-state";
import type { WindowEvent } from "./window-events";

export interface TopicContext {
  readonly host: Host;
  /** The running components. */
  readonly parts: Components;
  readonly state: LoopState;
  readonly event: HostEvent;
  /** Sends events to the window that asked; to all of them when it is gone, or when the host itself asked. */
  reply(...events: readonly WindowEvent[]): void;
  /** The window that asked. Throws when there is none, which the loop reports. */
  window(): WindowRecord;
  /** For what takes time: the other windows go on meanwhile, and a failure is told to the window that asked. */
  inBackground(work: () => Promise<void>): void;
}

/** Returns the new state of the loop when it changes something there. */
// biome-ignore lint/suspicious/noConfusingVoidType: a handler that changes nothing simply returns
type TopicHandler = (context: TopicContext, payload: unknown) => LoopState | undefined | void;

const handlers = new Map<Keyword, TopicHandler>();

/** Registers what the host does for a topic. A page wrote the payload: check it before you use it. */
export function topic(name: Keyword, handler: TopicHandler): void {
  handlers.set(name, handler);
}

export const topicHandler = (name: Keyword): TopicHandler | undefined => handlers.get(name);

/** The fields of a payload; none of one that is no map. */
export const fieldsOf = (payload: unknown): Readonly<Record<string, unknown>> =>
  isRecord(payload) ? payload : {};

/** A field that holds a text; nothing otherwise. */
export function textOf(payload: unknown, name: string): string | undefined {
  const value = fieldsOf(payload)[name];
  return typeof value === "string" ? value : undefined;
}
