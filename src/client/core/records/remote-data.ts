import {
  type Dict,
  dict,
  entries,
  equal,
  getIn,
  InvariantError,
  isMap,
  isRecord,
  type Keyword,
  keys,
  lookup,
  type Path,
  put,
  setIn,
  setOf,
  type ValueSet,
} from "@model/data";
import { putAny, removeAny } from "@model/data/maps";
import type { PathOperation } from "@model/operations/types";
import { type HttpFailure, isUnanswered, withEntry } from "../channels/backend-request";
import { type Effects, effect } from "../loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "../loop/events";
import { afterChangesOf } from "../loop/path-watchers";
import { isChannelConnected } from "../state/accessors";
import { setAt } from "../state/set-at";
import type { State } from "../state/state";
import { type Question, specOf } from "../views/queries";

/** Asks for data of the service that is kept at a state path, as a remote query describes it. */
export type RemoteRequest = {
  readonly path: Path;
  readonly remote: Question;
  /** Older data is fetched again, in milliseconds. */
  readonly "max-age"?: number;
  readonly "force?"?: boolean;
  /** Follows when the data is there. */
  readonly then?: AppEvent | null;
  readonly "on-error"?: AppEvent | null;
  readonly "and-then"?: AppEvent | null;
  readonly route?: Question;
  readonly "no-cache?"?: boolean;
  readonly "no-local-tag?"?: boolean;
  /** Asks again after a save has crossed the fetch; without it the same question goes out, and nothing follows. */
  readonly refetch?: AppEvent;
};

/** The service's records by the state paths that they belong to. Each value replaces what was there. */
export type PathValues = Dict<Path, unknown>;

/** What the loader keeps inside the value at a path, beside the data. */
type Bookkeeping = {
  readonly "remote/loading?"?: boolean;
  readonly "remote/fetched-at"?: number;
  /** When a fetch last ended, well or badly. */
  readonly "remote/last-fetched-at"?: number;
  readonly "remote/error"?: boolean;
  readonly "remote/waiting"?: ValueSet<AppEvent>;
  readonly "cache/loading?"?: boolean;
  readonly "cache/loaded"?: boolean;
};

declare module "../loop/events" {
  interface Events {
    ":remote/fetch": RemoteRequest;
    /** The offline cache was read; now the service is asked if need be. */
    ":remote/after-cache": RemoteRequest;
    ":remote/loaded": Partial<RemoteRequest> & {
      readonly reply?: PathValues;
      readonly "pushed-updates"?: PathValues;
      /** As they were when the fetch went out. */
      readonly "answered-saves"?: State["answered-saves"];
    };
    ":remote/fetch-failed": RemoteRequest & { readonly reply?: HttpFailure };
    /** Once for all fetches of a path that saves have crossed meanwhile. */
    ":remote/fetch-again": { readonly path: Path; readonly fetch: AppEvent };
    /** The realtime channel has been opened, or was lost. */
    ":remote/line-changed": null;
    ":cache/loaded": {
      readonly path: Path;
      readonly data?: unknown;
      readonly then?: AppEvent;
      readonly "with-data?"?: boolean;
    };
    ":cache/reset": { readonly "silent?"?: boolean };
    ":dispatch-all": { readonly events: readonly AppEvent[] };
  }
}

declare module "../state/state" {
  interface State {
    /** What got no answer, by its path: it is asked for again with the next connection. */
    readonly "unanswered-fetches"?: Dict<Path, RemoteRequest>;
    /** The paths that will be asked for again, since a save has crossed a fetch. */
    readonly "crossed-fetches"?: ValueSet<Path>;
  }
}

/** Names a remote query; what else it says is laid over the query's own request. */
type RouteFetch = Omit<RemoteRequest, "path" | "remote"> & { readonly route: Question };

declare module "../loop/effects" {
  interface Effects {
    /** Asks for the data of remote queries, as a view does that shows them. */
    readonly subscribe?: readonly RouteFetch[] | null | false;
  }
}

effect("subscribe", (fetches, { dispatch }) => {
  for (const asked of fetches) {
    const [id, ...args] = asked.route;
    // Safe: `question` checked the arguments.
    const spec = specOf(id)?.(...(args as never[]));
    if (!spec || !("remote" in spec)) throw new InvariantError("No remote query", { route: asked.route });
    dispatch(event(":remote/fetch", { ...spec, ...asked }));
  }
});

const PAUSE_AFTER_ERROR = 750;
const FURTHER_PAUSE = 500;
const PAUSE_AFTER_SAVE = 1000;

const bookkeepingAt = (state: State, path: Path): Bookkeeping => {
  const value = getIn(state, path);
  const read = (key: Keyword) => getIn(value, [key]);
  return isMap(value)
    ? ({
        "remote/loading?": read(":remote/loading?"),
        "remote/fetched-at": read(":remote/fetched-at"),
        "remote/last-fetched-at": read(":remote/last-fetched-at"),
        "remote/error": read(":remote/error"),
        "remote/waiting": read(":remote/waiting"),
        "cache/loading?": read(":cache/loading?"),
        "cache/loaded": read(":cache/loaded"),
      } as Bookkeeping)
    : {};
};

const setAll = (path: Path, changes: Bookkeeping): readonly PathOperation[] =>
  Object.entries(changes).map(([name, set]) => ({ p: [...path, `:${name}`], set }));

/** Asks the service, whatever is there already. */
function fetchRemoteData(state: State, request: RemoteRequest): Effects {
  if (getIn(state, [":desk/state", ":debug/log-fetch?"])) console.warn("Fetch request", request);
  const saves = state["answered-saves"];
  return {
    "apply-ops": setAll(request.path, { "remote/loading?": true }),
    http: {
      method: ":post",
      uri: "/data",
      params: { query: request.remote, topic: state.topic ?? null },
      then: event(":remote/loaded", saves ? { ...request, "answered-saves": saves } : request),
      "on-error": event(":remote/fetch-failed", request),
    },
  };
}

function fetchIfNeeded({ state, now, newId }: HandlerContext, request: RemoteRequest): Effects | undefined {
  const { path, then, "on-error": onError, "max-age": maxAge = 0 } = request;
  if (request["force?"]) return fetchRemoteData(state, request);
  const at = bookkeepingAt(state, path);
  if (at["cache/loading?"] || at["remote/loading?"]) {
    if (!then) return undefined;
    return { "apply-ops": setAll(path, { "remote/waiting": (at["remote/waiting"] ?? setOf()).add(then) }) };
  }
  const lastFetchedAt = at["remote/last-fetched-at"];
  if (lastFetchedAt === undefined && !at["cache/loaded"]) {
    return {
      "apply-ops": setAll(path, { "cache/loading?": true }),
      "cache/load": [{ path, then: event(":remote/after-cache", request) }],
    };
  }
  // Windows that lost the service together don't come back to it at the same moment.
  const pause = PAUSE_AFTER_ERROR + (Number.parseInt(newId().slice(0, 8), 16) % FURTHER_PAUSE);
  if (at["remote/error"] && lastFetchedAt !== undefined && lastFetchedAt > now - pause)
    return onError ? { dispatch: [onError] } : undefined;
  const fetchedAt = at["remote/fetched-at"];
  if (fetchedAt === undefined || now - fetchedAt >= maxAge) return fetchRemoteData(state, request);
  return then ? { dispatch: [then] } : undefined;
}

handle(":remote/fetch", fetchIfNeeded);
handle(":remote/after-cache", fetchIfNeeded);

/** Records remember when this client got them, also those that came along with others. */
const tagged = (value: unknown, now: number): unknown =>
  isRecord(value) && Object.keys(value).length > 0 ? putAny(value, ":remote/fetched-at", now) : value;

const RUNNING = [":remote/loading?", ":remote/waiting", ":cache/loading?", ":cache/loaded"] as const;

/** A value that arrives on its own must not forget who waits for a fetch of the same path. */
function withRunning(value: unknown, before: unknown): unknown {
  if (!isMap(value)) return value;
  return RUNNING.reduce((kept, key) => {
    const entry = getIn(before, [key]);
    return entry === undefined ? kept : putAny(kept, key, entry);
  }, value as unknown);
}

/** Where the window shows a save that the service may not have had yet when it read the records. */
function savedSince(state: State, before: State["answered-saves"]): readonly Path[] {
  const answered = state["answered-saves"];
  const saved = [
    ...keys(state["mutation-queues"]),
    ...(answered === before
      ? []
      : [...keys(answered)].filter((at) => lookup(answered, at) !== lookup(before, at))),
  ];
  // A script has an entry on the desk, too.
  return saved.flatMap((at) => (at[0] === ":scripts" ? [at, [":scripts/stale", ...at.slice(1)]] : [at]));
}

/** A value as it was fetched, but with what was saved in its records meanwhile. */
function withSaved(state: State, path: Path, fetched: unknown, saved: readonly Path[]): unknown {
  return saved.reduce((value, at) => {
    const record = at.slice(0, 2);
    const isInside = at.length >= path.length && equal(at.slice(0, path.length), path);
    const isKnown =
      isInside &&
      getIn(state, [...record, ":id"]) !== undefined &&
      getIn(value, record.slice(path.length)) !== undefined;
    return isKnown ? setIn(value, at.slice(path.length), getIn(state, at)) : value;
  }, fetched);
}

handle(":remote/loaded", ({ state, now }, loaded) => {
  const { path, then } = loaded;
  const received = loaded.reply ?? loaded["pushed-updates"] ?? dict<Path, unknown>();
  const data: PathValues = loaded["no-local-tag?"]
    ? received
    : dict(Array.from(entries(received), ([at, value]) => [at, tagged(value, now)]));

  const waiting = path ? [...(bookkeepingAt(state, path)["remote/waiting"] ?? [])] : [];
  const released = [...waiting, loaded["and-then"], then].filter(
    (next) => next !== undefined && next !== null,
  );
  const events = released.map((next) => withEntry(next, ":subscription/data", received));

  const saved = path ? savedSince(state, loaded["answered-saves"]) : [];
  let isCrossed = false;
  const stored = Array.from(entries(data), ([at, fetched]): PathOperation => {
    const value = withSaved(state, at, fetched, saved);
    isCrossed ||= value !== fetched;
    const isAsked = path !== undefined && equal(at, path);
    return { p: at, set: isAsked ? value : withRunning(value, getIn(state, at)) };
  });
  const crossed = state["crossed-fetches"] ?? setOf<Path>();
  // What it says of others' changes is still wanted.
  const again =
    path && isCrossed && loaded.remote && !crossed.has(path)
      ? {
          path,
          fetch: loaded.refetch ?? event(":remote/fetch", { path, remote: loaded.remote, "force?": true }),
        }
      : undefined;
  const settled: Bookkeeping = {
    "remote/waiting": setOf(),
    "remote/loading?": false,
    "remote/error": false,
    "remote/fetched-at": now,
    "remote/last-fetched-at": now,
    "cache/loading?": false,
    "cache/loaded": true,
  };
  const account = [...entries(received)].find(([at]) => equal(at, [":current-account"]))?.[1];
  return {
    "apply-ops": [
      ...stored,
      ...(path ? setAll(path, settled) : []),
      ...(again ? [setAt([":crossed-fetches"], crossed.add(again.path))] : []),
    ],
    dispatch: again ? [{ event: event(":remote/fetch-again", again), "delay-ms": PAUSE_AFTER_SAVE }] : [],
    ...(loaded["no-cache?"] ? {} : { "cache-write": { content: data } }),
    ...(getIn(account, [":confirmed-at"])
      ? { storage: { items: dict([["current-account", account]]) } }
      : {}),
    ...(events.length > 0 ? { "dispatch-after": [event(":dispatch-all", { events })] } : {}),
  };
});

handle(":remote/fetch-again", ({ state }, { path, fetch }) => ({
  "apply-ops": [setAt([":crossed-fetches"], state["crossed-fetches"]?.delete(path))],
  dispatch: [fetch],
}));

handle(":remote/fetch-failed", ({ now, state }, { path, remote, reply, "on-error": onError }) => ({
  "apply-ops": [
    ...setAll(path, {
      "remote/loading?": false,
      "remote/error": true,
      "remote/last-fetched-at": now,
    }),
    ...(isUnanswered(reply)
      ? [setAt([":unanswered-fetches"], put(state["unanswered-fetches"] ?? dict(), path, { path, remote }))]
      : []),
  ],
  dispatch: onError ? [withEntry(onError, ":reply", reply)] : [],
}));

/** A view that shows what it has, or that it waits, isn't drawn again by itself. */
handle(":remote/line-changed", ({ state }) => {
  const unanswered = state["unanswered-fetches"];
  if (!unanswered || !isChannelConnected(state)) return;
  const failed = Array.from(entries(unanswered), ([, request]) => request).filter(
    ({ path }) => bookkeepingAt(state, path)["remote/error"],
  );
  return {
    "apply-ops": [setAt([":unanswered-fetches"], undefined)],
    dispatch: failed.map((request) => event(":remote/fetch", { ...request, "force?": true })),
  };
});
afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":remote/line-changed"));

/** Cached data was fetched in an earlier run of the client, so it never counts as fresh. */
const BOOKKEEPING: readonly Keyword[] = [
  ...RUNNING,
  ":remote/fetched-at",
  ":remote/last-fetched-at",
  ":remote/error",
];

handle(":cache/loaded", ({ state }, { path, data, then, "with-data?": withData }) => {
  const at = bookkeepingAt(state, path);
  const isFetched = at["remote/last-fetched-at"] !== undefined && !at["remote/error"];
  // A record that came along with others is newer than the cache's, and any is better than none.
  const newest = at["remote/fetched-at"] === undefined && isMap(data) ? data : getIn(state, path);
  const cached = isMap(newest) ? BOOKKEEPING.reduce<unknown>(removeAny, newest) : {};
  const waiting = at["remote/waiting"];
  const value = putAny(cached, ":cache/loaded", true);
  const loading = at["remote/loading?"];
  const kept = loading ? putAny(value, ":remote/loading?", loading) : value;
  const next = then && (withData ? withEntry(then, ":cached-data", data) : then);
  return {
    "apply-ops": isFetched
      ? []
      : [{ p: path, set: waiting ? putAny(kept, ":remote/waiting", waiting) : kept }],
    ...(next ? { "dispatch-after": [next] } : {}),
  };
});

handle(":cache/reset", ({ state, text }, payload) => {
  const drafts = state.drafts;
  const notice = event(":notifications/show", {
    message: text("cache/reset", "Cache reset"),
    kind: ":info",
    "disappear-after": 5000,
  });
  return {
    "apply-ops": Array.from(keys(drafts), (id) => setAt([":drafts", id], null)),
    "db/clear": { "cache-only?": true, ...(payload?.["silent?"] ? {} : { then: notice }) },
  };
});

handle(":dispatch-all", (_, { events }) => ({ dispatch: events }));
