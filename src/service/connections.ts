import { randomUUID } from "node:crypto";
import { encode, isKeyword, type Keyword } from "../data";
import type { Account, Session } from "./accounts/records";
import { isLive } from "./accounts/sessions";
import { Refusal, receive } from "./check";
import { log } from "./log";
import { disconnected, messageOf } from "./registry";
import type { Service } from "./start";

/** How the writers of a draft tell the windows of their co-writers apart. */
export type SessionKey = readonly [accountId: string, connectionId: string];

/** One window of a client. */
export type Connection = {
  readonly id: string;
  /** The login it came with; "" for a visitor. */
  readonly sessionId: string;
  readonly accountId: string;
  readonly key: SessionKey;
  send(id: Keyword, payload: unknown): void;
  /** Sends a message that `message` has written before, the same text to many. */
  sendText(text: string): void;
  /** Ends it for good; the client connects again only when its user signs in. */
  close(): void;
  /** Cuts the line, after which the client connects again by itself. */
  drop(): void;
};

export const message = (id: Keyword, payload: unknown): string => encode([id, payload]);

/** The line that carries texts both ways. */
export type Line = { send(text: string): void; close(): void; drop(): void };

/** All windows that are connected at this moment. */
export function openConnections(store: Service["store"]) {
  const all = new Set<Connection>();

  const liveSession = (connection: Connection): Session | undefined => {
    const session = store.get(":sessions", connection.sessionId);
    return session && isLive(session) ? session : undefined;
  };

  return {
    add(line: Line, session: Session | undefined): Connection {
      const id = randomUUID();
      const accountId = session?.["account-id"] ?? "";
      const connection: Connection = {
        id,
        sessionId: session?.id ?? "",
        accountId,
        key: [accountId, id],
        send: (event, payload) => line.send(message(event, payload)),
        sendText: (text) => line.send(text),
        close: () => line.close(),
        drop: () => line.drop(),
      };
      all.add(connection);
      return connection;
    },
    remove: (connection: Connection): boolean => all.delete(connection),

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

/** Handles one message of a client; whatever is wrong with it never reaches anybody else. */
export function handleMessage(service: Service, connection: Connection, text: unknown): void {
  let id: unknown;
  try {
    if (typeof text !== "string") return;
    const received = receive(text);
    if (!Array.isArray(received) || !isKeyword(received[0])) return;
    id = received[0];
    const handler = messageOf(received[0]);
    if (handler) handler(service, connection, received[1]);
  } catch (error) {
    if (error instanceof Refusal) log.info(`Refused message ${id} with ${error.status}`);
    else log.error(`Message ${id} failed`, error);
  }
}

export function endConnection(service: Service, connection: Connection): void {
  service.connections.remove(connection);
  disconnected(service, connection);
}
