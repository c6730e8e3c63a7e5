import { appName } from "../../core/build";
import { fieldsOf, optionalText, Refusal } from "../check";
import { log } from "../log";
import { type HttpRequest, serveRoute } from "../registry";
import { randomToken } from "../secrets";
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

// The answer is the same for every address, at once: neither it nor its time tells who has an account.
serveRoute(
  "POST /password-reset",
  (request) => {
    const email = emailOf(optionalText(fieldsOf(request.params), "email"));
    const account = accountByEmail(request, email);
    if (account && mayMail(account.email)) {
      const { store } = request;
      const token = randomToken();
      store.transaction(() => {
        spendTokensOf(store, account.id, ":reset-password");
        issueToken(store, token, {
          purpose: ":reset-password",
          "account-id": account.id,
          "lasts-ms": 60 * 60_000,
        });
      });
      request
        .mail(passwordResetMail(request, account.email, token))
        .catch((error: unknown) => log.error("A mail could not be sent", error));
    }
    return { body: {} };
  },
  { "any-session?": true },
);

const page = (content: string): string => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="referrer" content="no-referrer">
<title>${appName}</title>
<style>
  body { font: 16px/1.5 system-ui, sans-serif; margin: 15vh auto; max-width: 22rem; padding: 0 1rem; color-scheme: light dark }
  input, button { font: inherit; box-sizing: border-box; width: 100%; padding: .5rem .75rem; margin: .5rem 0 }
</style>
<h1>${appName}</h1>
${content}`;

const form = (problem = ""): string =>
  page(`<form method="post">
  <label>New password
    <input type="password" name="password" autocomplete="new-password" minlength="${MIN_PASSWORD_LENGTH}" required autofocus>
  </label>
  ${problem && `<p role="alert">${problem}</p>`}
  <button>Save password</button>
</form>`);

const expired = page(
  "<p>This link is no longer valid.</p><p><a href='/login'>Go to the sign-in page</a></p>",
);

function accountOf(request: HttpRequest): Account | undefined {
  const token = findToken(request.store, request.named["token"] ?? "", ":reset-password");
  return request.store.get(":accounts", token?.["account-id"]);
}

serveRoute("GET /password-reset/:token", (request) => ({ page: accountOf(request) ? form() : expired }), {
  "any-session?": true,
});

// The token in the address proves more than a page's own token would.
serveRoute(
  "POST /password-reset/:token",
  async (request) => {
    if (!accountOf(request)) return { page: expired };
    let hash: string;
    try {
      hash = await newPasswordHash(fieldsOf(request.params), "password");
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return { page: form(`Please choose a password of at least ${MIN_PASSWORD_LENGTH} characters.`) };
    }
    // The link may have been used while the password was hashed.
    const account = accountOf(request);
    if (!account) return { page: expired };
    request.store.transaction(() => {
      const confirmed = { ...account, "confirmed-at": account["confirmed-at"] ?? new Date() };
      setPassword(request, confirmed, hash);
      endSessions(request, account.id);
    });
    return { page: page("<p>Your new password is saved.</p><p><a href='/login'>Sign in</a></p>") };
  },
  { "any-session?": true, "plain-form?": true },
);
