// Which windows have a draft open, and what they hear of each other.

import { type Dict, dict } from "@model/data";
import type { Role } from "@model/sharing/roles";
import { hasLiveEdits } from "@service/ai/edits/live-sessions";
import { writeAuditLog } from "@service/audit-log/write";
import { log } from "@service/log";
import { type Connection, message } from "@service/requests/connections";
import { onDisconnect, type Steps, serveMessage } from "@service/requests/registry";
import { type Fields, fieldsOf, optionalText, Refusal, wholeNumber } from "@service/requests/request-checks";
import { draftFor, roleInDraft } from "@service/sharing/access";
import type { Service } from "@service/start";
import { changesAfter, headOf, listsOf } from "./publishing";
import type { Draft } from "./records";
import { draftIdOf, signedInAccount } from "./topic";

/** The other drafts of the script that the account may see, with the windows that have them open. */
function alternateSessions(service: Service, accountId: string, draft: Draft): Dict<string, unknown> {
  const others = service.store.find(":drafts", "script-id", draft["script-id"]);
  return dict(
    others
      .filter(({ id }) => id !== draft.id && service.presence.watchers(id).size > 0)
      .filter(({ id }) => allowedDraft(service, accountId, id, "readonly"))
      .map(({ id }) => [id, service.presence.others(id)] as const),
  );
}

function announce(service: Service, draftId: string, connection: Connection, what: "joined" | "left"): void {
  const { store, presence } = service;
  const joined = message(`:backend/collab-${what}`, { "session-id": connection.key });
  for (const other of presence.watchers(draftId)) if (other !== connection) other.sendText(joined);
  const alternate = message(`:backend/alt-collab-${what}`, {
    "session-id": connection.key,
    "alt-topic": [":drafts", draftId],
  });
  for (const { id } of store.find(":drafts", "script-id", store.get(":drafts", draftId)?.["script-id"])) {
    if (id === draftId) continue;
    for (const other of presence.watchers(id)) {
      if (other !== connection && allowedDraft(service, other.accountId, draftId, "readonly"))
        other.sendText(alternate);
    }
  }
}

export function subscribe(service: Service, draftId: string, connection: Connection): void {
  if (!service.presence.join(draftId, connection)) return;
  announce(service, draftId, connection, "joined");
  writeAuditLog(service, { action: "open", "account-id": connection.accountId, "draft-id": draftId });
}

const leaveListeners: ((service: Service, draftId: string) => void)[] = [];

/** Runs when no window has a draft open any more. */
export const afterLastLeaves = (listener: (typeof leaveListeners)[number]): void =>
  void leaveListeners.push(listener);

function unsubscribe(service: Service, draftId: string, connection: Connection): void {
  if (service.presence.leave(draftId, connection)) announce(service, draftId, connection, "left");
  if (service.presence.watchers(draftId).size === 0)
    for (const listener of leaveListeners) listener(service, draftId);
}

/**
 * Whether the draft was never as the window has it: a backup has been restored, and perhaps others have gone on in it.
 * The window tells its base and what its text was like there.
 */
export function* wasSetBack(
  { documents }: Service,
  draftId: string,
  fields: Fields,
): Generator<undefined, boolean> {
  const [baseId, hash] = [wholeNumber(fields, "base-id"), optionalText(fields, "base-hash", 100)];
  const known = hash && (yield* documents.hashAt(draftId, baseId));
  return known ? known !== hash : baseId > documents.head(draftId)["change-id"];
}

/** The window then brings all that it has more. `workId` names what it has kept of a draft that it doesn't show. */
export function tellSetBack(
  { store, documents }: Service,
  connection: Connection,
  draftId: string,
  workId?: string,
): void {
  log.info(`Draft ${draftId}: a window has newer words than the service`);
  const head = store.get(":drafts", draftId) && documents.head(draftId);
  connection.send(":backend/draft-set-back", { topic: [":drafts", draftId], "work-id": workId, ...head });
}

/** The draft, when the account has at least this role in it. */
export function allowedDraft(
  service: Service,
  accountId: string,
  draftId: string,
  role: Role,
): Draft | undefined {
  try {
    return draftFor(service.store, accountId, draftId, role).draft;
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

/** Tells a window that it may not write in the draft, or not even see it. `isOwn`: its writer wanted it so. */
export function refuseAccess(service: Service, connection: Connection, draftId: string, isOwn = false): void {
  // Deleted drafts keep their records for half a year, so this one is younger than a backup that has been restored.
  if (!service.store.get(":drafts", draftId) && !service.store.get(":removals", draftId)) {
    tellSetBack(service, connection, draftId);
    return;
  }
  const mayRead = allowedDraft(service, connection.accountId, draftId, "readonly") !== undefined;
  if (!mayRead) unsubscribe(service, draftId, connection);
  connection.send(":backend/access-refused", {
    topic: [":drafts", draftId],
    "may-read?": mayRead,
    "own?": isOwn,
  });
}

const MB = 1024 * 1024;
/** A window that has missed more loads the draft anew, which is cheaper for both sides. */
const MOST_CHANGES_ON_JOINING = 5000;
const MOST_LENGTH_ON_JOINING = 2 * MB;

/** Subscribes the window and tells it what happened after its base. */
function* join(service: Service, connection: Connection, fields: Fields): Steps {
  const draftId = draftIdOf(fields["topic"]);
  const draft = allowedDraft(service, signedInAccount(service, connection).id, draftId, "readonly");
  // The client has opened its cached copy and would go on writing in it.
  if (!draft) {
    refuseAccess(service, connection, draftId);
    return;
  }
  if (yield* wasSetBack(service, draftId, fields)) return tellSetBack(service, connection, draftId);
  const baseId = wholeNumber(fields, "base-id");
  const isFarBehind =
    changesAfter(service, draftId, baseId) > MOST_CHANGES_ON_JOINING ||
    service.documents.lengthSince(draftId, baseId) > MOST_LENGTH_ON_JOINING;
  const since = isFarBehind ? [] : service.documents.since(draftId, baseId);
  if (!since) return tellSetBack(service, connection, draftId);
  subscribe(service, draftId, connection);
  connection.send(":backend/subscribed", {
    topic: fields["topic"],
    sessions: service.presence.others(draftId, connection),
    "base-id": baseId,
    ...headOf(service, draftId),
    opss: listsOf(since),
    ...(isFarBehind && { "far-behind?": true }),
    account: null,
    "no-cursor?": true,
    role: roleInDraft(service.store, connection.accountId, draftId),
    "tracking-base-id": draft["tracking-base-id"] ?? null,
    "alt-draft-sessions": alternateSessions(service, connection.accountId, draft),
    "catch-up": null,
    "pending-import?": false,
    meeting: null,
    "ai-edits-running?": hasLiveEdits(service, connection.accountId, draftId),
  });
}

serveMessage(":editor/join", (service, connection, payload) => join(service, connection, fieldsOf(payload)));

serveMessage(":editor/leave", (service, connection, payload) =>
  unsubscribe(service, draftIdOf(fieldsOf(payload)["topic"]), connection),
);

onDisconnect((service, connection) => {
  for (const draftId of service.presence.draftsOf(connection)) unsubscribe(service, draftId, connection);
});
