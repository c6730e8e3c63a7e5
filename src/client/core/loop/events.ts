import { isKeyword, type Keyword } from "@model/data";
import type { State } from "../state/state";
import type { Effects } from "./effects";

/**
 * Every event of the application with its payload; `null` for an event without one. The folder that owns an
 * event declares it:
 *
 *     declare module "./events" {
 *       interface Events { ":comments/resolve": { readonly "comment-id": CommentId } }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: the features fill it
export interface Events {}

export type EventId = keyof Events;

declare const built: unique symbol;

/** An event as it is queued, stored and sent. Only `event` and `receivedEvent` make one. */
export type AppEvent = readonly [id: Keyword, payload?: unknown] & { readonly [built]: true };

type PayloadOf<Id extends EventId> = Events[Id] extends null
  ? []
  : Record<never, never> extends Events[Id]
    ? [payload?: Events[Id]]
    : [payload: Events[Id]];

/** The only way to build an event: the compiler checks the id and its payload. */
export const event = <Id extends EventId>(id: Id, ...payload: PayloadOf<Id>): AppEvent =>
  (payload.length === 0 ? [id] : [id, payload[0]]) as unknown as AppEvent;

/** An event that came from the service, a worker, another window or a store; nothing when it is none. */
export const receivedEvent = (value: unknown): AppEvent | undefined =>
  Array.isArray(value) && isKeyword(value[0]) ? (value as unknown as AppEvent) : undefined;

/** What a handler gets beside the payload. Components add what they offer by declaration merging. */
export interface HandlerContext {
  /** The state when the event started. */
  readonly state: State;
  /**
   * The state in which the writer asked for what this event follows from, before the service answered. Which script,
   * folder or dialog they meant is read here: by now another one may be open. Without an answer it is `state`. An action
   * that waited in its `queue` has the one of the action before it.
   */
  readonly asked: State;
  readonly event: AppEvent;
  /** The time when the event started, in milliseconds since 1970. */
  readonly now: number;
  newId(): string;
  /** The text for a key in the writer's language; `args` fill "%1" to "%5". */
  text(key: string, english: string, args?: readonly unknown[]): string;
}

export type Handler<Payload = never> = (
  context: HandlerContext,
  payload: Payload,
  // biome-ignore lint/suspicious/noConfusingVoidType: a handler without effects simply returns
) => Effects | undefined | void;

const handlers = new Map<Keyword, Handler>();

/** Registers the one handler of an event. */
export function handle<Id extends EventId>(id: Id, handler: Handler<Events[Id]>): void {
  handlers.set(id as Keyword, handler as Handler);
}

export const handlerOf = (id: Keyword): Handler | undefined => handlers.get(id);
