// What a window hands to the desktop host for a PDF of its own making.
import type { DiffInfo } from "@model/diff/diff-info";
import type { Document } from "@model/document/paragraph";
import type { ExportRequest } from "@model/files/export-form";
import type { ScriptToPrint } from "./print-script";

export type LocalPdfRequest = {
  readonly "export-params": ExportRequest;
  readonly draft?: ScriptToPrint["draft"] | null;
  readonly "export-context": {
    readonly "doc-info": { readonly document: Document };
    /** What the document was before the changes that are marked. */
    readonly base?: Document | null;
    readonly "diff-info"?: Partial<DiffInfo> | null;
    readonly script: ScriptToPrint["script"];
    readonly "revision-name": ScriptToPrint["revision-name"];
    /** The snapshot that is printed, if it is one. */
    readonly revision?: ScriptToPrint["revision"] | null;
  };
};
