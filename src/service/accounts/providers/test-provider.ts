/*
 * Answers like a provider on a local port. `/authorize` keeps the query under a new code and
 * redirects straight back, `/token` turns that code into a signed token for the same client and
 * nonce, `/keys` gives the public key, and any other path gets the configuration. A test steers it
 * by changing the returned object, which is read anew at each request.
 */
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { exportJWK, generateKeyPair, type JWTPayload, SignJWT } from "jose";

/** A provider of OpenID Connect on loopback, which lets everybody in as the one that `claims` describes. */
export async function testProvider() {
  // Only the public half of `own` is ever published, so a token signed with `foreign` can't be
  // verified.
  const [own, foreign] = await Promise.all([generateKeyPair("ES256"), generateKeyPair("ES256")]);
  const requests = new Map<string, URLSearchParams>();

  function idToken(asked: URLSearchParams): Promise<string> {
    const exp = Math.floor(Date.now() / 1000) + 300;
    const standard = { iss: provider.issuer, aud: asked.get("client_id")!, nonce: asked.get("nonce"), exp };
    const key = provider.signsWithForeignKey ? foreign.privateKey : own.privateKey;
    // The claims come last and so replace the standard ones. An `exp` of undefined removes the
    // claim, as JSON leaves such keys out.
    return new SignJWT({ ...standard, ...provider.claims }).setProtectedHeader({ alg: "ES256" }).sign(key);
  }

  const server = createServer(async (request, response) => {
    const { pathname, searchParams: query } = new URL(request.url!, provider.issuer);
    const json = (value: object) => response.end(JSON.stringify(value));
    if (pathname === "/keys") return json({ keys: [await exportJWK(own.publicKey)] });
    if (pathname === "/authorize") {
      const back = new URLSearchParams({ code: randomUUID(), state: query.get("state")! });
      requests.set(back.get("code")!, query);
      return response.writeHead(302, { location: `${query.get("redirect_uri")}?${back}` }).end();
    }
    if (pathname === "/token") {
      const form = new URLSearchParams(await text(request));
      provider.lastSecret = form.get("client_secret") ?? "";
      // The code stays valid here, so when a second answer is refused, it is the service that
      // refuses it.
      return json({ id_token: await idToken(requests.get(form.get("code")!)!) });
    }
    const at = (path: string) => provider.issuer + path;
    return json({
      authorization_endpoint: at("/authorize"),
      token_endpoint: at("/token"),
      jwks_uri: at("/keys"),
    });
  });
  // Port 0 lets the system choose a free one, which `address()` can tell only after listening has
  // begun.
  await once(server.listen(0, "127.0.0.1"), "listening");

  const provider = {
    issuer: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    claims: {} as JWTPayload,
    signsWithForeignKey: false,
    lastSecret: "",
    close(): void {
      // `close` alone would wait for connections that `fetch` keeps open.
      server.closeAllConnections();
      server.close();
    },
  };
  return provider;
}
