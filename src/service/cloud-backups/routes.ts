import type { Text } from "@model/texts/texts";
import { issueToken, takeToken } from "@service/accounts/sessions";
import { sheetFor, sheetMessage, toDesk } from "@service/accounts/sheet-page";
import { isConfirmed } from "@service/accounts/unconfirmed";
import { log } from "@service/log";
import { redirectTo } from "@service/requests/answers";
import { tellFacts } from "@service/requests/facts";
import { type HttpAnswer, type HttpRequest, serveRoute } from "@service/requests/registry";
import { isGuest } from "@service/sharing/records";
import type { Service } from "@service/start";
import { randomToken } from "@service/storage/secrets";
import { connect } from "./connections";
import { consentAddress, grantOf } from "./drive";
import { backUpNow } from "./round";

tellFacts(({ settings }) => ({ "cloud-backups?": settings.drive !== undefined }));

const CONSENT_SECONDS = 15 * 60;
const COOKIE = "backup-consent";

const returnAddress = ({ url }: Service): string => `${url}/auth/google/callback`;

/** In a browser this page stands where the writer's desk was. */
async function page(
  request: HttpRequest,
  status: number,
  contentIn: (text: Text) => string,
): Promise<HttpAnswer> {
  return { status, page: await sheetFor(request, request.visitor, contentIn) };
}

const notConnected = (request: HttpRequest) =>
  page(request, 400, (text) =>
    sheetMessage(
      text("backups/not-connected", "Google Drive is not connected"),
      text("backups/start-again", "Please start again from your settings, under “Profile”."),
      toDesk(text),
    ),
  );

function consentCookie({ url }: HttpRequest, state: string, seconds: number): string {
  const cookie = `${COOKIE}=${state}; Path=/auth; HttpOnly; SameSite=Lax; Max-Age=${seconds}`;
  return url.startsWith("https:") ? `${cookie}; Secure` : cookie;
}

serveRoute(
  "GET /auth/google",
  async (request) => {
    const { settings, store, query, visitor } = request;
    if (!settings.drive)
      return page(request, 404, (text) =>
        sheetMessage(
          "Google Drive",
          text("backups/cloud-not-set-up", "Cloud backups are not set up on this service."),
          toDesk(text),
        ),
      );
    const accountId = takeToken(store, query.get("login-token"), ":login") ?? visitor?.id;
    const account = store.get(":accounts", accountId);
    // Somebody else's link must not fill this browser's drive with their scripts.
    const isForeign = visitor && visitor.id !== accountId;
    if (!account || isForeign || isGuest(account) || !isConfirmed(account)) return notConnected(request);
    const state = issueToken(store, randomToken(), {
      purpose: ":backup-consent",
      "account-id": account.id,
      "lasts-ms": CONSENT_SECONDS * 1000,
    });
    const headers = { "set-cookie": consentCookie(request, state, CONSENT_SECONDS) };
    const consent = consentAddress(settings.drive, state, returnAddress(request));
    if (visitor) return redirectTo(consent, headers);
    // Google's question doesn't say whose scripts they are, and anybody could have sent the link.
    const question = (text: Text) =>
      sheetMessage(
        text("backups/connect", "Connect Google Drive"),
        text(
          "backups/whose-scripts",
          "The scripts of %1 will be copied to the Google Drive that you choose next. Go on only if this account is yours.",
          [account.email],
        ),
        { label: text("backups/to-google", "Continue to Google"), href: consent },
      );
    return { ...(await page(request, 200, question)), headers };
  },
  { "any-session?": true },
);

serveRoute(
  "GET /auth/google/callback",
  async (request) => {
    const { settings, store, query, cookies } = request;
    const [state, code] = [query.get("state"), query.get("code")];
    // Only in the browser that set out: nobody's consent may fill a drive with a stranger's scripts.
    const isOwn = state !== null && state === cookies.get(COOKIE);
    const accountId = isOwn ? takeToken(store, state, ":backup-consent") : undefined;
    if (!settings.drive || !accountId || !code) return notConnected(request);
    try {
      connect(request, accountId, await grantOf(settings.drive, code, returnAddress(request)));
    } catch (error) {
      log.info(`Google Drive was not connected: ${error instanceof Error ? error.message : "unknown"}`);
      return notConnected(request);
    }
    backUpNow(request);
    const answer = await page(request, 200, (text) =>
      sheetMessage(
        text("backups/connected", "Google Drive is connected"),
        text(
          "backups/copied-now",
          "Your scripts are copied there now, and every hour once they have changed.",
        ),
        toDesk(text),
      ),
    );
    return { ...answer, headers: { "set-cookie": consentCookie(request, "", 0) } };
  },
  { "any-session?": true },
);
