import { hourlyLimit } from "@service/requests/limits";
import type { Request } from "@service/requests/registry";
import { type Fields, Refusal, requiredText } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { hashToken } from "@service/storage/secrets";
import { firstSettings } from "./language";
import { confirmationMail } from "./mails";
import { hashPassword } from "./passwords";
import { randomPhrase } from "./phrases";
import type { Account } from "./records";
import { issueToken, spendTokensOf } from "./sessions";
import { slowDown } from "./slow-down";

export const MIN_PASSWORD_LENGTH = 6;
const DAY = 24 * 60 * 60_000;

/** One for the whole process: guesses are counted wherever they are made. */
export const attempt = slowDown();

/** An address as it is compared and kept; `undefined` when it is none that a mail could go to. */
export function emailOf(text: string): string | undefined {
  const email = text.trim().toLowerCase();
  return email.length < 255 && /^[^\s@,;:<>()"\\]+@[^\s@,;:<>()"\\]+\.[^\s@,;:<>()"\\]+$/.test(email)
    ? email
    : undefined;
}

export const accountByEmail = (service: Service, email: string | undefined): Account | undefined =>
  service.store.find(":accounts", "email", email)[0];

export function createAccount(request: Request, email: string): Account {
  const id = newId();
  return request.store.put(":accounts", id, {
    id,
    email,
    "inserted-at": new Date(),
    "set-up?": false,
    "has-password?": false,
    info: {},
    settings: firstSettings(request),
  });
}

/** Keeps anybody from filling a stranger's mailbox. */
export const mayMail = hourlyLimit(10);

/** On the first day. */
const maySendWhileNew = hourlyLimit(100);
const maySendToOne = hourlyLimit(20);

/**
 * For each mail with words of the account's own to an address of its choice: it bears the service's name. Who is known
 * to the operator may write to many on the first day.
 */
export const mayWriteTo = (account: Account, email: string, isKnown = false): boolean =>
  (isKnown || Date.now() - account["inserted-at"].getTime() > DAY || maySendWhileNew(account.id)) &&
  maySendToOne(`${account.id} ${email}`);

/** A new phrase makes the ones in earlier mails useless. */
export async function sendConfirmation(service: Service, account: Account): Promise<void> {
  const { store } = service;
  if (!mayMail(account.email)) return;
  const phrase = randomPhrase();
  store.transaction(() => {
    spendTokensOf(store, account.id, ":confirm-email");
    issueToken(store, phrase, { purpose: ":confirm-email", "account-id": account.id, "lasts-ms": 7 * DAY });
  });
  await service.mail(confirmationMail(service, account, phrase));
}

/** Reads a new password. The limit keeps the slow hash from becoming a way to keep the service busy. */
export async function newPasswordHash(fields: Fields, name: string): Promise<string> {
  const password = requiredText(fields, name, 1000);
  if (password.length < MIN_PASSWORD_LENGTH) {
    const reason = `Password needs ${MIN_PASSWORD_LENGTH} characters minimum`;
    throw new Refusal(422, { "backend.mutations/error": reason, error: reason });
  }
  return hashPassword(password);
}

/** Sets the password and with it ends what could still stand in for one. Only this browser is known to have it. */
export function setPassword(request: Request, account: Account, hash: string): Account {
  const { store, "browser-id": browser } = request;
  return store.transaction(() => {
    store.put(":account-secrets", account.id, {
      ...store.get(":account-secrets", account.id),
      "password-hash": hash,
      "known-browsers": browser ? [hashToken(browser)] : [],
    });
    spendTokensOf(store, account.id, ":confirm-email");
    spendTokensOf(store, account.id, ":reset-password");
    return store.put(":accounts", account.id, { ...account, "set-up?": true, "has-password?": true });
  });
}

/** Ends an account's logins, all but the one that asks, and signs their windows out. */
export function endSessions(service: Service, accountId: string, exceptId?: string): void {
  const { store, connections } = service;
  // Each of these would start a new one.
  spendTokensOf(store, accountId, ":login");
  spendTokensOf(store, accountId, ":second-step");
  for (const session of store.find(":sessions", "account-id", accountId)) {
    if (session.id === exceptId) continue;
    store.remove(":sessions", session.id);
    store.afterCommit(() => connections.endSession(session.id));
  }
}
