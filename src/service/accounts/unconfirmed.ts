import type { Keyword } from "@model/data";
import { refused } from "@service/requests/request-checks";
import type { Account } from "./records";

/** What the welcome screens and an invitation need. */
const allowed: ReadonlySet<Keyword> = new Set<Keyword>([
  ":account/set-tz-offset",
  ":account/update-settings",
  ":accounts/complete-onboarding",
  ":accounts/edit",
  ":invitations/accept",
  ":invitations/reject",
  ":support/create-request",
  ":support/send-message",
  ":track/event",
]);

/** A guest has no address to confirm. */
export const isConfirmed = (account: Account): boolean => Boolean(account["confirmed-at"] || !account.email);

/** Anybody can sign up with any address, so such an account keeps nothing here. */
export function requireConfirmed(account: Account, action?: Keyword): void {
  if (!isConfirmed(account) && !(action && allowed.has(action)))
    throw refused("Please confirm your email address first.");
}
