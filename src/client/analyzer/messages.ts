import type { WorkerMessage } from "@client/core/channels/worker-channel";
import type { Dict, Keyword, ValueSet } from "@model/data";
import type { HoldsDraft } from "@model/document/analysis/analyse-document";
import type { CardAnalysis, Cards } from "@model/document/analysis/analyse-notes";
import type { AnalysisDelta } from "@model/document/analysis/analysis";
import type { DocInfo } from "@model/document/containers";
import type { EditorInfo } from "@model/document/lines/paragraph-lines";
import type { Document, OrderPath } from "@model/document/paragraph";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import type { DocumentDifference } from "@model/operations/applying/rebuild-document";
import type { DocumentOperation } from "@model/operations/types";
import type { ScheduleChanges } from "@model/schedule/derivation/derive";
import type { OffsetsByKey, TermOptions } from "@model/search/matching";

/** The analyzer's own copy of the open draft. */
export type DraftCopy = Pick<HoldsDraft, "draft"> & {
  readonly document: Document;
  readonly "doc-infos"?: Dict<OrderPath, DocInfo>;
  readonly "translation-id"?: string | null;
};

export type DraftLoad = DraftCopy & {
  /** Analyses at once; without it the draft waits for its first edit. */
  readonly "init?"?: boolean;
  /** The window has no pages yet: those at the beginning of a long draft are sent ahead. */
  readonly "first-pages?"?: boolean;
  /** The draft is the one from before: only what differs is reported. */
  readonly "no-clean?"?: boolean;
  /** The document is a comparison, in which edits leave marks. */
  readonly "diff-paragraphs?"?: boolean;
  readonly "temp-scene-numbers?"?: boolean;
  readonly "order-path"?: OrderPath;
  readonly "editor-info"?: EditorInfo;
};

/** What the analyzer can be told. Search and the schedule add theirs by merging into this interface. */
export interface Commands {
  /** Must reach the analyzer before any operation on that document. */
  ":analyzer/load-draft": DraftLoad;
  ":analyzer/init-order-path": { readonly "order-path": OrderPath; readonly "editor-info"?: EditorInfo };
  /** The writer's own operations, as they were applied. */
  ":analyzer/ops": readonly DocumentOperation[];
  ":analyzer/remote-ops": readonly DocumentOperation[];
  ":analyzer/re-run-paragraph": { readonly "paragraph-id": ParagraphId };
  ":analyzer/update-doc-infos": { readonly "doc-infos": Dict<OrderPath, DocInfo> };
  ":analyzer/merge-to-document-state": { readonly "temp-scene-numbers?"?: boolean };
  ":analyzer/bible": { readonly bible?: { readonly document?: Document | null } | null };
  /** The page has fetched the files of the code for schedules. */
  ":analyzer/load-schedule-code": null;
  ":analyzer.search/start": TermOptions & { readonly id: string };
  ":analyzer.search/cancel": undefined;
  ":analyzer.notes/refs": object;
  ":analyzer.cheat/calculate": { readonly target: number | string };
  /** Is answered with where the copy differs from this document. */
  ":analyzer.dev/compare": Document;
  ":analyzer.dev/crash": null;
}

/** An entry of the `analyzer` effect. */
export const analyzerCommand = <Topic extends keyof Commands>(
  topic: Topic,
  payload: Commands[Topic],
): WorkerMessage => [topic, payload];

/** What has changed in the analysis of one order. */
type OrderResult = {
  readonly "order-path": OrderPath;
  readonly changes: AnalysisDelta;
};

/** A link from an item of the board or from a note's text. */
export type BackReference = {
  /** The item or the note. */
  readonly "backref-id": ParagraphId;
  /** The item itself, or the note's paragraph that holds the link. */
  readonly "paragraph-id": ParagraphId;
  readonly kind: Keyword;
  readonly title?: RichText;
  readonly "pinned?"?: boolean;
  /** The item refers to the target as a whole, not by a link in its text. */
  readonly "not-inline?"?: boolean;
};

/** What is known of the board and the notes. A result holds each entry that has changed. */
export type NotesResult = {
  /** Null stands for a card of which nothing is left to say. */
  readonly cards?: Dict<ParagraphId, CardAnalysis | null>;
  readonly "card-parts"?: Cards["parts"];
  readonly "character-colors"?: Cards["character-colors"];
  /** The beats that no paragraph of the text stands for. */
  readonly "inbox-order"?: readonly ParagraphId[];
  /** By the id of what is linked to. */
  readonly "notes/refs"?: Dict<ParagraphId, ValueSet<BackReference>>;
  /** By note: the kinds of its paragraphs, and the prompts that they came from. */
  readonly "notes-kinds"?: Dict<ParagraphId, ValueSet<Keyword>>;
  readonly "notes-prompts"?: Dict<ParagraphId, ValueSet<unknown>>;
};

export type AnalyzerResult = NotesResult &
  Partial<OrderResult> & {
    /** Counts from 0 after a load. Each result builds on the one before; the first replaces all that was known. */
    readonly serial: number;
    /** The analysis that a load asked for. */
    readonly "init?"?: boolean;
  };

/** Changes of the format by their path in it, and the index of the last page with them. */
export type LayoutTweak = {
  readonly changes: Dict<readonly Keyword[], number>;
  /** The index of the last page as it prints, with these changes and before them. */
  readonly pages: number;
  readonly before: number;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** The hits of one batch of paragraphs. */
    ":analyzer.search/results": {
      readonly id: string;
      readonly results: readonly (readonly [ParagraphId, OffsetsByKey])[];
    };
    ":analyzer.search/done": { readonly id: string };
    /** The analyzer's first message: what its thread can do. */
    ":analyzer/setup": { readonly "offscreen-canvas?": boolean; readonly "font-face?": boolean };
    ":analyzer/result": AnalyzerResult;
    /** The analysis of the first paragraphs, to show until the first result replaces it. */
    ":analyzer/first-pages": AnalysisDelta;
    ":analyzer.dev/compared": { readonly difference: DocumentDifference | null };
    /** The lines of an edited paragraph, ahead of the analysis of its order. */
    ":analyzer/paragraph": {
      readonly "paragraph-id": ParagraphId;
      readonly "order-path": OrderPath;
      /** In the main order only. */
      readonly "word-count-change"?: number;
      readonly lines: readonly string[];
      readonly "edited-lines"?: readonly boolean[];
    };
    ":analyzer.cheat/result": LayoutTweak;
    /** Each builds on the one before; the first after a load replaces all that was known. */
    ":analyzer.schedule/result": ScheduleChanges & { readonly "init?": boolean };

    /** With `load-draft?` it hands the open draft to the analyzer; otherwise it adds one order, such as a note's. */
    ":analyzer/init-order-path": {
      readonly "load-draft?"?: boolean;
      /** What to analyse in place of the open document. */
      readonly document?: Document;
      readonly "no-clean?"?: boolean;
      readonly "order-path"?: OrderPath;
      readonly "editor-info"?: EditorInfo;
    };
    /** Hands the series bible of the state to the analyzer. */
    ":analyzer/bible": null;
  }
}
