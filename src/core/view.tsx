import { createContext, useCallback, useContext, useSyncExternalStore } from "react";
import type { AppEvent } from "./events";
import { type Answer, type QueryArguments, type QueryId, type Question, question } from "./queries";

/** A value that changes and tells its watchers; `watch` returns the function that ends the watching. */
export interface Reference<Value = unknown> {
  get(): Value;
  watch(changed: () => void): () => void;
}

/** What every view may use. Its functions stay the same for the life of the page. */
export interface App {
  dispatch(event: AppEvent): void;
  /** The text for a key in the writer's language; `arguments` fill "%1" to "%5". */
  text(key: string, english: string, args?: readonly unknown[]): string;
  subscribe(question: Question): Reference;
}

export const AppContext = createContext<App | null>(null);

export function useApp(): App {
  const app = useContext(AppContext);
  if (!app) throw new Error("This view is outside the application's context");
  return app;
}

/** The current answer of a query; the view is drawn again when the answer changes. */
export function useQuery<Id extends QueryId>(id: Id, ...args: QueryArguments<Id>): Answer<Id> {
  const reference = useApp().subscribe(question(id, ...args));
  const watch = useCallback((changed: () => void) => reference.watch(changed), [reference]);
  return useSyncExternalStore(watch, () => reference.get()) as Answer<Id>;
}
