import type { ParagraphId } from "@model/document/rich-text";

/** The passage that a note was made from. */
export type NoteOrigin = { readonly "note-id": ParagraphId; readonly "paragraph-id": ParagraphId };

/** In the `info` of a first draft. */
export type FirstDraftInfo = {
  readonly status?: ":loading" | ":error" | ":done";
  readonly "accepted-at"?: Date | null;
  /** While it loads: there is a draft already, which stays good if the changes to it fail. */
  readonly "changing?"?: boolean;
};

export type PromptKey =
  ":first-draft" | ":brain-dump" | ":summarize" | ":key-findings" | ":quotes" | ":highlights";

export type ReferenceKind = ":zotero" | ":webpage";

declare module "@model/product/service-facts" {
  interface ServiceFacts {
    /** Writers can approve the access to their library on Zotero's own page. */
    readonly "zotero-approval?"?: boolean;
  }
}

/** An item of a writer's Zotero library. */
export type ZoteroItem = {
  readonly key: string;
  readonly version: number;
  readonly data: {
    readonly title?: string;
    readonly contentType?: string;
    readonly filename?: string;
    readonly "parent-item"?: string;
  };
  readonly csljson?: unknown;
};

export type ZoteroCollection = { readonly key: string; readonly name: string; readonly "item-count": number };

export type ZoteroConnection = {
  /** Another one after each setup, so that a window knows when what it holds is of another library. */
  readonly id: string;
  readonly status: "syncing" | "synced" | "revoked";
  /** Counts the changes of the service's mirror. */
  readonly "last-version": number;
  readonly "last-fetched-at"?: Date;
};

/** The answer to one run of the sync. */
export type ZoteroBatch = {
  readonly connection: ZoteroConnection | null;
  readonly items: readonly ZoteroItem[];
  readonly "deleted-keys": readonly string[];
  readonly collections: readonly ZoteroCollection[];
  /** Where the next run goes on. */
  readonly version: number;
  readonly "more?": boolean;
};

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** Of a first draft: the note that it was written for. */
    readonly "parent-note-id"?: ParagraphId | null;
    readonly origin?: NoteOrigin | null;
    readonly "ai-answer?"?: boolean;
    /** In a first draft: the paragraphs of its note that this one rests on. */
    readonly "fact-ids"?: readonly ParagraphId[];
    /** In a source: the page of the imported file. */
    readonly page?: number;
    readonly "reference/kind"?: ReferenceKind | null;
    /** Of a footnote: the works that it cites. */
    readonly "reference-ids"?: readonly string[] | null;
    readonly "reference-id"?: string;
    readonly "locator-kind"?: ":page";
  }
}
