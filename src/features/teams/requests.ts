// What the requests of teams, organisations and assignments have in common.
import { type AppEvent, event } from "@client/core/loop/events";
import type { MutationRequest } from "@client/core/records/mutate";
import type { Action } from "@client/core/records/mutations";
import { textSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { listedAddresses } from "@client/core/views/email";
import type { Text } from "@client/core/views/translation";
import type { Keyword } from "@model/data";

export type NotMailed = { readonly "not-mailed"?: readonly string[] };

/** What the service made of a list of addresses. */
export type AddedAddresses = NotMailed & {
  readonly "valid-emails"?: readonly string[];
  readonly "invalid-emails"?: readonly string[];
  readonly "duplicate-emails"?: readonly string[];
};

export const addressesTypedInto = (state: State, setting: Keyword): string[] =>
  listedAddresses(textSetting(state, setting));

export const groupChange = (text: Text, action: Action, then?: AppEvent): readonly MutationRequest[] => [
  {
    action,
    then,
    "error-notice": {
      "default-message": text("errors/our-end", "Something went wrong on our end, please try again later."),
      "disappear-after": 5000,
    },
  },
];

export const flash = (message: string): AppEvent =>
  event(":notifications/flash", { kind: ":info", message, "disappear-after": 3000 });

/** Empties a field and the interface value behind it. */
export const emptied = (setting: Keyword, elementId: string): readonly AppEvent[] => [
  event(":ui/set-value", { setting, value: "" }),
  event(":ui.input/set-value", { "element-id": elementId }),
  event(":ui.input/reset-textarea-height", { "element-id": elementId }),
];

const MOST_NAMED = 10;

export function notMailedWarning(text: Text, { "not-mailed": emails = [] }: NotMailed): readonly AppEvent[] {
  if (emails.length === 0) return [];
  const named = emails.slice(0, MOST_NAMED).join(", ") + (emails.length > MOST_NAMED ? ", …" : "");
  const message = text(
    "teams/not-mailed",
    "No invitation could be sent to %1. Please invite them again later.",
    [named],
  );
  return [event(":notifications/show", { kind: ":warn", message, "disappear-after": null })];
}
