// OAuth 1.0a, by which a writer lets Zotero hand the service a key.
import { createHmac } from "node:crypto";
import { randomToken } from "@service/storage/secrets";
import { ZoteroFailure } from "./web-api";

export type OAuthClient = { readonly url: string; readonly key: string; readonly secret: string };

const escaped = (text: string): string =>
  encodeURIComponent(text).replace(/[!'()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`);

function signatureOf(
  address: string,
  parameters: Readonly<Record<string, string>>,
  secrets: readonly [client: string, token: string],
): string {
  const pairs = Object.keys(parameters)
    .sort()
    .map((name) => `${escaped(name)}=${escaped(parameters[name]!)}`);
  const base = ["POST", address, pairs.join("&")].map(escaped).join("&");
  return createHmac("sha1", secrets.map(escaped).join("&")).update(base).digest("base64");
}

/** Asks for a request token, or trades one for the key. */
export async function askForToken(
  client: OAuthClient,
  step: "request" | "access",
  given: Readonly<Record<string, string>>,
  tokenSecret = "",
): Promise<{ readonly token: string; readonly secret: string; readonly userId: string }> {
  const address = `${client.url}/${step}`;
  const parameters = {
    ...given,
    oauth_consumer_key: client.key,
    oauth_nonce: randomToken(16),
    oauth_signature_method: "HMAC-SHA1",
    oauth_timestamp: String(Math.floor(Date.now() / 1000)),
    oauth_version: "1.0",
  };
  const signed = {
    ...parameters,
    oauth_signature: signatureOf(address, parameters, [client.secret, tokenSecret]),
  };
  const pairs = Object.entries(signed).map(([name, value]) => `${name}="${escaped(value)}"`);
  const text = await fetch(address, {
    method: "POST",
    headers: { authorization: `OAuth ${pairs.join(", ")}` },
    redirect: "error",
    signal: AbortSignal.timeout(30_000),
  })
    .then((answer) => (answer.ok ? answer.text() : ""))
    .catch(() => "");
  const answer = new URLSearchParams(text);
  const [token, secret] = [answer.get("oauth_token"), answer.get("oauth_token_secret")];
  if (!token || !secret) throw new ZoteroFailure("unavailable");
  return { token, secret, userId: answer.get("userID") ?? "" };
}
