import { dict, type Path } from "@model/data";
import type { Text } from "@model/texts/texts";
import { forgetWith } from "@service/accounts/forgetting";
import type { Account } from "@service/accounts/records";
import { escapeHtml, sheetButtonClass, sheetFor } from "@service/accounts/sheet-page";
import { tellFacts } from "@service/requests/facts";
import { hourlyLimit } from "@service/requests/limits";
import {
  type HttpAnswer,
  type HttpRequest,
  type SignedIn,
  serveAction,
  serveQuery,
  serveRoute,
} from "@service/requests/registry";
import { fieldsOf, optionalId, optionalText, refused, wholeNumber } from "@service/requests/request-checks";
import { isGuest } from "@service/sharing/records";
import { hashToken, sealed, unsealed } from "@service/storage/secrets";
import { recordKind } from "@service/storage/store";
import { mendCitedWorks } from "./cited-works";
import { connect, connectionOf, disconnect, syncBatch } from "./mirror";
import { askForToken } from "./oauth";
import { openLibrary, ZoteroFailure } from "./web-api";

declare module "@service/storage/store" {
  interface Records {
    /** By the hash of the request token. */
    ":zotero-requests": {
      readonly "account-id": string;
      readonly "sealed-secret": string;
      readonly "expires-at": Date;
    };
  }
}

recordKind(":zotero-requests", ["account-id"]);
forgetWith(":accounts", ":zotero-requests", "account-id");

const APPROVAL_MS = 30 * 60_000;
const maySetUp = hourlyLimit(30);

function checkSetup({ account }: SignedIn): void {
  if (isGuest(account)) throw refused("Please sign up to connect Zotero.");
  if (!maySetUp(account.id))
    throw refused("There have been many tries in the last hour. Please go on later.");
}

function unavailable(error: unknown): never {
  throw error instanceof ZoteroFailure
    ? refused("Zotero could not be reached. Please try again later.")
    : error;
}

serveQuery(":zotero/connection", (request) =>
  dict<Path, unknown>([[[":zotero/connection"], { connection: connectionOf(request, request.account.id) }]]),
);

serveAction(":zotero/setup-with-key", async (request, params) => {
  checkSetup(request);
  const fields = fieldsOf(params);
  const [userId = "", key = ""] = ["user-key", "api-key"].map((name) =>
    optionalText(fields, name, 200).trim(),
  );
  const isReadable =
    /^\d+$/.test(userId) &&
    /^\w+$/.test(key) &&
    (await openLibrary(request.settings, { userId, key })
      .isReadable()
      .catch((error: unknown) =>
        error instanceof ZoteroFailure && error.reason === "refused" ? false : unavailable(error),
      ));
  if (!isReadable) throw refused("Zotero doesn't accept this user ID with this key. Please check both.");
  connect(request, request.account.id, { userId, key });
  return { then: { connection: connectionOf(request, request.account.id) } };
});

tellFacts(({ settings }) => ({ "zotero-approval?": settings.zotero.oauth !== undefined }));

serveAction(":zotero/authorize", async (request) => {
  const { store, settings, account } = request;
  const client = settings.zotero.oauth;
  if (!client)
    throw refused("This service can't send you to Zotero. Please connect with your user ID and an API key.");
  checkSetup(request);
  const callback = { oauth_callback: `${request.url}/auth/zotero/callback` };
  const { token, secret } = await askForToken(client, "request", callback).catch(unavailable);
  store.removeAll(":zotero-requests", "account-id", account.id);
  store.put(":zotero-requests", hashToken(token), {
    "account-id": account.id,
    "sealed-secret": sealed(settings.dataDir, secret),
    "expires-at": new Date(Date.now() + APPROVAL_MS),
  });
  const query = new URLSearchParams({ oauth_token: token, library_access: "1", write_access: "0" });
  return { then: { "authorize-url": `${client.url}/authorize?${query}` } };
});

const consent =
  (account: Account) =>
  (text: Text): string =>
    `<h1>${text("zotero/connect", "Connect Zotero")}</h1>
<p>${text("zotero/connect-account", "Your Zotero library will be connected to this account:")} <b>${escapeHtml(account.email)}</b></p>
<form method="post" class="sign-in-form">
  <button class="${sheetButtonClass}">${text("zotero/connect-button", "Connect")}</button>
</form>`;

/** Zotero sends the browser back, and the form of a browser that isn't signed in sends the same address again. */
async function comeBack(request: HttpRequest, isConfirmed: boolean): Promise<HttpAnswer> {
  const { store, settings, query, visitor } = request;
  const given = {
    oauth_token: query.get("oauth_token") ?? "",
    oauth_verifier: query.get("oauth_verifier") ?? "",
  };
  const asked = store.get(":zotero-requests", hashToken(given.oauth_token));
  const account = store.get(":accounts", asked?.["account-id"]);
  const client = settings.zotero.oauth;
  const page = async (content: (text: Text) => string, status = 200) => ({
    status,
    page: await sheetFor(request, visitor ?? account, content),
  });
  const failure = () =>
    page(
      (text) =>
        `<p>${text("zotero/not-connected", "Zotero could not be connected. Please start again from your settings.")}</p>`,
      400,
    );
  // Somebody else's link must not connect this browser's library to their account.
  const isForeign = visitor && visitor.id !== account?.id;
  if (asked && account && !visitor && !isConfirmed && asked["expires-at"] >= new Date())
    return page(consent(account));
  store.remove(":zotero-requests", hashToken(given.oauth_token));
  if (!asked || !account || !client || isForeign || asked["expires-at"] < new Date()) return failure();
  const secret = unsealed(settings.dataDir, asked["sealed-secret"]);
  const granted = await askForToken(client, "access", given, secret).catch(() => undefined);
  if (!granted?.userId) return failure();
  connect(request, account.id, { userId: granted.userId, key: granted.secret });
  return page(
    (text) => `<p>${text("zotero/connected", "Zotero is connected. You can close this window.")}</p>`,
  );
}

serveRoute("GET /auth/zotero/callback", (request) => comeBack(request, false));
// Zotero's token proves more than a page's own token would.
serveRoute("POST /auth/zotero/callback", (request) => comeBack(request, true), {
  "any-session?": true,
  "plain-form?": true,
});

serveAction(":zotero/sync", async (request, params) => {
  const fields = fieldsOf(params);
  const known = { id: optionalId(fields, "connection-id"), version: wholeNumber(fields, "last-version") };
  const draftId = optionalId(fields, "draft-id");
  const batch = await syncBatch(request, request.account.id, known).catch(unavailable);
  if (draftId && !batch["more?"]) mendCitedWorks(request, request.account.id, draftId);
  return { then: { batch } };
});

serveAction(":zotero/revoke", (request) => {
  request.store.removeAll(":zotero-requests", "account-id", request.account.id);
  disconnect(request, request.account.id);
  return {};
});
