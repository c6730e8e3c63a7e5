// Taking and naming snapshots, and choosing the one that changes are marked against.
import { revisionColors } from "@model/document/colors";
import { isNamed, type Snapshot, snapshotAtChange } from "@model/snapshots/snapshots";
import { writeAuditLog } from "@service/audit-log/write";
import { publish } from "@service/drafts/publishing";
import type { Draft } from "@service/drafts/records";
import { namedBy, snapshotsOf, takeSnapshot } from "@service/drafts/snapshots";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { copyIdOf, isMergeTopic, mergePair } from "@service/merge/pair";
import { type News, tellAbout } from "@service/requests/news";
import { serveAction, serveMessage } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalId,
  optionalText,
  refused,
  requiredId,
  wholeNumber,
} from "@service/requests/request-checks";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { analysedUpdates, indexUpdates, snapshotIn } from "./index";

function colorOf(fields: Fields): string | undefined {
  const color = optionalText(fields, "revision-color", 100);
  if (color && !revisionColors.some((known) => known === color))
    throw refused("There is no such revision color.");
  return color || undefined;
}

/** The windows on the draft list its snapshots anew, and mark changes against its base. */
function newsOf({ store, presence }: Service, draftId: string): News {
  const baseId = store.get(":drafts", draftId)?.["tracking-base-id"] ?? null;
  const payload = { "draft-id": draftId, "tracking-base-id": baseId };
  return { windows: presence.watchers(draftId), id: ":snapshots/changed", payload };
}
tellAbout(":snapshots", (service, { before, now }) => [newsOf(service, (now ?? before)!["draft-id"])]);
tellAbout(":drafts", (service, { before, now }) =>
  now && now["tracking-base-id"] !== before?.["tracking-base-id"] ? [newsOf(service, now.id)] : [],
);

function trackFrom({ store }: Service, draft: Draft, baseId: string | null): void {
  store.put(":drafts", draft.id, { ...draft, "tracking-base-id": baseId });
}

const logSnapshot = (service: Service, accountId: string, { id, "draft-id": draftId }: Snapshot) =>
  writeAuditLog(service, {
    action: "snapshot",
    "account-id": accountId,
    "draft-id": draftId,
    "snapshot-id": id,
  });

/** No list shows a draft's first snapshot, so a script that is filed just as it was imported needs a second. */
function leaveFirstSnapshot(service: Service, draft: Draft, account: string): void {
  const isAtStart =
    snapshotsOf(service, draft.id).at(-1)?.["change-id"] === service.documents.head(draft.id)["change-id"];
  if (draft.master && isAtStart) publish(service, draft.id, { ops: [], account, "envelope-id": null });
}

serveMessage(":snapshots/create", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const account = signedInAccount(service, connection);
  const draft = isMergeTopic(fields["topic"])
    ? mergePair(service, account.id, copyIdOf(fields["topic"]), "author").main
    : draftFor(service.store, account.id, draftIdOf(fields["topic"]), "author").draft;
  const wanted = {
    accountId: account.id,
    description: optionalText(fields, "description", 2000),
    color: colorOf(fields),
  };
  const snapshot = service.store.transaction(() => {
    // One more change would block the merge that this snapshot is taken for.
    if (!isMergeTopic(fields["topic"])) leaveFirstSnapshot(service, draft, account.id);
    const taken = takeSnapshot(service, draft, wanted);
    if (fields["tracking-base?"] === true) trackFrom(service, draft, taken.id);
    logSnapshot(service, account.id, taken);
    return taken;
  });
  connection.send(":snapshots/added", {
    topic: fields["topic"],
    "snapshot-id": snapshot.id,
    "draft-id": draft.id,
    "snapshot-record": snapshot,
  });
});

serveMessage(":snapshots/save-change", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const account = signedInAccount(service, connection);
  const { draft } = draftFor(service.store, account.id, draftIdOf(fields["topic"]), "author");
  const changeId = wholeNumber(fields, "log-id");
  if (service.documents.between(draft.id, changeId - 1, changeId).length === 0) throw notFound();
  const snapshot = takeSnapshot(service, draft, { accountId: account.id, changeId });
  logSnapshot(service, account.id, snapshot);
  connection.send(":snapshots/change-saved", {
    "snapshot-id": snapshot.id,
    "draft-id": draft.id,
    "snapshot-record": snapshot,
  });
});

// The newest snapshot stands for the current version in a comparison, so readers may take one too.
serveAction(":snapshots/of-head", async (request, _, { draft }) => {
  const changeId = request.documents.head(draft.id)["change-id"];
  takeSnapshot(request, draft, { accountId: request.account.id, changeId });
  return { updates: await analysedUpdates(request, draft) };
});

/** The snapshot with those of the keys that were sent; nothing clears one. */
function withInfo(snapshot: Snapshot, fields: Fields, accountId: string): Snapshot {
  const description = optionalText(fields, "description", 2000).trim() || undefined;
  return {
    ...snapshot,
    ...namedBy(accountId, snapshot, description),
    // Only the dialog for a new one sends this. What it files may have been kept days ago.
    ...("track?" in fields && !isNamed(snapshot) && { "taken-at": new Date() }),
    ...("description" in fields && { description }),
    ...("revision-color" in fields && { "revision-color": colorOf(fields) }),
    ...("revision-id" in fields && {
      info: { ...snapshot.info, "revision-id": optionalId(fields, "revision-id") },
    }),
  };
}

serveAction(":snapshots/update-info", (request, params, { draft }) => {
  const fields = fieldsOf(params);
  const stored = snapshotIn(request, draft, requiredId(fields, "snapshot-id"));
  const snapshot = withInfo(stored, fields, request.account.id);
  const keepsBase = fields["keep-marks?"] === true && draft["tracking-base-id"];
  request.store.transaction(() => {
    request.store.put(":snapshots", snapshot.id, snapshot);
    if (fields["track?"] === true && !keepsBase) trackFrom(request, draft, snapshot.id);
  });
  const baseId = request.store.get(":drafts", draft.id)?.["tracking-base-id"] ?? null;
  return { updates: indexUpdates(request, draft), then: { "tracking-base-id": baseId } };
});

serveAction(":drafts/set-tracking-base", (request, params, { draft }) => {
  const fields = fieldsOf(params);
  const id = optionalId(fields, "snapshot-id");
  const all = snapshotsOf(request, draft.id);
  const forkPoint =
    fields["from-fork?"] === true ? (snapshotAtChange(all, draft["forked-from"]) ?? all.at(-1)) : undefined;
  const baseId = (id ? snapshotIn(request, draft, id) : forkPoint)?.id ?? null;
  trackFrom(request, draft, baseId);
  return { then: { "tracking-base-id": baseId } };
});
