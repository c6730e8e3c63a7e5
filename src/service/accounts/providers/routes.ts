/*
 * Signs writers in through Apple or Google. The first GET keeps a visit in memory under a random
 * `state` and sends the browser to the provider; the callback takes that visit out again, has the
 * code traded for an identity, finds its account and finishes the sign-in. A cookie ties the visit
 * to the browser, and a nonce ties it to the provider's token. Failures on the way back lead to
 * the sign-in page, while setting out with a provider that has no settings gives a 404 page.
 */
import { getIn } from "@model/data";
import type { Provider } from "@model/product/service-facts";
import type { Text } from "@model/texts/texts";
import { log } from "@service/log";
import { redirectTo } from "@service/requests/answers";
import { tellFacts } from "@service/requests/facts";
import { type HttpAnswer, type HttpRequest, serveRoute } from "@service/requests/registry";
import { fieldsOf, optionalText } from "@service/requests/request-checks";
import { randomToken } from "@service/storage/secrets";
import { sheetFor, sheetMessage } from "../sheet-page";
import { backToSignIn, finishSignIn } from "./last-steps";
import { accountOfIdentity } from "./links";
import { authorizationAddress, identityFor } from "./open-id";

/**
 * `asks` goes into the provider's address as it stands. Apple insists on `form_post` when name or
 * email is asked for, which is why it alone has a POST callback.
 */
const providers = [
  {
    id: ":apple",
    name: "Apple",
    path: "/auth/apple",
    asks: { scope: "name email", response_mode: "form_post" },
  },
  { id: ":google", name: "Google", path: "/auth/google-signin", asks: { scope: "openid email profile" } },
] as const;
type Known = (typeof providers)[number];

tellFacts(({ settings }) => ({
  "sign-in-providers": providers.map(({ id }) => id).filter((id) => settings.providers[id]),
}));

/** A browser that is away at a provider. */
type Visit = {
  readonly provider: Provider;
  readonly browserKey: string;
  /**
   * Goes out in the provider's address and has to come back inside the signed token.
   */
  readonly nonce: string;
  readonly isForApp: boolean;
  readonly endsAt: number;
};

/**
 * Holds for the cookie and the visit alike, so neither outlives the other by much.
 */
const VISIT_SECONDS = 15 * 60;
const MOST_VISITS = 10_000;
const COOKIE = "sign-in";

/** By their `state`, the oldest first. After a restart the writer simply starts again. */
const visits = new Map<string, Visit>();

/**
 * A Map keeps the order of insertion and all visits last equally long, so the first one ends first
 * and the loop can stop at the first that is still good. With 10,000 live visits it drops just the
 * oldest, which leaves 9,999 and room for the new one.
 */
function keepVisit(state: string, visit: Visit): void {
  for (const [key, { endsAt }] of visits) {
    if (visits.size < MOST_VISITS && endsAt > Date.now()) break;
    visits.delete(key);
  }
  visits.set(state, visit);
}

/** Once only, and only in the browser that set out. */
function takeVisit({ query, cookies }: HttpRequest, provider: Provider): Visit | undefined {
  const state = query.get("state") ?? "";
  const visit = visits.get(state);
  // Deleted before anything is checked, so an answer from the wrong browser, or for the wrong
  // provider, uses the visit up as well.
  visits.delete(state);
  const isOwn = visit?.provider === provider && visit.browserKey === cookies.get(COOKIE);
  return isOwn && visit.endsAt > Date.now() ? visit : undefined;
}

/**
 * `Lax` lets the cookie come along when the provider redirects the browser back with a GET;
 * `Strict` would hold it back. The path covers the callbacks of both providers.
 */
function visitCookie({ url }: HttpRequest, browserKey: string): string {
  const cookie = `${COOKIE}=${browserKey}; Path=/auth; HttpOnly; SameSite=Lax; Max-Age=${VISIT_SECONDS}`;
  return url.startsWith("https:") ? `${cookie}; Secure` : cookie;
}

/**
 * Used on the way out and again when the code is traded: the provider compares the two, so they
 * must be the same to the letter.
 */
const callbackOf = ({ url }: HttpRequest, { path }: Known): string => `${url}${path}/callback`;

async function notSetUp(request: HttpRequest, { name }: Known): Promise<HttpAnswer> {
  const content = (text: Text) =>
    sheetMessage(
      text("session/sign-in-with", "Sign in with %1", [name]),
      text("session/provider-not-set-up", "Signing in with %1 is not set up on this server.", [name]),
      { label: text("reset/to-sign-in", "Go to the sign-in page"), href: "/login" },
    );
  return { status: 404, page: await sheetFor(request, request.visitor, content) };
}

/** Only the message: the error may carry the token's claims. */
function failed({ name }: Known, error: unknown): HttpAnswer {
  log.info(`A sign-in with ${name} failed: ${error instanceof Error ? error.message : "unknown"}`);
  return backToSignIn();
}

async function setOut(request: HttpRequest, known: Known): Promise<HttpAnswer> {
  const provider = request.settings.providers[known.id];
  if (!provider) return notSetUp(request, known);
  // Two tabs may be on their way at once.
  const browserKey = /^[\w-]{43}$/.exec(request.cookies.get(COOKIE) ?? "")?.[0] ?? randomToken();
  const [state, nonce] = [randomToken(), randomToken()];
  try {
    const params = { ...known.asks, redirect_uri: callbackOf(request, known), state, nonce };
    const address = await authorizationAddress(provider, params);
    const isForApp = request.query.get("app") === "1";
    // Kept only once the provider's address is known, so a provider that can't be reached leaves
    // no visit behind.
    keepVisit(state, {
      provider: known.id,
      browserKey,
      nonce,
      isForApp,
      endsAt: Date.now() + VISIT_SECONDS * 1000,
    });
    return redirectTo(address, { "set-cookie": visitCookie(request, browserKey) });
  } catch (error) {
    return failed(known, error);
  }
}

async function comeBack(request: HttpRequest, known: Known): Promise<HttpAnswer> {
  const provider = request.settings.providers[known.id];
  // Taken before the code is looked at: a writer who declined at the provider comes back without
  // one, and that visit is over too.
  const visit = takeVisit(request, known.id);
  const code = request.query.get("code");
  if (!provider || !visit || !code) return backToSignIn();
  try {
    const redirectUri = callbackOf(request, known);
    const identity = await identityFor(provider, { code, redirectUri, nonce: visit.nonce });
    // The name in the token goes first; the one in the query is what Apple's post handed on.
    const name = identity.name ?? request.query.get("name") ?? undefined;
    const account = accountOfIdentity(request, { ...identity, name });
    // The `await` matters: without it, a rejection in `finishSignIn` would slip past the `catch`.
    return account ? await finishSignIn(request, account.id, visit.isForApp) : backToSignIn();
  } catch (error) {
    return failed(known, error);
  }
}

for (const known of providers) {
  serveRoute(`GET ${known.path}`, (request) => setOut(request, known), { "any-session?": true });
  serveRoute(`GET ${known.path}/callback`, (request) => comeBack(request, known), { "any-session?": true });
}

/** Apple tells the name once, beside the token, in JSON. */
function nameIn(user: string): string {
  // `{"name":{"firstName":"Dora","lastName":"M."}}` gives "Dora M."; a part that is missing is
  // left out without a stray space. Text that is not JSON, the empty one included, gives an empty
  // name instead of stopping the sign-in.
  try {
    const name = getIn(JSON.parse(user), [":name"]);
    const parts = [getIn(name, [":firstName"]), getIn(name, [":lastName"])];
    return parts.filter((part) => typeof part === "string").join(" ");
  } catch {
    return "";
  }
}

// A post from another site comes without our cookie; the GET that follows has it.
serveRoute(
  "POST /auth/apple/callback",
  (request) => {
    const fields = fieldsOf(request.params);
    const query = new URLSearchParams({
      state: optionalText(fields, "state", 200),
      code: optionalText(fields, "code", 2000),
      name: nameIn(optionalText(fields, "user", 2000)),
    });
    // The parameters are encoded again by `URLSearchParams`, so nothing in the posted values can
    // add a parameter of its own.
    return redirectTo(`/auth/apple/callback?${query}`);
  },
  { "any-session?": true, "plain-form?": true },
);
