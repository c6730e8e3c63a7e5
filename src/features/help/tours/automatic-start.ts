import { type AppEvent, event } from "@client/core/loop/events";
import { isDocumentFlavour, isNarrowWindow } from "@client/core/state/accessors";
import { isGuest, isOnboarded, signedInAccount } from "@client/core/state/account";
import { accountSetting } from "@client/core/state/account-settings";
import type { State } from "@client/core/state/state";
import { type Keyword, ValueSet } from "@model/data";

/** The tour that a writer gets without asking when a draft has loaded, until they have finished it. */
export function automaticTour(state: State): AppEvent | undefined {
  const account = signedInAccount(state);
  const acquired = accountSetting(state, [":skills", ":acquired"]);
  const has = (id: Keyword) => acquired instanceof ValueSet && acquired.has(id);
  // A narrow window lacks most of the controls that a tour points at.
  if (!account || isNarrowWindow(state) || state.ui?.skills?.current) return undefined;
  const challenge = ":kest-month/open-all-beats";
  if (state.edit?.draft?.info?.["kest-month?"] && !has(challenge))
    return event(":skills/start", { id: challenge, "intro?": true });
  const introduction = ":getting-started-1/skill-center";
  const isOffered =
    isDocumentFlavour(state) &&
    !isGuest(account) &&
    isOnboarded(account) &&
    account.settings?.onboarding?.vertical !== ":academic";
  return isOffered && !has(introduction)
    ? event(":skills/start", { id: introduction, "intro?": true })
    : undefined;
}
