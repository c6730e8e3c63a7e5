import { isRecord } from "@model/data";
import { textAt } from "@model/document/citations/citations";
import { UnreadableFile } from "@model/files/import/read-file";
import type { Draft } from "@service/drafts/records";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { type Author, authorIn, tell } from "@service/notes/writing";
import { fetchPublicPage } from "@service/outside/public-web";
import { type SignedIn, serveAction, serveMessage } from "@service/requests/registry";
import {
  fieldsOf,
  notFound,
  optionalText,
  Refusal,
  refused,
  requiredId,
  requiredUuid,
} from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { attachmentOf, mirroredItem } from "@service/zotero/mirror";
import { importSource, type Outcome, type SourceImport } from "./import-source";
import { isPdf } from "./source-text";

const FETCH_MS = 30_000;

const authorOf = (request: SignedIn, draft: Draft): Author => authorIn(request, request.account.id, draft.id);

const withoutEnding = (name: string): string => name.replace(/\.pdf$/i, "").slice(0, 500);

type Failure = Extract<Outcome, { status: "failed" }>;

const explained = (name: string, { reason }: Failure) => `"${name}" could not be imported: ${reason}.`;

function importFile(author: Author, request: Omit<SourceImport, "type">) {
  const told = { "source-id": request.id };
  importSource(author, { ...request, type: ":file" }, (outcome) => {
    if (outcome.status === "imported") tell(author, ":sources/source-import-finished", told);
    if (outcome.status !== "failed") return;
    tell(author, ":sources/upload-failed", { ...told, reason: explained(request.name, outcome) });
  });
  tell(author, ":sources/import-started", told);
  return {};
}

serveAction(":sources/upload", (request, params, { draft }) => {
  const fields = fieldsOf(params);
  const author = authorOf(request, draft);
  const { file } = request;
  if (!file || !isPdf(file.content)) throw refused("Only a PDF can be imported as a source.");
  return importFile(author, {
    id: requiredUuid(fields, "source-id"),
    name: withoutEnding(optionalText(fields, "filename", 1000) || file.name),
    load: async () => ({ bytes: file.content }),
  });
});

serveAction(":sources/import-zotero-item", (request, params, { draft }) => {
  const fields = fieldsOf(params);
  const author = authorOf(request, draft);
  const item = mirroredItem(request, author.accountId, requiredId(fields, "zotero-key"));
  if (!item) throw notFound();
  const { csljson } = mirroredItem(request, author.accountId, item.data["parent-item"]) ?? item;
  const work = { ...(isRecord(csljson) && csljson), title: textAt(csljson, ":title") };
  return importFile(author, {
    id: requiredUuid(fields, "source-id"),
    name: withoutEnding(item.data.filename ?? item.data.title ?? item.key),
    // What is cited is the work, not the file that hangs on it.
    known: { work, "zotero-item": { ...item, csljson: work } },
    load: async () => ({ bytes: await attachmentOf(request, author.accountId, item.key) }),
  });
});

function webAddress(typed: string): URL {
  const address = /^[a-z][a-z\d+.-]*:(?!\d)/i.test(typed) ? typed : `https://${typed}`;
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password)
    throw refused("This is no web address.");
  return url;
}

async function fetchMaterial({ settings }: Service, url: URL) {
  const { content, ...about } = await fetchPublicPage(url.href, {
    mostBytes: settings.maxUploadBytes,
    signal: AbortSignal.timeout(FETCH_MS),
    exceptions: settings.reachablePrivateAddresses,
  }).catch(() => {
    throw new UnreadableFile("nothing could be fetched from this address");
  });
  return { bytes: content, ...about };
}

/** The accounts whose link is being imported. */
const importing = new Set<string>();

serveMessage(":ai.import-url/start", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const account = signedInAccount(service, connection);
  const told = { "source-id": requiredUuid(fields, "source-id") };
  if (importing.has(account.id)) return connection.send(":ai.import-url/running", told);
  try {
    const author = authorIn(service, account.id, draftIdOf(fields["topic"]));
    if (service.settings.featuresOff.includes(":import-url")) throw notFound();
    const url = webAddress(optionalText(fields, "url", 2000).trim());
    const name = url.href.replace(/^\w+:\/\/|\/$/g, "").slice(0, 500);
    const load = () => fetchMaterial(service, url);
    importSource(author, { id: told["source-id"], name, type: ":url", load }, (outcome) => {
      importing.delete(account.id);
      if (outcome.status === "failed")
        connection.send(":ai.import-url/failed", { ...told, reason: explained(name, outcome) });
      if (outcome.status === "imported" && outcome.lostPictures > 0)
        connection.send(":ai.import-url/images-failed", { "image-count": outcome.lostPictures });
      // Only windows that show the draft can open the note.
      if (outcome.status !== "failed") tell(author, ":ai.import-url/done", told);
    });
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return connection.send(":ai.import-url/failed", { ...told, refusal: error.body["error"] });
  }
  importing.add(account.id);
  connection.send(":ai.import-url/started", { ...told, "no-spinner?": true });
});
