import { gzipSync } from "node:zlib";
import { defineJob } from "@engines/jobs/define-job";
import { encode } from "@model/data";
import { type Document, orderParagraphs } from "@model/document/paragraph";
import { type ReadFile, UnreadableFile } from "@model/files/import/read-file";
import { isSoundInfo } from "@service/scripts/sound-info";
import { documentOf, type Importer, printedDocument, soundDocument } from "./imported-document";
import { extensionOf, readAnyFile, textOfBytes } from "./read-any-file";

type Upload = Importer & { readonly name: string; readonly bytes: Uint8Array };

type Conversion =
  | { readonly reason: string }
  | (Pick<ReadFile, "fields" | "info" | "pictures"> & {
      readonly document: string;
      /** The same in the form in which documents are kept. */
      readonly stored: Uint8Array;
    });

function encoded(document: Document) {
  const text = encode(document);
  return { document: text, stored: gzipSync(text) };
}

async function convert(upload: Upload): Promise<Conversion> {
  const { name, bytes, flavour } = upload;
  if (bytes.length === 0) throw new UnreadableFile("it is empty");
  if (extensionOf(name) === "edn")
    return encoded(soundDocument(printedDocument(textOfBytes(bytes), flavour)));
  const isDocument = flavour === "plumetta";
  const file = await readAnyFile(name, bytes, isDocument);
  const document = soundDocument(documentOf(file, upload));
  const title = isDocument ? orderParagraphs({ document })[0]?.content?.t : file.fields?.title;
  return {
    ...encoded(document),
    fields: { ...file.fields, title },
    info: !isDocument && isSoundInfo(file.info) ? file.info : {},
    pictures: file.pictures,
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
