/*
 * Turns effects that event handlers return into database commands, and the answers into events.
 * Each effect here ends in `run`, which sends a command down one of two ways: through the persist
 * buffer, with an account filled in, when it touches stored work that must keep its order with
 * earlier writes, or else straight to the database. Results come back through callbacks that
 * dispatch the follow-up events, so nothing here waits or keeps state.
 */
import { type Dict, isMap, type Path } from "@model/data";
import { withEntry } from "../channels/backend-request";
import type { System } from "../loop/components";
import { effect } from "../loop/effects";
import { type AppEvent, event } from "../loop/events";
import type { Topic } from "../routes/topics";
import { workOwner } from "../state/account";
import type { DatabaseCommand } from "./database-commands";

type Request = {
  readonly event: DatabaseCommand;
  /** Gets what the command answers as `data`. */
  readonly then?: AppEvent | null;
  readonly "on-error"?: AppEvent | null;
};

declare module "../loop/effects" {
  interface Effects {
    readonly db?: readonly (Request | null)[] | null | false;
    readonly "db/reset-wip"?: { readonly topic: Topic; readonly then?: AppEvent | null } | null | false;
    readonly "db/clear"?:
      | {
          readonly "cache-only?"?: boolean;
          readonly "account-id"?: string | undefined;
          readonly then?: AppEvent | null;
        }
      | null
      | false;
    /** Keeps values for the next start, by their state paths; null removes one. */
    readonly "cache-write"?:
      | { readonly content: Dict<Path, unknown>; readonly then?: AppEvent | null }
      | null
      | false;
    /** Reads values of an earlier run; they arrive as `:cache/loaded`. */
    readonly "cache/load"?:
      | readonly {
          readonly path: Path;
          readonly then?: AppEvent | null;
          readonly "on-error"?: AppEvent | null;
          readonly "with-data?"?: boolean;
        }[]
      | null
      | false;
  }
}

/**
 * The error callback takes no argument, so the reason for a failure doesn't reach the events
 * dispatched here.
 */
type Callbacks = { readonly then: (result: unknown) => void; readonly "on-error"?: () => void };

/** Commands that read or replace stored work wait for the writes before them. */
function isBuffered([kind, payload]: DatabaseCommand): boolean {
  // A kind that isn't listed falls to `default`: it overtakes buffered writes and gets no account
  // from `withAccount`.
  switch (kind) {
    case ":db/init-wip":
    case ":db/first-wip":
    case ":db/leave-wip":
    case ":db/leave-record":
    case ":db/work-topics":
    case ":db/find-work":
    case ":db/flush":
    case ":db/reset-wip":
    case ":db/clean-wip":
    case ":db/read-wip":
    case ":db/read-left-wips":
    case ":db/read-all-wips":
      return true;
    case ":db/list":
      return payload.store !== "state-cache";
    case ":db/clear":
      // Emptying only the cache leaves work alone, so it has no writes to wait for and needs no
      // owner.
      return !payload?.["cache-only?"];
    default:
      return false;
  }
}

/** Stored work is written and read in the name of whoever is signed in, unless the command names an account. */
function withAccount(system: System, [kind, payload]: DatabaseCommand): DatabaseCommand {
  // The payload is spread last, so an `account-id` it names wins over that of the signed-in user.
  const owner = workOwner(system[":app-state"].value["current-account"]);
  // Safe: the payload keeps all that it had.
  return [kind, { ...owner, ...payload }] as DatabaseCommand;
}

function run(system: System, command: DatabaseCommand, callbacks: Callbacks): void {
  const onError = callbacks["on-error"];
  if (isBuffered(command))
    system[":editor.system/persist-buffer"]({ event: withAccount(system, command), ...callbacks });
  else system[":indexed-db"](command, callbacks.then, onError);
}

effect("db", (requests, system) => {
  for (const request of requests) {
    if (!request) continue;
    const { then, "on-error": onError } = request;
    run(system, request.event, {
      then: (data) => {
        // A null answer adds no `:data`, while an empty one does: `:db/find-work` without a match
        // still delivers `[]`.
        if (then) system.dispatch(data === null ? then : withEntry(then, ":data", data));
      },
      ...(onError ? { "on-error": () => system.dispatch(onError) } : {}),
    });
  }
});

effect("db/reset-wip", ({ topic, then }, system) =>
  run(system, [":db/reset-wip", { topic }], { then: () => then && system.dispatch(then) }),
);

// `what` keeps `cache-only?`, which decides in `isBuffered` which way the command goes.
effect("db/clear", ({ then, ...what }, system) =>
  run(system, [":db/clear", what], { then: () => then && system.dispatch(then) }),
);

effect("cache-write", ({ content, then }, system) =>
  run(system, [":db/set-cache", { content }], { then: () => then && system.dispatch(then) }),
);

effect("cache/load", (requests, system) => {
  for (const { path, then, "on-error": onError, "with-data?": withData } of requests) {
    const answer = (data: unknown, next: AppEvent | null | undefined) =>
      system.dispatch(
        event(":cache/loaded", {
          path,
          data,
          ...(next ? { then: next } : {}),
          ...(withData ? { "with-data?": true } : {}),
        }),
      );
    // The event is chosen by the raw answer, but only maps are passed on. With an `on-error`, a
    // missing or undecodable entry answers null and takes `on-error`; a stored 5 also arrives as
    // null, yet takes `then`.
    run(system, [":db/read-cache", { path }], {
      then: (data) => answer(isMap(data) ? data : null, data === null && onError ? onError : then),
      // What waits for the cache goes on to the service.
      "on-error": () => answer(null, onError ?? then),
    });
  }
});
