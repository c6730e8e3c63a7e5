// From an account that a provider has vouched for to a signed-in window.
import { signInLink } from "@model/account/sign-in-link";
import { appName } from "@model/product/build";
import type { Text } from "@model/texts/texts";
import { redirectTo } from "@service/requests/answers";
import { type HttpAnswer, type HttpRequest, serveRoute } from "@service/requests/registry";
import { fieldsOf, optionalText } from "@service/requests/request-checks";
import { isGuest } from "@service/sharing/records";
import { randomToken } from "@service/storage/secrets";
import { findToken, issueLoginToken, issueToken, spendToken, takeToken } from "../sessions";
import { escapeHtml, sheetButtonClass, sheetFor, sheetMessage } from "../sheet-page";
import { needsCode, spendCode } from "../two-factor/codes";

/**
 * Hands the sign-in over to the app through a link with a fresh login token. The page follows the
 * link by itself at once, and the button has the same link for a browser that doesn't.
 */
async function openAppPage(request: HttpRequest, accountId: string): Promise<HttpAnswer> {
  const { store } = request;
  const href = signInLink({ token: issueLoginToken(store, accountId) });
  // The address stands inside a quoted attribute, so it is escaped; a delay of 0 opens it as soon
  // as the page has loaded.
  const refresh = `<meta http-equiv="refresh" content="0; url=${escapeHtml(href)}">`;
  const content = (text: Text) =>
    sheetMessage(
      text("session/signed-in", "You are signed in"),
      text("session/close-page", "Once %1 has opened, you can close this page.", [appName]),
      { label: text("session/open-app", "Open %1", [appName]), href },
    );
  return {
    page: await sheetFor(request, store.get(":accounts", accountId), (text) => refresh + content(text)),
  };
}

/** Tells the page that this browser has set out to sign in. A link with a token could be anybody's. */
const OWN_SIGN_IN = "own-sign-in=1; Path=/; SameSite=Lax; Max-Age=60";

/**
 * Both ways end in a new login token. The app gets it in the link of a page, the browser in a
 * redirect, together with the cookie that lasts a minute.
 */
const signIn = async (request: HttpRequest, accountId: string, isForApp: boolean): Promise<HttpAnswer> =>
  isForApp
    ? openAppPage(request, accountId)
    : redirectTo(`/oauth/complete?login-token=${issueLoginToken(request.store, accountId)}`, {
        "set-cookie": OWN_SIGN_IN,
      });

/**
 * The step and the wish for the app travel as hidden fields, because `POST /auth/code` learns of
 * them only from the form; the names here must match those it reads.
 */
const codeForm =
  (step: string, isForApp: boolean, wasWrong: boolean) =>
  (text: Text): string =>
    `<h1>${text("session/sign-in", "Sign in")}</h1>
<form method="post" action="/auth/code" class="sign-in-form">
  <input type="hidden" name="step" value="${escapeHtml(step)}">
  ${isForApp ? '<input type="hidden" name="app" value="1">' : ""}
  <div>
    <label class="field-label" for="otp">${text("session/otp", "One-time password")}</label>
    <input class="field is-large" id="otp" name="otp" inputmode="numeric" maxlength="7"
      autocomplete="one-time-code" aria-describedby="hint" aria-invalid="${wasWrong}" required autofocus>
    ${
      wasWrong
        ? `<p id="hint" class="field-hint is-error" role="alert">${text("errors/wrong-otp", "Wrong one-time-password")}</p>`
        : `<p id="hint" class="field-hint">${text("session/otp-hint", "Type the six digits that your authenticator app shows.")}</p>`
    }
  </div>
  <button class="${sheetButtonClass}">${text("session/sign-in", "Sign in")}</button>
</form>`;

/** A provider stands in for the password, never for the code. */
export async function finishSignIn(
  request: HttpRequest,
  accountId: string,
  isForApp: boolean,
): Promise<HttpAnswer> {
  const { store } = request;
  // An account without a second step is signed in right away. For others no login token is issued
  // until the code has proved right.
  if (!needsCode(store, accountId)) return signIn(request, accountId, isForApp);
  // This token stands for the half of the sign-in that is done. Its purpose differs from `:login`,
  // so it has to be turned in with a code at `POST /auth/code`, within ten minutes.
  const step = issueToken(store, randomToken(), {
    purpose: ":second-step",
    "account-id": accountId,
    "lasts-ms": 10 * 60_000,
  });
  return {
    page: await sheetFor(request, store.get(":accounts", accountId), codeForm(step, isForApp, false)),
  };
}

/**
 * The address says only that the sign-in failed, not why.
 */
export const backToSignIn = (): HttpAnswer => redirectTo("/login?sign-in-failed");

// The step's token proves more than a page's own token would.
serveRoute(
  "POST /auth/code",
  async (request) => {
    const { store } = request;
    const fields = fieldsOf(request.params);
    const step = optionalText(fields, "step", 100);
    const isForApp = fields["app"] === "1";
    const accountId = findToken(store, step, ":second-step")?.["account-id"];
    // The account comes from the token and not from a field of the form. Once the step has run out
    // or been spent, the sign-in starts over from the beginning.
    if (!accountId) return backToSignIn();
    // A wrong code leaves the step as it is and puts the same one into the new form, so further
    // tries are possible but don't extend the ten minutes.
    if (!(await spendCode(request, accountId, optionalText(fields, "otp", 20))))
      return {
        page: await sheetFor(request, store.get(":accounts", accountId), codeForm(step, isForApp, true)),
      };
    // Spent only now, since the form shown after a wrong code needs it again. Sending the finished
    // form once more then leads back to the sign-in page.
    spendToken(store, step);
    return signIn(request, accountId, isForApp);
  },
  { "any-session?": true, "plain-form?": true },
);

// Opens the app for somebody who is signed in in the browser. A login token in the address is
// tried first, then the visitor of the request; `openAppPage` issues another token for the app
// itself.
serveRoute(
  "GET /auth/open-app",
  async (request) => {
    const { store, query, visitor } = request;
    // The browser's cookie may have gone long before the login of its page.
    const accountId = takeToken(store, query.get("login-token"), ":login") ?? visitor?.id;
    const account = store.get(":accounts", accountId);
    // A guest has an account record too, but is asked to sign in just like somebody without one.
    if (account && !isGuest(account)) return openAppPage(request, account.id);
    const content = (text: Text) =>
      sheetMessage(
        text("session/please-sign-in", "Please sign in"),
        text("session/sign-in-there", "Go back to %1 and sign in there.", [appName]),
      );
    return { page: await sheetFor(request, account, content) };
  },
  { "any-session?": true },
);
