import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { isOutboxEmpty } from "@client/core/state/accessors";
import { query } from "@client/core/views/queries";
import { toggleAtPath } from "@client/ui/interface-state";
import { getIn } from "@model/data";
import { hasWork, readWork, type StoredWork, unsyncedPrompt } from "../logout";
import { failureNotice } from "./account-changes";

type Farewell = { readonly reason: string };

declare module "@client/core/loop/events" {
  interface Events {
    ":desk/toggle-delete-account": { readonly "close?"?: boolean };
    /** Asks first when this device holds edits that the service doesn't have. */
    ":accounts/?delete": Farewell;
    ":accounts/work-read": Farewell & { readonly data?: StoredWork };
    ":accounts/delete": Farewell;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":accounts/delete": (params: Farewell) => object;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":desk/deleting-account?": () => boolean | undefined;
  }
}

const flagPath = [":edit", ":ui", ":toggles", ":desk/deleting-account?"] as const;

query(":desk/deleting-account?", () => flagPath);

handle(":desk/toggle-delete-account", ({ state }, options) => toggleAtPath(flagPath, state, options));

handle(":accounts/?delete", ({ state }, farewell) =>
  readWork(state["current-account"] ?? null, event(":accounts/work-read", farewell)),
);

handle(":accounts/work-read", ({ state, text }, { reason, data }) => {
  // Their answer came after they had thought better of it.
  if (!getIn(state, flagPath)) return undefined;
  const deletion = event(":accounts/delete", { reason });
  return { dispatch: [hasWork(data) || !isOutboxEmpty(state) ? unsyncedPrompt(text, deletion) : deletion] };
});

handle(":accounts/delete", ({ text }, farewell) => ({
  mutate: [
    {
      action: action(":accounts/delete", farewell),
      // Who can't be answered now may think better of it until there is a line.
      "gives-up?": true,
      then: event(":logout/complete", { "discard?": true }),
      "error-notice": failureNotice(text),
    },
  ],
}));
