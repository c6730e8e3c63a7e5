import { decode, encode, type Keyword, lookup } from "@model/data";
import { version } from "@model/product/build";
import { type Handshake, piecesOf, socketPath } from "@model/product/realtime-protocol";
import { inflateSync, strFromU8 } from "fflate";
import { io, type Socket } from "socket.io-client";
import { log } from "../errors/log";
import { component, kept } from "../loop/components";
import { effect } from "../loop/effects";
import { type AppEvent, event, receivedEvent } from "../loop/events";
import type { Topic } from "../routes/topics";
import { pageInputs } from "../start/page-inputs";
import { currentCsrfToken } from "./csrf-token";

const NAMESPACE = "editor.system.channel";

/** A message to the service. Those of a draft name it by its topic. */
export type ServiceMessage = readonly [
  id: Keyword,
  payload?: { readonly topic?: Topic; readonly [key: string]: unknown },
];

type Tokens = Omit<Handshake, "app-version" | "tab-id" | "confirms-pieces?" | "unpacks-pieces?">;

export interface RealtimeChannel {
  /** Sends in the order of the calls. Without a connection the message is gone: the outbox sends again. */
  publish(message: ServiceMessage): void;
  /** At most one message a second; of those that come meanwhile the last one follows. */
  publishCursor(message: ServiceMessage): void;
  /** Forgets the caret's message that waits for its turn. */
  dropCursor(): void;
  /** Opens the connection anew; the given tokens replace the former ones, null takes one away. */
  reconnect(tokens?: { readonly [Name in keyof Tokens]?: string | null }): void;
  disconnect(): void;
  isOpen(): boolean;
}

declare module "../loop/events" {
  interface Events {
    ":backend/connected": null;
    ":backend/disconnected": null;
    /** A long message is on its way, to the service or from it, and more of it has arrived. */
    ":backend/piece-received": null;
    /** Reconnects when the connection was lost for good; the check repeats itself. */
    ":check-connection": null;
    ":reconnect": null;
  }
}

type ChannelOptions = {
  /** Scheme and host of the service. */
  readonly address: string;
  readonly handshake: Handshake;
  /** Takes what the service sends and how the connection goes. */
  readonly put: (event: AppEvent) => void;
  /** Tells when the machine has a network again. */
  readonly network?: EventTarget;
  /** Pauses between attempts; they grow up to the second. */
  readonly pauses?: readonly [first: number, longest: number];
};

const CURSOR_PAUSE = 1000;

export function openRealtimeChannel(options: ChannelOptions): RealtimeChannel {
  const { put, pauses: [firstPause, longestPause] = [500, 10_000] } = options;
  let handshake = options.handshake;
  let isWanted = false;
  /** Nothing until the first attempt has ended. */
  let wasOpen: boolean | undefined;
  let again: ReturnType<typeof setTimeout> | undefined;

  /** What waits behind the piece that is on its way; nothing while there is none. */
  let waiting: { readonly text: string; readonly isLast: boolean }[] | undefined;

  const socket: Socket = io(options.address, {
    path: socketPath,
    autoConnect: false,
    transports: ["websocket", "polling"],
    tryAllTransports: true,
    withCredentials: true,
    reconnectionDelay: firstPause,
    reconnectionDelayMax: longestPause,
    // Asked anew at every attempt, so that a renewed token counts.
    auth: (present) =>
      present({ ...handshake, "confirms-pieces?": true, "unpacks-pieces?": true } satisfies Handshake),
  });

  const changeTo = (isOpen: boolean) => {
    if (isOpen === wasOpen) return;
    wasOpen = isOpen;
    put(event(isOpen ? ":backend/connected" : ":backend/disconnected"));
  };

  /** After an end that the socket takes for final, such as a service that goes down in good order. */
  const connectLater = (pause = longestPause / 2) => {
    clearTimeout(again);
    // While it connects, a second call would greet the service twice, which then closes the line.
    again = setTimeout(() => isWanted && !socket.active && socket.connect(), pause);
  };

  /** Of the message that is coming. */
  let pieces: string[] = [];

  socket.on("connect", () => {
    clearTimeout(again);
    pieces = [];
    changeTo(true);
  });
  socket.on("disconnect", (reason) => {
    waiting = undefined;
    // After a standstill or sleep it has kept what was sent before this. That would go ahead of all on the next line,
    // and the first piece of a long message would make the one behind it unreadable.
    socket.sendBuffer = [];
    changeTo(false);
    log.info(NAMESPACE, "disconnected", reason);
    if (isWanted && !socket.active) connectLater();
  });
  socket.on("connect_error", (error) => {
    log.info(NAMESPACE, "no connection", error.message);
    const isRenewed = error.message === "csrf-token";
    if (!isRenewed) changeTo(false);
    if (!isWanted || socket.active) return;
    if (isRenewed) {
      const token = handshake["csrf-token"];
      const renewal = { then: event(":reconnect"), ...(token ? { "csrf-token": token } : {}) };
      put(event(":login/hello", renewal));
      connectLater(longestPause * 3); // only in case that the renewal fails
    } else connectLater();
  });
  socket.on("piece", (piece: string | ArrayBuffer, confirm: () => void) => {
    pieces.push(typeof piece === "string" ? piece : strFromU8(inflateSync(new Uint8Array(piece))));
    confirm();
    put(event(":backend/piece-received"));
  });
  socket.on("message", (text: unknown) => {
    const whole = pieces.length > 0 ? pieces.join("") + String(text) : String(text);
    pieces = [];
    try {
      const received = receivedEvent(decode(whole));
      if (received) put(received);
      else log.warn(NAMESPACE, "Unhandled message");
    } catch (error) {
      log.warn(NAMESPACE, "Unreadable message", error);
    }
  });

  // The next attempt may be ten seconds away.
  options.network?.addEventListener("online", () => {
    if (isWanted && !socket.connected) socket.disconnect().connect();
  });

  const sendInTurn = (queue: NonNullable<typeof waiting>) => {
    waiting = undefined;
    for (let next = queue.shift(); next; next = queue.shift()) {
      if (next.isLast) {
        socket.send(next.text);
        continue;
      }
      waiting = queue;
      socket.emit("piece", next.text, () => {
        if (waiting !== queue) return;
        sendInTurn(queue);
        put(event(":backend/piece-received"));
      });
      return;
    }
  };

  const publish = (message: ServiceMessage) => {
    // The socket would keep it and send it after reconnecting, before the draft was joined again.
    if (!socket.connected) return;
    const queue = piecesOf(encode(message)).map((text, k, all) => ({ text, isLast: k === all.length - 1 }));
    if (waiting) waiting.push(...queue);
    else sendInTurn(queue);
  };

  let lastCursor: ServiceMessage | undefined;
  let isCursorPause = false;
  const publishCursor = (message: ServiceMessage) => {
    if (isCursorPause) {
      lastCursor = message;
      return;
    }
    publish(message);
    isCursorPause = true;
    setTimeout(() => {
      isCursorPause = false;
      const next = lastCursor;
      lastCursor = undefined;
      if (next) publishCursor(next);
    }, CURSOR_PAUSE);
  };

  put(event(":check-connection"));

  return {
    publish,
    publishCursor,
    dropCursor() {
      lastCursor = undefined;
    },
    isOpen: () => socket.connected,
    reconnect(tokens = {}) {
      const merged = { ...handshake, ...tokens };
      // Safe: what remains has the handshake's own keys with their texts.
      handshake = Object.fromEntries(Object.entries(merged).filter(([, token]) => token)) as Handshake;
      log.info(NAMESPACE, "reconnect", Boolean(handshake["csrf-token"]), Boolean(handshake["auth-token"]));
      clearTimeout(again);
      isWanted = true;
      socket.disconnect().connect();
    },
    disconnect() {
      log.info(NAMESPACE, "disconnect");
      clearTimeout(again);
      isWanted = false;
      socket.disconnect();
    },
  };
}

declare module "../loop/components" {
  interface Components {
    readonly ":channel": RealtimeChannel;
  }
}

declare module "../loop/effects" {
  interface Effects {
    /** Opens the realtime channel anew, with a further token when one is given. */
    readonly connect?: true | { readonly "auth-token"?: string | null } | null | false;
    readonly "disconnect-channel"?: boolean | null;
    /** Messages to the service, in their order. */
    readonly backend?: readonly (ServiceMessage | null | false)[] | null | false;
    /** Where the writer's caret is, for co-writers. */
    readonly "publish-cursor"?: { readonly topic: Topic; readonly cursor: object | null } | null | false;
  }
}

component(":channel", {
  uses: [":server-events", ":csrf-token-store", ":editor.system/storage", ":broadcast-channel"],
  start(parts, { window }) {
    const csrfToken = parts[":csrf-token-store"].value;
    const authToken = lookup(parts[":editor.system/storage"].startData, "auth-token");
    return openRealtimeChannel({
      network: window,
      address: pageInputs(window).url(),
      handshake: {
        "app-version": version,
        "tab-id": parts[":broadcast-channel"].tabId,
        ...(csrfToken ? { "csrf-token": csrfToken } : {}),
        ...(typeof authToken === "string" ? { "auth-token": authToken } : {}),
      },
      put: parts[":server-events"].put,
    });
  },
  resume: kept,
});

effect("connect", (tokens, system) =>
  system[":channel"].reconnect({
    ...(tokens === true ? {} : tokens),
    "csrf-token": currentCsrfToken(system),
  }),
);
effect("disconnect-channel", (_, system) => system[":channel"].disconnect());
effect("backend", (messages, system) => {
  for (const message of messages) if (message) system[":channel"].publish(message);
});
effect("publish-cursor", (cursor, system) => system[":channel"].publishCursor([":editor/cursor", cursor]));
