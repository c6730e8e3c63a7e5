import {
  type DatabaseCommand,
  type DatabaseError,
  openBrowserDatabase,
  type RunDatabaseCommand,
} from "../../src/core/browser-database";
import { dict, entries } from "../../src/data";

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

const core = { database, dict, entries };
export type Core = typeof core;
Object.assign(window, { core });
