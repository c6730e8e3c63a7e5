import { heavyJob, JobLimitError } from "@engines/jobs/heavy-job";
import { decode, dict, merge, put, values } from "@model/data";
import { imagePrintSize } from "@model/document/lines/image-size";
import type { Document, Paragraph } from "@model/document/paragraph";
import type { ReadFile, ScriptFields } from "@model/files/import/read-file";
import type { ReadParagraph } from "@model/files/markdown-reader";
import type { Account } from "@service/accounts/records";
import { addImportedThreads } from "@service/comments/add-comment";
import { keepRemoteImage, mayFetch } from "@service/drafts/remote-images";
import { inTurns } from "@service/in-turns";
import { fetchPublic } from "@service/outside/public-web";
import { tellFacts } from "@service/requests/facts";
import { hourlyLimit } from "@service/requests/limits";
import { type HttpRequest, serveRoute, type UploadedFile } from "@service/requests/registry";
import { type Fields, fieldsOf, optionalText, refused } from "@service/requests/request-checks";
import { createdAnswer, createScript, placeOfNewScript, textFieldsOf } from "@service/scripts/new-script";
import type { Service } from "@service/start";
import { keepImage } from "@service/storage/files";
import type convertJob from "./convert.job";
import { limitReasons } from "./limit-reasons";

const FETCH_MS = 30_000;
const FRAME = [320, 180] as const;

const runConversion = heavyJob<typeof convertJob>("service/imports/convert", {
  seconds: 60,
  megabytes: 1024,
});
const mayImport = hourlyLimit(300);

const notImported = (name: string, reason: string) => refused(`"${name}" could not be imported: ${reason}.`);

async function fileOf({ file, settings }: HttpRequest, fields: Fields): Promise<UploadedFile> {
  const address = optionalText(fields, "import-url", 2000);
  if (file) return { ...file, name: optionalText(fields, "filename", 500) || file.name };
  if (!URL.canParse(address)) throw refused("Choose a file to import.");
  const content = await fetchPublic(address, {
    mostBytes: settings.maxUploadBytes,
    signal: AbortSignal.timeout(FETCH_MS),
    exceptions: settings.reachablePrivateAddresses,
  }).catch(() => {
    throw notImported(address, "nothing could be fetched from this address");
  });
  const { pathname, hostname } = new URL(address);
  return { name: pathname.split("/").at(-1)?.replaceAll("%20", " ") || hostname, content };
}

/** A picture that can't be had leaves its address for another try, or else its description. */
async function withPictures(
  service: Service,
  accountId: string,
  document: Document,
  embedded: ReadFile["pictures"],
) {
  const deadline = Date.now() + FETCH_MS;
  const isWeb = (source: string) => /^https?:\/\//i.test(source);
  const keep = async (source: string) => {
    const data = /^data:[^,]*;base64,(.*)$/s.exec(source)?.[1];
    const content = data ? Buffer.from(data, "base64") : embedded?.get(source);
    if (content) return keepImage(service, accountId, { name: "", content: Buffer.from(content) });
    const isAllowed = isWeb(source) && Date.now() < deadline && mayFetch(accountId);
    return isAllowed ? keepRemoteImage(service, accountId, source, deadline) : undefined;
  };
  let { paragraphs } = document;
  const all: Iterable<ReadParagraph> = values(paragraphs);
  for (const { "__image-src": source, ...picture } of all) {
    if (typeof source !== "string") continue;
    const kept = await keep(source).catch(() => undefined);
    const pixels = kept?.size.every((side) => side > 0 && side <= 100_000) ? kept.size : FRAME;
    const sized = { ...picture, "dims-px": pixels, "dims-printed": imagePrintSize(pixels) };
    const lost: Paragraph = isWeb(source)
      ? { ...sized, "source-url": source }
      : { ...picture, kind: service.settings.flavour === "plumetta" ? ":general" : ":action" };
    paragraphs = put(paragraphs, picture.id, kept ? { ...sized, "image-id": kept.id } : lost);
  }
  return paragraphs === document.paragraphs ? document : { ...document, paragraphs };
}

const comparable = (title: string): string =>
  title
    .normalize("NFC")
    .toLowerCase()
    .replace(/[\s_]+/g, "");

/** The file's title and author win over what the dialog filled in by itself, and lose to what the writer typed. */
function chosenFields(fields: Fields, found: ScriptFields, offered: ScriptFields, account: Account) {
  const given = textFieldsOf(fields);
  const choose = (name: keyof ScriptFields, filledIn = "") => {
    const typed = given[name] ?? "";
    const isTyped = typed.trim() !== "" && comparable(typed) !== comparable(filledIn);
    return (isTyped ? typed : found[name] || typed).normalize("NFC").slice(0, 2000);
  };
  return {
    ...given,
    title: choose("title", offered.title) || offered.title,
    subtitle: choose("subtitle"),
    "written-by": choose("written-by", account.name),
  };
}

tellFacts(() => ({ "imports?": true }));

serveRoute("POST /import_scripts", async (request) => {
  const { account, settings } = request;
  if (!account) throw refused("Please sign in.");
  const fields = fieldsOf(request.params);
  placeOfNewScript(request, account.id, fields);
  if (!mayImport(account.id))
    throw refused("There have been many imports in the last hour. Please go on later.");
  const { name, content } = await fileOf(request, fields);
  const offered = { title: name.replace(/\.[^.]*$/, "").normalize("NFC") };
  const title = optionalText(fields, "title", 2000) || offered.title;
  const upload = {
    name,
    bytes: content,
    flavour: settings.flavour,
    accountId: account.id,
    title,
    notesTitle: optionalText(fields, "notes-title", 200),
  };
  const result = await runConversion(upload, account.id).catch((error: unknown) => {
    throw error instanceof JobLimitError ? notImported(name, limitReasons[error.limit]) : error;
  });
  if ("reason" in result) throw notImported(name, result.reason);
  let paragraphs: Document["paragraphs"] = dict();
  // Safe: the job has checked what it encoded.
  for await (const piece of inTurns(result.paragraphs))
    paragraphs = merge(paragraphs, decode(piece) as Document["paragraphs"]);
  const read = { ...(decode(result.document) as Document), paragraphs };
  const document = await withPictures(request, account.id, read, result.pictures);
  const pageTarget = fields["page-target"];
  const script = createScript(request, account.id, {
    document,
    stored: document === read ? Buffer.from(result.stored) : undefined,
    fields: {
      ...chosenFields(fields, result.fields ?? {}, offered, account),
      info: { ...result.info, ...(typeof pageTarget === "number" && { "page-target": pageTarget }) },
      // Asked again: the right may have gone while the file was read.
      ...placeOfNewScript(request, account.id, fields),
    },
  });
  const draft = request.store.get(":drafts", script["master-id"]);
  if (draft) await addImportedThreads(request, draft, account.id, result.threads);
  return createdAnswer(script);
});
