import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { iosAppAddress } from "@model/product/build";
import { RATING_PROMPT } from "./rating";

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":production/activate": () => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** With `later?` the question comes again at the next start. */
    ":desk/rate-app": { readonly "later?"?: boolean };
    ":production/activate": null;
  }
}

handle(":desk/rate-app", (_, payload) => ({
  dispatch: payload?.["later?"]
    ? [event(":desk/dismiss", { item: RATING_PROMPT })]
    : [event(":ui/mark-seen", { item: RATING_PROMPT }), event(":open-link", { href: iosAppAddress })],
}));

handle(":production/activate", ({ text }) => ({
  mutate: [
    {
      action: action(":production/activate"),
      "error-notice": {
        "default-message": text("desk/change-failed", "The change could not be saved. Please try again."),
      },
    },
  ],
}));
