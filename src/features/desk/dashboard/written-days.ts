import { handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { setAt } from "@client/core/state/set-at";
import { dayOfMoment } from "@client/ui/pickers/days";

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":journal/note-day": (params: { readonly date: string }) => object;
  }
}

declare module "@client/core/state/state" {
  interface State {
    /** The last day that was noted without a line. */
    readonly "written-on"?: string;
  }
}

handle(":journal/wrote-offline", ({ state, now }) => {
  const date = dayOfMoment(new Date(now)).toString();
  if (state["written-on"] === date || !state["current-account"]?.id) return;
  return {
    "apply-ops": [setAt([":written-on"], date)],
    mutate: [{ action: action(":journal/note-day", { date }), "keep-as": [":written-days", date] }],
  };
});
