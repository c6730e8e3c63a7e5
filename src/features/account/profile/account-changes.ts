// What the panels' requests have in common.
import { type AppEvent, event, handle } from "@client/core/loop/events";
import type { MutationRequest } from "@client/core/records/mutate";
import type { Action } from "@client/core/records/mutations";
import { accountSettingPath } from "@client/core/state/account-settings";
import type { Text } from "@client/core/views/translation";

declare module "@client/core/loop/events" {
  interface Events {
    /** An answer of the service has replaced the account. */
    ":account/changed": { readonly next: readonly AppEvent[] };
  }
}

// The answer lacks the settings that were still on their way.
handle(":account/changed", ({ state }, { next }) => ({
  "apply-ops": (state["unsaved-settings"] ?? []).map(({ p, v }) => ({
    p: accountSettingPath(p),
    set: v ?? null,
  })),
  dispatch: next,
}));

export const failureNotice = (text: Text) => ({
  "default-message": text("errors/our-end", "Something went wrong on our end, please try again later."),
  "disappear-after": 5000,
});

/** A request whose answer holds the account. */
export const accountChange = (text: Text, action: Action, ...next: readonly AppEvent[]): MutationRequest => ({
  action,
  then: event(":account/changed", { next }),
  "error-notice": failureNotice(text),
});

export const doneNotice = (message: string): AppEvent =>
  event(":notifications/flash", { emoji: "✅", message, "disappear-after": 2000 });
