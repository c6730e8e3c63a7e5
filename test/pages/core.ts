import {
  type DatabaseCommand,
  type DatabaseError,
  openBrowserDatabase,
  type RunDatabaseCommand,
} from "../../src/core/browser-database";
import { openDraftLocks } from "../../src/core/draft-lock";
import { openWindowChannel } from "../../src/core/window-channel";
import { openWorkerChannel, type WorkerMessage } from "../../src/core/worker-channel";
import { dict, entries } from "../../src/data";

const windowEvents: string[] = [];

function windowChannel() {
  return openWindowChannel({
    tabId: crypto.randomUUID(),
    openChannel: (name) => new BroadcastChannel(name),
    dispatch: ([id]) => void windowEvents.push(id),
    goToDesk: () => void windowEvents.push("desk"),
  });
}

/** The events that a worker with this code gives, for the messages that it is sent. */
function workerEvents(code: string, ...messages: WorkerMessage[]) {
  const address = URL.createObjectURL(new Blob([code], { type: "text/javascript" }));
  const events: unknown[] = [];
  const worker = () => new Worker(address, { type: "module" });
  const channel = openWorkerChannel(worker, (event) => void events.push(event));
  for (const message of messages) channel.post(message);
  return events;
}

/** What the tests of storage and channels call in a real page. */
function database(factory: IDBFactory | undefined = window.indexedDB) {
  const events: (string | DatabaseError)[] = [];
  const run: RunDatabaseCommand = openBrowserDatabase({
    indexedDB: factory,
    newId: () => crypto.randomUUID(),
    wait: (milliseconds, then) => void setTimeout(then, milliseconds),
    opened: () => events.push("opened"),
    errored: (error) => events.push(error),
    report: () => {},
  });
  const ask = (...command: DatabaseCommand) =>
    new Promise((resolve) => run(command, resolve, () => resolve("failed")));
  return { events, run, ask };
}

const core = {
  workerEvents,
  database,
  windowChannel,
  windowEvents,
  locks: openDraftLocks(navigator.locks, 300),
  dict,
  entries,
};
export type Core = typeof core;
Object.assign(window, { core });
