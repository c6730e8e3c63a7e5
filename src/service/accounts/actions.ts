import { changeAll, dict, type Path } from "@model/data";
import {
  type ActionReply,
  type SignedIn,
  serveAction,
  servePublicAction,
  serveQuery,
  serveRoute,
  takesLong,
} from "@service/requests/registry";
import {
  fieldsOf,
  optionalText,
  Refusal,
  refused,
  refuseGrowth,
  requiredChange,
  requiredText,
} from "@service/requests/request-checks";
import { invitationsFor } from "@service/sharing/accepting";
import { scriptRole, scriptsOf } from "@service/sharing/access";
import { isGuest } from "@service/sharing/records";
import { keepImage, removeFile, sendFile } from "@service/storage/files";
import {
  accountByEmail,
  attempt,
  emailOf,
  endSessions,
  mayMail,
  newPasswordHash,
  setPassword,
} from "./accounts";
import { accountByPassword } from "./given-passwords";
import { emailChangeMail } from "./mails";
import { normalisePhrase, randomPhrase } from "./phrases";
import type { Account, Token } from "./records";
import { findToken, isLive, issueLoginToken, issueToken, spendTokensOf, startSession } from "./sessions";
import { slowFailures } from "./slow-down";
import { accountView, withAccount } from "./view";

const accountPath: Path = [":current-account"];

/** Everybody who holds a guest's link is that guest. */
function refuseGuest(account: Account): void {
  if (isGuest(account)) throw refused("A guest has no account to change.");
}

serveQuery(":current-account", (request) => dict([[accountPath, accountView(request, request.account)]]));

const tryPhrase = slowFailures();

// Mail programs open links too, so the words work until the account has its password.
servePublicAction(":accounts/confirm-email", async (request, params) => {
  const { store } = request;
  const phrase = normalisePhrase(requiredText(fieldsOf(params), "token", 200));
  const token = await tryPhrase(request.address, async () => findToken(store, phrase, ":confirm-email"));
  const found = store.get(":accounts", token?.["account-id"]);
  if (!found) throw refused("Wrong token.");
  // Anybody can send the link of their own mail, and would read what is written in their account.
  const isAnothers = request.account && request.account.id !== found.id && !isGuest(request.account);
  if (isAnothers && fieldsOf(params)["switch?"] !== true) return { then: { "belongs-to": found.email } };
  return store.transaction(() => {
    let account = found;
    if (!account["confirmed-at"]) {
      account = store.put(":accounts", found.id, { ...found, "confirmed-at": new Date() });
      // Anybody may have signed up with this address before its owner did.
      endSessions(request, account.id, request.session?.id);
    }
    const isSignedIn = request.account?.id === account.id;
    return withAccount(
      request,
      account,
      isSignedIn ? undefined : { token: startSession(store, account, 3650, request["user-agent"]) },
    );
  });
});

serveAction(":accounts/edit", async (request, params) => {
  const { account, session, store } = request;
  const fields = fieldsOf(params);
  const name = optionalText(fields, "name", 200).trim();
  if ("name" in fields && name === "") throw refused("Name cannot be empty");
  let hash: string | undefined;
  if (fields["password"] === "") throw refused("Please enter a new password.");
  if (fields["password"]) {
    const stored = store.get(":account-secrets", account.id)?.["password-hash"];
    // An account that got its password by a reset link is still asked for one along with its first name.
    if (stored && account.name) {
      const old = optionalText(fields, "old-password", 1000);
      if (!(await accountByPassword(request, account.email, old))) throw refused("Wrong password.");
    } else if (!account["confirmed-at"]) throw refused("Please confirm your email address first.");
    hash = await newPasswordHash(fields, "password");
  }
  return store.transaction(() => {
    // Other requests may have changed the account while the password was hashed.
    const current = store.get(":accounts", account.id) ?? account;
    let edited = name ? store.put(":accounts", account.id, { ...current, name }) : current;
    if (hash) {
      edited = setPassword(request, edited, hash);
      endSessions(request, account.id, session.id);
    }
    return withAccount(request, edited);
  });
});

export function changeSettings(
  { store, account }: SignedIn,
  changes: readonly (readonly [path: Path, value: unknown])[],
): ActionReply {
  store.transaction(() => {
    const current = store.get(":accounts", account.id) ?? account;
    const settings = changeAll(current.settings, changes);
    refuseGrowth(current.settings, settings, "Your settings");
    store.put(":accounts", account.id, { ...current, settings });
  });
  // The client has newer settings already than the ones in this request.
  return {};
}

takesLong(":account/update-settings", 3_000_000);
serveAction(":account/update-settings", (request, params) => {
  const changes = fieldsOf(params)["changes"];
  if (!Array.isArray(changes)) throw new Refusal(400);
  return changeSettings(
    request,
    changes.map((change) => {
      const { p: path, v: value } = fieldsOf(change);
      return requiredChange(path, value);
    }),
  );
});

serveAction(":accounts/complete-onboarding", (request) => {
  const { store, account } = request;
  const ownsScript = scriptsOf(store, account.id).some(
    (script) => scriptRole(store, account.id, script) === "owner",
  );
  // Who was invited and has signed up by another door finds that on the desk.
  const hasWork = ownsScript || invitationsFor(store, account).length > 0;
  const reply = changeSettings(request, [[[":onboarding", ":completed?"], true]]);
  return { ...reply, then: { "has-work?": hasWork } };
});

serveAction(":account/set-tz-offset", (request, params) => {
  const value = fieldsOf(params)["tz-offset"];
  if (typeof value !== "number") throw new Refusal(400);
  return changeSettings(request, [[[":schedule", ":tz-offset"], value]]);
});

serveAction(":accounts/set-avatar", async (request) => {
  const { store, account, file } = request;
  refuseGuest(account);
  const image = file ? (await keepImage(request, account.id, file)).id : undefined;
  const current = store.get(":accounts", account.id) ?? account;
  const reply = withAccount(request, store.put(":accounts", account.id, { ...current, "image-id": image }));
  await removeFile(request, current["image-id"]);
  return reply;
});

serveRoute("GET /profiles/:account/:image", (request) => sendFile(request, request.named["image"] ?? ""), {
  "any-session?": true,
});

serveAction(":account/change-email", async (request, params) => {
  const { account, store } = request;
  refuseGuest(account);
  const email = emailOf(requiredText(fieldsOf(params), "new-email"));
  if (!email) throw refused("Please enter a valid email address.");
  if (accountByEmail(request, email)) throw refused("This email address is taken.");
  if (!mayMail(account.email) || !mayMail(email)) throw refused("Too many attempts. Try again later.");
  const phrases = [randomPhrase(), randomPhrase()] as const;
  store.transaction(() => {
    spendTokensOf(store, account.id, ":change-email");
    for (const [index, phrase] of phrases.entries()) {
      issueToken(store, `${index} ${phrase}`, {
        purpose: ":change-email",
        "account-id": account.id,
        email,
        "lasts-ms": 24 * 60 * 60_000,
      });
    }
  });
  await request.mail(emailChangeMail(account, account.email, email, phrases[0]));
  await request.mail(emailChangeMail(account, email, email, phrases[1]));
  return {};
});

serveAction(":account/confirm-email-change", async (request, params) => {
  const { account, store } = request;
  const fields = fieldsOf(params);
  const email = emailOf(requiredText(fields, "new-email"));
  const tokenOf = (index: number, name: string): Token | undefined => {
    const phrase = normalisePhrase(requiredText(fields, name, 200));
    const token = findToken(store, `${index} ${phrase}`, ":change-email");
    return token?.["account-id"] === account.id && token.email === email ? token : undefined;
  };
  const isRight = await attempt(
    `phrase ${account.id}`,
    async () => tokenOf(0, "old-code") !== undefined && tokenOf(1, "new-code") !== undefined,
  );
  if (!isRight || !email || accountByEmail(request, email)) throw refused("Wrong code.");
  return store.transaction(() => {
    spendTokensOf(store, account.id, ":change-email");
    // What was mailed to the old address must not open the account any more.
    spendTokensOf(store, account.id, ":reset-password");
    spendTokensOf(store, account.id, ":confirm-email");
    const current = store.get(":accounts", account.id) ?? account;
    return withAccount(request, store.put(":accounts", account.id, { ...current, email }));
  });
});

serveQuery(":desk/all-sessions", ({ account, session, store }) => {
  const others = store
    .find(":sessions", "account-id", account.id)
    .filter((other) => other.id !== session.id && isLive(other) && !isGuest(account))
    .map(
      (other) =>
        [
          other.id,
          {
            "session-id": other.id,
            "inserted-at": other["inserted-at"],
            "last-used-at": other["last-used-at"],
            "user-agent": other["user-agent"],
          },
        ] as const,
    );
  return dict([[[":desk/all-sessions"], dict(others)]]);
});

serveAction(":accounts/revoke-session", ({ account, store, connections }, params) => {
  refuseGuest(account);
  const id = requiredText(fieldsOf(params), "session-id", 100);
  if (store.get(":sessions", id)?.["account-id"] === account.id) {
    // One that it has put aside would bring it back.
    spendTokensOf(store, account.id, ":login");
    store.remove(":sessions", id);
    connections.endSession(id);
  }
  return {};
});

serveAction(":account/login-token", ({ account, store }) => ({
  then: {
    token: issueLoginToken(store, account.id),
  },
}));
