import { event, handle } from "@client/core/loop/events";

declare module "@client/core/loop/events" {
  interface Events {
    /** The message with this key is not shown to the account again. */
    ":account/dismiss": { readonly "dismiss-key": string };
  }
}

handle(":account/dismiss", (_, { "dismiss-key": item }) => ({
  dispatch: [event(":ui/mark-seen", { item })],
}));
