import type { Text } from "@model/texts/texts";
import { forgetWith } from "@service/accounts/forgetting";
import { issueToken, takeToken } from "@service/accounts/sessions";
import { sheetFor } from "@service/accounts/sheet-page";
import type { Draft } from "@service/drafts/records";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { log } from "@service/log";
import type { Connection } from "@service/requests/connections";
import { tellFacts } from "@service/requests/facts";
import { type HttpAnswer, type HttpRequest, serveMessage, serveRoute } from "@service/requests/registry";
import { fieldsOf } from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { randomToken, sealed, unsealed } from "@service/storage/secrets";
import { recordKind } from "@service/storage/store";
import type { MeetingProvider } from "./provider";

declare module "@service/storage/store" {
  interface Records {
    /** By account. The grant is sealed. */
    ":meeting-grants": { readonly id: string; readonly "account-id": string; readonly grant: string };
    /** By draft: the one that was started last. */
    ":meetings": {
      readonly id: string;
      readonly "draft-id": string;
      readonly url: string;
      readonly "started-at": Date;
    };
  }
}

recordKind(":meeting-grants", ["account-id"]);
recordKind(":meetings", ["draft-id"]);
forgetWith(":accounts", ":meeting-grants", "account-id");
forgetWith(":drafts", ":meetings", "draft-id");

/** Co-writers who ask within this time join the same meeting. */
const MEETING_MS = 2 * 60 * 60_000;

tellFacts(({ settings }) => ({ "meetings?": settings.meetings !== undefined }));

const returnAddress = ({ url }: Service): string => `${url}/oauth/zoom/done`;

const notConnected = async (request: HttpRequest): Promise<HttpAnswer> => ({
  status: 400,
  page: await sheetFor(
    request,
    request.visitor,
    (text) =>
      `<p>${text("zoom/not-connected", "Zoom could not be connected. Please start again from your draft.")}</p>`,
  ),
});

function keepGrant({ store, settings }: Service, accountId: string, grant: string): void {
  const account = store.get(":accounts", accountId);
  if (!account) return;
  store.put(":meeting-grants", accountId, {
    id: accountId,
    "account-id": accountId,
    grant: sealed(settings.dataDir, grant),
  });
  store.put(":accounts", accountId, { ...account, "zoom?": true });
}

serveRoute("GET /oauth/zoom", (request) => {
  const provider = request.settings.meetings;
  const accountId = takeToken(request.store, request.query.get("login-token"), ":login");
  if (!provider || !accountId) return notConnected(request);
  const token = { purpose: ":meeting-consent", "account-id": accountId, "lasts-ms": 15 * 60_000 } as const;
  const state = issueToken(request.store, randomToken(), token);
  return { status: 302, headers: { location: provider.consentAddress(state, returnAddress(request)) } };
});

serveRoute("GET /oauth/zoom/done", async (request) => {
  const { query, settings, visitor } = request;
  const accountId = takeToken(request.store, query.get("state"), ":meeting-consent");
  const code = query.get("code");
  // Somebody else's link must not connect this browser's Zoom to their account.
  if (!accountId || !code || (visitor && visitor.id !== accountId)) return notConnected(request);
  const grant = await settings.meetings?.grantOf(code, returnAddress(request)).catch(() => undefined);
  if (!grant) return notConnected(request);
  keepGrant(request, accountId, grant);
  const content = (text: Text) =>
    `<p>${text("zoom/connected", "Zoom is connected. You can close this window.")}</p>`;
  return { page: await sheetFor(request, request.store.get(":accounts", accountId), content) };
});

async function startMeeting(
  service: Service,
  provider: MeetingProvider,
  connection: Connection,
  draft: Draft,
  grant: string,
) {
  const { store, settings } = service;
  const title = store.get(":scripts", draft["script-id"])?.title || "Untitled";
  connection.send(":drafts.zoom/starting", null);
  const keep = (next: string) => keepGrant(service, connection.accountId, next);
  const url = await provider.startMeeting(unsealed(settings.dataDir, grant), title, keep);
  if (!url.startsWith("https://")) throw new Error("The meeting has no safe address");
  store.put(":meetings", draft.id, { id: draft.id, "draft-id": draft.id, url, "started-at": new Date() });
  connection.send(":drafts.zoom/meeting-created", { url });
}

serveMessage(":drafts.zoom/request-meeting", (service, connection, payload) => {
  const { store, settings } = service;
  const fields = fieldsOf(payload);
  const account = signedInAccount(service, connection);
  const { draft } = draftFor(store, account.id, draftIdOf(fields["topic"]), "author");
  const giveUp = (message?: string) => {
    connection.send(":drafts.zoom/clear", null);
    if (message) connection.send(":notifications/show", { kind: ":warn", message });
    else connection.send(":drafts.zoom/ended", null);
  };
  if (!settings.meetings) return giveUp("Meetings aren't set up on this service.");
  const last = store.get(":meetings", draft.id);
  if (last && Date.now() - last["started-at"].getTime() < MEETING_MS)
    return connection.send(":drafts.zoom/meeting-created", { url: last.url });
  if (fields["meeting-state"] === ":active") return giveUp();
  const grant = store.get(":meeting-grants", account.id)?.grant;
  if (!grant) {
    // The window asks again as soon as the account is connected, which it may have been until the last try.
    store.put(":accounts", account.id, { ...account, "zoom?": false });
    return connection.send(":drafts.zoom/oauth!", null);
  }
  startMeeting(service, settings.meetings, connection, draft, grant).catch((error: unknown) => {
    log.error("A meeting could not be started", error);
    // The writer may have taken the grant back, so the next try asks for a new one.
    store.remove(":meeting-grants", account.id);
    giveUp("The meeting could not be started. Please try again.");
  });
});
