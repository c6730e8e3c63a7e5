import { linkColor } from "@client/richtext/marks/mark-ranges";
import "@client/core/state/production-modes";
import type { Topic } from "@client/core/routes/topics";
import type { EnvInfo } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { lineHeightOf, type ViewFont, type ViewFormat } from "@client/core/views/view-format";
import type { EditDecorations } from "@client/richtext/editor/edit-decorations";
import type { EditedDraft } from "@features/drafts/queries";
import type { CommentedField } from "@model/comments/records";
import { getIn, type Keyword, lookup } from "@model/data";
import type { CollatedRevision, ParagraphAnalysis } from "@model/document/analysis/analysis";
import {
  type AnalysedPlaces,
  pageBreaks,
  pageRevisions,
  tempSceneNumbersOf,
} from "@model/document/analysis/analysis-readers";
import { type CaseLanguage, caseLanguage } from "@model/document/case-language";
import { type DocumentFormat, effectiveFormat, withLanguage } from "@model/document/document-format";
import { pageBreakLines } from "@model/document/lines/paginate-paragraph";
import { listNumbers } from "@model/document/list-numbers";
import type { Document, NumberRecord, Paragraph } from "@model/document/paragraph";
import { goesOnFromAbove } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { quoteLanguage, scriptLanguage } from "@model/document/script-language";
import type { ScriptLanguage } from "@model/document/script-words";

/** What the window notes about a paragraph beside the document. Features add their keys. */
export interface ParagraphEditInfo {
  readonly "image-drop-target?"?: boolean;
  readonly "file-drag?"?: boolean;
  readonly "extra-class"?: string | null;
  /** Of a picture that is on its way to the service. */
  readonly "preview-url"?: string | null;
}

/** How changes against the draft's base are coloured for this writer. */
export type ChangeMarkMode = ":by-writer" | ":by-revision" | ":by-blue" | ":by-type" | ":hide";

/** What every paragraph needs to draw itself. It stays the same value while somebody types. */
export type Surface = {
  readonly format: DocumentFormat;
  readonly layout: ViewFormat | undefined;
  /** In pixels. */
  readonly fontSize: number;
  readonly lineHeight: number;
  readonly isProportional: boolean;
  /** A document, not a screenplay. */
  readonly isDocument: boolean;
  readonly isNarrow: boolean;
  /** Page breaks are thin lines, without headers and footers. */
  readonly isCondensed: boolean;
  readonly isTouch: boolean;
  readonly isEditable: boolean;
  /** Typed quotes become those of this language. */
  readonly smartQuotes: ScriptLanguage | false;
  readonly capitalizes: boolean | CaseLanguage;
  /** Nothing while no changes are marked. */
  readonly changeMarks: ChangeMarkMode | undefined;
  readonly showsDeletions: boolean;
  /** Deleted text is a marker that shows it to the pointer. */
  readonly foldsDeletions: boolean;
};

declare module "@client/core/views/queries" {
  interface Queries {
    ":paragraph-raw": (id: ParagraphId) => Paragraph | undefined;
    /** While changes are marked: with its deleted text, and also when all of it is gone. */
    ":paragraph/with-deletions": (id: ParagraphId) => Paragraph | undefined;
    ":paragraph/edit-info": (id: ParagraphId) => ParagraphEditInfo | undefined;
    /** The commented stretches that show, each with "true", "hover" or "active". The comments answer it. */
    ":paragraph/comment-ms": (id: ParagraphId, field?: CommentedField) => EditDecorations["comments"];
    /** What the breakdown answers while it is open. */
    ":paragraph/named-elements": (id: ParagraphId, field: Field) => EditDecorations["named-elements"];
    /** Another value rebuilds the paragraph's editor. */
    ":paragraph/re-render-key": (id: ParagraphId) => string | number | undefined;
    /** The colours of links to these paragraphs: a link whose target is gone is grey. */
    ":paragraphs/link-colors": (ids: readonly ParagraphId[]) => readonly string[];
    ":document/language": () => CaseLanguage;
    ":document/script-language": () => ScriptLanguage;
    ":document/quote-language": () => ScriptLanguage;
    ":document/stored-format": () => Document["format"];
    ":document/custom-elements": () => Document["custom-elements"];
    /** The whole format of the open draft. */
    ":document/format": () => DocumentFormat;
    ":document/page-lock-level": () => number | undefined;
    ":document/loaded?": () => boolean;
    ":focus-mode?": () => boolean | undefined;
    /** How a comparison of snapshots is coloured. */
    ":page/comparison-marks": () => ChangeMarkMode | undefined;
    /** A merge shows its comparison, not its preview. */
    ":merge/view?": () => boolean;
    ":merge.preview/active?": () => boolean | undefined;
    ":page/surface": () => Surface;
    ":page/first-id": () => ParagraphId | undefined;
    /** A speech goes on with a sentence that a parenthetical has interrupted. */
    ":page/goes-on?": (id: ParagraphId) => boolean | undefined;
    ":page/analysed?": () => boolean;
    /** A translation stands beside the text. Without room for that it stands below each paragraph. */
    ":page/columns?": () => boolean;
    /** The numbers of all list items, until the analysis knows them. */
    ":page/unanalysed-lists": () => ReadonlyMap<ParagraphId, number> | undefined;
    /** The first item of a list has a whole line above it. */
    ":page/begins-list?": (id: ParagraphId, isAnalysed: boolean) => boolean;
    ":page/temp-scene-number": (id: ParagraphId) => NumberRecord | undefined;
    /** For each page the paragraph in which it begins. */
    ":page/starts": () => readonly ParagraphId[];
    /** In lines: the space that a page leaves before its end shrinks while somebody fills it. */
    ":page/break-heights": () => readonly number[];
    /** The paragraph that breaks onto the last page, or begins the only one. */
    ":page/last-page-start": () => ParagraphId | undefined;
    /** The revision that colours the page with this index. */
    ":page/revision": (page: number) => CollatedRevision | undefined;
    /** Of the revision that is being written. */
    ":revisions/current-color": () => string | null | undefined;
    ":revisions/current-label": () => string | null | undefined;
  }
}

pathQueries({
  ":paragraph-raw": (id) => [":document", ":paragraphs", id],
  ":paragraph/with-deletions": (id) => [":edit", ":diff", ":document", ":paragraphs", id],
  ":paragraph/edit-info": (id) => [":edit", ":paragraphs", id],
  ":paragraph/re-render-key": (id) => [":edit", ":paragraphs", id, ":re-render-key"],
  ":document/stored-format": [":document", ":format"],
  ":document/custom-elements": [":document", ":custom-elements"],
  ":document/page-lock-level": [":document", ":production", ":page-lock-level"],
  ":revisions/current-color": [":edit", ":revision-color"],
  ":revisions/current-label": [":edit", ":revision-label"],
  ":page/comparison-marks": [":edit", ":snapshots", ":marks-mode"],
  ":merge.preview/active?": [":edit", ":merge", ":preview", ":active?"],
  ":focus-mode?": [":edit", ":view", ":focus-mode?"],
  ":page/first-id": [":document", ":paragraph-order", 0],
});

query(":page/columns?", () => ({
  inputs: [question(":translation-mode/translation-id"), question(":page/layout")],
  derive: (id: string | null | undefined, layout: ViewFormat | undefined) =>
    Boolean(id && layout?.["holds-two?"]),
}));

query(":document/loaded?", () => ({
  inputs: [question(":page/first-id")],
  derive: (id: ParagraphId | undefined) => id !== undefined,
}));

query(":document/language", () => ({
  inputs: [question(":document")],
  derive: (document: Document | undefined) => caseLanguage({ document }),
}));

query(":document/script-language", () => ({
  inputs: [question(":document")],
  derive: (document: Document | undefined) => scriptLanguage({ document }),
}));

query(":document/quote-language", () => ({
  inputs: [question(":document")],
  derive: (document: Document | undefined) => quoteLanguage({ document }),
}));

query(":document/format", () => ({
  inputs: [
    question(":app"),
    question(":document/stored-format"),
    question(":document/custom-elements"),
    question(":document/language"),
  ],
  derive: (
    app: string,
    format: Document["format"],
    custom: Document["custom-elements"],
    language: CaseLanguage,
  ) => {
    // Safe: with flavour and language known, the format depends on these two keys of the document alone.
    const document = { format, "custom-elements": custom } as Document;
    return withLanguage(effectiveFormat({ "env-info": { app }, document }), language);
  },
}));

query(":merge/view?", () => ({
  inputs: [question(":topic"), question(":merge.preview/active?")],
  derive: (topic: Topic | undefined, isPreview: boolean | undefined) => topic?.[0] === ":merge" && !isPreview,
}));

const mergeMarks = (
  settings: unknown,
): Pick<Surface, "changeMarks" | "showsDeletions" | "foldsDeletions"> => ({
  changeMarks: getIn(settings, [":change-colouring"]) === ":by-author" ? ":by-writer" : ":by-type",
  showsDeletions: true,
  foldsDeletions: Boolean(getIn(settings, [":hover-deletes?"])),
});

query(":page/surface", () => ({
  inputs: [
    question(":document/format"),
    question(":page/layout"),
    question(":view/font"),
    question(":env-info"),
    question(":settings"),
    question(":write-access?"),
    question(":drafts/forking?"),
    question(":edited-draft"),
    question(":page/comparison-marks"),
    question(":production/mode-open?"),
    question(":merge/view?"),
    question(":document/quote-language"),
  ],
  derive: (
    format: DocumentFormat,
    layout: ViewFormat | undefined,
    font: ViewFont | undefined,
    info: EnvInfo | undefined,
    settings: object | undefined,
    mayWrite: boolean | null,
    isForking: boolean | undefined,
    draft: EditedDraft | undefined,
    comparisonMarks: ChangeMarkMode | undefined,
    isInProduction: boolean,
    isMerge: boolean,
    quotes: ScriptLanguage,
  ): Surface => {
    const isSet = (...path: readonly Keyword[]) => Boolean(getIn(settings, path));
    const isDocument = info?.app === "plumetta";
    const isNarrow = layout?.["narrow?"] ?? false;
    const isProportional = font?.["proportional?"] ?? isDocument;
    const fontSize = layout?.["font-size"] ?? 16;
    const isTouch = Boolean(info?.["finger-first?"]);
    const display = (key: Keyword) => getIn(settings, [":drafts", draft?.id ?? "", key]);
    // Safe: the menu of change marks writes one of the modes there.
    const mode = (display(":changemark-mode") as ChangeMarkMode | null | undefined) ?? ":by-writer";
    const isTracking = Boolean(draft?.["tracking-base-id"]);
    return {
      format,
      changeMarks: isTracking ? mode : comparisonMarks,
      showsDeletions: Boolean(isTracking && mode !== ":hide" && display(":live-deletes?")),
      foldsDeletions: !display(":inline-deletes?"),
      ...(isMerge && mergeMarks(getIn(settings, [":merge", draft?.id ?? ""]))),
      layout,
      // Browsers round odd sizes their own way, and measured lines would break a word later than the model's.
      fontSize: isProportional ? Math.round(fontSize * 4) / 4 : fontSize,
      lineHeight: layout ? lineHeightOf(layout, isDocument) : 16,
      isProportional,
      isDocument,
      isNarrow,
      isCondensed: isNarrow || isSet(":view", ":condensed?"),
      isTouch,
      isEditable: Boolean(mayWrite && !isForking && !isInProduction),
      smartQuotes: isDocument && isSet(":edit", ":smartquotes?") && quotes,
      capitalizes: !isTouch && !isSet(":edit", ":no-auto-capitalize?") && (format.language ?? true),
    };
  },
  "check-equals?": true,
}));

query(":page/goes-on?", (id) => ({
  inputs: [question(":document")],
  derive: (document: Document | undefined) => document && goesOnFromAbove({ document }, id),
}));

query(":page/analysed?", () => ({
  inputs: [question(":analysis/pages")],
  derive: (pages: number | undefined) => pages !== undefined,
}));

// The text is shown before its first analysis, and would jump with it.
query(":page/unanalysed-lists", () => ({
  inputs: [question(":document")],
  derive: (document: Document | undefined) => document && listNumbers(document),
}));

// The document changes with every letter, which would wake all paragraphs.
query(":page/begins-list?", (id, isAnalysed) => ({
  inputs: [question(":analysis/paragraph", id), ...(isAnalysed ? [] : [question(":page/unanalysed-lists")])],
  derive: (record: ParagraphAnalysis | undefined, numbers?: ReadonlyMap<ParagraphId, number>) =>
    (record ? record["list-order"] : numbers?.get(id)) === 1,
}));

query(":paragraphs/link-colors", (ids) => ({
  inputs: ids.map((id) => question(":paragraph-raw", id)),
  derive: (...linked: readonly (Paragraph | undefined)[]) => linked.map(linkColor),
  "check-equals?": true,
}));

query(":page/temp-scene-number", (id) => ({
  inputs: [question(":analysis/places")],
  derive: (analysis: AnalysedPlaces | undefined) =>
    analysis ? lookup(tempSceneNumbersOf(analysis), id) : undefined,
  "check-equals?": true,
}));

query(":page/starts", () => ({
  inputs: [question(":analysis/places")],
  derive: (analysis: AnalysedPlaces | undefined) => (analysis ? pageBreaks(analysis) : []),
  "check-equals?": true,
}));

query(":page/break-heights", () => ({
  inputs: [question(":analysis/places"), question(":page/surface")],
  derive: (analysis: AnalysedPlaces | undefined, { isCondensed }: Surface) =>
    (analysis ? pageBreaks(analysis) : [])
      .flatMap((id) => lookup(analysis?.paragraphs, id)?.["page-entries"] ?? [])
      .map((entry) => pageBreakLines(entry, isCondensed)),
  "check-equals?": true,
}));

query(":page/last-page-start", () => ({
  inputs: [question(":page/starts")],
  derive: (starts: readonly ParagraphId[]) => starts.at(-1),
}));

query(":page/revision", (page) => ({
  inputs: [question(":analysis/places")],
  derive: (analysis: AnalysedPlaces | undefined) =>
    analysis ? pageRevisions(analysis).get(page) : undefined,
  "check-equals?": true,
}));
