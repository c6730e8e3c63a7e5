import { defineJob } from "@engines/jobs/define-job";
import { scriptPdf } from "@engines/pdf/script-pdf";
import { decode } from "@model/data";
import { type ExportRequest, exportDefaults } from "@model/files/export-form";
import type { LocalPdfRequest } from "@model/print/local-request";
import { NoPagesError } from "@model/print/sheets";
import { flavourId } from "@model/product/build";

type PdfOrder = {
  /** An encoded `LocalPdfRequest`. */
  readonly request: string;
  /** Pictures are fetched from there. */
  readonly service: string;
};

const PICTURE_MS = 5000;

/** Once the service can't be reached, nobody waits for the other pictures. */
function pictureLoader(service: string) {
  let isReachable = true;
  return async (id: string): Promise<Uint8Array | undefined> => {
    if (!isReachable) return undefined;
    try {
      const address = `${service}/scripts/any/${encodeURIComponent(id)}`;
      const response = await fetch(address, { signal: AbortSignal.timeout(PICTURE_MS) });
      return response.ok ? new Uint8Array(await response.arrayBuffer()) : undefined;
    } catch {
      isReachable = false;
      return undefined;
    }
  };
}

const withoutNothing = (request: ExportRequest): ExportRequest =>
  Object.fromEntries(Object.entries(request).filter(([, value]) => value !== null));

function build({ request, service }: PdfOrder) {
  // Safe: a window of this version has written it. A broken document fails below, and this thread serves it alone.
  const order = decode(request) as LocalPdfRequest;
  const { "export-params": params, draft, "export-context": context } = order;
  const { "doc-info": info, base, revision, script, "diff-info": changes } = context;
  const settings = {
    ...exportDefaults,
    ...withoutNothing(params),
    "comments?": false,
    ...(!revision && { "hide-del?": true }),
  };
  const source = {
    app: flavourId,
    now: new Date(),
    script,
    "revision-name": context["revision-name"],
    settings,
    document: info.document,
    "diff-info": changes,
    ...(draft && { draft }),
    ...(base && { base }),
    ...(revision && { revision }),
  };
  return scriptPdf(source, pictureLoader(service));
}

export default defineJob(async (order: PdfOrder) => {
  try {
    return await build(order);
  } catch (error) {
    if (error instanceof NoPagesError) return { refusal: error.message };
    throw error;
  }
});
