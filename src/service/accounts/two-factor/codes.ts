import type { Service } from "@service/start";
import { hashToken, sameText, unsealed } from "@service/storage/secrets";
import type { Store } from "@service/storage/store";
import { TOTP } from "otpauth";
import { attempt } from "../accounts";
import { normalisePhrase } from "../phrases";
import type { Account, AccountSecrets, TwoFactor } from "../records";

const STEP_MS = 30_000;

/** The step of time that the code belongs to, when it is right and newer than the last one used. */
function stepOf(secret: string, last: number, code: string): number | undefined {
  if (!/^\d{6}$/.test(code)) return undefined;
  const timestamp = Date.now();
  const offset = new TOTP({ secret }).validate({ token: code, timestamp, window: 1 });
  const step = offset === null ? 0 : Math.floor(timestamp / STEP_MS) + offset;
  return step > last ? step : undefined;
}

export function changeSecrets(store: Store, accountId: string, changes: Partial<AccountSecrets>): void {
  store.put(":account-secrets", accountId, { ...store.get(":account-secrets", accountId), ...changes });
}

export const needsCode = (store: Store, accountId: string): boolean =>
  Boolean(store.get(":account-secrets", accountId)?.["two-factor"]);

/** Arabic and Persian keyboards write digits of their own, and input methods wide ones. */
const plainDigits = (code: string): string =>
  code.replace(/[\u0660-\u0669\u06f0-\u06f9\uff10-\uff19]/g, (digit) => String(digit.charCodeAt(0) % 16));

/** Uses the code up if it is right. Wrong ones count against the account, from wherever they come. */
export const spendCode = (
  { store, settings }: Service,
  accountId: string,
  code: string,
  which: "two-factor" | "pending-two-factor" = "two-factor",
): Promise<boolean> =>
  attempt(`code ${accountId}`, async () => {
    const kept = store.get(":account-secrets", accountId)?.[which];
    const step =
      kept &&
      stepOf(
        unsealed(settings.dataDir, kept["sealed-secret"]),
        kept["last-step"] ?? 0,
        plainDigits(code).replace(/\s/g, ""),
      );
    if (!kept || !step) return false;
    changeSecrets(store, accountId, { [which]: { ...kept, "last-step": step } });
    return true;
  });

/** Turns the codes on, or without a secret off. */
export function setTwoFactor(store: Store, accountId: string, twoFactor: TwoFactor | undefined): Account {
  return store.transaction(() => {
    changeSecrets(store, accountId, { "two-factor": twoFactor, "pending-two-factor": undefined });
    return store.put(":accounts", accountId, {
      ...store.get(":accounts", accountId)!,
      "tfa?": Boolean(twoFactor),
    });
  });
}

export const hashPhrase = (phrase: string): string => hashToken(normalisePhrase(phrase));

/** For a writer who has lost the authenticator and still has the phrase. False when the two don't match. */
export function turnOffByPhrase(store: Store, email: string, phrase: string): boolean {
  const [account] = store.find(":accounts", "email", email.trim().toLowerCase());
  const hash = store.get(":account-secrets", account?.id)?.["two-factor"]?.["phrase-hash"];
  if (!account || !hash || !sameText(hash, hashPhrase(phrase))) return false;
  setTwoFactor(store, account.id, undefined);
  return true;
}
