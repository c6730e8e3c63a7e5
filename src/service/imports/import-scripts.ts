import { heavyJob, JobLimitError } from "@engines/jobs/heavy-job";
import { decode, dict, lookup, merge, put, values } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { comparableTitle, type ReadFile, type ScriptFields } from "@model/files/import/read-file";
import { removeScript } from "@service/accounts/closing/removals";
import type { Account } from "@service/accounts/records";
import { addImportedThreads } from "@service/comments/add-comment";
import { inTurns } from "@service/in-turns";
import { fetchPublic } from "@service/outside/public-web";
import { tellFacts } from "@service/requests/facts";
import { hourlyLimit } from "@service/requests/limits";
import { type HttpRequest, serveRoute, type UploadedFile } from "@service/requests/registry";
import { type Fields, fieldsOf, optionalText, Refusal, refused } from "@service/requests/request-checks";
import { createdAnswer, createScript, placeOfNewScript, textFieldsOf } from "@service/scripts/new-script";
import type { Script } from "@service/scripts/records";
import type { Service } from "@service/start";
import { removeFile } from "@service/storage/files";
import type convertJob from "./convert.job";
import { isUnkept, withKeptPicture } from "./kept-pictures";
import { limitReasons } from "./limit-reasons";

const FETCH_MS = 30_000;

const runConversion = heavyJob<typeof convertJob>("service/imports/convert", {
  seconds: 60,
  megabytes: 1024,
});
const mayImport = hourlyLimit(300);

/** A window in another language makes the sentence anew. */
function notImported(name: string, reason: string): Refusal {
  const sentence = `"${name}" could not be imported: ${reason}.`;
  return new Refusal(422, {
    "backend.mutations/error": sentence,
    error: sentence,
    "not-read": [name, reason],
  });
}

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

async function withPictures(
  service: Service,
  accountId: string,
  document: Document,
  embedded: ReadFile["pictures"],
) {
  const deadline = Date.now() + FETCH_MS;
  let { paragraphs } = document;
  for (const picture of values(paragraphs))
    if (isUnkept(picture))
      paragraphs = put(
        paragraphs,
        picture.id,
        await withKeptPicture(service, accountId, picture, deadline, embedded),
      );
  return paragraphs === document.paragraphs ? document : { ...document, paragraphs };
}

/** The file's title and author win over what the dialog filled in by itself, and lose to what the writer typed. */
function chosenFields(fields: Fields, found: ScriptFields, offered: ScriptFields, account: Account) {
  const given = textFieldsOf(fields);
  const choose = (name: keyof ScriptFields, filledIn = "") => {
    const typed = given[name] ?? "";
    const isTyped = typed.trim() !== "" && comparableTitle(typed) !== comparableTitle(filledIn);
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
    cutsTitle: optionalText(fields, "cuts-title", 200),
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
  let script: Script | undefined;
  try {
    script = createScript(request, account.id, {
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
    return createdAnswer(script, {
      "has-cuts?": Boolean(result["has-cuts?"]),
      "words-only?": Boolean(result["words-only?"]),
      "has-tables?": Boolean(result["has-tables?"]),
    });
  } catch (error) {
    // Whoever reads that it failed imports the file again, and needs the room for that.
    if (script) removeScript(request, script.id);
    for (const { id } of [...values(read.paragraphs)].filter(isUnkept))
      await removeFile(request, lookup(document.paragraphs, id)?.["image-id"]);
    throw error;
  }
});
