// Mails and first scripts speak the language that their reader's windows show.
import { getIn } from "@model/data";
import french from "@model/texts/french.json";
import { firstSpoken, type Text, textIn, textsOf } from "@model/texts/texts";
import type { Request } from "@service/requests/registry";
import type { Account } from "./records";

/** An account, or a browser's `firstSettings`. */
type Reader = Pick<Account, "settings">;

const english = textIn();
const others = new Map<unknown, Text>([[":fr", textIn(textsOf(french))]]);

/** "shown-locale" is what the windows show as long as nothing was chosen. */
const localeOf = (account: Reader | undefined): unknown =>
  getIn(account?.settings, [":locale"]) ?? getIn(account?.settings, [":shown-locale"]);

export const textFor = (account: Reader | undefined): Text => others.get(localeOf(account)) ?? english;

/** As a tag, for dates and numbers beside such texts. */
export const languageOf = (account: Reader): string => (localeOf(account) === ":fr" ? "fr" : "en-US");

/** What a new account's windows will show, by the browser that asks for it. */
export function firstSettings({ "accept-language": accepted }: Request): Account["settings"] {
  const locale = firstSpoken(accepted.split(","));
  return locale ? { "shown-locale": locale } : {};
}
