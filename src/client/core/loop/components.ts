import type { Keyword } from "@model/data";
import type { Platform } from "../start/platform";
import type { State } from "../state/state";
import type { AppEvent } from "./events";

/**
 * The long-lived parts of the running client with their values. The folder that owns a component declares
 * and registers it:
 *
 *     declare module "./components" {
 *       interface Components { ":session-id": string }
 *     }
 *     component(":session-id", { start: (_, platform) => platform.newId() });
 */
export interface Components {
  /** Queues an event; nothing of it runs before the current event has ended. */
  readonly ":dispatcher": Dispatcher;
}

export type ComponentKey = keyof Components;

/** A request to the service with all that follows from its answer. */
export type Errand = {
  /** The state in which somebody asked for it, or to which it has taken them along. */
  asked: State;
};

export interface Dispatcher {
  /** From outside the loop the event is handled before this returns. */
  dispatch(event: AppEvent): void;
  /** Handles the event after the current task; for views that are just being drawn. */
  dispatchLater(event: AppEvent): void;
  /** While they are held, the service's messages wait in their order. */
  holdServerEvents(isHeld: boolean): void;
  /** An event for which `takes` answers true is not handled; it is the caller's from then on. */
  divert(takes: ((event: AppEvent) => boolean) | undefined): void;
  /** Of the event that is being carried out, when it follows from an answer. */
  readonly errand: Errand | undefined;
  /** Starts handling; events that came before are handled first. */
  open(): void;
}

/** The running system, as effect runners see it. */
export interface System extends Components {
  readonly dispatch: (event: AppEvent) => void;
  readonly platform: Platform;
}

type ComponentSpec<Key extends ComponentKey, Uses extends ComponentKey> = {
  /** Components that must be there before; they are handed to `start`. */
  readonly uses?: readonly Uses[];
  /** Components that start before this one when the build has them. */
  readonly after?: readonly Keyword[];
  readonly start: (parts: Pick<Components, Uses>, platform: Platform) => Components[Key];
  /** What a development reload keeps; without it the component starts again. */
  readonly resume?: (previous: Components[Key], parts: Pick<Components, Uses>) => Components[Key];
};

export type AnyComponent = {
  readonly uses?: readonly ComponentKey[];
  readonly after?: readonly Keyword[];
  readonly start: (parts: never, platform: Platform) => unknown;
  readonly resume?: (previous: never, parts: never) => unknown;
};

const components = new Map<ComponentKey, AnyComponent>();

/** Registers how a component starts. */
export function component<Key extends ComponentKey, Uses extends ComponentKey = never>(
  key: Key,
  spec: ComponentSpec<Key, Uses>,
): void {
  components.set(key, spec as unknown as AnyComponent);
}

export const registeredComponents = (): ReadonlyMap<ComponentKey, AnyComponent> => components;

/** For `resume`: the previous value stays. */
export const kept = <Value>(previous: Value): Value => previous;
