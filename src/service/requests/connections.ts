import { randomUUID } from "node:crypto";
import { fairQueue } from "@engines/jobs/fair-queue";
import { fairTurns } from "@engines/jobs/fair-turns";
import { encode, isKeyword, isRecord, type Keyword } from "@model/data";
import type { Account, Session } from "@service/accounts/records";
import { isLive } from "@service/accounts/sessions";
import { during, HUNG_BEFORE, mayAnswer, type Work } from "@service/hung-work";
import { encodeInParts, inNameOf, inTurns } from "@service/in-turns";
import { log } from "@service/log";
import type { Service } from "@service/start";
import { NoRoom } from "@service/storage/allowance";
import { storageTrouble } from "@service/storage/trouble";
import { countTime, isResting, onRested, spentLately } from "@service/thread-time";
import { receiveCall } from "./long-calls";
import { disconnected, messageOf, type Steps } from "./registry";
import { isLong, Refusal, receive } from "./request-checks";

/** How the writers of a draft tell the windows of their co-writers apart. */
export type SessionKey = readonly [accountId: string, connectionId: string];

/** One window of a client. */
export type Connection = {
  readonly id: string;
  /** The login it came with; "" for a visitor. */
  readonly sessionId: string;
  readonly accountId: string;
  /** By this name its requests outside the channel know it, too. */
  readonly tabId: string | undefined;
  readonly key: SessionKey;
  send(id: Keyword, payload: unknown): void;
  /** Sends what `message` or `messageToMany` has written, the same text to many. */
  sendText(text: Text): void;
  /** Ends it for good; the client connects again only when its user signs in. */
  close(): void;
  /** Cuts the line, after which the client connects again by itself. */
  drop(): void;
};

/** Of a long message, what writes its parts, while others are answered. */
type Text = string | (() => Promise<readonly string[]>);

export const message = (id: Keyword, payload: unknown): string => encode([id, payload]);

/** The same for what may hold a long document. It is written once, when its turn comes. */
export function messageToMany(id: Keyword, payload: unknown): Text {
  if (!hasManyValues(payload)) return message(id, payload);
  let parts: Promise<readonly string[]> | undefined;
  return () => {
    parts ??= encodeInParts([id, payload]);
    return parts;
  };
}

/** The line that carries texts both ways. */
export type Line = {
  send(text: string): void;
  readonly takesPieces: boolean;
  /** Of a long message, all but the last, which is sent as the message. Settles when the next may follow. */
  sendPiece(text: string): Promise<void>;
  /** Counts what waits in the memory for the line, until it is told that this has gone. */
  countWaiting(length: number): () => void;
  close(): void;
  drop(): void;
  isOpen(): boolean;
};

/** To write so many values takes some 5 ms, as does a text that is so many times as long. */
const MANY_VALUES = 5000;
const LETTERS_PER_VALUE = 200;

function hasManyValues(value: unknown): boolean {
  let rest = MANY_VALUES;
  const count = (item: unknown): void => {
    if (typeof item === "string") rest -= item.length / LETTERS_PER_VALUE;
    if (typeof item !== "object" || item === null || item instanceof Date) return;
    // Safe: what iterates is a list, a set or a map.
    const inside = Symbol.iterator in item ? (item as Iterable<unknown>) : Object.values(item);
    for (const each of inside) {
      if (--rest < 0) return;
      count(each);
    }
  };
  count(value);
  return rest < 0;
}

/** Of a long message that waits for its turn to be written. It holds little of its own. */
const LENGTH_OF_UNWRITTEN = 10_000;

/** Long documents that are written at the same moment, each in steps. */
const longMessages = fairTurns(2);

/** Sends texts in their order: behind one that is still being written all others wait. */
function openOutput(line: Line, accountId: string) {
  let last: Promise<void> | undefined;
  return (text: Text): void => {
    if (!last && typeof text === "string") {
      line.send(text);
      return;
    }
    const write = async () => {
      if (!line.isOpen()) return;
      if (typeof text === "string") return line.send(text);
      const parts = await longMessages.run(accountId, text);
      if (!line.takesPieces) return line.send(parts.join(""));
      const haveGone = line.countWaiting(parts.reduce((sum, part) => sum + part.length, 0));
      for await (const part of inTurns(parts.slice(0, -1))) {
        if (!line.isOpen()) return;
        await line.sendPiece(part);
      }
      haveGone();
      line.send(parts.at(-1)!);
    };
    const hasGone = line.countWaiting(typeof text === "string" ? text.length : LENGTH_OF_UNWRITTEN);
    const own = Promise.resolve(last)
      .finally(hasGone)
      .then(write)
      .catch((error: unknown) => {
        log.error("A long message could not be written", error);
        line.drop();
      })
      .then(() => {
        if (last === own) last = undefined;
      });
    last = own;
  };
}

/** All windows that are connected at this moment. */
export function openConnections(store: Service["store"]) {
  const all = new Set<Connection>();
  let texts = 0;

  const liveSession = (connection: Connection): Session | undefined => {
    const session = store.get(":sessions", connection.sessionId);
    return session && isLive(session) ? session : undefined;
  };

  return {
    add(line: Line, session: Session | undefined, tabId?: string): Connection {
      const id = randomUUID();
      const accountId = session?.["account-id"] ?? "";
      const output = openOutput(line, accountId);
      const connection: Connection = {
        id,
        sessionId: session?.id ?? "",
        accountId,
        tabId,
        key: [accountId, id],
        send: (event, payload) => connection.sendText(messageToMany(event, payload)),
        sendText(text) {
          texts++;
          store.afterCommit(() => output(text));
        },
        close: () => line.close(),
        drop: () => line.drop(),
      };
      all.add(connection);
      return connection;
    },
    remove: (connection: Connection): boolean => all.delete(connection),

    /** Of all that any window has been sent. */
    countTexts: (): number => texts,

    /** Who stands behind a connection now; nobody after the login has ended. */
    accountOf: (connection: Connection): Account | undefined =>
      liveSession(connection) && store.get(":accounts", connection.accountId),

    ofAccount: (accountId: string): Connection[] =>
      [...all].filter((connection) => connection.accountId === accountId),

    /** Signs the windows of a login out at once. */
    endSession(sessionId: string): void {
      for (const connection of all) {
        if (connection.sessionId !== sessionId) continue;
        connection.send(":logout", { "force?": true });
        connection.close();
      }
    },
    closeAll(): void {
      for (const connection of all) connection.close();
    },
  };
}

export type Connections = ReturnType<typeof openConnections>;

/** Without an answer the window would wait for good. Told so, it keeps its work and says that something is wrong. */
function readMessage(connection: Connection, read: () => unknown): unknown {
  try {
    const value = read();
    if (mayAnswer(connection.accountId, value)) return value;
    const told = { kind: ":error", message: HUNG_BEFORE, "text-key": `refusals/${HUNG_BEFORE}` };
    connection.send(":notifications/show", told);
    return undefined;
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    connection.send(":backend/crashed", { "crash-reason": "unreadable-message" });
    return undefined;
  }
}

/** Makes the draft ready that the message is about; nothing when it is. */
function prepareDraft(
  { documents, connections }: Service,
  connection: Connection,
  message: unknown,
): Promise<void> | undefined {
  const { accountId } = connection;
  const topic: unknown = Array.isArray(message) && isRecord(message[1]) && message[1]["topic"];
  const draftId: unknown = Array.isArray(topic) && topic[0] === ":drafts" && topic[1];
  if (typeof draftId !== "string" || !connections.accountOf(connection)) return undefined;
  const edit = documents.longEditIn(draftId);
  if (edit && edit.accountId !== accountId) return edit.end;
  return documents.isAway(draftId) ? documents.load(draftId, accountId) : undefined;
}

const tellUnstored = (connection: Connection, reason: string): void =>
  connection.send(":backend/not-stored", { reason });

/** There may be room by then. */
const TRY_AGAIN_MS = 5000;

function* handleMessage(service: Service, connection: Connection, received: unknown): Steps {
  if (!Array.isArray(received) || !isKeyword(received[0])) return;
  const [id, payload] = received;
  try {
    const steps = messageOf(id)?.(service, connection, payload);
    if (steps) yield* steps;
  } catch (error) {
    // Without an answer the window keeps what it has sent, and sends it again with its next line.
    if (error instanceof NoRoom) {
      tellUnstored(connection, error.reason);
      setTimeout(connection.drop, TRY_AGAIN_MS).unref();
      return;
    }
    if (!(error instanceof Refusal)) throw new Error(`Message ${id} failed`, { cause: error });
    if (error.status !== 401 || connection.sessionId === "") throw error;
    // Its login has run out since it connected.
    connection.send(":logout", { "force?": true });
  }
}

const REPORT_PAUSE_MS = 60_000;

/** Clients try again all the time: on a full disk their failures would fill the log, too. */
function unstoredReports() {
  let last: { readonly trouble: string; readonly at: number } | undefined;
  return (error: unknown): void => {
    const trouble = storageTrouble(error);
    if (!trouble) {
      log.error("Messages could not be stored", error);
      return;
    }
    const now = performance.now();
    if (last?.trouble === trouble && now - last.at < REPORT_PAUSE_MS) return;
    last = { trouble, at: now };
    log.error(`${trouble}: nothing is stored until that is mended. Writers' windows keep what they type.`);
  };
}

/** After so long, what has been done goes to disk and is answered; the rest waits. */
const TOGETHER_MS = 25;
/** To send them takes about as long. */
const TEXTS_TOGETHER = 1000;

type Task = {
  readonly connection: Connection;
  readonly work: Work;
  /** What has to come first; then it runs again. */
  readonly waitsFor?: () => Promise<void> | undefined;
  readonly run: () => Steps | undefined;
  /** Once it has begun. */
  steps?: Steps | undefined;
  readonly handled?: () => void;
};

const inTask = <Result>({ connection, work }: Task, run: () => Result): Result =>
  inNameOf(connection.accountId, () => during(work, run));

/**
 * Takes what clients send, each one's in its order. Messages that come at the same time go to disk together,
 * since that is the slow part; whatever is wrong with one of them touches no other.
 */
export function openInbox(service: Service) {
  const { store, connections } = service;
  const waiting = fairQueue<Task>();
  let isPlanned = false;
  let isClosed = false;
  const reportUnstored = unstoredReports();

  /** Accounts whose next message needs a draft that is being read. */
  const preparing = new Set<string>();

  /** The account's other messages wait, too. */
  function runAfter(task: Task, ready: Promise<void>): void {
    const { accountId } = task.connection;
    let waitsFor = task.waitsFor;
    waiting.putBack(accountId, { ...task, waitsFor: () => waitsFor?.() });
    preparing.add(accountId);
    void ready
      .catch((error: unknown) => {
        log.error("A draft could not be read", error);
        waitsFor = undefined;
      })
      .then(() => {
        preparing.delete(accountId);
        plan();
      });
  }

  function runStep(task: Task): void {
    const { connection, handled } = task;
    const start = performance.now();
    let isDone: boolean | undefined = true;
    try {
      isDone = inTask(task, () =>
        store.transaction(() => {
          task.steps ??= task.run();
          return !task.steps || task.steps.next().done;
        }),
      );
    } catch (error) {
      if (error instanceof Refusal) log.info(`Refused a message with ${error.status}`);
      else log.error("A message could not be handled", error);
    }
    if (isDone) handled?.();
    else waiting.putBack(connection.accountId, task);
    countTime(connection.accountId, performance.now() - start);
  }

  function runSome(): void {
    isPlanned = false;
    if (isClosed) return;
    const tasks: Task[] = [];
    const start = performance.now();
    const texts = connections.countTexts();
    const hasTime = () =>
      performance.now() - start < TOGETHER_MS && connections.countTexts() - texts < TEXTS_TOGETHER;
    try {
      store.transaction(() => {
        while (hasTime()) {
          const task = waiting.next((id) => !preparing.has(id) && !isResting(id), spentLately);
          if (!task) return;
          const ready = inTask(task, () => task.waitsFor?.());
          if (ready) {
            runAfter(task, ready);
            continue;
          }
          tasks.push(task);
          runStep(task);
        }
        plan();
      });
    } catch (error) {
      reportUnstored(error);
      const trouble = storageTrouble(error);
      // Nobody has had an answer. After they have connected again, the clients repeat what they sent.
      for (const { connection, steps } of tasks) {
        steps?.return();
        if (trouble)
          tellUnstored(connection, "The service can't store anything now. Please tell whoever runs it.");
        connection.drop();
      }
    }
  }

  function plan(): void {
    if (!isPlanned) setImmediate(runSome);
    isPlanned = true;
  }

  const stopWaking = onRested(plan);

  function add(task: Task): void {
    waiting.add(task.connection.accountId, task);
    plan();
  }

  /** Of connections with a long message that is still being read. */
  const reading = new Map<Connection, Promise<void>>();

  /** Whatever comes from a connection waits behind its long messages. */
  function addInOrder(task: Task, ready?: Promise<void>): void {
    const { connection } = task;
    const before = reading.get(connection);
    if (!before && !ready) {
      add(task);
      return;
    }
    const turn = Promise.all([before, ready]).then(() => {
      add(task);
      if (reading.get(connection) === turn) reading.delete(connection);
    });
    reading.set(connection, turn);
  }

  return {
    /** `handled` is called as soon as the text has left the memory. */
    receive(connection: Connection, text: string, handled: () => void): void {
      let read = () => receive(text);
      const ready = isLong(text)
        ? inNameOf(connection.accountId, () => receiveCall(text, connection.accountId)).then(
            (value) => {
              read = () => value;
            },
            (error: unknown) => {
              read = () => {
                throw error;
              };
            },
          )
        : undefined;
      let message: { readonly value: unknown } | undefined;
      const messageOnce = (): unknown => {
        message ??= { value: readMessage(connection, read) };
        return message.value;
      };
      const waitsFor = () =>
        connection.sessionId ? prepareDraft(service, connection, messageOnce()) : undefined;
      const run = () => handleMessage(service, connection, messageOnce());
      addInOrder({ connection, work: {}, waitsFor, run, handled }, ready);
    },
    /** What still waits gets no answer, so its windows send it again. */
    close(): void {
      isClosed = true;
      stopWaking();
    },
    /** The last that comes from a connection. */
    end: (connection: Connection): void =>
      addInOrder({
        connection,
        work: {},
        run: () => {
          connections.remove(connection);
          disconnected(service, connection);
          return undefined;
        },
      }),
  };
}
