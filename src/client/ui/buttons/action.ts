import type { AppEvent } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";

/** What a click does: dispatch one event or several in order, or call a function. */
export type Action<Argument = unknown> = AppEvent | readonly AppEvent[] | ((argument: Argument) => void);

const isEvent = (action: AppEvent | readonly AppEvent[]): action is AppEvent => typeof action[0] === "string";

const eventsOf = (action: AppEvent | readonly AppEvent[]): readonly AppEvent[] =>
  isEvent(action) ? [action] : action;

/** Runs an action; a function gets the argument, usually the event of the page that asked for it. */
export function useAction(): <Argument>(
  action: Action<Argument> | undefined | null,
  argument: Argument,
) => void {
  const { dispatch } = useApp();
  return (action, argument) => {
    if (typeof action === "function") action(argument);
    else if (action) for (const event of eventsOf(action)) dispatch(event);
  };
}

/** Who is told of a value: a function that is called with it, or an event whose payload gets it. */
export type Receiver<Arguments extends readonly unknown[]> = AppEvent | ((...values: Arguments) => void);

export const withEntries = ([id, payload]: AppEvent, entries: object): AppEvent =>
  // Safe: whoever hands the event to a control has declared what the control adds.
  [id, { ...(payload as object | undefined), ...entries }] as unknown as AppEvent;
