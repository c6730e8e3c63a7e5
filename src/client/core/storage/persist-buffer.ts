import { equal, getIn, InvariantError, print } from "@model/data";
import { type OperationList, squashOpLists } from "@model/operations/undoing/squash";
import { component, kept } from "../loop/components";
import { effect } from "../loop/effects";
import { type AppEvent, event } from "../loop/events";
import type { Topic } from "../routes/topics";
import type { RunDatabaseCommand } from "./browser-database";
import type { DatabaseCommand, DatabaseCommandKind } from "./database-commands";

type Callbacks = {
  readonly then?: ((result: unknown) => void) | undefined;
  readonly "on-error"?: (() => void) | undefined;
};

/** Edits to store: one list that may grow the row before it, or several that each get a row of their own. */
type OperationsMessage = { readonly topic: Topic } & (
  | { readonly ops: OperationList }
  | { readonly "op-lists": readonly OperationList[] }
);

export type PersistMessage = (OperationsMessage | { readonly event: DatabaseCommand }) & Callbacks;

/** Takes a message and returns at once; messages are stored one after the other. */
type PersistBuffer = ((message: PersistMessage) => void) & {
  isBusy(): boolean;
  /** Stops writing to the draft's record, which is another window's now. Tells whether an edit may be missing there. */
  giveUp(topic: Topic): boolean;
};

declare module "../loop/components" {
  interface Components {
    readonly ":editor.system/persist-buffer": PersistBuffer;
  }
}

declare module "../loop/effects" {
  interface Effects {
    readonly "persist-buffer"?: readonly OperationsMessage[];
  }
}

declare module "../loop/events" {
  interface Events {
    /** An edit can't be added to a draft's stored record, which ends before it until a new one is written. */
    ":db.wip/edit-missing": { readonly topic: Topic };
  }
}

/**
 * After these a topic has no rows or a whole new record, or what follows belongs to the record that was read: another
 * window may have written that since this one's last edit.
 */
const resets: ReadonlySet<DatabaseCommandKind> = new Set([
  ":db/read-wip",
  ":db/init-wip",
  ":db/first-wip",
  ":db/reset-wip",
  ":db/clean-wip",
  ":db/clear",
]);

/** The row that the next edits of its topic may still change. */
type Row = { readonly topic: Topic; readonly ops: OperationList; readonly id: number };

/** Both as one list; nothing when they stay apart. */
function squashed(ops: OperationList, later: OperationList): OperationList | undefined {
  try {
    const lists = squashOpLists(ops, later);
    return lists.length === 1 ? lists[0] : undefined;
  } catch {
    // A faulty edit is told when its own turn comes. Thrown here, it would end the storing of all that follows.
    return undefined;
  }
}

type Answer = { readonly isStored: true; readonly value: unknown } | { readonly isStored: false };

function listsOf(message: PersistMessage): readonly OperationList[] {
  const { topic, ops, "op-lists": lists } = message as Partial<Record<"topic" | "ops" | "op-lists", unknown>>;
  const fail = (text: string): never => {
    throw new InvariantError(text, { event: message });
  };
  if (!topic) fail("Missing persistence topic");
  if (Boolean(ops) === Boolean(lists) || (Array.isArray(lists) && lists.length === 0))
    fail("Invalid persistence operations");
  return (lists ?? [ops]) as readonly OperationList[];
}

export function openPersistBuffer(
  database: RunDatabaseCommand,
  put: (event: AppEvent) => void,
): PersistBuffer {
  let queue: PersistMessage[] = [];
  let current: PersistMessage | undefined;
  let row: Row | undefined;
  // Topics of which an edit is missing in the database. What follows it can't be applied without it, so the
  // record ends there until a new one is written.
  const broken = new Set<string>();

  const run = (command: DatabaseCommand) =>
    new Promise<Answer>((resolve) =>
      database(
        command,
        (value) => resolve({ isStored: true, value }),
        () => resolve({ isStored: false }),
      ),
    );

  async function store(topic: Topic, ops: OperationList, mayGrow: boolean): Promise<Answer> {
    const open = row && mayGrow && equal(row.topic, topic) ? row : undefined;
    const lists = open ? squashOpLists(open.ops, ops) : undefined;
    const next = lists ? lists.at(-1) : ops;
    const answer =
      open && lists && lists.length < 2
        ? await run([":db/update-wip", { topic, ops: next ?? null, "update-id": open.id }])
        : await run([":db/add-wip", { topic, ops: next ?? ops }]);
    if (answer.isStored)
      row = next && typeof answer.value === "number" ? { topic, ops: next, id: answer.value } : undefined;
    return answer;
  }

  async function storeAll(message: PersistMessage & OperationsMessage): Promise<Answer> {
    const lists = listsOf(message);
    const key = print(message.topic);
    let answer: Answer = { isStored: false };
    if (broken.has(key)) return answer;
    for (const ops of lists) {
      answer = await store(message.topic, ops, "ops" in message);
      if (answer.isStored) continue;
      broken.add(key);
      put(event(":db.wip/edit-missing", { topic: message.topic }));
      break;
    }
    return answer;
  }

  async function runCommand(command: DatabaseCommand): Promise<Answer> {
    if (!Array.isArray(command)) throw new InvariantError("Invalid persistence event", { event: command });
    const answer = await run(command);
    // Left work stands beside the record and its rows.
    const isOfLeftWork = getIn(command[1], [":work-id"]) !== undefined;
    if (answer.isStored && resets.has(command[0]) && !isOfLeftWork) {
      row = undefined;
      const topic = (command[1] as { readonly topic?: Topic } | undefined)?.topic;
      if (topic) broken.delete(print(topic));
      else broken.clear();
    }
    return answer;
  }

  const report = (error: unknown, details: object) =>
    put(event(":errored", { report: { "error-obj": error, ...details } }));

  async function handle(message: PersistMessage): Promise<void> {
    let answer: Answer;
    try {
      answer = "event" in message ? await runCommand(message.event) : await storeAll(message);
    } catch (error) {
      const topic = "topic" in message ? message.topic : undefined;
      if (topic) broken.add(print(topic));
      report(error, { context: "persist-buffer-queue", event: message, "buffer-topic": row?.topic });
      return;
    }
    try {
      if (answer.isStored) message.then?.(answer.value);
      else if (message["on-error"]) message["on-error"]();
      // Whoever only waits for an answer goes on without a record: a draft must open without a database.
      else if ("event" in message) message.then?.(null);
    } catch (error) {
      const command = "event" in message ? message.event : null;
      report(error, { context: "persist-buffer-callback", event: command });
    }
  }

  /** The next message, with the edits behind it that fit into its row: a slow disk would fall behind the typing. */
  function next(): PersistMessage | undefined {
    const first = queue.shift();
    if (!first || !("ops" in first)) return first;
    let { ops } = first;
    for (let [other] = queue; other && "ops" in other && equal(other.topic, first.topic); [other] = queue) {
      if (first.then || other.then || first["on-error"] || other["on-error"]) break;
      const one = squashed(ops, other.ops);
      if (!one) break;
      ops = one;
      queue.shift();
    }
    return { ...first, ops };
  }

  async function drain(): Promise<void> {
    for (current = next(); current; current = next()) await handle(current);
  }

  const take = (message: PersistMessage) => {
    queue.push(message);
    if (!current) void drain();
  };
  const giveUp = (topic: Topic) => {
    const isEdit = (message: PersistMessage) =>
      "event" in message
        ? message.event[0] === ":db/init-wip" && equal(message.event[1].topic, topic)
        : equal(message.topic, topic);
    const waiting = queue.filter(isEdit);
    queue = queue.filter((message) => !waiting.includes(message));
    return waiting.length > 0 || (current !== undefined && isEdit(current));
  };
  return Object.assign(take, { isBusy: () => current !== undefined, giveUp });
}

component(":editor.system/persist-buffer", {
  uses: [":indexed-db", ":main-events"],
  start: (parts) => openPersistBuffer(parts[":indexed-db"], parts[":main-events"].put),
  resume: kept,
});

effect("persist-buffer", (messages, system) => {
  for (const message of messages) system[":editor.system/persist-buffer"](message);
});
