import { encodeInPieces, print } from "@model/data";
import { component, kept } from "../loop/components";
import { event } from "../loop/events";
import { type DatabaseCommand, startCommand, type WorkInProgress } from "./database-commands";

/** Runs a command; the callbacks come later, on the same thread. */
export type RunDatabaseCommand = (
  command: DatabaseCommand,
  onSuccess?: (result: unknown) => void,
  onFailure?: () => void,
) => void;

const NAME = "KestraneProDB";
const VERSION = 2;

function upgrade(database: IDBDatabase, from: number): void {
  if (from < 1) {
    const rows = database.createObjectStore("ops-buffers", { keyPath: "id", autoIncrement: true });
    rows.createIndex("topic", "topic", { unique: false });
    database.createObjectStore("state-cache");
  }
  if (from < 2) database.createObjectStore("wip");
}

/** About two milliseconds of encoding. */
const LETTERS_PER_TASK = 30_000;

/** Keys and frames get their turn. A timer would take a second or more in a hidden window. */
function nextTask(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

/** A record holds the whole document and is written while somebody types; in one go a long one would stop them. */
async function encodeBetweenKeys(record: WorkInProgress): Promise<string> {
  let text = "";
  let pieces: string[] = [];
  let letters = 0;
  for (const piece of encodeInPieces(record)) {
    pieces.push(piece);
    letters += piece.length;
    if (letters < LETTERS_PER_TASK) continue;
    text += pieces.join("");
    [pieces, letters] = [[], 0];
    await nextTask();
  }
  return text + pieces.join("");
}

export type DatabaseError = {
  readonly "error-msg"?: string | undefined;
  readonly "db-command"?: string | undefined;
  readonly "db-args"?: unknown;
};

type DatabasePlatform = {
  /** Missing where the browser offers none. */
  readonly indexedDB: IDBFactory | undefined;
  readonly newId: () => string;
  readonly wait: (milliseconds: number, then: () => void) => void;
  readonly opened: () => void;
  readonly errored: (error: DatabaseError) => void;
  /** Takes an error of opening, for the error tracker. */
  readonly report: (error: unknown) => void;
};

const FIRST_PAUSE = 3; // 2^3 ms; each further pause is twice as long
const MOST_RETRIES = 6;
/** Two seconds for the cache, which the service has as well; half a minute for unsent work, which only this disk has. */
const LAST_PAUSE = 10;
const MOST_LAST_PAUSES = 28;

const isOfCache = ([kind]: DatabaseCommand): boolean =>
  kind === ":db/read-cache" || kind === ":db/set-cache" || kind === ":db/hydrate-cache";
const LARGE = 131_072;

/** A failure must stay small enough to be reported: a large document is told by its size. */
function smallArguments(payload: unknown): unknown {
  if (typeof payload !== "object" || payload === null) return payload;
  const small: Record<string, unknown> = { ...payload };
  for (const name of ["draft", "outbox"]) {
    if (small[name] === undefined) continue;
    const bytes = new TextEncoder().encode(print(small[name])).length;
    if (bytes > LARGE) small[name] = bytes;
  }
  return small;
}

const messageOf = (error: unknown): string | undefined => (error as Error | null)?.message || undefined;

/** Opens the browser's database and gives the function that runs commands on it. */
export function openBrowserDatabase(platform: DatabasePlatform): RunDatabaseCommand {
  const unread = new Set<string>();
  let database: IDBDatabase | undefined;
  let hasFailed = false;

  const fail = (error: unknown, command?: DatabaseCommand) => {
    hasFailed = true;
    database?.close();
    database = undefined;
    platform.errored({
      "error-msg": messageOf(error),
      "db-command": command?.[0],
      "db-args": command && smallArguments(command[1]),
    });
  };

  const open = (attempt: number) => {
    console.info(":editor.system.db/open!", attempt);
    const failToOpen = (error: unknown) => {
      fail(error);
      platform.report(error);
    };
    let request: IDBOpenDBRequest;
    try {
      if (!platform.indexedDB) throw new Error("db--missing");
      request = platform.indexedDB.open(NAME, VERSION);
    } catch (error) {
      // Later, as every other answer: the callers are not ready yet.
      platform.wait(0, () => failToOpen(error));
      return;
    }
    request.onupgradeneeded = ({ oldVersion }) => upgrade(request.result, oldVersion || 0);
    request.onerror = () => failToOpen(request.error);
    request.onsuccess = () => {
      const opened = request.result;
      const failUnlessReplaced = (error: unknown) => {
        if (database === opened) fail(error);
      };
      opened.onerror = ({ target }) => failUnlessReplaced((target as IDBRequest | null)?.error);
      opened.onclose = () => failUnlessReplaced(new Error("The database connection is closing."));
      // Another window wants to upgrade; it can't while this one holds on.
      opened.onversionchange = () => {
        opened.close();
        failUnlessReplaced(new Error("db--newer-version"));
      };
      database?.close();
      database = opened;
      hasFailed = false;
      platform.opened();
    };
  };

  const waitForOpening = (command: DatabaseCommand, then: () => void, pause = FIRST_PAUSE): void => {
    const isLate = pause > LAST_PAUSE + (isOfCache(command) ? 0 : MOST_LAST_PAUSES);
    if (isLate && !database && !hasFailed && !isOfCache(command)) fail(new Error("db--not-open"), command);
    if (database || hasFailed || isLate) then();
    else platform.wait(2 ** Math.min(pause, LAST_PAUSE), () => waitForOpening(command, then, pause + 1));
  };

  const run = (
    command: DatabaseCommand,
    pause: number,
    onSuccess?: (result: unknown) => void,
    onFailure?: () => void,
    record?: string,
  ): void => {
    const again = () =>
      platform.wait(2 ** pause, () => run(command, pause + 1, onSuccess, onFailure, record));
    if (!database) {
      waitForOpening(command, () => {
        if (database) {
          run(command, pause, onSuccess, onFailure, record);
          return;
        }
        if (command[0] === ":db/read-wip") unread.add(print(command[1].topic));
        if (onFailure) onFailure();
        else onSuccess?.(null);
      });
      return;
    }
    const errored = (error: unknown, isFinal: boolean) => {
      if (!onFailure) {
        console.error("un-errorable db query failed", command[0], error);
      } else if (isFinal || pause > MOST_RETRIES) {
        fail(error, command);
        onFailure();
      } else {
        // What can be fetched again makes room for what can't.
        const isFull = (error as DOMException | null)?.name === "QuotaExceededError";
        if (isFull && command[0] !== ":db/set-cache")
          run([":db/clear", { "cache-only?": true }], FIRST_PAUSE);
        console.warn("errorable db query failed - retrying in", 2 ** pause);
        again();
      }
    };
    let answer: Promise<unknown>;
    try {
      answer = startCommand({ database, newId: platform.newId, unread }, command, record);
    } catch (error) {
      errored(error, true);
      return;
    }
    answer.then(
      (result) => onSuccess?.(result),
      (error: unknown) => errored(error, false),
    );
  };

  open(1);
  return (command, onSuccess, onFailure) => {
    if (command[0] === ":db/re-open") open(command[1]?.attempt ?? 0);
    else if (command[0] === ":db/drop-handle") database = undefined;
    else if (command[0] === ":db/init-wip" || command[0] === ":db/first-wip")
      encodeBetweenKeys(command[1]).then(
        (record) => run(command, FIRST_PAUSE, onSuccess, onFailure, record),
        (error: unknown) => {
          // Without the command: what can't be encoded can't be reported either.
          fail(error);
          onFailure?.();
        },
      );
    else run(command, FIRST_PAUSE, onSuccess, onFailure);
  };
}

type StoringBrowser = {
  readonly userAgent: string;
  /** Missing where the page came over plain HTTP from another machine. */
  readonly storage?: Partial<Pick<StorageManager, "persist">>;
};

/**
 * A browser that runs out of room on the disk deletes what it stores for a page, unless that asks for more. It may be
 * the only copy of unsent work. Firefox would put the question to the writer.
 */
export function keepStoredWork({ userAgent, storage }: StoringBrowser): void {
  if (!userAgent.includes("Firefox/")) storage?.persist?.().catch(() => {});
}

declare module "../loop/events" {
  interface Events {
    /** The browser database can be used, for the first time or again. */
    ":db/opened": null;
    /** It can't be used until it is opened again; until then commands end without a result. */
    ":db/errored": DatabaseError;
  }
}

declare module "../loop/components" {
  interface Components {
    readonly ":indexed-db": RunDatabaseCommand;
  }
}

component(":indexed-db", {
  uses: [":main-events", ":editor.system/error-tracker"],
  start: (parts, { window, newId }) =>
    openBrowserDatabase({
      indexedDB: window.indexedDB,
      newId,
      wait: (milliseconds, then) => void window.setTimeout(then, milliseconds),
      opened() {
        parts[":main-events"].put(event(":db/opened"));
        keepStoredWork(window.navigator);
      },
      errored: (error) => parts[":main-events"].put(event(":db/errored", error)),
      report: (error) =>
        parts[":editor.system/error-tracker"].report(error, { context: "db--open", severity: "warning" }),
    }),
  resume: kept,
});
