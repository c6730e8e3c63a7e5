/*
 * Turns each HTTP request into one answer. The returned handler queues the work under its sender,
 * `answer` chooses between hello, data calls, routes and pages, and `send` writes the result; an
 * undefined result means that the response was written on the way. Refusals are thrown at any step
 * and become an ordinary answer in one place, the handler's catch. Host, origin and login are
 * checked before a body is read, and the login once more afterwards. The rooms for bodies and the
 * turns for long answers belong to the handler and are shared by its requests.
 */
import { createReadStream } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { pipeline } from "node:stream/promises";
import { promisify } from "node:util";
import { createGzip, gzip } from "node:zlib";
import { framePolicy, pagePolicy } from "@engines/client-files/page-policy";
import { fairTurns } from "@engines/jobs/fair-turns";
import { encodeInPieces, isKeyword, type Keyword, print } from "@model/data";
import { isVersionOlder } from "@model/product/versions";
import type { Account, Session } from "@service/accounts/records";
import { sessionOfToken } from "@service/accounts/sessions";
import { isConfirmed, requireConfirmed } from "@service/accounts/unconfirmed";
import { during, HUNG_BEFORE, mayAnswer, mayGoOn } from "@service/hung-work";
import { inNameOf, inTurns, othersTurn } from "@service/in-turns";
import { log } from "@service/log";
import type { Settings } from "@service/settings";
import type { Service } from "@service/start";
import { hashToken, randomToken } from "@service/storage/secrets";
import { storageTrouble } from "@service/storage/trouble";
import { bearerOf } from "./answers";
import { loadDraftsOf } from "./away-drafts";
import { isUpload, readBody, receiveBody } from "./body";
import { factsOf, pageFactsOf } from "./facts";
import { isKnownHost } from "./known-host";
import { receiveCall } from "./long-calls";
import { askedBy } from "./news";
import { doOnce } from "./once";
import {
  type ActionReply,
  actionOf,
  type HttpAnswer,
  type HttpRequest,
  queryOf,
  type Request,
  routeOf,
  type Served,
  type SignedIn,
} from "./registry";
import { type Fields, fieldsOf, Refusal, receiveInTurns } from "./request-checks";
import { openCommonRoom, openRoom } from "./room";
import { applicationPage, sendStaticFile } from "./static-files";
import { visitorAddress } from "./visitor-address";

const TRANSIT = "application/transit+json";
const CAPTCHA_ORIGIN = "https://challenges.cloudflare.com";
/** Of a request without a login or with an address that nobody has confirmed, and of most others. */
const MAX_USUAL_BYTES = 256 * 1024;
/** Shorter bodies are taken whatever else their sender has under way. */
const SMALL_BYTES = 16 * 1024;
const compress = promisify(gzip);

/**
 * Values stay as they were sent, without decoding. Only the first "=" divides, so "a=b=c" gives
 * "b=c" under "a", and of two cookies with one name the last counts.
 */
const cookiesOf = (request: IncomingMessage): ReadonlyMap<string, string> =>
  new Map(
    (request.headers.cookie ?? "")
      .split(/;\s*/)
      .map((pair) => [pair.slice(0, pair.indexOf("=")), pair.slice(pair.indexOf("=") + 1)]),
  );

/** It is written into the page, and any program on the same host can set a cookie. */
export const browserIdOf = (request: IncomingMessage): string | undefined =>
  /^[\w-]{1,100}$/.exec(cookiesOf(request).get("browser") ?? "")?.[0];

/**
 * The name has to be in lower case, as Node keeps them.
 */
const headerOf = (request: IncomingMessage, name: string): string | undefined => {
  const value = request.headers[name];
  return Array.isArray(value) ? value[0] : value;
};

/** An answer that is longer goes out bit by bit, and so never stands in the memory as a whole. */
const WHOLE_LENGTH = 256 * 1024;
/** So many long answers an account has under way; others wait until their reader has taken one. */
const MOST_LONG_ANSWERS = 4;
/** A reader who takes nothing for so long has lost the line, and holds up the next answers no longer. */
const STALLED_MS = 10_000;

/**
 * Yields at least one buffer, which `send` relies on. The length is counted in characters: three
 * pieces of 100,000 go out as one buffer of 300,000, followed by an empty one.
 */
async function* buffersOf(body: object): AsyncGenerator<Buffer, undefined> {
  let text = "";
  for await (const piece of inTurns(encodeInPieces(body))) {
    text += piece;
    if (text.length < WHOLE_LENGTH) continue;
    yield Buffer.from(text);
    text = "";
  }
  yield Buffer.from(text);
}

/**
 * The check for both account and session is what makes the cast to `SignedIn` hold. Anonymous ones
 * run without it and may find neither.
 */
function run<Value>(
  served: Served<Value>,
  request: Request,
  args: readonly unknown[],
): Value | Promise<Value> {
  if (served.anonymous) return served.run(request, ...args);
  if (!request.account || !request.session)
    throw new Refusal(401, { "backend.mutations/error": "Please sign in." });
  return served.run(request as SignedIn, ...args);
}

/** A vector of a keyword and its arguments, as queries and actions are asked for. */
type Call = readonly [id: Keyword, ...args: unknown[]];

/**
 * Only the shape is checked here. The arguments are still whatever the client sent.
 */
function callOf(value: unknown): Call {
  if (!Array.isArray(value) || !isKeyword(value[0])) throw new Refusal(400, { error: "Malformed request" });
  return value as unknown as Call;
}

const replyBody = ({ updates, then }: ActionReply): Fields => ({
  "state-updates": updates,
  "then-params": then,
  "backend.mutations/response": then,
});

const upgradeRequired = () =>
  new Refusal(400, { "upgrade-required?": true, "upgrade-reason": "This version is too old." });

/** Also a client that has to upgrade can ask for help with that. */
const isForSupport = ({ mutation }: Fields): boolean =>
  Array.isArray(mutation) && isKeyword(mutation[0]) && mutation[0].startsWith(":support/");

/**
 * A visitor without an account passes the check for a confirmed address and is refused in `run`,
 * with 401 instead. A reply that is there at once is answered without a promise.
 */
function answerAction(request: Request, [id, ...args]: Call): HttpAnswer | Promise<HttpAnswer> {
  const served = actionOf(id);
  if (!served) throw new Refusal(422, { "backend.mutations/error": "This isn't available yet." });
  if (!served.anonymous && request.account) requireConfirmed(request.account, id);
  const reply = run(served, request, args);
  return reply instanceof Promise
    ? reply.then((value) => ({ body: replyBody(value) }))
    : { body: replyBody(reply) };
}

async function answerQuery(request: Request, [id, ...args]: Call): Promise<HttpAnswer> {
  const served = queryOf(id);
  if (!served) throw new Refusal(404, { error: `Unknown query ${print(id)}` });
  return { body: await run(served, request, args) };
}

/** Whether a page from there may talk to the service. */
export const isOwnOrigin = (settings: Settings, origin: string, host: string | undefined): boolean =>
  settings.allowedOrigins.includes(origin) ||
  origin === settings.publicUrl ||
  origin === `http://${host}` ||
  origin === `https://${host}`;

export const senderAddress = ({ trustedProxies }: Settings, request: IncomingMessage): string =>
  visitorAddress(request.socket.remoteAddress ?? "", headerOf(request, "x-forwarded-for"), trustedProxies);

/** For the log. Some addresses hold a token that opens an account or a file. */
const pathOf = ({ url = "" }: IncomingMessage): string => url.split("?")[0]!.replace(/[\w%-]{20,}/g, "…");

/** By the status a client tells that it may send the same again later. */
function failureOf(request: IncomingMessage, error: unknown): Pick<Refusal, "status" | "body"> {
  const what = `${request.method} ${pathOf(request)} failed`;
  const trouble = storageTrouble(error);
  // An unexpected error goes to the log in full, while the client gets only a general sentence.
  if (!trouble) {
    log.error(what, error);
    return { status: 500, body: { "backend.mutations/error": "Something went wrong. Please try again." } };
  }
  log.error(`${what}: ${trouble}.`);
  const message = `The service can't store this now. Please try again later, or tell whoever runs it: ${trouble}.`;
  return { status: 507, body: { "backend.mutations/error": message } };
}

const unknownHost: HttpAnswer = {
  status: 400,
  page: "This service doesn’t know the name in the address. Whoever runs it can set it as PUBLIC_URL.",
};

/**
 * Under both keys, as actions tell their errors under one and queries under the other.
 */
const hungBefore = () => new Refusal(422, { "backend.mutations/error": HUNG_BEFORE, error: HUNG_BEFORE });

/** Handles every request that isn't the realtime channel's. */
export function httpHandler(service: Service) {
  const { settings, store, csrf } = service;
  // Any number of large bodies at once would leave the service without memory.
  const roomOfAccounts = openRoom(2 * settings.maxUploadBytes);
  const roomOfVisitor = openRoom(settings.maxBodyBytes);
  const roomOfAllVisitors = openCommonRoom(4 * settings.maxBodyBytes);
  // There is no bound on all long answers together, only on those under one key, which is what
  // `senderOf` gives.
  const longAnswers = fairTurns(Number.POSITIVE_INFINITY, MOST_LONG_ANSWERS);

  // All devices of an account count as one sender. Without a valid login it is the address, which
  // several people may share.
  const senderOf = (request: IncomingMessage): string =>
    sessionOfToken(store, bearerOf(headerOf(request, "authorization")))?.["account-id"] ??
    senderAddress(settings, request);

  function allowOrigin(request: IncomingMessage, response: ServerResponse): void {
    const { origin } = request.headers;
    if (!origin || !settings.allowedOrigins.includes(origin)) return;
    // With credentials allowed, browsers don't accept "*", so the origin itself is repeated. The
    // answer then differs by origin, which `vary` tells to caches.
    response.setHeader("access-control-allow-origin", origin);
    response.setHeader("access-control-allow-credentials", "true");
    response.setHeader("vary", "origin");
    // A header that a client on another origin is to send must be listed here, or the browser
    // stops at its preflight request.
    response.setHeader(
      "access-control-allow-headers",
      "X-CSRF-Token, X-App-Version, X-Tab, X-Once, Authorization, Content-Type",
    );
    response.setHeader("access-control-max-age", "3600");
  }

  const browserCookie = (id: string): string =>
    `browser=${id}; Path=/; HttpOnly; SameSite=Lax; Max-Age=${365 * 24 * 3600}`;

  // There are three ways out: part of a file streamed from the disk, a short body with its length,
  // and a long one in pieces without a length.
  async function send(request: IncomingMessage, response: ServerResponse, answer: HttpAnswer): Promise<void> {
    // These are defaults and have to come before the answer's own headers, which replace them:
    // media set another cache-control, and the application page its own policy.
    response.setHeader("cache-control", "no-store");
    response.setHeader("x-content-type-options", "nosniff");
    response.setHeader("content-type", answer.page === undefined ? TRANSIT : "text/html; charset=utf-8");
    if (answer.page !== undefined) response.setHeader("content-security-policy", framePolicy);
    for (const [name, value] of Object.entries(answer.headers ?? {})) response.setHeader(name, value);
    const etag = answer.headers?.["etag"];
    // Compared as one string, so a list of several tags doesn't match and gets the full answer.
    if (etag && etag === headerOf(request, "if-none-match")) return void response.writeHead(304).end();
    if (answer.part) {
      const { path, start, end } = answer.part;
      // Both ends are included, here and in `createReadStream`: 0 to 99 are 100 bytes.
      response.writeHead(answer.status ?? 200, { "content-length": end - start + 1 });
      if (request.method === "HEAD") response.end();
      else await pipeline(createReadStream(path, { start, end }), response);
      return;
    }
    const whole = answer.file ?? (answer.page === undefined ? undefined : Buffer.from(answer.page));
    const isZipped = !answer.file && /\bgzip\b/.test(headerOf(request, "accept-encoding") ?? "");
    const rest = whole ? undefined : buffersOf(answer.body ?? {});
    let body = whole ?? (await rest!.next()).value!;
    // Whether there is a second buffer decides if the answer is long. Even an empty one is an
    // object and so counts, which sends a body that just filled the first buffer the long way.
    const next = (await rest?.next())?.value;
    if (next) {
      // Both buffers are already taken from the generator and have to go out ahead of the rest.
      const all = async function* () {
        yield* [body, next];
        yield* rest!;
      };
      if (isZipped) response.setHeader("content-encoding", "gzip");
      await longAnswers.run(senderOf(request), async () => {
        // Without this a reader who has gone silent would keep the turn. Destroying the response
        // makes the pipeline fail, which ends the turn.
        response.setTimeout(STALLED_MS, () => response.destroy());
        response.writeHead(answer.status ?? 200);
        await (isZipped ? pipeline(all, createGzip({ level: 2 }), response) : pipeline(all, response));
      });
      return;
    }
    // Has to happen before the head is written, as the content-length is that of the zipped bytes.
    if (isZipped && body.length > 4000) {
      body = await compress(body, { level: 2 });
      response.setHeader("content-encoding", "gzip");
    }
    response.writeHead(answer.status ?? 200, { "content-length": body.length });
    response.end(request.method === "HEAD" ? undefined : body);
  }

  /** A file of the client; for every other address the page that starts it. */
  async function answerPage(
    request: IncomingMessage,
    response: ServerResponse,
    url: URL,
  ): Promise<HttpAnswer | undefined> {
    if (request.method !== "GET" && request.method !== "HEAD") throw new Refusal(404, { error: "Not found" });
    // The file has then been sent already, and undefined keeps the handler from sending anything
    // more.
    if (await sendStaticFile(settings.clientDir, url.pathname, request, response)) return undefined;
    // The token in the page is made for this id, so the cookie must carry the same one, or later
    // requests of the page fail in `requireOwnPage`.
    const id = browserIdOf(request) ?? randomToken(18);
    const page = await applicationPage(settings, csrf.tokenFor(id), pageFactsOf(service, url));
    return {
      page,
      headers: {
        "set-cookie": browserCookie(id),
        "content-security-policy": pagePolicy(page, settings.captcha ? [CAPTCHA_ORIGIN] : []),
      },
    };
  }

  /** A form of another site would be sent with the browser's cookies, too. */
  function requireOwnPage(request: IncomingMessage): void {
    const { origin, host } = request.headers;
    // A request without an origin isn't taken for foreign, but still needs the token that belongs
    // to its browser cookie.
    const isForeign = origin !== undefined && !isOwnOrigin(settings, origin, host);
    if (isForeign || !csrf.isValid(headerOf(request, "x-csrf-token"), browserIdOf(request)))
      throw new Refusal(403);
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<HttpAnswer | undefined> {
    // A request usually names only a path, which can't be parsed without a base. The name in it is
    // a filler.
    const base = "http://service";
    if (!URL.canParse(request.url ?? "/", base)) throw new Refusal(400, { error: "Malformed address" });
    const url = new URL(request.url ?? "/", base);
    if (!isKnownHost(settings, request.headers.host)) return unknownHost;
    // Before the refusals below, as a client on an allowed origin could otherwise not read why it
    // was refused.
    allowOrigin(request, response);
    if (request.method === "OPTIONS") {
      response.writeHead(204).end();
      return undefined;
    }
    const browserId = browserIdOf(request);

    if (url.pathname === "/hello" && request.method === "GET") {
      // For clients that didn't get their token with the page. A browser that has an id keeps it,
      // and its cookie isn't set again.
      const id = browserId ?? randomToken(18);
      return {
        body: { "csrf-token": csrf.tokenFor(id), facts: factsOf(service) },
        headers: browserId ? {} : { "set-cookie": browserCookie(id) },
      };
    }

    const isData = url.pathname === "/data" && request.method === "POST";
    const route = isData ? undefined : routeOf(request.method, url.pathname);
    // From here on, a missing route means a data call.
    if (!isData && !route) return answerPage(request, response, url);

    const version = headerOf(request, "x-app-version");
    const isTooOld = isVersionOlder(version, settings.oldestClient);
    // A data call may be for support, which shows only in its body, so it is refused after reading
    // instead.
    if (isTooOld && !isData) throw upgradeRequired();
    // A plain HTML form can't send the header with the token, so routes for such forms are left
    // out.
    if (request.method === "POST" && !route?.["plain-form?"]) requireOwnPage(request);

    const token = bearerOf(headerOf(request, "authorization"));
    const accountOf = (of: Session | undefined): Account | undefined =>
      store.get(":accounts", of?.["account-id"]);
    // No token means a visitor, but a token whose session is gone logs the client out, unless the
    // route takes any session.
    const findAsker = () => {
      const session = sessionOfToken(store, token);
      if (token && !session && !route?.["any-session?"])
        throw new Refusal(401, { "force-logout?": true, "backend.mutations/error": "Please sign in again." });
      return { session, account: accountOf(session) };
    };

    const once = headerOf(request, "x-once")?.slice(0, 100);
    if (once && !mayGoOn(() => hashToken(once))) throw hungBefore();
    const address = senderAddress(settings, request);
    const sender = findAsker().account;
    const senderId = sender?.id ?? address;
    let bytes: readonly Buffer[] = [];
    let type = "";
    if (request.method === "POST") {
      // Lets a route refuse a sender before any of the body is taken in.
      route?.["before-body"]?.(senderId);
      type = headerOf(request, "content-type") ?? "";
      const isKnown = sender !== undefined && isConfirmed(sender);
      // Without `large-from`, a visitor or an unconfirmed account gets at most 262,144 bytes, even
      // for an upload.
      const mayBeLarge =
        route?.["large-from"] === ":everybody" ||
        (isKnown && (isData || isUpload(type) || route?.["large-from"] === ":accounts"));
      const most = mayBeLarge ? Number.POSITIVE_INFINITY : MAX_USUAL_BYTES;
      const limit = Math.min(most, isUpload(type) ? settings.maxUploadBytes : settings.maxBodyBytes);
      // A body of undeclared length counts as the largest allowed. With a limit of 262,144, one
      // declared as 20,000 waits for 20,000 bytes of room, and one of 10,000 doesn't wait.
      const size = Math.min(limit, Number(headerOf(request, "content-length") ?? limit));
      if (size > SMALL_BYTES) await (isKnown ? roomOfAccounts : roomOfVisitor)(senderId, size, response);
      bytes = await receiveBody(request, limit, isKnown ? undefined : roomOfAllVisitors(senderId, response));
    }
    // To read a large body may take longer than to answer it.
    await othersTurn();
    // Such a route gets the raw bytes and empty params.
    const isRead = bytes.length > 0 && !route?.["unread?"];
    const read = (text: string) => (isData ? receiveCall : receiveInTurns)(text, senderId);
    const { params, file } = isRead ? await readBody(bytes, type, read) : { params: {}, file: undefined };
    if (isTooOld && !isForSupport(fieldsOf(params))) throw upgradeRequired();
    // Anew: a login may have ended while its body was on the way, which can take minutes.
    const { session, account } = findAsker();
    const asked: Request = {
      ...service,
      session,
      account,
      file,
      address,
      "user-agent": headerOf(request, "user-agent") ?? "",
      "accept-language": headerOf(request, "accept-language") ?? "",
      "browser-id": browserId,
    };
    const answered = (work: () => HttpAnswer | Promise<HttpAnswer>) =>
      once && request.method === "POST"
        ? doOnce(service, { accountId: account?.id ?? "", secret: once }, work)
        : work();
    if (!route) {
      // When both are given, the action counts. With neither, `callOf` refuses.
      const { mutation, query } = fieldsOf(params);
      const call = callOf(mutation ?? query);
      // Not by its own id: what a window keeps for the next connection comes under another one.
      if (!mayAnswer(account?.id ?? "", call)) throw hungBefore();
      if (account) await loadDraftsOf(service, account.id, call);
      // Only actions go through `answered`; a repeated query simply runs again.
      return mutation === undefined ? answerQuery(asked, call) : answered(() => answerAction(asked, call));
    }
    // Data calls have their own check in `answerAction`, by the id of the action.
    if (account && route.method === "POST" && !route["any-session?"]) requireConfirmed(account);
    // `visitor` also accepts the session cookie, for addresses that a browser opens without an
    // authorization header. `account` comes from that header alone.
    const httpRequest: HttpRequest = {
      ...asked,
      params,
      bytes,
      query: url.searchParams,
      authorization: headerOf(request, "authorization"),
      range: headerOf(request, "range"),
      languages: headerOf(request, "accept-language"),
      cookies: cookiesOf(request),
      named: route.pattern.exec(url.pathname)?.groups ?? {},
      visitor: accountOf(session ?? sessionOfToken(store, cookiesOf(request).get("session"))),
    };
    if (account) await loadDraftsOf(service, account.id, [httpRequest.named, params]);
    return answered(() => route.run(httpRequest));
  }

  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    // Sending is part of the work, so it too runs in the sender's name.
    const answerWhole = async () => {
      const result = await answer(request, response);
      if (result) await send(request, response, result);
    };
    try {
      await inNameOf(senderOf(request), () =>
        during({}, () => askedBy(headerOf(request, "x-tab"), answerWhole)),
      );
    } catch (error) {
      // Who has gone gets no answer.
      if (response.headersSent || request.socket.destroyed) {
        // Once the head is out no other status can be sent. Cutting the connection shows the
        // client that the answer is incomplete.
        response.destroy();
        return;
      }
      const { status, body } = error instanceof Refusal ? error : failureOf(request, error);
      // What is left of a body that nobody reads would stand in front of the next request.
      if (!request.complete) response.setHeader("connection", "close");
      await send(request, response, { status, body });
    }
  };
}
