import { randomUUID } from "node:crypto";
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openRealtimeChannel, type RealtimeChannel } from "@client/core/channels/realtime-channel";
import { type Dict, decode, encode, type Keyword, lookup, type Path } from "@model/data";
import type { Settings } from "./settings";
import { type RunningService, startService } from "./start";

/** A service of its own for a test, in a folder that goes with it. */
export async function testService(settings: Partial<Settings> = {}, deployment?: object) {
  const dataDir = settings.dataDir ?? mkdtempSync(join(tmpdir(), "service-"));
  if (deployment) writeFileSync(join(dataDir, "deployment.json"), JSON.stringify(deployment));
  let service: RunningService = await startService({ port: 0, dataDir, flavour: "plumetta", ...settings });
  return {
    dataDir,
    get url() {
      return service.url;
    },
    /** The same data, port and clients after a stop in good order. */
    async restart(meanwhile?: () => void) {
      const port = Number(new URL(service.url).port);
      await service.close();
      meanwhile?.();
      service = await startService({ port, dataDir, flavour: "plumetta", ...settings });
    },
    async close() {
      await service.close();
      rmSync(dataDir, { recursive: true, force: true });
    },
  };
}

/** The texts of the mails to an address, the oldest first. */
export function mailsTo(dataDir: string, email: string): string[] {
  const folder = join(dataDir, "mails");
  const names = readdirSync(folder).filter((name) => name.endsWith(`${email}.eml`));
  return names.sort().map((name) => readFileSync(join(folder, name), "utf8"));
}

export type Answer = { readonly status: number; readonly body: unknown };
type Payload = Readonly<Record<string, unknown>>;
type Received = readonly [id: Keyword, payload: Payload];

/** A busy machine takes many times as long as a quiet one. */
const PATIENCE_MS = 60_000;

/** One browser: it speaks to the service as the client does, over HTTP and the client's own channel. */
export class TestClient {
  authToken: string | undefined;
  csrfToken = "";
  cookie = "";
  channel: RealtimeChannel | undefined;
  readonly received: Received[] = [];
  private readonly tabId = randomUUID();
  /** Sees every message as soon as it comes. */
  onMessage: (message: Received) => void = () => {};
  private waiting: (() => void)[] = [];

  constructor(readonly url: string) {}

  async hello(): Promise<void> {
    const response = await fetch(`${this.url}/hello`, {
      headers: this.cookie ? { cookie: this.cookie } : {},
    });
    this.cookie = response.headers.get("set-cookie")?.split(";")[0] ?? this.cookie;
    this.csrfToken = field(decode(await response.text()), "csrf-token") as string;
  }

  async post(
    uri: string,
    params: unknown = {},
    headers: Readonly<Record<string, string>> = {},
  ): Promise<Answer> {
    const response = await fetch(this.url + uri, {
      method: "POST",
      headers: {
        "content-type": "application/transit+json",
        "x-csrf-token": this.csrfToken,
        "x-app-version": "0.225.0",
        "x-tab": this.tabId,
        "x-once": randomUUID(),
        cookie: this.cookie,
        ...(this.authToken && { authorization: `Bearer ${this.authToken}` }),
        ...headers,
      },
      body: encode(params),
    });
    const text = await response.text();
    return { status: response.status, body: text === "" ? null : decode(text) };
  }

  query = (...query: readonly unknown[]): Promise<Answer> => this.post("/data", { query, topic: [":desk"] });
  mutate = (...mutation: readonly unknown[]): Promise<Answer> => this.post("/data", { mutation });

  /** What a query fills in at one path. */
  async ask(query: readonly unknown[], path = query as Path): Promise<Payload> {
    const { status, body } = await this.query(...query);
    if (status !== 200) throw new Error(`${String(query[0])} was answered with ${status}`);
    return lookup(body as Dict<Path, unknown>, path) as Payload;
  }

  connect(): void {
    this.channel ??= openRealtimeChannel({
      address: this.url,
      handshake: { "app-version": "0.225.0", "tab-id": this.tabId },
      put: (event) => {
        const message = [event[0], (event[1] ?? {}) as Payload] as const;
        this.received.push(message);
        this.onMessage(message);
        for (const check of this.waiting) check();
      },
      pauses: [10, 50],
    });
    this.channel.reconnect({ "csrf-token": this.csrfToken, "auth-token": this.authToken ?? null });
  }

  send(id: Keyword, payload: Payload): void {
    this.channel?.publish([id, payload as never]);
  }

  /** Takes the oldest message of this kind, once it is there; all before it are forgotten. */
  next(id: Keyword, patience = PATIENCE_MS): Promise<Payload> {
    return new Promise((resolve, reject) => {
      const stop = () => {
        clearTimeout(timer);
        this.waiting = this.waiting.filter((other) => other !== check);
      };
      const timer = setTimeout(() => {
        stop();
        reject(new Error(`No ${id}; there are ${this.received.map(([other]) => other).join(" ")}`));
      }, patience);
      const check = () => {
        const index = this.received.findIndex(([other]) => other === id);
        if (index < 0) return;
        stop();
        resolve(this.received.splice(0, index + 1).at(-1)![1]);
      };
      this.waiting.push(check);
      check();
    });
  }

  async connected(): Promise<void> {
    this.connect();
    // One from before may be left.
    while (!this.channel!.isOpen()) await this.next(":backend/connected");
  }

  close(): void {
    this.channel?.disconnect();
  }
}

export const field = (value: unknown, name: string): unknown => (value as Payload | null | undefined)?.[name];

/** What an action tells the event that follows it. */
export const thenOf = ({ body }: Answer): Payload => (field(body, "then-params") ?? {}) as Payload;

/**
 * A browser with a finished account, taken through the mail that the service sends. Another try of a test finds
 * the account that the first one has made.
 */
export async function signedUp(service: { url: string; dataDir: string }, name: string): Promise<TestClient> {
  const client = new TestClient(service.url);
  const email = `${name.toLowerCase()}@example.com`;
  await client.hello();
  const password = `${name}-secret`;
  const signup = await client.post("/signup", { email });
  const answer = signup.status === 200 ? signup : await client.post("/login", { email, password });
  client.authToken = field(answer.body, "token") as string;
  if (answer !== signup) return client;
  const phrase = /welcome\/([\w-]+)/.exec(mailsTo(service.dataDir, email).at(-1)!)![1];
  await client.mutate(":accounts/confirm-email", { token: phrase });
  await client.mutate(":accounts/edit", { name, password });
  await client.mutate(":accounts/complete-onboarding");
  return client;
}

/** Gives the other account a role by a link; `level` names a project, script or draft. */
export async function share(
  owner: TestClient,
  other: TestClient,
  level: Payload,
  role = "author",
): Promise<void> {
  const { body } = await owner.mutate(":invitations/create", { "link?": true, role, ...level });
  const id = field(field(body, "then-params"), "invitation-id") as string;
  const invitation = lookup(field(body, "state-updates") as Dict<Path, unknown>, [":invitations", id]);
  await other.mutate(":invitations/accept", { token: field(invitation, "token") });
}

/** A new script with its main draft. */
export async function newScript(client: TestClient, fields: Payload = {}) {
  const { body } = await client.post("/scripts", fields);
  const script = field(field(body, "script"), "id") as string;
  return { script, draft: field(body, "hash-id") as string };
}
