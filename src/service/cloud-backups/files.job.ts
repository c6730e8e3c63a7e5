import { defineJob } from "@engines/jobs/define-job";
import type { BackupFormat } from "@model/cloud-backups/backups";
import { decode } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { documentMarkdownText } from "@model/files/draft-text";
import { fdxXml } from "@model/files/fdx/fdx-writer";
import type { PrintFacts } from "@model/print/templates";

export type BackupSource = { readonly document: Document; readonly script: PrintFacts["script"] };

type Order = {
  /** An encoded `BackupSource`. */
  readonly source: string;
  /** Where the pictures of the script are served. */
  readonly "image-folder": string;
  readonly formats: readonly BackupFormat[];
};

export default defineJob(({ source, formats, ...options }: Order): string[] => {
  // Safe: the service has encoded it for this job.
  const { document, script } = decode(source) as BackupSource;
  return formats.map((format) =>
    format === ":fdx" ? fdxXml(document, script) : `${documentMarkdownText({ document, ...options })}\n`,
  );
});
