import { event, handle } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";

declare module "@client/core/loop/events" {
  interface Events {
    ":settings/toggle-popover": null;
    /** Page breaks as a thin line, in place of the pages' margins. */
    ":settings/set-condensed": { readonly "on?": boolean };
    ":dev/disconnect": null;
    /** Starts the page anew at the desk. */
    ":dev/refresh-desk": null;
  }
}

handle(":settings/toggle-popover", () => ({
  dispatch: [event(":ui/toggle", { flag: ":settings/popover-open?" })],
}));

handle(":settings/set-condensed", (_, { "on?": isOn }) => ({
  dispatch: [event(":settings/set", { p: [":view", ":condensed?"], v: isOn })],
}));

handle(":dev/disconnect", () => ({ "disconnect-channel": true }));

// The draft is not left first: the reload could cut off the storing of its unsent edits, which a closing page
// finishes at once.
handle(":dev/refresh-desk", () => ({
  "set-browser-path": { path: "/desk", topic: topic(":desk") },
  reload: { "same-page?": true },
}));
