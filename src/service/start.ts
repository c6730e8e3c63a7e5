import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { networkInterfaces } from "node:os";
import { chatCompletions } from "./ai/chat-completions";
import { type Jobs, openJobs } from "./ai/jobs";
import { type Deployment, readDeployment } from "./deployment/file";
import { type Documents, openDocuments } from "./drafts/documents";
import { openPresence, type Presence } from "./drafts/presence";
import { type Connections, openConnections } from "./requests/connections";
import { started, stopping } from "./requests/registry";
import "./features";
import { type MailTransport, mailTransport } from "./outside/mail";
import { httpHandler } from "./requests/http";
import { beginAsked } from "./requests/once";
import { openRealtime } from "./requests/realtime";
import { defaultSettings, type Settings } from "./settings";
import { countRecords, openLogAllowance } from "./storage/allowance";
import { csrfTokens, loadKey } from "./storage/secrets";
import { openStore, type Store } from "./storage/store";
import { openSpeech, type Speech } from "./table-read/speech";

/** The parts of the running service, as every handler gets them. */
export type Service = {
  readonly settings: Settings;
  /** The address that people open, without a slash at the end. */
  readonly url: string;
  readonly deployment: Deployment;
  readonly store: Store;
  readonly documents: Documents;
  readonly connections: Connections;
  readonly presence: Presence;
  readonly csrf: ReturnType<typeof csrfTokens>;
  readonly mail: MailTransport;
  readonly ai: Jobs;
  readonly speech: Speech;
};

export type RunningService = {
  readonly url: string;
  readonly settings: Settings;
  /** Goes on only for those who are connected. */
  refuseNewcomers(): void;
  close(): Promise<void>;
};

/** "0.0.0.0" means every address of the machine, and leads nowhere in a link that a co-writer gets. */
function reachableName(host: string): string {
  if (host === "127.0.0.1") return "localhost";
  if (host !== "0.0.0.0" && host !== "::") return host;
  const addresses = Object.values(networkInterfaces()).flatMap((each) => each ?? []);
  return addresses.find(({ family, internal }) => family === "IPv4" && !internal)?.address ?? "localhost";
}

/** A large file over a slow line takes long: Node would cut it off after five minutes, and its window begins anew. */
const LONGEST_UPLOAD_MS = 6 * 3600 * 1000;

/** Until a stop cuts off what still waits for its answer, as wrong passwords do for minutes. */
const LAST_ANSWERS_MS = 5000;

/** Starts the whole service. Tests pass port 0 and a temporary folder. */
export async function startService(given: Partial<Settings> = {}): Promise<RunningService> {
  const settings: Settings = { ...defaultSettings(), ...given };
  const deployment = readDeployment(settings.dataDir);
  const store = openStore(settings.dataDir);
  const server = createServer({ requestTimeout: LONGEST_UPLOAD_MS });
  try {
    await new Promise<void>((resolve, reject) => {
      server.once("error", reject);
      server.listen(settings.port, settings.host, resolve);
    });
  } catch (error) {
    store.close();
    throw error;
  }
  countRecords({ store, settings });
  const { port } = server.address() as AddressInfo;
  const host = reachableName(settings.host);
  const documents = openDocuments(store, { allowance: openLogAllowance({ store, settings }) });
  const send = mailTransport(settings);
  const service: Service = {
    settings,
    url: settings.publicUrl ?? `http://${host.includes(":") ? `[${host}]` : host}:${port}`,
    deployment,
    store,
    documents,
    connections: openConnections(store),
    presence: openPresence(),
    csrf: csrfTokens(loadKey(settings.dataDir)),
    mail: (mail) => {
      beginAsked();
      return send(mail);
    },
    ai: openJobs(settings.model && chatCompletions(settings.model)),
    speech: openSpeech(settings.speech),
  };
  started(service);
  server.on("request", httpHandler(service));
  const realtime = openRealtime(service, server);
  const closed = new Promise((resolve) => server.once("close", resolve));
  return {
    url: service.url,
    settings,
    refuseNewcomers: () => void server.close(),
    async close() {
      // Ends the connections and the server with them.
      await stopping(service);
      await service.ai.close();
      const patience = setTimeout(() => server.closeAllConnections(), LAST_ANSWERS_MS);
      await realtime.close();
      await closed;
      clearTimeout(patience);
      await documents.settled();
      store.close();
    },
  };
}
