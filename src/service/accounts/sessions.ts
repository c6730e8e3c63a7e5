import { randomUUID } from "node:crypto";
import { log } from "@service/log";
import { hashToken, randomToken } from "@service/storage/secrets";
import type { Store } from "@service/storage/store";
import type { Account, Session, Token, TokenPurpose } from "./records";

const DAY = 24 * 60 * 60_000;
/** A login that ends with the browser still has to end when nobody ever comes back to it. */
const FORGOTTEN_AFTER = 14 * DAY;

const endOf = (session: Session): number =>
  session["max-age"] === 0
    ? session["last-used-at"].getTime() + FORGOTTEN_AFTER
    : session["inserted-at"].getTime() + session["max-age"] * DAY;

export const isLive = (session: Session): boolean => endOf(session) > Date.now();

/** Starts a login and gives its token, which exists only in the answer. */
export function startSession(store: Store, account: Account, maxAge: number, userAgent: string): string {
  const token = randomToken();
  const now = new Date();
  const id = randomUUID();
  store.put(":sessions", id, {
    id,
    "account-id": account.id,
    "token-hash": hashToken(token),
    "inserted-at": now,
    "last-used-at": now,
    "max-age": maxAge,
    "user-agent": userAgent.slice(0, 300),
  });
  return token;
}

/** On a full disk people must still be able to read. */
function tidy(write: () => void): void {
  try {
    write();
  } catch (error) {
    log.error("A login's record could not be written", error);
  }
}

/** The login of a token; its last use is written at most once an hour. */
export function sessionOfToken(store: Store, token: string | undefined): Session | undefined {
  if (!token || token.length > 200) return undefined;
  const session = store.find(":sessions", "token-hash", hashToken(token))[0];
  if (!session) return undefined;
  if (!isLive(session)) {
    tidy(() => store.remove(":sessions", session.id));
    return undefined;
  }
  const now = new Date();
  if (now.getTime() - session["last-used-at"].getTime() < 60 * 60_000) return session;
  const used = { ...session, "last-used-at": now };
  tidy(() => store.put(":sessions", session.id, used));
  return used;
}

/** Keeps only the token's hash. */
export function issueToken(
  store: Store,
  secret: string,
  token: Omit<Token, "hash" | "expires-at"> & { readonly "lasts-ms": number },
): string {
  const { "lasts-ms": lasts, ...rest } = token;
  const hash = hashToken(secret);
  for (const old of store.find(":tokens", "account-id", token["account-id"]))
    if (old["expires-at"].getTime() <= Date.now()) store.remove(":tokens", old.hash);
  store.put(":tokens", hash, { ...rest, hash, "expires-at": new Date(Date.now() + lasts) });
  return secret;
}

/** Signs one browser or app in, once. */
export const issueLoginToken = (store: Store, accountId: string): string =>
  issueToken(store, randomToken(), { purpose: ":login", "account-id": accountId, "lasts-ms": 5 * 60_000 });

export function findToken(store: Store, secret: string, purpose: TokenPurpose): Token | undefined {
  const token = store.get(":tokens", hashToken(secret));
  return token?.purpose === purpose && token["expires-at"].getTime() > Date.now() ? token : undefined;
}

export const spendToken = (store: Store, secret: string): void => store.remove(":tokens", hashToken(secret));

/** Whose token it was, which then is spent. */
export function takeToken(
  store: Store,
  secret: string | null | undefined,
  purpose: TokenPurpose,
): string | undefined {
  const token = secret ? findToken(store, secret, purpose) : undefined;
  if (secret && token) spendToken(store, secret);
  return token?.["account-id"];
}

/** Spends all of an account's tokens of one purpose, so that an older mail can't be used after a newer one. */
export function spendTokensOf(store: Store, accountId: string, purpose: TokenPurpose): void {
  for (const token of store.find(":tokens", "account-id", accountId)) {
    if (token.purpose === purpose) store.remove(":tokens", token.hash);
  }
}
