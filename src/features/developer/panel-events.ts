/*
 * Answers developer events with effects described as data: the handlers read the state they are
 * given and return what should follow. The logging switches keep their flags in the desk state,
 * while a question carries the held-back events inside its own prompt.
 */
import { event, handle } from "@client/core/loop/events";
import { editedScript } from "@client/core/records/script-records";
import { setAt } from "@client/core/state/set-at";
import { getIn } from "@model/data";
import { tell } from "./notice";

declare module "@features/desk/desk-state" {
  interface DeskState {
    readonly "debug/log-subscriptions?"?: boolean;
    readonly "debug/log-fetch?"?: boolean;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":dev/do-something": null;
    ":dev/reset-skills": null;
    ":dev/toggle-subscription-logging": null;
    ":dev/toggle-fetch-logging": null;
    /** Names the open draft, and goes on once the administrator agrees. */
    ":dev/ask": { readonly label: string; readonly events: readonly AppEvent[] };
  }
}

handle(":dev/do-something", ({ state }) => ({ inspect: { label: "Topic", value: state.topic } }));

// With any version other than "dev" the list is empty, so nothing is reset.
handle(":dev/reset-skills", ({ state }) => ({
  dispatch: state["env-info"]?.version === "dev" ? [event(":skills/reset")] : [],
}));

for (const [id, flag, what] of [
  [":dev/toggle-subscription-logging", ":debug/log-subscriptions?", "Remote subscriptions"],
  [":dev/toggle-fetch-logging", ":debug/log-fetch?", "Fetch requests"],
] as const) {
  const p = [":desk/state", flag] as const;
  handle(id, ({ state }) => {
    // A flag that was never set reads as undefined, so the first use turns logging on.
    const set = !getIn(state, p);
    return {
      ...tell(`${what} are ${set ? "" : "no longer "}logged in the console.`),
      "apply-ops": [setAt(p, set)],
    };
  });
}

// Nothing in `events` runs from here. They travel in `then`, wrapped in one event because the
// prompt takes a single follow-up.
handle(":dev/ask", ({ state }, { label, events }) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: label,
      info: `This changes or may break “${editedScript(state)?.title || "Untitled"}”.`,
      "ok-label": "Go on",
      then: event(":dispatch-all", { events }),
    }),
  ],
}));
