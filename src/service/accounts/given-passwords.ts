// Whoever knows a password needn't wait for those who guess it.
import type { Request } from "@service/requests/registry";
import { hashToken } from "@service/storage/secrets";
import { accountByEmail, attempt, emailOf } from "./accounts";
import { isPassword } from "./passwords";
import type { Account, AccountSecrets } from "./records";
import { slowFailures } from "./slow-down";

type Asked = Pick<Request, "store" | "browser-id">;

const MOST_BROWSERS = 20;

const isKnown = (secrets: AccountSecrets | undefined, browser: string): boolean =>
  secrets?.["known-browsers"]?.includes(hashToken(browser)) === true;

/** Somebody has just signed in from it. */
export function rememberBrowser({ store, "browser-id": browser }: Asked, accountId: string): void {
  const secrets = store.get(":account-secrets", accountId);
  if (!browser || isKnown(secrets, browser)) return;
  const known = [...(secrets?.["known-browsers"] ?? []), hashToken(browser)].slice(-MOST_BROWSERS);
  store.put(":account-secrets", accountId, { ...secrets, "known-browsers": known });
}

/** Against one password tried on many accounts. A whole class may share the address, and mistype. */
const attemptOfSender = slowFailures();

/**
 * The account whose password this is. A browser that has signed in to it before is checked first, and its failures count
 * alone; all others share their network's.
 */
export async function accountByPassword(
  request: Request,
  email: string,
  password: string,
): Promise<Account | undefined> {
  const { store, address: network, "browser-id": browser } = request;
  const address = emailOf(email);
  const check = async (guess?: readonly [string, string]) => {
    const account = accountByEmail(request, address);
    const hash = store.get(":account-secrets", account?.id)?.["password-hash"];
    return (await isPassword(password.slice(0, 1000), hash, guess)) ? account : undefined;
  };
  const secrets = store.get(":account-secrets", accountByEmail(request, address)?.id);
  if (browser && isKnown(secrets, browser)) return attempt(`login ${address} from ${browser}`, () => check());
  return attempt(`login ${address} ${network}`, () =>
    attemptOfSender(network, () => check([address ?? "nobody", network]), browser),
  );
}
