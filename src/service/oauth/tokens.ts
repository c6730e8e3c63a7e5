import { attempt } from "@service/accounts/accounts";
import { findToken, issueToken, spendToken } from "@service/accounts/sessions";
import { bearerOf, jsonAnswer, unknownBearer } from "@service/requests/answers";
import { serveRoute } from "@service/requests/registry";
import { type Fields, fieldsOf, optionalText } from "@service/requests/request-checks";
import { randomToken, sameText } from "@service/storage/secrets";
import { clientById } from "./consent";

const TOKEN_SECONDS = 60 * 60;

type Credentials = { readonly id: string; readonly secrets: readonly string[] };

/** In the header the secret should be form-encoded, which not every library does. */
function credentialsOf(authorization: string | undefined, fields: Fields): Credentials {
  const basic = /^Basic (\S+)$/i.exec(authorization ?? "")?.[1];
  if (!basic)
    return { id: optionalText(fields, "client_id"), secrets: [optionalText(fields, "client_secret")] };
  const [id = "", ...rest] = Buffer.from(basic, "base64").toString("utf8").split(":");
  const secret = rest.join(":");
  return { id, secrets: [secret, new URLSearchParams(`s=${secret}`).get("s") ?? ""] };
}

serveRoute(
  "POST /oauth/token",
  async (request) => {
    const { store } = request;
    const fields = fieldsOf(request.params);
    const { id, secrets } = credentialsOf(request.authorization, fields);
    const client = await attempt(`client ${request.address}`, async () => {
      const named = clientById(request, id);
      return named && secrets.some((secret) => sameText(secret, named.secret)) ? named : undefined;
    });
    if (!client) return jsonAnswer({ error: "invalid_client" }, 401, { "www-authenticate": "Basic" });
    if (fields["grant_type"] !== "authorization_code")
      return jsonAnswer({ error: "unsupported_grant_type" }, 400);

    const code = optionalText(fields, "code");
    const granted = findToken(store, code, ":oauth-code");
    if (granted) spendToken(store, code);
    if (granted?.["client-id"] !== client.id || granted.redirect !== fields["redirect_uri"])
      return jsonAnswer({ error: "invalid_grant" }, 400);
    const token = issueToken(store, randomToken(), {
      purpose: ":oauth-access",
      "account-id": granted["account-id"],
      "client-id": client.id,
      "lasts-ms": TOKEN_SECONDS * 1000,
    });
    return jsonAnswer({ access_token: token, token_type: "Bearer", expires_in: TOKEN_SECONDS });
  },
  { "any-session?": true, "plain-form?": true },
);

serveRoute(
  "GET /oauth/userinfo",
  (request) => {
    const { store } = request;
    const token = findToken(store, bearerOf(request.authorization) ?? "", ":oauth-access");
    const account =
      clientById(request, token?.["client-id"]) && store.get(":accounts", token?.["account-id"]);
    if (!account) return unknownBearer();
    return jsonAnswer({ id: account.id, sub: account.id, name: account.name, email: account.email });
  },
  { "any-session?": true },
);
