/*
 * Lets somebody who has lost a password choose a new one through a mailed link. Asking for it
 * issues a token that lasts an hour and mails it; opening the link shows a form, and sending that
 * form hashes the password, stores it and ends the account's sessions. Nothing but the token in
 * the address says whose password it is, so both routes of the link find the account through
 * `accountOf` and show `expired` when there is none.
 */
import type { Text } from "@model/texts/texts";
import { log } from "@service/log";
import { type HttpRequest, serveRoute } from "@service/requests/registry";
import { fieldsOf, optionalText, Refusal } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { randomToken } from "@service/storage/secrets";
import {
  accountByEmail,
  emailOf,
  endSessions,
  MIN_PASSWORD_LENGTH,
  mayMail,
  newPasswordHash,
  setPassword,
} from "./accounts";
import { passwordResetMail } from "./mails";
import type { Account } from "./records";
import { findToken, issueToken, spendTokensOf } from "./sessions";
import { sheetButtonClass, sheetFor, sheetMessage } from "./sheet-page";

/** The link goes to the account's own address and nowhere else. False when no mail has gone out. */
export async function mailPasswordReset(service: Service, account: Account): Promise<boolean> {
  const { store } = service;
  // Asked before any token is touched, so that a link mailed earlier keeps working when no new
  // mail may go out.
  if (!mayMail(account.email)) return false;
  const token = randomToken();
  try {
    // Old tokens go in the same step that brings the new one, so only the latest link works. This
    // is done before the mail leaves, so that its link works on arrival; if the sending fails, the
    // earlier links are spent all the same.
    store.transaction(() => {
      spendTokensOf(store, account.id, ":reset-password");
      issueToken(store, token, {
        purpose: ":reset-password",
        "account-id": account.id,
        "lasts-ms": 60 * 60_000,
      });
    });
    await service.mail(passwordResetMail(service, account, token));
    return true;
  } catch (error) {
    // The route below doesn't wait for the result, so an error passed on from here would be a
    // rejection that nobody handles.
    log.error("A mail could not be sent", error);
    return false;
  }
}

// The answer is the same for every address, at once: neither it nor its time tells who has an account.
serveRoute(
  "POST /password-reset",
  (request) => {
    const email = emailOf(optionalText(fieldsOf(request.params), "email"));
    const account = accountByEmail(request, email);
    if (account) void mailPasswordReset(request, account);
    return { body: {} };
  },
  { "any-session?": true },
);

/** In the language of the mail that has led here. */
async function page(request: HttpRequest, account: Account | undefined, contentIn: (text: Text) => string) {
  return { page: await sheetFor(request, account, contentIn) };
}

/**
 * The form names no action, so the browser posts it to the address it is on, which still carries
 * the token. After a refusal the same hint about the length comes back as an alert.
 */
const form =
  (isRefused = false) =>
  (text: Text): string =>
    `<h1>${text("reset/choose", "Choose a password")}</h1>
<form method="post" class="sign-in-form">
  <div>
    <label class="field-label" for="password">${text("account/new-password", "New password")}</label>
    <input class="field is-large" id="password" type="password" name="password" autocomplete="new-password"
      minlength="${MIN_PASSWORD_LENGTH}" aria-describedby="hint" aria-invalid="${isRefused}" required autofocus>
    <p id="hint" ${isRefused ? 'class="field-hint is-error" role="alert"' : 'class="field-hint"'}>
      ${text("reset/at-least", "Please choose a password of at least %1 characters.", [MIN_PASSWORD_LENGTH])}
    </p>
  </div>
  <button class="${sheetButtonClass}">${text("reset/save", "Save password")}</button>
</form>`;

/**
 * Saving a password signs nobody in, so the closing pages lead to the sign-in page.
 */
const ending = (title: string, message: string, link: string): string =>
  sheetMessage(title, message, { label: link, href: "/login" });

const expired = (text: Text): string =>
  ending(
    text("reset/expired", "Link expired"),
    text(
      "reset/expired-info",
      "This link is no longer valid. “Forgot password” on the sign-in page sends you a new one.",
    ),
    text("reset/to-sign-in", "Go to the sign-in page"),
  );

const saved = (text: Text): string =>
  ending(
    text("reset/all-set", "All set"),
    text("reset/saved", "Your new password is saved."),
    text("reset/sign-in", "Sign in"),
  );

/**
 * Looks the token up without spending it, so one link can show the form, have a password refused
 * and be sent again.
 */
function accountOf(request: HttpRequest): Account | undefined {
  const token = findToken(request.store, request.named["token"] ?? "", ":reset-password");
  return request.store.get(":accounts", token?.["account-id"]);
}

serveRoute(
  "GET /password-reset/:token",
  (request) => {
    const account = accountOf(request);
    return page(request, account, account ? form() : expired);
  },
  { "any-session?": true },
);

// The token in the address proves more than a page's own token would.
serveRoute(
  "POST /password-reset/:token",
  async (request) => {
    const named = accountOf(request);
    if (!named) return page(request, named, expired);
    let hash: string;
    try {
      // Hashing is slow and has to be awaited, so it is done before the transaction, whose
      // callback runs without a pause.
      hash = await newPasswordHash(fieldsOf(request.params), "password");
    } catch (error) {
      // Only a refused password brings the form back; any other error is passed on.
      if (!(error instanceof Refusal)) throw error;
      return page(request, named, form(true));
    }
    // The link may have been used while the password was hashed.
    const account = accountOf(request);
    // There is no `await` from this second lookup to the end of the transaction, so no other
    // request in this process can come between them.
    if (!account) return page(request, named, expired);
    request.store.transaction(() => {
      // Whoever has the link can read mail sent to this address, which confirms it as well. An
      // account that was confirmed earlier keeps its date.
      const confirmed = { ...account, "confirmed-at": account["confirmed-at"] ?? new Date() };
      setPassword(request, confirmed, hash);
      endSessions(request, account.id);
    });
    return page(request, account, saved);
  },
  { "any-session?": true, "plain-form?": true },
);
