import { existsSync, mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type Dict, dict, encode, entries, isMap, isRecord } from "@model/data";
import { isConfirmed } from "@service/accounts/unconfirmed";
import { encodeInTurns } from "@service/in-turns";
import { log } from "@service/log";
import { hourlyLimit } from "@service/requests/limits";
import { serveRoute } from "@service/requests/registry";
import { type Fields, Refusal } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";

const SECRET = new Set<string>([
  "auth-token",
  "csrf-token",
  "guest-token",
  "guest-tokens",
  "login-form",
  "signup-form",
  "password",
  "new-password",
  "old-password",
  "otp",
  "qr-code",
  "reset-token",
  "api-key",
  "zotero/api-key",
  "welcome/password",
  "confirmation-token",
  "reader-token",
]);

/** The value without anything that could open an account, wherever in it that stands. */
export function withoutSecrets(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutSecrets);
  if (isRecord(value)) {
    return Object.fromEntries(
      Object.entries(value).flatMap(([name, item]) =>
        SECRET.has(name) ? [] : [[name, withoutSecrets(item)]],
      ),
    );
  }
  if (!isMap(value)) return value;
  // Safe: the value was decoded, so a map that is no record is a dictionary.
  const pairs = Array.from(entries(value as Dict<unknown, unknown>));
  return dict(
    pairs
      .filter(([key]) => typeof key !== "string" || !SECRET.has(key.replace(/^:/, "")))
      .map(([key, item]) => [key, withoutSecrets(item)] as const),
  );
}

/** Ends the names of reports that may go to make room. */
const EXPENDABLE = ".expendable.json";
const MOST_EXPENDABLE = 1000;

/** The oldest go first, and last what somebody may miss: the work of an ended login, or a question to support. */
function makeRoom(folder: string, mostBytes: number): void {
  const isMissed = (name: string) => Number(/ (wip|request) /.test(name));
  const names = readdirSync(folder).filter((name) => name.endsWith(EXPENDABLE));
  names.sort((a, b) => isMissed(b) - isMissed(a) || (a < b ? 1 : -1));
  let bytes = 0;
  for (const [rank, name] of names.entries()) {
    const { size } = statSync(join(folder, name));
    if (rank < MOST_EXPENDABLE && bytes + size <= mostBytes) bytes += size;
    else rmSync(join(folder, name));
  }
}

/** Small ones count as this much, which limits their number too. */
const LEAST_BYTES = 64_000;
/** Of the lasting room that the others have left, so that a few accounts never take all of it. */
const ACCOUNT_SHARE = 1 / 4;

function hasLastingRoom(folder: string, account: string, bytes: number, mostBytes: number): boolean {
  let all = Math.max(bytes, LEAST_BYTES);
  let own = all;
  for (const name of readdirSync(folder)) {
    if (name.endsWith(EXPENDABLE)) continue;
    const size = Math.max(statSync(join(folder, name)).size, LEAST_BYTES);
    all += size;
    if (name.endsWith(` ${account}.json`)) own += size;
  }
  return own <= ACCOUNT_SHARE * (mostBytes - (all - own));
}

type Kind = "fork" | "wip" | "state" | "error" | "request" | "farewell";
type Report = Fields & { readonly account: string | null };

/**
 * Keeps what a client handed over, as a file that support can give back to the writer. What may hold the words
 * of somebody who was signed in, with a confirmed address, stays for good, or is not taken when their room is
 * full: then there is no file. The rest shares a room of its own, where the new pushes out the old.
 */
export function tryToKeepReport(service: Service, kind: Kind, content: Report): string | undefined {
  const owner = kind === "error" ? null : content.account;
  return tryToKeep(service, kind, owner, Buffer.from(encode(withoutSecrets(content))));
}

function tryToKeep(
  { settings, store }: Service,
  kind: Kind,
  accountId: string | null,
  content: Buffer,
): string | undefined {
  const account = store.get(":accounts", accountId ?? undefined);
  // Anybody can sign up with made-up addresses, as often as they like.
  const owner = account && isConfirmed(account) ? account.id : null;
  const folder = join(settings.dataDir, "reports");
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (owner && !hasLastingRoom(folder, owner, content.length, settings.maxKeptReportBytes)) {
    log.error(`No room for a report of account ${owner}: clear out ${folder} or raise MAX_KEPT_REPORT_BYTES`);
    return undefined;
  }
  const name = `${new Date().toISOString().replaceAll(":", "-")} ${kind} ${newId()}`;
  const file = join(folder, name + (owner ? ` ${owner}.json` : EXPENDABLE));
  writeFileSync(file, content, { mode: 0o600 });
  if (!owner) makeRoom(folder, settings.maxReportBytes);
  return file;
}

export function removeReportsOf({ settings }: Service, accountId: string): void {
  const folder = join(settings.dataDir, "reports");
  for (const name of existsSync(folder) ? readdirSync(folder) : [])
    if (name.endsWith(` ${accountId}.json`)) rmSync(join(folder, name));
}

/** Refuses what has no room; the client then keeps its copy. */
export function keepReport(service: Service, kind: Kind, content: Report): string {
  const file = tryToKeepReport(service, kind, content);
  if (!file) throw new Refusal(507);
  return file;
}

/** Visitors can send reports too, but not fill the disk with them. */
function floodGuard(): (senderId: string) => void {
  const mayReport = hourlyLimit(60);
  return (senderId) => {
    if (!mayReport(senderId)) throw new Refusal(429);
  };
}

export const refuseFlood = floodGuard();

// A forced sign-out sends these, so a login that has ended must not be answered with another one. Only the client can
// tell whose work it was then, and does so in the body.
serveRoute(
  "POST /wips",
  (request) => {
    if (!tryToKeep(request, "wip", request.account?.id ?? null, Buffer.concat(request.bytes)))
      throw new Refusal(507);
    return { body: {} };
  },
  { "any-session?": true, "large-from": ":everybody", "unread?": true, "before-body": refuseFlood },
);

serveRoute(
  "POST /debug/state",
  async (request) => {
    const account = request.account?.id ?? null;
    // It holds the whole document.
    const text = await encodeInTurns({ account, state: withoutSecrets(request.params) });
    if (!tryToKeep(request, "state", account, Buffer.from(text))) throw new Refusal(507);
    return { body: {} };
  },
  { "any-session?": true, "large-from": ":accounts", "before-body": refuseFlood },
);

serveRoute(
  "POST /debug/error",
  (request) => {
    keepReport(request, "error", { account: request.account?.id ?? null, error: request.params });
    return { body: {} };
  },
  // Counted apart: a window that fails again and again must still be able to hand over its work.
  { "any-session?": true, "large-from": ":accounts", "before-body": floodGuard() },
);
