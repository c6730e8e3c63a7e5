import type { DraftId } from "@model/document/paragraph";
import { createContext, useCallback, useContext, useSyncExternalStore } from "react";
import type { AppEvent } from "../loop/events";
import type { FieldCommands } from "../loop/field-commands";
import type { MutationRequest } from "../records/mutate";
import type { Action } from "../records/mutations";
import type { Topic, Transition } from "../routes/topics";
import { type Answer, type QueryArguments, type QueryId, type Question, question } from "./queries";
import type { Reference } from "./references";
import type { SubscribeOptions } from "./subscriptions";

export type { Reference } from "./references";

/** What a handler needs of a browser event, React's or the page's own. */
type UserEvent = {
  readonly shiftKey?: boolean;
  readonly ctrlKey?: boolean;
  readonly metaKey?: boolean;
  preventDefault(): void;
  stopPropagation(): void;
};

/** What every view may use. Its functions stay the same for the life of the page. */
export interface App {
  dispatch(event: AppEvent): void;
  /** The text for a key in the writer's language; `arguments` fill "%1" to "%5". */
  text(key: string, english: string, args?: readonly unknown[]): string;
  subscribe(question: Question, options?: SubscribeOptions): Reference;
  /** Where the editor of a text field gets its commands. */
  readonly fieldCommands: FieldCommands;
  /** Shows another screen. */
  transition(topic: Topic, options?: Omit<Transition, "topic">): void;
  /** A click handler that shows another screen, in a new window while Shift, Control or Command is down. */
  navigate(topic: Topic, options?: Omit<Transition, "topic">): (click: UserEvent) => void;
  /** A handler that keeps the browser event from everybody else and dispatches the event instead. */
  onEvent(event: AppEvent): (from: UserEvent) => void;
  /** Asks the service for something that isn't an edit. */
  mutate(action: Action, options?: Omit<MutationRequest, "action">): void;
  /** Tells the service's statistics that something was used. */
  metrics(name: string, properties?: object): void;
  openDraftAtPointer(draftId: DraftId, pointer: { readonly clientX: number; readonly clientY: number }): void;
}

export const AppContext = createContext<App | null>(null);

/** Changes when every view must look again: at what the late code has registered, or at its texts in another language. */
export const RedrawContext = createContext("");

export function useApp(): App {
  useContext(RedrawContext);
  const app = useContext(AppContext);
  if (!app) throw new Error("This view is outside the application's context");
  return app;
}

/** For a handler of the pointer, which asks once and needn't be drawn again for it. */
export const answerNow = <Id extends QueryId>(app: App, id: Id, ...args: QueryArguments<Id>): Answer<Id> =>
  app.subscribe(question(id, ...args)).get() as Answer<Id>;

/** The current answer of a query; the view is drawn again when the answer changes. */
export function useQuery<Id extends QueryId>(id: Id, ...args: QueryArguments<Id>): Answer<Id> {
  const reference = useApp().subscribe(question(id, ...args));
  const watch = useCallback((changed: () => void) => reference.watch(changed), [reference]);
  return useSyncExternalStore(watch, () => reference.get()) as Answer<Id>;
}
