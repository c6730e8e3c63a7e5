// Other websites let people sign in with their account here: the code flow of OAuth 2.0, as the one who is asked.
import { dict } from "@model/data";
import type { Text } from "@model/texts/texts";
import { findToken, issueToken, spendToken } from "@service/accounts/sessions";
import { sheetFor, sheetMessage, toDesk } from "@service/accounts/sheet-page";
import type { OauthClient } from "@service/deployment/file";
import { redirectTo } from "@service/requests/answers";
import { type HttpAnswer, type HttpRequest, serveQuery, serveRoute } from "@service/requests/registry";
import { fieldsOf, optionalText } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { randomToken } from "@service/storage/secrets";

export const clientById = ({ deployment }: Service, id: unknown): OauthClient | undefined =>
  deployment.clients.find((client) => client.id === id);

serveQuery(":oauth-idp/client", (request, id) =>
  dict([[[":oauth-idp/client", String(id)], { info: clientById(request, id)?.name ?? null }]]),
);

type Asked = { readonly client: OauthClient; readonly redirect: string };

function askedBy(request: HttpRequest): Asked | undefined {
  const client = clientById(request, request.query.get("client_id"));
  const redirect = client?.redirects.find((address) => address === request.query.get("redirect_uri"));
  return client && redirect ? { client, redirect } : undefined;
}

function backTo(
  { redirect }: Asked,
  { query }: HttpRequest,
  name: "code" | "error",
  value: string,
): HttpAnswer {
  const address = new URL(redirect);
  const state = query.get("state");
  address.searchParams.set(name, value);
  if (state !== null) address.searchParams.set("state", state);
  return redirectTo(address.href);
}

async function nothingShared(request: HttpRequest, reasonIn: (text: Text) => string): Promise<HttpAnswer> {
  const content = (text: Text) =>
    sheetMessage(text("oauth/nothing-shared", "Nothing was shared"), reasonIn(text), toDesk(text));
  return { status: 400, page: await sheetFor(request, request.visitor, content) };
}

const unknownWebsite = (text: Text): string =>
  text("oauth/unknown-website", "The website that sent you here is not registered with this address.");

serveRoute(
  "GET /oauth/refuse",
  (request) => {
    const asked = askedBy(request);
    return asked ? backTo(asked, request, "error", "access_denied") : nothingShared(request, unknownWebsite);
  },
  { "any-session?": true },
);

// The account comes by a login token: the browser's cookie may be missing, or another tab's.
serveRoute(
  "POST /oauth/approve",
  (request) => {
    const { store, csrf } = request;
    const fields = fieldsOf(request.params);
    const loginToken = optionalText(fields, "login-token", 100);
    const account = store.get(":accounts", findToken(store, loginToken, ":login")?.["account-id"]);
    if (account) spendToken(store, loginToken);

    const asked = askedBy(request);
    if (!asked) return nothingShared(request, unknownWebsite);
    if (!account || !csrf.isValid(optionalText(fields, "__anti-forgery-token", 300), request["browser-id"]))
      return nothingShared(request, (text) =>
        text("oauth/expired", "This page has expired. Please start again on the other website."),
      );
    if (!account["confirmed-at"])
      return nothingShared(request, (text) =>
        text("oauth/unconfirmed", "This needs an account whose email address is confirmed."),
      );
    if (request.query.get("response_type") !== "code")
      return backTo(asked, request, "error", "unsupported_response_type");
    const code = issueToken(store, randomToken(), {
      purpose: ":oauth-code",
      "account-id": account.id,
      "client-id": asked.client.id,
      redirect: asked.redirect,
      "lasts-ms": 60_000,
    });
    return backTo(asked, request, "code", code);
  },
  { "any-session?": true, "plain-form?": true },
);
