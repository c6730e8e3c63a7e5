// Preparing a distribution, reading about it, and fetching its files.
import { dict, getIn, isKeyword, isRecord, type Path } from "@model/data";
import { type ExportForm, exportDefaults, markingRequest } from "@model/files/export-form";
import { changelogBetween, type Distribution } from "@model/production/distribution";
import type { Text } from "@model/texts/texts";
import { sheetFor, sheetMessage } from "@service/accounts/sheet-page";
import type { Draft } from "@service/drafts/records";
import { snapshotsOf, takeSnapshot } from "@service/drafts/snapshots";
import { type BuiltFile, buildExport, buildSides } from "@service/exports/build-export";
import { checkedRequest } from "@service/exports/checked-request";
import { fileAnswer } from "@service/exports/kept-exports";
import { sceneReferences } from "@service/exports/routes";
import {
  type ActionReply,
  type HttpRequest,
  type SignedIn,
  serveAction,
  serveQuery,
  serveRoute,
  serveSubject,
} from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalText,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { draftFor, scriptRole } from "@service/sharing/access";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { hashToken, loadKey, signedIds } from "@service/storage/secrets";
import { beingSent, keepPdf, pdfPath, removePdf, type StoredDistribution } from "./distribution-records";

type Entry = readonly [Path, unknown];

declare module "@service/requests/registry" {
  interface Subjects {
    /** A script with its main draft, for who has a right to both. */
    ":whole-script": { readonly script: Script; readonly draft: Draft };
  }
}

/** Who shares only a branch copy doesn't see what was sent of the script. */
export function wholeScript({ store, account }: SignedIn, scriptId: string | undefined) {
  const script = store.get(":scripts", scriptId);
  if (!script || !scriptRole(store, account.id, script)) throw notFound();
  return draftFor(store, account.id, script["master-id"], "readonly");
}

serveSubject(":whole-script", (request, fields) => wholeScript(request, requiredId(fields, "script-id")));

const newestFirst = ({ store }: Service, scriptId: string) =>
  store
    .find(":distros", "script-id", scriptId)
    .toSorted((a, b) => Number(b["sent-at"] ?? b["inserted-at"]) - Number(a["sent-at"] ?? a["inserted-at"]));

/**
 * What the readers of the next one know: the newest that reached somebody who had got an earlier one, so that a copy for
 * a newcomer hides no change from the others. What somebody sends to themselves is a trial.
 */
function lastKnown(request: SignedIn, scriptId: string): StoredDistribution | undefined {
  const { store } = request;
  const readersOf = ({ id, "sender-id": senderId }: StoredDistribution) => {
    const own = store.get(":accounts", senderId)?.email;
    return store.find(":distro-links", "distro-id", id).flatMap(({ email }) => (email === own ? [] : email));
  };
  const sent = newestFirst(request, scriptId)
    .filter((each) => each["sent-at"] && each["snapshot-id"])
    .map((each) => [each, readersOf(each)] as const)
    .filter(([, readers]) => readers.length > 0);
  return sent.find(([, readers], k) => {
    const earlier = new Set(sent.slice(k + 1).flatMap(([, before]) => before));
    return earlier.size === 0 || readers.some((email) => earlier.has(email));
  })?.[0];
}

/** Every change of the draft counts, also one that no page shows. A schedule's papers have no snapshot, only their time. */
function isOutdated({ store }: Service, distribution: StoredDistribution): boolean {
  if (distribution["sent-at"]) return false;
  const snapshot = store.get(":snapshots", distribution["snapshot-id"]);
  const script = store.get(":scripts", distribution["script-id"]);
  const last = store.changes.last(snapshot?.["draft-id"] ?? script?.["master-id"] ?? "");
  if (!last) return false;
  return snapshot
    ? last["change-id"] > snapshot["change-id"]
    : last["inserted-at"] > distribution["inserted-at"];
}

/** A PDF opens in a browser that may know no login, or another one, so its address names the reader. */
const readerTokens = ({ settings }: Service) => signedIds(loadKey(settings.dataDir), "distro-reader");

function infoEntries(request: SignedIn, distributions: readonly StoredDistribution[]): readonly Entry[] {
  const token = readerTokens(request).sign(request.account.id);
  return distributions.map((each) => [
    [":distros/info", each.id],
    { ...each, "reader-token": token, ...(isOutdated(request, each) && { "outdated?": true }) },
  ]);
}

export function listEntries(request: SignedIn, scriptId: string): readonly Entry[] {
  const all = newestFirst(request, scriptId);
  return [
    [[":distros/for-script", scriptId], { "distro-ids": all.map(({ id }) => id) }],
    ...infoEntries(request, all),
  ];
}

function distributionFor(request: SignedIn, id: unknown): StoredDistribution {
  const distribution = request.store.get(":distros", String(id));
  wholeScript(request, distribution?.["script-id"]);
  return distribution!;
}

serveQuery(":distros/for-script", (request, id) =>
  dict(listEntries(request, wholeScript(request, String(id)).script.id)),
);

serveQuery(":distros/info", (request, id) => dict(infoEntries(request, [distributionFor(request, id)])));

serveQuery(":distros/links", (request, id) => {
  const distribution = distributionFor(request, id);
  const links = request.store
    .find(":distro-links", "distro-id", distribution.id)
    .map((link) => ({
      id: `${link["file-id"]} ${link.email}`,
      email: link.email,
      "downloaded-at": link["downloaded-at"],
      "missed?": link["waiting?"] && !beingSent.has(distribution.id),
    }))
    .sort((a, b) => a.email.localeCompare(b.email) || a.id.localeCompare(b.id));
  return dict([[[":distros/links", distribution.id], { links }]]);
});

/** The newest pages take the place of those that the account has prepared for the same and hasn't sent. */
function prepared(
  request: SignedIn,
  scriptId: string,
  fields: Pick<StoredDistribution, "info" | "changelog" | "snapshot-id">,
): ActionReply {
  const { store, account } = request;
  const earlier = newestFirst(request, scriptId).find(
    ({ "sent-at": sentAt, "sender-id": senderId, info }) =>
      !sentAt && senderId === account.id && info.kind === fields.info.kind && info.date === fields.info.date,
  );
  const id = earlier?.id ?? newId();
  store.transaction(() => {
    for (const fileId of Object.values(earlier?.info.preview ?? {})) removePdf(request, fileId);
    store.put(":distros", id, {
      ...fields,
      id,
      "script-id": scriptId,
      "sender-id": account.id,
      "inserted-at": new Date(),
    });
  });
  return { updates: dict(listEntries(request, scriptId)), then: { "distro-id": id } };
}

/** The sender's language, and their clock, which says what day it is. */
const sendersOwn = ({ "utc-offset": offset, locale, words }: Fields) => ({
  "utc-offset": offset,
  locale,
  words,
});

/** The script's own, for the whole script as a PDF. */
function exportSettings(script: Script, fields: Fields) {
  const stored = getIn(script.info, [":distro", ":export-settings"]);
  const form: ExportForm = { ...exportDefaults, ...(isRecord(stored) && stored) };
  return checkedRequest({
    ...form,
    // The recipients have no screen, so that choice gives the usual marks.
    ...markingRequest(form, { colors: ":by-author", "stars?": true }),
    format: ":pdf",
    "tracking-base-id": null,
    "outline?": false,
    ...sendersOwn(fields),
  });
}

serveAction(":production.distro/prepare", async (request, params, { script, draft }) => {
  const { store, documents, account } = request;
  const snapshot = takeSnapshot(request, draft, { accountId: account.id });
  const { document } = documents.head(draft.id);
  const base = store.get(":snapshots", lastKnown(request, script.id)?.["snapshot-id"]);
  const before =
    base && base.id !== snapshot.id
      ? await documents.atInTurns(draft.id, base["change-id"], account.id)
      : undefined;
  const version = { "draft-id": draft.id, "snapshot-id": snapshot.id };
  const settings = exportSettings(script, fieldsOf(params));
  const keep = ({ title, bytes }: BuiltFile, suffix = "") =>
    keepPdf(request, script.id, title + suffix, bytes);
  const buildSince = (baseId?: string) =>
    buildExport(request, account.id, { ...version, "base-id": baseId }, settings);
  const isRevisedOnly = settings["export-area"] === "revisions";
  // Pages stay revised while they are marked: the last ones may have been sent to somebody else, as a trial.
  const revisedSince = snapshotsOf(request, draft.id).findLast(
    ({ id }) => id === base?.id || id === draft["tracking-base-id"],
  );
  const plain = await buildSince(isRevisedOnly ? revisedSince?.id : undefined);
  const changed = before && !isRevisedOnly && (await buildSince(base?.id));
  const preview = {
    "export-id": await keep(plain),
    ...(changed && { diffed: await keep(changed, " with Changes") }),
  };
  return prepared(request, script.id, {
    "snapshot-id": snapshot.id,
    info: { preview, "with-changes": Boolean(before) },
    ...(before && { changelog: changelogBetween(before, document) }),
  });
});

async function preparedReport(
  request: SignedIn,
  script: Script,
  fields: Fields,
  pdfOf: () => Promise<Uint8Array>,
): Promise<ActionReply> {
  const { kind, date } = fields;
  const fileId = await keepPdf(
    request,
    script.id,
    optionalText(fields, "filename", 300) || script.title,
    await pdfOf(),
  );
  const info: Distribution["info"] = {
    kind: isKeyword(kind) && kind.length < 40 ? kind : ":call-sheet",
    ...(typeof date === "string" && /^\d{4}-\d\d-\d\d$/.test(date) && { date }),
    preview: { "export-id": fileId },
  };
  return prepared(request, script.id, { info });
}

serveAction(":production.distro/prepare-call-sheet", (request, params, { script }) =>
  preparedReport(request, script, fieldsOf(params), async () => {
    const content = request.file?.content;
    if (content?.toString("latin1", 0, 5) !== "%PDF-") throw refused("Only a PDF can be distributed.");
    return content;
  }),
);

serveAction(":production.distro/prepare-sides", (request, params, { script }) => {
  const fields = fieldsOf(params);
  return preparedReport(request, script, { ...fields, kind: ":sides" }, async () => {
    const sides = await buildSides(
      request,
      request.account.id,
      sceneReferences(fields),
      checkedRequest({ format: ":pdf", ...sendersOwn(fields) }),
    );
    return sides.bytes;
  });
});

/** A recipient brings a token and no login; a reader of the script names the file. */
function fileAskedFor(request: HttpRequest) {
  const { store, visitor, named, query } = request;
  const asked = named["id"] ?? "";
  const link = store.get(":distro-links", hashToken(asked));
  const file = store.get(":distro-files", link?.["file-id"] ?? asked);
  const script = store.get(":scripts", file?.["script-id"]);
  if (!file || !script || script["deleted-at"]) return undefined;
  const readerId = readerTokens(request).read(query.get("reader")) ?? visitor?.id;
  return link || (readerId && scriptRole(store, readerId, script)) ? { file, link } : undefined;
}

const unknownLink = (text: Text): string =>
  sheetMessage(
    text("distro/unknown-link", "This link doesn't work"),
    text(
      "distro/unknown-link-info",
      "It may be incomplete, or the document was deleted. Please ask the sender for a new one.",
    ),
  );

serveRoute(
  "GET /distro/:id",
  async (request) => {
    const { file, link } = fileAskedFor(request) ?? {};
    if (!file) return { status: 404, page: await sheetFor(request, request.visitor, unknownLink) };
    // A program that checks the mail has got it, but nobody has read it.
    const isOpened = link && !link["downloaded-at"] && Boolean(request.languages);
    if (isOpened || link?.["waiting?"])
      request.store.put(":distro-links", link.id, {
        ...link,
        "waiting?": false,
        ...(isOpened && { "downloaded-at": new Date() }),
      });
    return fileAnswer(pdfPath(request, file), file.filename);
  },
  { "any-session?": true },
);
