/*
 * Opens the socket server and joins each socket to the service's connections and inbox. A newcomer
 * passes the origin check and then the CSRF check before it becomes a connection; messages then go
 * to the inbox until the socket ends. A missing session doesn't keep anybody out.
 */
import type { Server as HttpServer } from "node:http";
import { Server, type Socket } from "socket.io";
import { type Handshake, socketPath } from "../core/realtime-protocol";
import { sessionOfToken } from "./accounts/sessions";
import { openInbox } from "./connections";
import { isOwnOrigin } from "./http";
import type { Service } from "./start";
import { isOlder } from "./versions";

/**
 * Handshake values come from the client: an empty, non-text or 1000 characters long one counts as
 * not given.
 */
const textOf = (value: unknown): string | undefined =>
  typeof value === "string" && value !== "" && value.length < 1000 ? value : undefined;

/**
 * The name has to start the header or follow a semicolon: "a=1; browser=ab-2" gives "ab-2",
 * "mybrowser=x" nothing.
 */
const browserIdOf = (socket: Socket): string | undefined =>
  /(?:^|;\s*)browser=([\w-]+)/.exec(socket.handshake.headers.cookie ?? "")?.[1];

/** The realtime channel: checks who connects and hands on what they send, in its order. */
export function openRealtime(service: Service, server: HttpServer) {
  const { settings, store, csrf, connections } = service;
  const inbox = openInbox(service);
  const io = new Server(server, {
    path: socketPath,
    serveClient: false,
    transports: ["websocket", "polling"],
    maxHttpBufferSize: settings.maxFrameBytes,
    cors: { origin: [...settings.allowedOrigins], credentials: true },
    // A request without an origin header is let through here and still has to pass the CSRF check.
    allowRequest: (request, decide) => {
      const { origin, host } = request.headers;
      decide(null, origin === undefined || isOwnOrigin(settings, origin, host));
    },
  });

  io.use((socket, next) => {
    const { "csrf-token": csrfToken } = socket.handshake.auth as Partial<Handshake>;
    next(csrf.isValid(textOf(csrfToken), browserIdOf(socket)) ? undefined : new Error("csrf-token"));
  });

  io.on("connection", (socket) => {
    const handshake = socket.handshake.auth as Partial<Handshake>;
    const token = textOf(handshake["auth-token"]);
    const session = sessionOfToken(store, token);
    // After `close` the client's library doesn't reconnect by itself; after `drop` it sees a lost
    // connection and may.
    const line = {
      send: (text: string) => void socket.send(text),
      close: () => void socket.disconnect(true),
      drop: () => void socket.conn.close(),
    };
    const connection = connections.add(line, session);
    socket.on("disconnect", () => inbox.end(connection));
    socket.on("message", (text: unknown) => inbox.receive(connection, text));
    // Only a token that no longer leads to a session brings a logout; without a token there is
    // nothing to end.
    if (token && !session) connection.send(":logout", { "force?": true });
    const version = textOf(handshake["app-version"]);
    if (version && isOlder(version, settings.oldestClient))
      connection.send(":backend/force-upgrade", { reason: "This version is too old." });
  });

  return { close: () => io.close() };
}
