import { decode, encode, entriesOf, getIn, isMap, type Keyword, newId } from "@model/data";
import { putAny } from "@model/data/maps";
import { version } from "@model/product/build";
import { log } from "../errors/log";
import { effect } from "../loop/effects";
import { answering } from "../loop/event-loop";
import { type AppEvent, event, handle, receivedEvent } from "../loop/events";
import { afterChangesOf } from "../loop/path-watchers";
import { receivedTopic } from "../routes/topics";
import { pageInputs } from "../start/page-inputs";
import { isChannelConnected } from "../state/accessors";
import { isPageClosing } from "../window/leaving";
import { currentCsrfToken } from "./csrf-token";

/** A request of a handler. Its answer comes back as `reply` in the payload of `then` or `on-error`. */
export type HttpRequest = {
  /** A path of the service, or a whole address for an external request. */
  readonly uri: string;
  readonly method?: ":get" | ":post" | ":put" | ":patch" | ":delete";
  readonly params?: unknown;
  readonly file?: Blob;
  readonly headers?: Readonly<Record<string, string>>;
  readonly then?: AppEvent | null;
  readonly "on-error"?: AppEvent | null;
  readonly "response-format"?: ":transit" | ":json" | ":text" | ":blob";
  /** Another host: it learns nothing of the session. */
  readonly "external?"?: boolean;
  /** The service does what comes twice under one such id only once. Without any, the request gets a new one. */
  readonly once?: string;
  /** Tells at once that no answer came. Only for what does no harm when it is done twice. */
  readonly "gives-up?"?: boolean;
  /** Nobody waits for it, and nobody is told that it has to wait. */
  readonly "quiet?"?: boolean;
};

/** What `on-error` gets: status 0 means that no answer came at all. */
export type HttpFailure = {
  readonly status: number;
  readonly response?: unknown;
  readonly "status-text"?: string;
};

/**
 * The same may be sent again later: no answer came or only its beginning, a proxy found no service behind it, or the
 * service can't store anything now.
 */
export const isUnanswered = (failure: HttpFailure | undefined): boolean =>
  failure !== undefined && (failure.status < 300 || [502, 503, 504, 507].includes(failure.status));

declare module "../loop/events" {
  interface Events {
    /** The service no longer accepts this version of the client. */
    ":backend/force-upgrade": { readonly reason?: string };
    /** The realtime channel has been opened, or was lost. */
    ":backend/line-changed": null;
  }
}

type RequestPlatform = {
  readonly fetch: typeof fetch;
  /** The full address of a path of the service. */
  readonly url: (path: string) => string;
  readonly version: string;
  /** The window's own name, by which the service doesn't tell it of what it has just said itself. */
  readonly tabId?: string;
  /** Both are read anew for every request. */
  readonly csrfToken: () => string | null | undefined;
  readonly authToken: () => string | null | undefined;
  readonly dispatch: (event: AppEvent) => void;
  /** For what is sent until it is answered. Without it everything is sent once. */
  readonly line?: {
    /** Ends with the next connection: an answer that is still awaited may have gone down with the old one. */
    readonly signal: () => AbortSignal;
    /** Settles when it is time for the next try, with false when whoever has asked has gone. */
    readonly nextTry: (tries: number, last: AbortSignal) => Promise<boolean>;
  };
};

const TRANSIT = "application/transit+json";

/** The event with one more entry in its payload. */
export const withEntry = ([id, payload]: AppEvent, key: Keyword, value: unknown): AppEvent =>
  [id, putAny(isMap(payload) ? payload : {}, key, value ?? null)] as unknown as AppEvent;

const withQuery = (address: string, params: unknown): string => {
  const query = new URLSearchParams();
  for (const [key, value] of entriesOf(params))
    if (value !== null) query.set(String(key).replace(/^:/, ""), String(value));
  return query.size === 0 ? address : `${address}${address.includes("?") ? "&" : "?"}${query}`;
};

async function bodyOf(response: Response, format: HttpRequest["response-format"]): Promise<unknown> {
  if (format === ":blob") return response.blob();
  const text = await response.text();
  if (format === ":text") return text;
  if (text === "") return null;
  return format === ":json" ? JSON.parse(text) : decode(text);
}

const isQuestion = ({ method = ":get", params }: HttpRequest): boolean =>
  method === ":get" || getIn(params, [":query"]) !== undefined;

/** Nobody knows whether the service has done it. */
const isLost = ({ isOk, value }: Answer): boolean =>
  !isOk && ([0, 502, 503, 504].includes(value.status) || value.status < 300);

/** Most lost answers are found before the writer could read of it. */
const TRIES_BEFORE_NOTICE = 2;
const NOTICE = ":backend/no-answer";

const noAnswer = event(":notifications/show", {
  "notification-id": NOTICE,
  kind: ":warn",
  "text-key": "errors/no-answer",
  message:
    "There is no connection right now. What you asked for follows as soon as it is back, as long as this page stays open.",
});

/** What may have been done is asked for, under the same id, until the service has said what became of it. */
async function untilAnswered(platform: RequestPlatform, request: HttpRequest): Promise<Answer | undefined> {
  const { dispatch, line } = platform;
  if (!line || request["gives-up?"]) return send(platform, request);
  let signal: AbortSignal;
  const attempt = () => {
    signal = line.signal();
    // A large file takes longer than some connections last.
    return send(platform, request, request.file ? undefined : signal);
  };
  let answer = await attempt();
  let isTold = false;
  for (let tries = 1; isLost(answer) && (await line.nextTry(tries, signal!)); tries++) {
    answer = await attempt();
    if (isTold || tries < TRIES_BEFORE_NOTICE || !isLost(answer) || request["quiet?"]) continue;
    dispatch(noAnswer);
    isTold = true;
  }
  if (isTold) dispatch(event(":notifications/dismiss", { "notification-id": NOTICE, "force?": true }));
  return isLost(answer) ? undefined : answer;
}

/** Sends a request of the client. Everything that comes of it is dispatched as events. */
export async function backendRequest(platform: RequestPlatform, asked: HttpRequest): Promise<void> {
  const { dispatch } = platform;
  const isExternal = asked["external?"];
  const request = isExternal || isQuestion(asked) || asked.once ? asked : { ...asked, once: newId() };
  const answer = await (request.once ? untilAnswered(platform, request) : send(platform, request));
  if (!answer) return;
  if (answer.isOk) {
    if (request.then) dispatch(withEntry(request.then, ":reply", answer.value));
    return;
  }
  const failure = answer.value;
  const onError = request["on-error"] ? withEntry(request["on-error"], ":reply", failure) : undefined;
  // What another host says doesn't steer this client.
  const said = (key: Keyword): unknown => (isExternal ? undefined : getIn(failure.response, [key]));
  if (failure.status === 400 && said(":upgrade-required?")) {
    const reason = said(":upgrade-reason");
    dispatch(event(":backend/force-upgrade", typeof reason === "string" ? { reason } : {}));
    return;
  }
  if (failure.status === 403 && !isExternal) {
    dispatch(
      event(":login/hello", {
        redo: request,
        ...(onError ? { "on-error": onError } : {}),
        "csrf-token": answer.csrfToken ?? null,
      }),
    );
    return;
  }
  const topic = said(":transition");
  if (said(":force-logout?")) dispatch(event(":logout", { "force?": true, "unknown?": true }));
  else if (receivedEvent(topic)) {
    const [kind, ...elements] = topic as readonly [Keyword, ...unknown[]];
    dispatch(event(":transition", { topic: receivedTopic(kind, ...elements) }));
  } else if (onError) dispatch(onError);
  const alert = said(":alert");
  if (isMap(alert)) dispatch(event(":notifications/show", alert as object));
}

type Answer =
  | { readonly isOk: true; readonly value: unknown }
  | { readonly isOk: false; readonly value: HttpFailure; readonly csrfToken: string | null | undefined };

async function send(platform: RequestPlatform, request: HttpRequest, signal?: AbortSignal): Promise<Answer> {
  const { uri, method = ":get", params, file, "external?": isExternal } = request;
  const headers = new Headers();
  const csrfToken = isExternal ? undefined : platform.csrfToken();
  if (!isExternal) {
    if (csrfToken) headers.set("X-CSRF-Token", csrfToken);
    headers.set("X-App-Version", platform.version);
    if (platform.tabId) headers.set("X-Tab", platform.tabId);
    if (request.once) headers.set("X-Once", request.once);
    const authToken = platform.authToken();
    if (authToken) headers.set("Authorization", `Bearer ${authToken}`);
  }
  let address = isExternal ? uri : platform.url(uri);
  let body: BodyInit | undefined;
  if (file) {
    const form = new FormData();
    form.set("file", file);
    form.set("body-params", encode(params ?? null));
    body = form;
  } else if (method === ":get") address = withQuery(address, params);
  else if (params !== undefined) {
    headers.set("Content-Type", TRANSIT);
    body = encode(params);
  }
  for (const [name, value] of Object.entries(request.headers ?? {})) headers.set(name, value);

  let status = 0;
  try {
    const response = await platform.fetch(address, {
      method: method.slice(1).toUpperCase(),
      headers,
      credentials: isExternal ? "omit" : "include",
      ...(body === undefined ? {} : { body }),
      ...(signal && { signal }),
    });
    status = response.status;
    if (response.ok) return { isOk: true, value: await bodyOf(response, request["response-format"]) };
    const said = await bodyOf(response, request["response-format"]).catch(() => null);
    // A proxy refuses it with a page of its own.
    const isUnexplained = status === 413 && file && !getIn(said, [":backend.mutations/error"]);
    const value = isUnexplained ? { "backend.mutations/error": "This file is too large." } : said;
    return { isOk: false, value: { status, response: value, "status-text": response.statusText }, csrfToken };
  } catch (error) {
    // The address may be a secret in itself, as that of an invitation is.
    log.warn("editor.backend", method, status, error);
    return { isOk: false, value: { status, "status-text": String(error) }, csrfToken };
  }
}

declare module "../loop/effects" {
  interface Effects {
    readonly http?: HttpRequest | readonly HttpRequest[] | null | false;
    /** What waits for an answer is sent anew when the line was lost before. */
    readonly "line/is-open"?: boolean;
  }
}

/** Browsers refuse to finish longer requests after a page has closed. */
export const KEPT_ALIVE = 60_000;

const outlivingPage = (options: RequestInit | undefined): RequestInit => ({
  ...options,
  keepalive: typeof options?.body === "string" && new Blob([options.body]).size < KEPT_ALIVE,
});

const LONGEST_PAUSE = 5000;

let line = new AbortController();
let isLineLost = false;

effect("line/is-open", (isOpen) => {
  const last = line;
  if (isOpen && isLineLost) line = new AbortController();
  isLineLost = !isOpen;
  if (last !== line) last.abort();
});

handle(":backend/line-changed", ({ state }) => ({ "line/is-open": isChannelConnected(state) }));
afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":backend/line-changed"));

effect("http", (requests, system) => {
  const { window } = system.platform;
  const accountId = () => system[":app-state"].value["current-account"]?.id;
  const asker = accountId();
  const platform: RequestPlatform = {
    fetch: (address, options) => window.fetch(address, isPageClosing() ? outlivingPage(options) : options),
    url: pageInputs(window).url,
    version,
    tabId: system[":broadcast-channel"].tabId,
    csrfToken: () => currentCsrfToken(system),
    authToken: () => system[":app-state"].value["auth-token"],
    dispatch: answering(system),
    line: {
      signal: () => line.signal,
      async nextTry(tries, last) {
        await new Promise<unknown>((resolve) => {
          if (last.aborted) resolve(true);
          last.addEventListener("abort", resolve, { once: true });
          setTimeout(resolve, Math.min(500 * 2 ** tries, LONGEST_PAUSE));
        });
        return accountId() === asker;
      },
    },
  };
  for (const request of [requests].flat()) void backendRequest(platform, request);
});
