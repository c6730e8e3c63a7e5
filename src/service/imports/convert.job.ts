/*
 * Turns an uploaded file into a document in a job, with the heavy encoding done there too. A file
 * is read by its kind, made sound, parted from its comment threads, and encoded twice: in pieces
 * for the service to read and whole for storage. Failures don't leave the job as errors but come
 * back as a reason in words.
 */
import { gzipSync } from "node:zlib";
import { defineJob } from "@engines/jobs/define-job";
import type { ImportedThread } from "@model/comments/records";
import { dict, dictById, encode, values } from "@model/data";
import { type Document, orderParagraphs } from "@model/document/paragraph";
import { extensionOf } from "@model/files/import/file-names";
import { type ReadComment, type ReadFile, UnreadableFile } from "@model/files/import/read-file";
import { wordsOf } from "@model/outline/namesakes";
import { isSoundInfo } from "@service/scripts/sound-info";
import { documentOf, type Importer, printedDocument, soundDocument } from "./imported-document";
import { takeThreads } from "./imported-threads";
import { readAnyFile, textOfBytes } from "./read-any-file";

type Upload = Importer & { readonly name: string; readonly bytes: Uint8Array };

/**
 * Whoever gets this tells the two cases apart by whether there is a reason.
 */
type Conversion =
  | { readonly reason: string }
  | (Pick<ReadFile, "fields" | "info" | "pictures"> & {
      /** Encoded, without its paragraphs. */
      readonly document: string;
      readonly threads: readonly ImportedThread[];
      /**
       * This and the two below are missing for a printed document, which comes back before they
       * are set.
       */
      readonly "has-cuts?"?: boolean;
      readonly "words-only?"?: boolean;
      readonly "has-tables?"?: boolean;
      /** Encoded dictionaries of a few each, so that the service can read them in steps. */
      readonly paragraphs: readonly string[];
      /** The whole in the form in which documents are kept. */
      readonly stored: Uint8Array;
    });

const PARAGRAPHS_IN_PIECE = 500;

/**
 * The threads are taken out first, since that also gives the document that has to be encoded. With
 * 1,200 paragraphs there are three pieces, of 500, 500 and 200.
 */
function encoded(given: Document, comments: readonly ReadComment[] = []) {
  const { document, threads } = takeThreads(given, comments);
  const all = [...values(document.paragraphs)];
  const paragraphs: string[] = [];
  for (let at = 0; at < all.length; at += PARAGRAPHS_IN_PIECE)
    paragraphs.push(encode(dictById(all.slice(at, at + PARAGRAPHS_IN_PIECE))));
  // The paragraphs are emptied here because they travel in the pieces, while the stored form has
  // them all.
  return {
    document: encode({ ...document, paragraphs: dict() }),
    threads,
    paragraphs,
    stored: gzipSync(encode(document)),
  };
}

async function convert(upload: Upload): Promise<Conversion> {
  const { name, bytes, flavour } = upload;
  // The message of an UnreadableFile reaches the caller as the reason, so it is worded to follow a
  // sentence about the file.
  if (bytes.length === 0) throw new UnreadableFile("it is empty");
  // This kind holds a whole document already, so there are no fields, pictures or comments to pick
  // up.
  if (extensionOf(name) === "edn")
    return encoded(soundDocument(printedDocument(textOfBytes(bytes), flavour)));
  const isDocument = flavour === "plumetta";
  const file = await readAnyFile(name, bytes, isDocument);
  const document = soundDocument(documentOf(file, upload));
  // A document is named after the words of its first paragraph, a script after the title that was
  // read. It replaces the one in the fields, as it is set after they are spread.
  const title = isDocument ? wordsOf(orderParagraphs({ document })[0]) : file.fields?.title;
  // The info is kept only for a script and only if it is sound; otherwise it is empty, and the
  // import goes on without it.
  return {
    ...encoded(document, file.comments),
    fields: { ...file.fields, title },
    info: !isDocument && isSoundInfo(file.info) ? file.info : {},
    pictures: file.pictures,
    "has-cuts?": Boolean(file.cuts?.length),
    "words-only?": Boolean(file["words-only?"]),
    "has-tables?": Boolean(file["has-tables?"]),
  };
}

// Whatever a library throws at a file from outside is that file's fault.
export default defineJob((upload: Upload) =>
  convert(upload).catch(
    (error: unknown): Conversion => ({
      reason: error instanceof UnreadableFile ? error.message : "it is damaged or cut off",
    }),
  ),
);
