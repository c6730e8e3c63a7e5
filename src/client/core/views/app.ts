/*
 * Builds what views use to read from and act on the running system. Reads go through one set of
 * subscriptions made per call; actions become events for the dispatcher. Navigation, metrics and
 * opening a draft go through `transition` and `mutate` of the same object, so those two alone
 * shape such events.
 */
import { withEntry } from "../channels/backend-request";
import type { System } from "../loop/components";
import { event } from "../loop/events";
import { action } from "../records/mutations";
import { topic } from "../routes/topics";
import { opensElsewhere } from "../window/new-window";
import { Subscriptions } from "./subscriptions";
import type { App } from "./view";

/** What views get of the running system. */
export function appOf(system: System): App {
  // Views are mounted while the system starts, before it has a `dispatch` of its own.
  const { dispatch } = system[":dispatcher"];
  const subscriptions = new Subscriptions(system, system.platform);
  const app: App = {
    dispatch,
    text: system[":editor.system/translation"].text,
    subscribe: (question, options) => subscriptions.subscribe(question, options),
    fieldCommands: system[":paragraph-command-pub"],
    // `topic` comes after the spread, so an entry of that name among the options can't replace the
    // target.
    transition: (target, options) => dispatch(event(":transition", { ...options, topic: target })),
    navigate: (target, options) => (click) =>
      app.transition(target, { ...options, "new-window?": opensElsewhere(click) }),
    onEvent: (toDispatch) => (from) => {
      from.stopPropagation();
      from.preventDefault();
      dispatch(opensElsewhere(from) ? withEntry(toDispatch, ":new-window?", true) : toDispatch);
    },
    mutate: (asked, options) => dispatch(event(":mutate", { ...options, action: asked })),
    // Without properties the action has no `props` entry at all, rather than an undefined one.
    metrics: (name, properties) =>
      app.mutate(action(":track/event", { "event-name": name, ...(properties && { props: properties }) }), {
        "gives-up?": true,
      }),
    openDraftAtPointer: (draftId, { clientX, clientY }) =>
      app.transition(topic(":drafts", draftId), { "pointer-position": [clientX, clientY] }),
  };
  return app;
}
