/*
 * Turns a login that the service has accepted into one set of effects: the stored session, the
 * changed state, the connection and the next screen. The main function asks a helper which clients
 * are new to the account, and decides between an intent, an address, a guest's draft and a plain
 * topic. It only returns descriptions of effects, so a caller can extend or merge them before they
 * run. The one part that writes by itself is the effect for guest tokens, which fills two
 * dictionaries in local storage.
 */
import { log } from "@client/core/errors/log";
import { type Effects, effect } from "@client/core/loop/effects";
import { type AppEvent, event } from "@client/core/loop/events";
import { type Topic, topic } from "@client/core/routes/topics";
import { type Account, isGuest, isOnboarded } from "@client/core/state/account";
import type { UrlTarget } from "@client/core/state/initial-state";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { dict, type Keyword, setIn, setOf, type ValueSet } from "@model/data";
import type { DraftId } from "@model/document/paragraph";

declare module "@client/core/state/account" {
  interface AccountSettings {
    /** The systems, browsers and apps that the account was used in. */
    readonly "used-clients"?: ValueSet<Keyword>;
  }
}

declare module "@client/core/state/state" {
  interface State {
    /** An address to open once the visitor is signed in. */
    readonly "continue-at"?: string | null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "keep-guest-token"?: {
      readonly "draft-id": DraftId;
      readonly "account-id": string;
      readonly token: string;
    } | null;
  }
}

// Read at this moment: another draft or another tab may have added one since the start.
effect("keep-guest-token", ({ "draft-id": draftId, "account-id": accountId, token }, system) => {
  const storage = system[":editor.system/storage"];
  // A missing key starts as an empty dictionary. Only the entry under this id is set, so the
  // tokens of other drafts and accounts stay.
  const add = (key: string, id: string) =>
    storage.writeLocal(key, setIn(storage.readLocal(key) ?? dict(), [id], token));
  // A failed write is logged and goes no further. If the first one throws, the second isn't tried.
  try {
    add("guest-tokens", draftId);
    add("guest-account-tokens", accountId);
  } catch (error) {
    log.warn("editor.events.session", "guest token not stored", error);
  }
});

export type Login = {
  readonly account: Account;
  readonly token: string;
  readonly topic?: Topic | ":current" | undefined;
  readonly "continue-at"?: string | undefined;
  readonly "pending-view"?: UrlTarget | undefined;
  readonly "guest-token"?: string | undefined;
  /** Days that the login lasts; with 0 only this tab keeps it. */
  readonly "max-age"?: number | undefined;
};

/**
 * Compares this client's tags with those saved in the account. The metric depends on the kind of
 * client alone, the saving on all three tags: a new browser on a known kind of client is saved but
 * not counted.
 */
function usedClients(state: State, account: Account) {
  const { platform, browser, ...info } = state["env-info"] ?? {};
  // The iOS flag wins over the desktop flag; without environment info the client counts as a
  // browser.
  const client: Keyword = info["ios?"] ? ":ios-app" : info["desktop?"] ? ":desktop-app" : ":browser";
  const known = account.settings?.["used-clients"] ?? setOf<Keyword>();
  // Tags that are undefined are left out, or they would enlarge the set. With one known tag and
  // one new one the sizes are 2 and 1, so the settings are saved; with nothing new they are equal
  // and no event is sent.
  const all = setOf([...known, ...[platform, browser, client].filter((tag) => tag !== undefined)]);
  return {
    metrics: known.has(client) ? [] : [["used-client", { client, platform, browser }] as const],
    saved: all.size > known.size ? [event(":settings/set", { p: [":used-clients"], v: all })] : [],
  };
}

/** Turns an accepted login into the stored session, the connection and the next screen. */
export function loginSuccessEffects(state: State, login: Login): Effects {
  const { account, token, "guest-token": guestToken, "pending-view": view } = login;
  const next = login.topic === ":current" ? state.topic : login.topic;
  const href = login["continue-at"] ?? state["continue-at"];
  // Needs a guest account, a guest token and a draft as the target, since the draft's id is taken
  // from that topic. Otherwise it is null and the login opens its screen in the usual way.
  const guestOpening =
    guestToken && isGuest(account) && next?.[0] === ":drafts"
      ? { "draft-id": next[1], "account-id": account.id, token: guestToken }
      : null;
  const enter = (target: Topic) => event(":transition", { topic: target, "force?": true });
  const opening = enter(next ?? topic(":desk"));
  const { metrics, saved } = usedClients(state, account);

  // An intent comes first, but an account that isn't onboarded goes to the welcome screen before
  // it, unless a guest opens a draft. With an address or a guest's draft nothing is dispatched
  // here, because “open-url” or “:login/hello” leads on.
  const following = (): readonly AppEvent[] => {
    if (state["auth-intent"])
      return [guestOpening || isOnboarded(account) ? event(":handle-auth-intent") : enter(topic(":welcome"))];
    return href || guestOpening ? [] : [opening];
  };

  // The address is cleared in storage and in state, while “open-url” uses the value read above: it
  // is followed once. For a guest's draft, “:login/hello” gets the same opening for success and
  // failure, so the draft is opened either way.
  return {
    "storage/use": login["max-age"] === 0 ? ":tab" : ":local",
    storage: {
      items: dict<string, unknown>([
        ["current-account", account],
        ["auth-token", token],
        ["has-logged-in", true],
        ["last-topic", href ? topic(":desk") : (next ?? null)],
        ["continue-at", null],
      ]),
    },
    "local-storage": { items: dict([["has-logged-in", true]]) },
    // A login that ended with its tab has left its drafts in the cache.
    "db/clear": state["current-account"]?.id !== account.id && { "cache-only?": true },
    "keep-guest-token": guestOpening,
    "apply-ops": [
      setAt([":auth-token"], token),
      setAt([":current-account"], account),
      setAt([":continue-at"], null),
      ...(view ? [setAt([":url-target"], view)] : []),
    ],
    identify: account,
    connect: { "auth-token": token },
    "open-url": href ? { href, "same-window?": true } : null,
    metrics,
    "dispatch-after": [
      ...saved,
      ...(guestOpening ? [event(":login/hello", { then: opening, "on-error": opening })] : []),
    ],
    dispatch: [...following(), ...(state["env-info"]?.["desktop?"] ? [event(":app/set-auth-token")] : [])],
  };
}
