import type { Events } from "@client/core/loop/events";
import { dict, lookup, putAll } from "@model/data";
import {
  type AnalysisOptions,
  analyseDocument,
  type HoldsDraft,
  isMainOrder,
  measureLike,
} from "@model/document/analysis/analyse-document";
import type { Analysis, AnalysisDelta } from "@model/document/analysis/analysis";
import { mergeAnalysis } from "@model/document/analysis/merge-analysis";
import type { EditorInfo } from "@model/document/lines/paragraph-lines";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

type Counts = { readonly lines: number; readonly words: number };

/** The analysis of one order as the client has been told it. */
export class OrderAnalysis {
  analysis: Analysis | undefined;
  /** Paragraphs whose lines were sent ahead of the next run. */
  private readonly sentAhead = new Map<ParagraphId, Counts>();

  constructor(
    readonly path: OrderPath,
    public editorInfo: EditorInfo | undefined,
  ) {}

  holds(id: ParagraphId): boolean {
    return lookup(this.analysis?.lines, id) !== undefined;
  }

  /** What has changed since the last run; nothing when the client knows it all. */
  run(copy: HoldsDraft, options: AnalysisOptions): AnalysisDelta | undefined {
    const isFirst = !this.analysis;
    const changes = analyseDocument(copy, {
      ...options,
      "order-path": this.path,
      "cached-result": this.analysis,
    });
    const analysis = mergeAnalysis(this.analysis, changes);
    this.analysis = analysis;
    if (this.sentAhead.size === 0) return isFirst || Object.keys(changes).length > 0 ? changes : undefined;

    // What was sent ahead stands in the client now, also where this run found nothing new.
    const lines = Array.from(
      this.sentAhead.keys(),
      (id) => [id, lookup(analysis.lines, id) ?? null] as const,
    );
    this.sentAhead.clear();
    return { ...changes, lines: putAll(changes.lines ?? dict(), lines) };
  }

  /** The lines of an edited paragraph, and whether they may move the page breaks. */
  measure(
    paragraph: Paragraph,
    { countsWords }: { readonly countsWords: boolean },
  ): { readonly message: Events[":analyzer/paragraph"]; readonly movesBreaks: boolean } | undefined {
    const { id } = paragraph;
    const measured = this.analysis && measureLike(this.analysis, paragraph);
    if (!measured) return undefined;
    const record = lookup(this.analysis?.paragraphs, id);
    const before = this.sentAhead.get(id) ?? {
      lines: lookup(this.analysis?.lines, id)?.length,
      words: record?.["word-count"],
    };
    const { lines, words, editedLines } = measured;
    this.sentAhead.set(id, { lines: lines.length, words });
    const isCounted = countsWords && isMainOrder(this.path);
    return {
      message: {
        "paragraph-id": id,
        "order-path": this.path,
        "word-count-change": isCounted && before.words !== undefined ? words - before.words : undefined,
        lines,
        "edited-lines": editedLines,
      },
      // A break inside the paragraph is an offset into its text, which every letter before it shifts.
      movesBreaks: lines.length !== before.lines || Boolean(record?.["page-entries"]?.[0]?.offset),
    };
  }
}
