// The service holds the connection and mirrors the library. A window asks it for changes on a timer.

import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { action } from "@client/core/records/mutations";
import { textSetting } from "@client/core/state/accessors";
import { isGuest, signedInAccount } from "@client/core/state/account";
import { carryOver } from "@client/core/state/carried-state";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Dict, dict, indexBy, merge, remove } from "@model/data";
import type { ZoteroBatch, ZoteroCollection, ZoteroConnection, ZoteroItem } from "@model/notes/types";
import type { PathOperation } from "@model/operations/types";

/**
 * Lies under the edit state at "zotero", and is set to null as a whole when the connection is
 * revoked.
 */
type Setup = {
  readonly "started-setup?"?: boolean;
  /** Zotero's page on which the writer approves, for as long as that is awaited. */
  readonly "authorize-url"?: string | null;
  /**
   * True from the end of setup until a batch comes whose connection is no longer "syncing".
   */
  readonly "first-sync?"?: boolean;
};

/** It lies beside the items, and so never tells of a library that the window doesn't hold. */
type SyncState = {
  /**
   * The connection that the held items came from. A batch of another connection starts an empty
   * library instead of adding to this one.
   */
  readonly "connection-id"?: string;
  /**
   * The version of the last stored batch, sent with the next request. Without one, 0 is sent.
   */
  readonly "last-version"?: number;
  /** In milliseconds since 1970. */
  readonly "next-sync-at"?: number;
  /**
   * Set when removal is asked for. While it stands, no sync starts and a batch that still arrives
   * is dropped.
   */
  readonly "removing?"?: boolean;
};

/**
 * These blocks merge into interfaces declared elsewhere, so that state paths, queries, mutations
 * and events are checked by type. They add nothing at run time.
 */
declare module "@client/core/state/state" {
  interface State {
    readonly "current-account/zotero"?: ZoteroConnection | null;
    readonly "zotero/connection"?: { readonly connection?: ZoteroConnection | null } | null;
    readonly "zotero/items"?: Dict<string, ZoteroItem> | null;
    readonly "zotero/collections"?: readonly ZoteroCollection[] | null;
    readonly "zotero/sync"?: SyncState | null;
  }
  interface EditState {
    readonly zotero?: Setup | null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    /** As the service answered it last. */
    ":zotero/connection": () => State["zotero/connection"];
    ":current-account/zotero": () => State["current-account/zotero"];
    ":zotero/items": () => State["zotero/items"];
    ":zotero/collections": () => State["zotero/collections"];
    ":zotero/setup": () => Setup | null | undefined;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":zotero/authorize": () => object;
    ":zotero/setup-with-key": (keys: { readonly "user-key": string; readonly "api-key": string }) => object;
    /** The draft gets what has changed in the works that it cites. */
    ":zotero/sync": (
      known: Pick<SyncState, "connection-id" | "last-version"> & { readonly "draft-id"?: string | undefined },
    ) => object;
    ":zotero/revoke": () => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Syncs and starts the timer if the account is connected. */
    ":zotero/check-connection": null;
    ":zotero/connection-known": object;
    ":zotero/setup-started": { readonly "authorize-url"?: string };
    ":zotero/setup-failed": { readonly "mutation/error"?: string };
    ":zotero/setup-with-key": null;
    ":zotero/setup-done": { readonly connection?: ZoteroConnection };
    ":zotero/schedule-sync": null;
    ":zotero/start-sync": { readonly "auto?"?: boolean; readonly "force?"?: boolean };
    ":zotero/synced": { readonly batch?: ZoteroBatch };
    ":zotero/sync-error": object;
    ":zotero/?revoke": null;
    ":zotero/revoke": null;
    ":zotero/removed": object;
  }
}

/**
 * The order matters: the panel's inputs and the setup handler both take the user ID first and the
 * key second.
 */
export const keySettings = [":zotero/user-key", ":zotero/api-key"] as const;

/**
 * The pause between syncs while an approval is awaited or the library isn't fully synced.
 */
const SETUP_SECONDS = 6;
/**
 * The pause once all is synced: 720 seconds, or 12 minutes.
 */
const SYNCED_SECONDS = 720;

/** Requests go one after the other, so that no late batch brings back a library that was removed. */
const queue = [":zotero/sync"] as const;
const connectionPath = [":current-account/zotero"] as const;

// The answer lands in its own place, apart from the account's connection.
// ":zotero/connection-known" copies it over.
query(":zotero/connection", () => ({
  remote: [":zotero/connection"],
  path: [":zotero/connection"],
  "max-age": 60_000,
}));

pathQueries({
  ":current-account/zotero": [":current-account/zotero"],
  ":zotero/items": [":zotero/items"],
  ":zotero/collections": [":zotero/collections"],
  ":zotero/setup": [":edit", ":zotero"],
});

/**
 * Writes the whole setup anew from the state it is given. Put all changes in one call: of two
 * calls in the same list, the second would undo the first.
 */
const setupOps = (state: State, changes: Setup): readonly PathOperation[] => [
  setAt([":edit", ":zotero"], { ...state.edit?.zotero, ...changes }),
];

const syncOps = (state: State, changes: SyncState): readonly PathOperation[] => [
  setAt([":zotero/sync"], { ...state["zotero/sync"], ...changes }),
];

const isAwaitingApproval = (state: State): boolean => Boolean(state.edit?.zotero?.["authorize-url"]);

/**
 * Scheduling, starting and storing a sync all pass through this test. An awaited approval is
 * enough without a connection, since a sync is how the window learns that the writer has approved.
 * With neither an approval address nor a connection the answer is no, and likewise for a revoked
 * connection with no approval awaited.
 */
function isSyncWanted(state: State): boolean {
  const status = state["current-account/zotero"]?.status;
  if (state["zotero/sync"]?.["removing?"] || !signedInAccount(state)) return false;
  return isAwaitingApproval(state) || (status !== undefined && status !== "revoked");
}

carryOver("zotero");

// Guests and signed-out windows have no connection to check. A window that already holds one syncs
// at once, and the others ask the service and go on in ":zotero/connection-known".
handle(":zotero/check-connection", ({ state }) => {
  const account = signedInAccount(state);
  if (!account || isGuest(account)) return;
  // Another draft may cite works as they were before the last sync.
  if (state["current-account/zotero"]) return { dispatch: [event(":zotero/start-sync", {})] };
  return {
    subscribe: [{ route: question(":zotero/connection"), then: event(":zotero/connection-known", {}) }],
  };
});

handle(":zotero/connection-known", ({ state }) => {
  const connection = state["zotero/connection"]?.connection;
  // A connection that the account already holds wins over this answer, which may be older.
  if (!connection || state["current-account/zotero"]) return;
  return {
    "apply-ops": [setAt(connectionPath, connection)],
    dispatch: [event(":zotero/start-sync", {})],
  };
});

handle(":zotero/start-setup", ({ state }) => ({
  "apply-ops": setupOps(state, { "started-setup?": true }),
  metrics: [["zotero--start-setup"]],
  mutate: [
    {
      action: action(":zotero/authorize"),
      then: event(":zotero/setup-started", {}),
      "on-error": event(":zotero/setup-failed", {}),
    },
  ],
}));

// The address has to be in the state before the sync is scheduled. There may be no connection yet,
// and then the address alone makes a sync wanted.
handle(":zotero/setup-started", ({ state }, { "authorize-url": url }) => ({
  "apply-ops": setupOps(state, { "authorize-url": url }),
  dispatch: [event(":open-link", { href: url, target: "_blank" }), event(":zotero/schedule-sync")],
}));

handle(":zotero/setup-failed", ({ state, text }, { "mutation/error": error }) => ({
  "apply-ops": setupOps(state, { "started-setup?": false }),
  dispatch: [
    event(":notifications/show", {
      kind: ":warn",
      message: error ?? text("zotero/setup-failed", "Error setting up Zotero"),
    }),
  ],
}));

handle(":zotero/setup-with-key", ({ state, text }) => {
  const [user, key] = keySettings;
  return {
    mutate: [
      {
        action: action(":zotero/setup-with-key", {
          "user-key": textSetting(state, user),
          "api-key": textSetting(state, key),
        }),
        then: event(":zotero/setup-done", {}),
        "error-notice": { "default-message": text("zotero/setup-failed", "Error setting up Zotero") },
      },
    ],
  };
});

// Clearing the address ends the wait for approval, and the first-sync flag takes over. The key
// inputs are reset, since the connection now stands without them.
handle(":zotero/setup-done", ({ state }, { connection }) => ({
  "apply-ops": [
    ...setupOps(state, { "first-sync?": true, "started-setup?": false, "authorize-url": null }),
    setAt(connectionPath, connection),
  ],
  metrics: [["zotero--setup-done"]],
  dispatch: [
    event(":ui/reset-values", { settings: keySettings, "inputs?": true }),
    event(":zotero/start-sync", {}),
  ],
}));

// Keeps a single timer going. Settled at time 0, it notes 719,000 ms as due and sends the sync at
// 720,000 ms, when the due time has passed.
handle(":zotero/schedule-sync", ({ state, now }) => {
  // A due time still ahead means that a timer is already running, so a second one isn't started.
  if (!isSyncWanted(state) || (state["zotero/sync"]?.["next-sync-at"] ?? 0) > now) return;
  const isSettled = state["current-account/zotero"]?.status === "synced" && !isAwaitingApproval(state);
  const seconds = isSettled ? SYNCED_SECONDS : SETUP_SECONDS;
  return {
    // A second early, so that the timer finds it past.
    "apply-ops": syncOps(state, { "next-sync-at": now + (seconds - 1) * 1000 }),
    dispatch: [{ event: event(":zotero/start-sync", { "auto?": true }), "delay-ms": seconds * 1000 }],
  };
});

// Sends one request for changes since the last version. A sync by hand ignores the due time; one
// from the timer obeys it.
handle(":zotero/start-sync", ({ state, now }, how) => {
  const {
    "next-sync-at": due = 0,
    "last-version": version = 0,
    "connection-id": id,
  } = state["zotero/sync"] ?? {};
  // A sync by hand may end between a due time and its timer, and so schedule anew. With 5 s due
  // and a timer at 6 s, an answer at 5.5 s moves the due time on, and the old timer then does
  // nothing.
  if (!isSyncWanted(state) || (how["auto?"] && due > now)) return;
  return {
    mutate: [
      {
        action: action(":zotero/sync", {
          "connection-id": id,
          "last-version": how["force?"] ? 0 : version,
          "draft-id": state.edit?.draft?.id,
        }),
        queue,
        then: event(":zotero/synced", {}),
        "on-error": event(":zotero/sync-error", {}),
      },
    ],
  };
});

// A failed request changes nothing that is held. The next try comes with the timer.
handle(":zotero/sync-error", () => ({ dispatch: [event(":zotero/schedule-sync")] }));

/**
 * Empties all that the window knows of a library, the sync record with its "removing?" flag
 * included. The setup stays, so an awaited approval survives it.
 */
const forgetting: Effects = {
  "apply-ops": (
    [
      ":zotero/sync",
      ":zotero/items",
      ":zotero/collections",
      ":zotero/connection",
      ":current-account/zotero",
    ] as const
  ).map((key) => setAt([key], null)),
};

/**
 * Merges a batch into the held items, with new ones replacing old ones of the same key. Deletions
 * come last, so a key in both lists ends up gone. Holding A and B, a batch with a new B and C that
 * deletes A leaves the new B and C.
 */
function libraryAfter(state: State, batch: ZoteroBatch): Dict<string, ZoteroItem> {
  // In a first sync the record has no id yet, so the library starts empty.
  const isSameLibrary = state["zotero/sync"]?.["connection-id"] === batch.connection?.id;
  const held = (isSameLibrary && state["zotero/items"]) || dict<string, ZoteroItem>();
  const added = merge(
    held,
    indexBy((item) => item.key, batch.items),
  );
  return batch["deleted-keys"].reduce((items, key) => remove(items, key), added);
}

handle(":zotero/synced", ({ state }, { batch }) => {
  // A batch that arrives after removal was asked for would otherwise bring the library back.
  if (!batch || !isSyncWanted(state)) return;
  const { connection } = batch;
  const again = { dispatch: [event(":zotero/schedule-sync")] };
  // The usual answer while approval is awaited. Forgetting also clears the due time, so the next
  // request follows in 6 seconds. If no approval is awaited, the scheduling finds no sync wanted
  // and the timer ends.
  if (!connection) return mergeEffects(forgetting, again);
  // Stays true only through the batches of the first sync.
  const isFirst = state.edit?.zotero?.["first-sync?"] && connection.status === "syncing";
  const stored: Effects = {
    "apply-ops": [
      setAt([":zotero/collections"], batch.collections),
      setAt([":zotero/items"], libraryAfter(state, batch)),
      setAt(connectionPath, connection),
      ...syncOps(state, { "connection-id": connection.id, "last-version": batch.version }),
      ...setupOps(state, { "started-setup?": false, "authorize-url": null, "first-sync?": isFirst }),
    ],
    // The batch is large, and would otherwise stay with the status of its request.
    "dispatch-after": [event(":mutate/clear", { key: ":zotero/sync" })],
  };
  // The next part of a large library is fetched after 100 ms, past the timer. Only the last batch
  // goes back to the timer.
  return mergeEffects(
    stored,
    batch["more?"] ? { dispatch: [{ event: event(":zotero/start-sync", {}), "delay-ms": 100 }] } : again,
  );
});

handle(":zotero/?revoke", ({ text }) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: text("are-you-sure", "Are you sure?"),
      info: text(
        "zotero/revoke-info",
        "Removing connection to Zotero will remove all references to its bibliography locally. Your library on Zotero will remain untouched.",
      ),
      "ok-label": text("zotero/remove-connection", "Remove connection"),
      then: event(":zotero/revoke"),
    }),
  ],
}));

// The flag is set before the request goes out, which stops syncs from here on. Sharing their queue
// lets a sync under way finish first.
handle(":zotero/revoke", ({ state, text }) => ({
  "apply-ops": [...syncOps(state, { "removing?": true }), setAt([":edit", ":zotero"], null)],
  mutate: [
    {
      action: action(":zotero/revoke"),
      queue,
      then: event(":zotero/removed", {}),
      "error-notice": {
        "default-message": text("zotero/revoke-failed", "Error disconnecting Zotero. Try again later."),
        "disappear-after": 3000,
      },
    },
  ],
}));

// The library is dropped only once the service has confirmed the removal.
handle(":zotero/removed", () => forgetting);
