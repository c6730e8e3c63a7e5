import type { EventId, Events } from "@client/core/loop/events";
import type { Keyword } from "@model/data";

declare const built: unique symbol;

/** An event for the client of a window. Only `windowEvent` makes one. */
export type WindowEvent = readonly [id: Keyword, payload?: unknown] & { readonly [built]: true };

type PayloadOf<Id extends EventId> = Events[Id] extends null
  ? []
  : Record<never, never> extends Events[Id]
    ? [payload?: Events[Id]]
    : [payload: Events[Id]];

/** The compiler checks the id and its payload against what the client declares. */
export const windowEvent = <Id extends EventId>(id: Id, ...payload: PayloadOf<Id>): WindowEvent =>
  (payload.length === 0 ? [id] : [id, payload[0]]) as unknown as WindowEvent;
