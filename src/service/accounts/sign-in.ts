/*
 * Serves login, sign-up and logout. A login starts from a guest's token, a login token that works
 * once, or an address with its password; like a sign-up, it ends in `logIn`, which stores a
 * session and hands out its token in the body and as a cookie. Refusals are thrown, so a session
 * starts only after all checks of its route have passed.
 */
import { tellFacts } from "@service/requests/facts";
import { hourlyLimit } from "@service/requests/limits";
import { type HttpAnswer, type HttpRequest, serveRoute } from "@service/requests/registry";
import { fieldsOf, optionalText, Refusal } from "@service/requests/request-checks";
import { guestByToken } from "@service/sharing/accepting";
import { accountByEmail, createAccount, emailOf, sendConfirmation } from "./accounts";
import { passesCaptcha } from "./captcha";
import { accountByPassword, rememberBrowser } from "./given-passwords";
import type { Account } from "./records";
import { findToken, sessionOfToken, spendToken, startSession } from "./sessions";
import { needsCode, spendCode } from "./two-factor/codes";
import { accountView } from "./view";

tellFacts(({ settings }) => ({
  "local-mail?": !settings.mailCommand,
  "captcha-site-key": settings.captcha?.siteKey,
  "terms-url": settings.termsUrl,
  "privacy-url": settings.privacyUrl,
}));

/**
 * In days, where 0 means until the browser closes. The set takes unknown values so that a raw
 * field can be looked up before it is cast.
 */
const MAX_AGES: ReadonlySet<unknown> = new Set([0, 30, 90, 3650]);

/** Navigations such as a download carry no header, so the browser also gets the login as a cookie. */
const sessionCookie = ({ url }: HttpRequest, token: string, maxAge: number): string =>
  [
    `session=${token}; Path=/; HttpOnly; SameSite=Lax`,
    ...(url.startsWith("https:") ? ["Secure"] : []),
    ...(maxAge === 0 ? [] : [`Max-Age=${maxAge * 24 * 3600}`]),
  ].join("; ");

function logIn(request: HttpRequest, account: Account, maxAge: number, more?: object): HttpAnswer {
  const token = startSession(request.store, account, maxAge, request["user-agent"]);
  return {
    body: { account: accountView(request, account), token, ...more },
    headers: { "set-cookie": sessionCookie(request, token, maxAge) },
  };
}

/**
 * The token is spent as soon as it is found, so a second login with it gets no account.
 */
function accountByToken(request: HttpRequest, token: string): Account | undefined {
  const found = findToken(request.store, token, ":login");
  if (found) spendToken(request.store, token);
  return request.store.get(":accounts", found?.["account-id"]);
}

/** Never 401, which the form shows as a wrong password. */
async function requireCode(request: HttpRequest, account: Account, code: string): Promise<void> {
  if (!needsCode(request.store, account.id)) return;
  // No code at all is answered only with the request for one; `wrong-otp?` is added just when a
  // code was given and refused.
  if (code === "") throw new Refusal(422, { "otp-required?": true });
  if (!(await spendCode(request, account.id, code)))
    throw new Refusal(422, { "otp-required?": true, "wrong-otp?": true });
}

serveRoute(
  "POST /login",
  async (request) => {
    const fields = fieldsOf(request.params);
    // The value must be one of the numbers above. A 45, or "30" as text, falls back to 3650.
    const maxAge = MAX_AGES.has(fields["max-age"]) ? (fields["max-age"] as number) : 3650;
    const loginToken = optionalText(fields, "token");
    // Tried before the login tokens. A guest's token is not spent here but goes back in the
    // answer, and the guest skips the code and the remembering of the browser.
    const guest = loginToken && guestByToken(request, loginToken);
    if (guest) return logIn(request, guest, maxAge, { "guest-token": loginToken });
    const account = loginToken
      ? accountByToken(request, loginToken)
      : await accountByPassword(request, optionalText(fields, "email"), optionalText(fields, "password"));
    if (!account) throw new Refusal(401);
    // Only a login by password is asked for a code here; one by token goes on without.
    if (!loginToken) await requireCode(request, account, optionalText(fields, "otp", 20));
    // Comes after the code, so that a password alone does not make a browser known.
    rememberBrowser(request, account.id);
    return logIn(request, account, maxAge);
  },
  { "any-session?": true },
);

/** Each sends a mail to whatever address is named. A whole school may share one line. */
const maySignUp = hourlyLimit(300);

serveRoute(
  "POST /signup",
  async (request) => {
    const fields = fieldsOf(request.params);
    // The form of the address is checked before the limit is asked, so a typing mistake doesn't
    // count towards it.
    const email = emailOf(optionalText(fields, "email"));
    const refuse = (reason: string) => new Refusal(422, { errors: { email: reason } });
    if (!email) throw refuse("Please enter a valid email address.");
    if (!maySignUp(request.address))
      throw refuse("Very many people have signed up from your network. Please try again in an hour.");
    if (!(await passesCaptcha(request.settings, optionalText(fields, "cf-turnstile-response", 4096))))
      throw new Refusal(422, { error: "Verification failed. Please try again." });
    // An account that was never confirmed is used again, so signing up twice with one address
    // makes no second account.
    const known = accountByEmail(request, email);
    if (known?.["confirmed-at"]) throw refuse("There is an account with this email address. Please sign in.");
    const account = known ?? createAccount(request, email);
    // Sent before the check below, whose refusal tells the writer to look for this very mail.
    await sendConfirmation(request, account);
    // What an invitation gave to whoever signed up with this address before is not for the next who names it.
    const isInvited = request.store.find(":collaborators", "account-id", account.id).length > 0;
    // Whoever is already signed in to the account may go on; anybody else has to prove by the mail
    // that the address is theirs.
    if (isInvited && request.account?.id !== account.id)
      throw refuse("Please follow the link in the email that we have just sent to this address.");
    // The login starts at once, before the address is confirmed.
    return logIn(request, account, 3650);
  },
  { "any-session?": true },
);

serveRoute(
  "POST /logout",
  ({ session, store, connections, cookies }) => {
    if (session) {
      // Has to come before the cookie is looked up below. Otherwise a cookie of this same session
      // would still count as a live login and stay in the browser.
      store.remove(":sessions", session.id);
      connections.endSession(session.id);
    }
    // After a logout without a line, the browser may be signed in anew by now.
    if (sessionOfToken(store, cookies.get("session"))) return { body: {} };
    // `Path=/` must match the path with which the cookie was set, or the browser would keep the
    // old one.
    return { body: {}, headers: { "set-cookie": "session=; Path=/; HttpOnly; SameSite=Lax; Max-Age=0" } };
  },
  { "any-session?": true },
);
