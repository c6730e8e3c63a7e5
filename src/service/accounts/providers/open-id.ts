// The code flow of OpenID Connect, as the one who asks.
import { isRecord } from "@model/data";
import { createLocalJWKSet, type JSONWebKeySet, jwtVerify, SignJWT } from "jose";
import type { ProviderSettings } from "./settings";

const PATIENCE_MS = 10_000;

/** Who the provider says that somebody is. The address is there only when the provider has verified it. */
export type Identity = {
  readonly issuer: string;
  readonly subject: string;
  readonly email: string | undefined;
  readonly name: string | undefined;
};

type Json = Readonly<Record<string, unknown>>;

async function fetchJson(address: unknown, options: RequestInit): Promise<Json> {
  const response = await fetch(String(address), { ...options, redirect: "error" });
  const body: unknown = response.ok ? await response.json() : undefined;
  if (!isRecord(body)) throw new Error(`${address} answered with ${response.status}`);
  return body;
}

const discover = ({ issuer }: ProviderSettings, signal: AbortSignal): Promise<Json> =>
  fetchJson(`${issuer.replace(/\/$/, "")}/.well-known/openid-configuration`, { signal });

/** The provider's page on which the writer signs in. */
export async function authorizationAddress(
  provider: ProviderSettings,
  params: Readonly<Record<string, string>>,
): Promise<string> {
  const configuration = await discover(provider, AbortSignal.timeout(PATIENCE_MS));
  const address = new URL(String(configuration["authorization_endpoint"]));
  for (const [name, value] of Object.entries({
    response_type: "code",
    client_id: provider.clientId,
    ...params,
  }))
    address.searchParams.set(name, value);
  return address.href;
}

async function clientSecret({ secret, clientId, issuer }: ProviderSettings): Promise<string> {
  if (typeof secret === "string") return secret;
  return new SignJWT()
    .setProtectedHeader({ alg: "ES256", kid: secret.keyId })
    .setIssuer(secret.teamId)
    .setSubject(clientId)
    .setAudience(issuer)
    .setIssuedAt()
    .setExpirationTime("5m")
    .sign(secret.privateKey);
}

type Answered = { readonly code: string; readonly redirectUri: string; readonly nonce: string };

/** Trades the code for the provider's token and checks that. Throws when anything is wrong with either. */
export async function identityFor(provider: ProviderSettings, answered: Answered): Promise<Identity> {
  const { issuer, clientId } = provider;
  const signal = AbortSignal.timeout(PATIENCE_MS);
  const configuration = await discover(provider, signal);
  const body = new URLSearchParams({
    grant_type: "authorization_code",
    code: answered.code,
    redirect_uri: answered.redirectUri,
    client_id: clientId,
    client_secret: await clientSecret(provider),
  });
  const [tokens, keys] = await Promise.all([
    fetchJson(configuration["token_endpoint"], { method: "POST", body, signal }),
    fetchJson(configuration["jwks_uri"], { signal }),
  ]);
  // Safe: the library checks the form of the keys.
  const keySet = createLocalJWKSet(keys as unknown as JSONWebKeySet);
  const { payload } = await jwtVerify(String(tokens["id_token"]), keySet, {
    // Google also names itself without the scheme.
    issuer: [issuer, issuer.replace(/^https:\/\//, "")],
    audience: clientId,
    requiredClaims: ["exp", "sub", "nonce"],
    clockTolerance: 30,
  });
  const { nonce, sub, email, email_verified: verified, name } = payload;
  if (nonce !== answered.nonce) throw new Error("The token belongs to another sign-in");
  const isVerified = verified === true || verified === "true";
  return {
    issuer,
    subject: String(sub),
    email: isVerified && typeof email === "string" ? email : undefined,
    name: typeof name === "string" ? name : undefined,
  };
}
