import type { Server as HttpServer } from "node:http";
import { promisify } from "node:util";
import { deflateRaw } from "node:zlib";
import { version as newestVersion } from "@model/product/build";
import { type Handshake, PIECE_LENGTH, socketPath } from "@model/product/realtime-protocol";
import { isVersionOlder } from "@model/product/versions";
import { sessionOfToken } from "@service/accounts/sessions";
import { log } from "@service/log";
import type { Service } from "@service/start";
import { Server, type Socket } from "socket.io";
import { openInbox } from "./connections";
import { browserIdOf, isOwnOrigin, senderAddress } from "./http";
import { isKnownHost } from "./known-host";
import { longestCall } from "./long-calls";
import { openAllowance } from "./room";

const textOf = (value: unknown): string | undefined =>
  typeof value === "string" && value !== "" && value.length < 1000 ? value : undefined;

/** A code unit takes at most three bytes, also when it is escaped. */
const MAX_FRAME_BYTES = 4 * PIECE_LENGTH;

type Allowance = ReturnType<typeof openAllowance>;

/**
 * Hands on whole messages. Who sends more than `most` bytes as one, or more on all their lines than is handled, or no
 * text, is cut off.
 */
function onMessages(
  socket: Socket,
  {
    sender,
    most,
    allowance,
  }: { readonly sender: string; readonly most: number; readonly allowance: Allowance },
  receive: (text: string, handled: () => void) => void,
): void {
  let pieces: string[] = [];
  let bytes = 0;
  /** In letters. Of what is longer the beginning is enough to refuse it. */
  let longest = 0;
  let length = 0;
  const keep = (text: string): void => {
    if (pieces.length === 0) longest = longestCall(text);
    if (length <= longest) pieces.push(text);
    length += text.length;
  };
  const add = (text: unknown): boolean => {
    const size = typeof text === "string" ? Buffer.byteLength(text) : Number.POSITIVE_INFINITY;
    const isTaken = bytes + size <= most && allowance.take(sender, size);
    if (isTaken) {
      keep(String(text));
      bytes += size;
    } else socket.conn.close();
    return isTaken;
  };
  const takeAll = (): readonly [text: string, left: () => void] => {
    const [text, size] = [pieces.join(""), bytes];
    pieces = [];
    bytes = 0;
    length = 0;
    return [text, () => allowance.leave(sender, size)];
  };
  socket.on("piece", (text: unknown, acknowledge: unknown) => {
    if (add(text) && typeof acknowledge === "function") acknowledge();
  });
  socket.on("message", (text: unknown) => {
    if (add(text)) receive(...takeAll());
  });
  socket.on("disconnect", () => takeAll()[1]());
}

/**
 * On a slow line the signs of life come too late behind several pieces, and a long draft would begin anew each time. So
 * more of them go ahead only while each is confirmed so soon.
 */
const SHORT_WAY_MS = 2000;
/** Who confirms none for so long would keep all the rest in the memory. */
const LONGEST_WAY_MS = 60_000;

/**
 * The socket's own compression would hold for both directions: a browser then packs each letter, too, and the service
 * keeps what unpacks them for every line.
 */
const compress = promisify(deflateRaw);

/** What waits on a line for its reader, in characters and bytes. */
function waitingOn(socket: Socket) {
  let queued = 0;
  let waiting = 0;
  let underWay = 0;
  let mostUnderWay = 2;
  let goOn = () => {};
  // The socket has taken them all.
  socket.conn.on("drain", () => {
    queued = 0;
  });
  socket.on("disconnect", () => goOn());
  return {
    add({ length }: string | Buffer): void {
      queued += length;
    },
    /** What isn't sent yet, since a long message goes in pieces. */
    addWaiting(length: number): void {
      waiting += length;
    },
    size(): number {
      // Safe: only a WebSocket tells how much the system hasn't taken from it.
      const { socket: webSocket } = socket.conn.transport as { socket?: { bufferedAmount?: number } };
      return waiting + queued + (webSocket?.bufferedAmount ?? 0);
    },
    /** Gives what the reader confirms a piece with. */
    addPiece(): () => void {
      const since = performance.now();
      underWay++;
      return () => {
        underWay--;
        mostUnderWay = performance.now() - since < SHORT_WAY_MS ? mostUnderWay + 1 : 1;
        goOn();
      };
    },
    room: async (): Promise<void> => {
      while (underWay >= mostUnderWay && socket.connected)
        await new Promise<void>((resolve) => {
          goOn = resolve;
        });
    },
  };
}

/** Who takes less than this at once isn't measured. */
const MOST_UNMEASURED = 1024 * 1024;

/** Cuts the line of a reader who leaves more than `most` waiting on all their lines; a window then asks anew. */
function openOutbox(most: number) {
  const lines = new Map<string, Set<ReturnType<typeof waitingOn>>>();
  return (socket: Socket, reader: string, unpacks: boolean) => {
    const own = waitingOn(socket);
    const ofReader = lines.get(reader) ?? new Set();
    lines.set(reader, ofReader.add(own));
    socket.on("disconnect", () => {
      ofReader.delete(own);
      if (ofReader.size === 0 && lines.get(reader) === ofReader) lines.delete(reader);
    });
    const hasRoom = (length: number): boolean => {
      const isTooMuch =
        own.size() > MOST_UNMEASURED && [...ofReader].reduce((sum, line) => sum + line.size(), length) > most;
      // A line that is closed in good order would first deliver what waits.
      if (isTooMuch) socket.request.socket.destroy();
      return !isTooMuch;
    };
    return {
      send(text: string): void {
        if (!hasRoom(text.length)) return;
        own.add(text);
        socket.emit("message", text);
      },
      async sendPiece(text: string): Promise<void> {
        const piece = unpacks ? await compress(text, { level: 2 }) : text;
        if (!socket.connected || !hasRoom(piece.length)) return;
        own.add(piece);
        const confirm = own.addPiece();
        socket.timeout(LONGEST_WAY_MS).emit("piece", piece, (isLost: unknown) => {
          if (isLost) socket.conn.close();
          else confirm();
        });
        await own.room();
      },
      countWaiting(length: number): () => void {
        const counted = hasRoom(length) ? length : 0;
        own.addWaiting(counted);
        return () => own.addWaiting(-counted);
      },
    };
  };
}

/** Of one account, with which a whole class may have signed in. Every letter and caret goes to all that show the draft. */
const MOST_WINDOWS = 100;

/** The realtime channel: checks who connects and hands on what they send, in its order. */
export function openRealtime(service: Service, server: HttpServer) {
  const { settings, store, csrf, connections } = service;
  const inbox = openInbox(service);
  const allowance = openAllowance(settings.maxMessageBytes);
  const outbox = openOutbox(settings.maxMessageBytes);
  const io = new Server(server, {
    path: socketPath,
    serveClient: false,
    transports: ["websocket", "polling"],
    maxHttpBufferSize: MAX_FRAME_BYTES,
    cors: { origin: [...settings.allowedOrigins], credentials: true },
    allowRequest: (request, decide) => {
      const { origin, host } = request.headers;
      const isOwn = origin === undefined || isOwnOrigin(settings, origin, host);
      decide(null, isOwn && isKnownHost(settings, host));
    },
  });

  io.use((socket, next) => {
    const { "csrf-token": csrfToken, "auth-token": token } = socket.handshake.auth as Partial<Handshake>;
    const accountId = sessionOfToken(store, textOf(token))?.["account-id"];
    if (!csrf.isValid(textOf(csrfToken), browserIdOf(socket.request))) next(new Error("csrf-token"));
    else if (accountId && connections.ofAccount(accountId).length >= MOST_WINDOWS)
      next(new Error("too-many-windows"));
    else next();
  });

  function welcome(socket: Socket): void {
    const handshake = socket.handshake.auth as Partial<Handshake>;
    const token = textOf(handshake["auth-token"]);
    const session = sessionOfToken(store, token);
    const sender = session?.["account-id"] ?? senderAddress(settings, socket.request);
    const line = {
      ...outbox(socket, sender, handshake["unpacks-pieces?"] === true),
      takesPieces: handshake["confirms-pieces?"] === true,
      close: () => void socket.disconnect(true),
      drop: () => void socket.conn.close(),
      isOpen: () => socket.connected,
    };
    const connection = connections.add(line, session, textOf(handshake["tab-id"]));
    socket.on("disconnect", () => inbox.end(connection));
    const most = session ? settings.maxMessageBytes : PIECE_LENGTH;
    onMessages(socket, { sender, most, allowance }, (text, handled) =>
      inbox.receive(connection, text, handled),
    );
    if (token && !session) connection.send(":logout", { "force?": true, "unknown?": true });
    const version = textOf(handshake["app-version"]);
    if (isVersionOlder(version, settings.oldestClient))
      connection.send(":backend/force-upgrade", { reason: "This version is too old." });
    else if (isVersionOlder(version, newestVersion)) connection.send(":backend/update-recommended", {});
  }

  io.on("connection", (socket) => {
    try {
      welcome(socket);
    } catch (error) {
      log.error("A window could not connect", error);
      socket.conn.close();
    }
  });

  return {
    async close(): Promise<void> {
      await io.close();
      // The ends of the connections are still in the inbox.
      await new Promise(setImmediate);
      inbox.close();
    },
  };
}
