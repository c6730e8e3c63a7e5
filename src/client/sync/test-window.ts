import { randomUUID } from "node:crypto";
import { backendRequest, type HttpRequest } from "@client/core/channels/backend-request";
import type { Account } from "@client/core/state/account";
import { openBrowserDatabase, type RunDatabaseCommand } from "@client/core/storage/browser-database";
import { IDBFactory, IDBIndex, IDBKeyRange } from "fake-indexeddb";
import { expect, vi } from "vitest";
import "@client/core/errors/crash-events";
import "@client/core/storage/database-effects";
import {
  openRealtimeChannel,
  type RealtimeChannel,
  type ServiceMessage,
} from "@client/core/channels/realtime-channel";
import { effect } from "@client/core/loop/effects";
import { answering } from "@client/core/loop/event-loop";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import type { Platform } from "@client/core/start/platform";
import { diskAnswerer, openDraftLocks } from "@client/core/storage/draft-lock";
import { memoryStore, openLocalStorage } from "@client/core/storage/local-storage";
import { openPersistBuffer } from "@client/core/storage/persist-buffer";
import "@client/core/records/remote-data";
import { onTopic, topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/core/routes/transition";
import { mayStayInDraft, openWindowChannel } from "@client/core/channels/window-channel";
import { type Dict, getIn, lookup, type Path } from "@model/data";
import type { Document, DraftId } from "@model/document/paragraph";
import "@features/drafts/client";
import "@client/editing/paragraphs/operation-events";
import type { DocumentOperation } from "@model/operations/types";
import { signedUp, type TestClient } from "@service/test-client";
import "./client";
import { closePage } from "./closing-page";
import { hasUnsentWork } from "./outbox";

declare module "@client/core/loop/events" {
  interface Events {
    ":test/write": { readonly ops: readonly DocumentOperation[] };
  }
}

handle(":test/write", (_, { ops }) => ({ "document-ops": ops }));
onTopic(":desk", { transition: () => ({}) });
Object.assign(globalThis, { IDBKeyRange });
// The imitation looks for it there to tell a request its transaction.
Object.defineProperty(IDBIndex.prototype, "transaction", {
  get(this: IDBIndex) {
    return this.objectStore.transaction;
  },
});

const requesters = new WeakMap<object, (request: HttpRequest) => void>();
effect("http", (requests, system) => {
  for (const request of [requests].flat()) requesters.get(system)?.(request);
});

/** Of the browser's locks, what drafts use: waiting in turn, giving up, and taking by force. */
function lockManager() {
  type Request = { readonly start: () => void; readonly lose: (reason: unknown) => void };
  const held = new Map<string, Request>();
  const waiting = new Map<string, Request[]>();
  const next = (name: string) => {
    const request = held.has(name) ? undefined : waiting.get(name)?.shift();
    if (!request) return;
    held.set(name, request);
    request.start();
  };
  return (closed: Promise<void>) =>
    ({
      query: async () => ({ held: Array.from(held.keys(), (name) => ({ name })) }),
      request: (name: string, { signal, steal }: LockOptions, hold: () => Promise<void> | undefined) =>
        new Promise<void>((resolve, lose) => {
          const request: Request = {
            lose,
            start: () =>
              void Promise.race([hold(), closed]).then(() => {
                if (held.get(name) === request) held.delete(name);
                resolve();
                next(name);
              }),
          };
          const queue = waiting.get(name) ?? [];
          waiting.set(name, queue);
          signal?.addEventListener("abort", () => {
            const at = queue.indexOf(request);
            if (at >= 0) lose(queue.splice(at, 1));
          });
          if (steal) {
            held.get(name)?.lose(new Error("stolen"));
            held.delete(name);
            queue.unshift(request);
          } else queue.push(request);
          queueMicrotask(() => next(name));
        }),
    }) as unknown as LockManager;
}

/** Of all windows of a browser. */
class TestDisk {
  private current: "sound" | "full" | "stuck" = "sound";
  private readonly waiting: (() => void)[] = [];

  /** "full" reads but writes nothing, "stuck" does nothing until it is sound again. */
  get state() {
    return this.current;
  }

  set state(state) {
    this.current = state;
    if (state !== "stuck") while (this.waiting.length > 0) this.doNext();
  }

  /** Lets a stuck disk do the first thing that was asked of it. */
  doNext(): void {
    this.waiting.shift()?.();
  }

  take(run: () => void, refuse: (() => void) | undefined): void {
    const answer = () => (this.current === "full" && refuse ? refuse() : run());
    if (this.current === "stuck") this.waiting.push(answer);
    else answer();
  }
}

/** What the windows of one writer share. */
export class TestBrowser {
  readonly indexedDB = new IDBFactory();
  readonly store = memoryStore();
  readonly locks = lockManager();
  readonly name = randomUUID();
  readonly disk = new TestDisk();
  /** How long a window waits for a draft's lock before it takes it by force. */
  patience = 60_000;
  /** For how many milliseconds the disk, or a message between windows, is on its way. */
  delay = (): number => 0;

  private constructor(
    readonly client: TestClient,
    readonly account: Account,
  ) {}

  static async of(client: TestClient): Promise<TestBrowser> {
    return new TestBrowser(client, (await client.ask([":current-account"])) as unknown as Account);
  }

  /** The same browser, after somebody else has signed in. */
  async usedBy(client: TestClient): Promise<TestBrowser> {
    const { indexedDB, store, locks, name, disk, delay } = this;
    return Object.assign(await TestBrowser.of(client), { indexedDB, store, locks, name, disk, delay });
  }

  /** A new window, once it shows the draft. `run` names further effects that really run. */
  async open(draft: string, { isOffline = false, run = [] as readonly string[] } = {}): Promise<TestWindow> {
    const window = new TestWindow(this, isOffline, run);
    window.enter(draft);
    await window.until(() => window.isOpen);
    return window;
  }
}

/** Everything but the page: the client's own handlers, stores and socket, on a line that a test can disturb. */
export class TestWindow {
  /** "deaf" loses what the service sends, "dead" both ways; the window notices neither. */
  line: "sound" | "deaf" | "dead" = "sound";
  /** What was thrown, or told to the error tracker. */
  readonly reports: unknown[] = [];
  readonly app: ReturnType<typeof testSystem>;
  private readonly socket: RealtimeChannel;
  private readonly timers = new Map<NodeJS.Timeout, () => void>();
  private readonly channels: BroadcastChannel[] = [];
  private isClosed = false;
  private releaseLocks = () => {};

  constructor(
    { client, account, indexedDB, store, locks, name, disk, patience, delay }: TestBrowser,
    isOffline: boolean,
    run: readonly string[] = [],
  ) {
    const put = (queued: AppEvent) => void (this.isClosed || this.app.dispatch(queued));
    const later = (then: () => void, delay = 0) => {
      const timer = setTimeout(() => this.timers.delete(timer) && then(), delay);
      this.timers.set(timer, then);
    };
    const slowly = (then: () => void) => {
      const time = delay();
      if (time > 0) later(then, time);
      else then();
    };
    this.socket = openRealtimeChannel({
      address: client.url,
      handshake: { "app-version": "0.225.0", "csrf-token": client.csrfToken, "auth-token": client.authToken },
      put: (received) => {
        if (received[0].endsWith("connected")) this.line = "sound";
        if (this.app && !this.isClosed && this.line === "sound")
          this.app.system[":server-events"].put(received);
      },
      pauses: [10, 50],
    });
    const opened = openBrowserDatabase({
      indexedDB,
      newId: randomUUID,
      wait: (delay, then) => later(then, delay),
      opened: () => put(event(":db/opened")),
      errored: (error) => put(event(":db/errored", error)),
      report: (error) => this.reports.push(error),
    });
    const database: RunDatabaseCommand = (command, then, failed) => {
      if (this.isClosed) return;
      disk.take(
        () =>
          slowly(
            () =>
              this.isClosed ||
              opened(command, (result) => slowly(() => this.isClosed || then?.(result)), failed),
          ),
        /^:db\/((init|first|leave|add|update)-wip|leave-record)$/.test(command[0]) ? failed : undefined,
      );
    };
    const storage = openLocalStorage(store, memoryStore());
    const publish = (message: ServiceMessage) => void (this.line === "dead" || this.socket.publish(message));
    this.app = testSystem({
      state: { "current-account": account, "env-info": { storage: storage.startData } },
      run: [...runEffects, ...run],
      onError: (error) => this.reports.push(error),
      given: {
        platform: { window: { setTimeout: later }, now: Date.now, newId: randomUUID } as unknown as Platform,
        ":channel": { ...this.socket, publish },
        ":analyzer": { post() {} },
        ":indexed-db": database,
        ":editor.system/persist-buffer": openPersistBuffer(database, put),
        ":editor.system/storage": storage,
        ":draft-locks": openDraftLocks(
          locks(new Promise((resolve) => (this.releaseLocks = resolve))),
          diskAnswerer(database),
          patience,
        ),
        ":broadcast-channel": openWindowChannel({
          tabId: randomUUID(),
          openChannel: (id) => this.channels[this.channels.push(new BroadcastChannel(name + id)) - 1]!,
          dispatch: (told) => slowly(() => put(told)),
          goToDesk: () => slowly(() => this.isClosed || mayStayInDraft(this.state) || this.leave()),
        }),
      },
    });
    requesters.set(this.app.system, (request) => {
      const then = answering(this.app.system);
      const platform = {
        fetch: (address: RequestInfo | URL, options?: RequestInit) => {
          const headers = new Headers(options?.headers);
          headers.set("cookie", client.cookie);
          return fetch(address, { ...options, headers });
        },
        url: (path: string) => client.url + path,
        version: "0.225.0",
        csrfToken: () => client.csrfToken,
        authToken: () => client.authToken,
        dispatch: (answer: AppEvent) => void (this.isClosed || then(answer)),
      };
      void backendRequest(platform, request);
    });
    if (!isOffline) this.socket.reconnect();
  }

  get state(): State {
    return this.app.state;
  }

  get isOpen(): boolean {
    return this.state.topic?.[0] === ":drafts" && this.state.edit?.loading === ":done";
  }

  get isSettled(): boolean {
    const { edit } = this.state;
    const isStored = edit?.wip?.["persisted?"] || edit?.wip?.lock;
    return this.isOpen && Boolean(edit?.["subscribed?"]) && !isStored && !hasUnsentWork(this.state);
  }

  /** The ids of what was told to the error tracker, and what was thrown. */
  get problems(): readonly unknown[] {
    const told = this.app.effects.filter(([key]) => key === "error-tracker").map(([, report]) => report);
    const named = told.map((report) => getIn(report, [":error-msg"]) ?? getIn(report, [":context"]));
    // An envelope that was sent twice, as on a busy machine, is answered twice.
    return [...this.reports, ...named.filter((problem) => problem !== "backend--unexpected-ack")];
  }

  get notices(): readonly unknown[] {
    const shown = this.app.events().filter(([id]) => id === ":notifications/show");
    return shown.map(([, notice]) => getIn(notice, [":message"]));
  }

  until(condition: () => unknown): Promise<void> {
    return expect.poll(condition, { interval: 5 }).toBeTruthy();
  }

  settled = (): Promise<void> => this.until(() => this.isSettled);
  stored = (): Promise<void> =>
    this.until(
      () =>
        this.state.edit?.wip?.["persisted?"] && !this.app.system[":editor.system/persist-buffer"].isBusy(),
    );

  enter(draft: string): void {
    this.app.dispatch(event(":transition", { topic: topic(":drafts", draft as DraftId), "force?": true }));
  }

  leave = (): void => this.app.dispatch(event(":transition", { topic: topic(":desk") }));
  write = (...ops: readonly DocumentOperation[]): void => this.app.dispatch(event(":test/write", { ops }));
  disconnect = (): void => this.socket.disconnect();
  reconnect = (): void => this.socket.reconnect();

  /** Lets all that waits for its time happen now. */
  runTimers(): void {
    for (const [timer, then] of [...this.timers]) {
      clearTimeout(timer);
      this.timers.delete(timer);
      then();
    }
  }

  /** As a writer closes it: the page is told. */
  close(): void {
    if (!this.isClosed) closePage(this.app.system);
    this.crash();
  }

  /** As a power cut would. */
  crash(): void {
    this.isClosed = true;
    this.socket.disconnect();
    for (const timer of this.timers.keys()) clearTimeout(timer);
    for (const channel of this.channels) channel.close();
    this.releaseLocks();
  }
}

const runEffects = [
  ...["backend", "http", "mutate", "upload-state", "storage", "rescued-work/add", "rescued-work/store"],
  ...[
    "db",
    "db/load-wip",
    "db/leave-record",
    "db/reset-wip",
    "db/clear",
    "persist-buffer",
    "cache/load",
    "cache-write",
  ],
  ...["draft-lock/take", "draft-lock/release"],
  ...["broadcast/connect-draft", "broadcast/disconnect-draft", "broadcast/message"],
];

/** Somebody who will write in windows of a service. What such windows log is more than a test can keep. */
export async function oneWriter<Service extends { readonly url: string; readonly dataDir: string }>(
  starting: Promise<Service>,
) {
  for (const level of ["debug", "info", "warn"] as const) vi.spyOn(console, level).mockReturnValue();
  const service = await starting;
  return { service, client: await signedUp(service, "Ada") };
}

/** The draft as the service has it. */
export async function storedDraft(client: TestClient, draft: string) {
  const { body } = await client.query(":drafts", draft);
  return lookup(body as Dict<Path, unknown>, [":drafts", draft]) as {
    document: Document;
    "change-id": number;
  };
}
