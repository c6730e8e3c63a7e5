import { emailOf } from "@service/accounts/accounts";
import { type Fields, isText, refused } from "@service/requests/request-checks";

const MOST_ADDRESSES = 500;

export type Addresses = { readonly valid: readonly string[]; readonly invalid: readonly string[] };

/** What was typed under `emails`, without empty and repeated entries. */
export function addressesIn(fields: Fields): Addresses {
  const given = fields["emails"];
  const typed = (Array.isArray(given) ? given : []).filter(isText).filter((text) => text.trim() !== "");
  if (typed.length > MOST_ADDRESSES)
    throw refused(`Please enter at most ${MOST_ADDRESSES} addresses at a time.`);
  return {
    valid: [...new Set(typed.flatMap((text) => emailOf(text) ?? []))],
    invalid: [...new Set(typed.filter((text) => !emailOf(text)))],
  };
}
