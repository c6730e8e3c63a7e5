import { type AppEvent, event } from "@client/core/loop/events";
import { getIn, print } from "@model/data";
import {
  type AnalysisOptions,
  analyseDocument,
  isMainOrder,
} from "@model/document/analysis/analyse-document";
import { holdsLines } from "@model/document/containers";
import { type DocumentFormat, effectiveFormat, type StoredFormat } from "@model/document/document-format";
import type { EditorInfo } from "@model/document/lines/paragraph-lines";
import { type Document, mainOrder, type OrderPath, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";
import type { ScheduleChanges, ScheduleDerivation } from "@model/schedule/derivation/derive";
import { withoutOldBoards } from "@model/schedule/document";
import type { AnalyzerResult, DraftCopy, DraftLoad, LayoutTweak } from "../messages";
import { applyToCopy } from "./apply-to-copy";
import { inInstalments } from "./instalments";
import { Lane } from "./lane";
import { calculateLayoutTweaks } from "./layout-tweak";
import { NotesAnalysis } from "./notes-analysis";
import { OrderAnalysis } from "./order-analysis";
import { scheduleCode } from "./schedule-code";
import { editedParagraphId, rearrangedOrders } from "./touched-orders";

const ORDER_PAUSE_MS = 256;
const NOTES_PAUSE_MS = 250;
const SCHEDULE_PAUSE_MS = 100;
/** Some pages, and more than a window draws before it knows the whole length. */
const FIRST_PARAGRAPHS = 100;

type Order = { readonly state: OrderAnalysis; readonly lane: Lane };

/** What the window lays over the draft's format. It comes with the document and outlasts edits of the format. */
type View = Pick<StoredFormat, "editor-info" | "short-breaks?" | "no-page-breaks?">;

export type Surroundings = {
  readonly app: string;
  readonly post: (answer: AppEvent) => void;
  readonly bible: () => Document | undefined;
};

/** The analyzer's copy of one draft, with all that the client has been told about it. */
export class OpenDraft {
  private readonly orders = new Map<string, Order>();
  private readonly notes = new NotesAnalysis();
  readonly notesLane = new Lane(NOTES_PAUSE_MS, () => this.runNotes());
  private schedule: ScheduleDerivation | undefined;
  private readonly scheduleLane = new Lane(SCHEDULE_PAUSE_MS, () => this.runSchedule());
  private readonly failedFootnotes = new Set<ParagraphId>();
  private readonly main = this.orderAt(mainOrder);
  private serial = 0;
  private isFirstRun = false;
  private view: View = {};
  /** The copy holds deleted text that the window's document doesn't have. */
  isComparison = false;
  private showsTempNumbers = false;

  constructor(
    private readonly surroundings: Surroundings,
    public copy: DraftCopy,
  ) {}

  /** The orders beside the main one that the client has asked for. */
  get otherOrders(): readonly OrderAnalysis[] {
    return [...this.orders.values()].map(({ state }) => state).filter(({ path }) => !isMainOrder(path));
  }

  load(load: DraftLoad, others: readonly OrderAnalysis[]): void {
    const { document, draft, "doc-infos": docInfos, "translation-id": translationId } = load;
    this.copy = { document, draft, "doc-infos": docInfos, "translation-id": translationId };
    this.view = {
      "editor-info": load["editor-info"] ?? document.format?.["editor-info"],
      "short-breaks?": document.format?.["short-breaks?"],
      "no-page-breaks?": document.format?.["no-page-breaks?"],
    };
    this.isComparison = Boolean(load["diff-paragraphs?"]);
    this.showsTempNumbers = Boolean(load["temp-scene-numbers?"]);
    // A note that is open stays open when its draft is laid out anew.
    for (const { path, editorInfo } of others)
      if (getIn(this.copy, path)) this.orderAt(path).state.editorInfo = editorInfo;
    if (load["order-path"] && holdsLines(load["order-path"])) this.orderAt(load["order-path"]);
    if (!load["init?"]) return;
    if (load["first-pages?"]) this.sendFirstPages();
    this.isFirstRun = true;
    for (const { lane } of this.orders.values()) lane.run();
    this.notesLane.run();
    if (document.schedule) this.scheduleLane.run();
  }

  initOrder(path: OrderPath, editorInfo: EditorInfo | undefined): void {
    if (!holdsLines(path)) return;
    const { state, lane } = this.orderAt(path);
    state.editorInfo = editorInfo;
    lane.run();
  }

  showTempNumbers(isShown: boolean): void {
    this.showsTempNumbers = isShown;
    this.main.lane.request();
  }

  /** Co-writers' edits start no analysis of an order that this window has not opened. */
  apply(operations: readonly DocumentOperation[], { isRemote }: { readonly isRemote: boolean }): void {
    this.copy = applyToCopy(this.copy, operations, this.isComparison);
    // A schedule has no pages.
    if (this.copy.document.schedule) {
      this.scheduleLane.request();
      return;
    }
    const edited = new Map<ParagraphId, boolean>();
    for (const operation of operations) {
      const [kind] = operation;
      const id = editedParagraphId(operation);
      const paths = rearrangedOrders(operation);
      if (id) edited.set(id, kind === ":change-content" && (edited.get(id) ?? true));
      for (const path of paths) {
        if (holdsLines(path) && (!isRemote || this.orders.has(print(path))))
          this.orderAt(path).lane.request();
        if (!isMainOrder(path)) this.notesLane.request();
      }
      // What is left changes the document as a whole: its format, say.
      if (!id && paths.length === 0) for (const { lane } of this.orders.values()) lane.request();
    }
    for (const [id, isTextOnly] of edited) this.measure(id, isTextOnly);
    // Every edit may change counts, names, citations or links. A run finds out which, and is silent without any.
    for (const { lane } of this.orders.values()) lane.settle();
    this.notesLane.settle();
  }

  /** A schedule may have been opened before its code was there. */
  scheduleCodeCame(): void {
    if (this.copy.document.schedule) this.scheduleLane.request();
  }

  /** Tells the paragraph's lines at once. Typing within a line needs no new pages. */
  measure(id: ParagraphId, isTextOnly: boolean): void {
    const paragraph = paragraphById(this.copy, id);
    const order = [...this.orders.values()].find(({ state }) => state.holds(id));
    const measured = paragraph && order?.state.measure(paragraph, { countsWords: isTextOnly });
    if (measured) this.surroundings.post(event(":analyzer/paragraph", measured.message));
    // A paragraph that is too new to be known lies in an order whose run is waiting already.
    if (!isTextOnly || measured?.movesBreaks) (order ?? this.main).lane.request();
    if (order !== this.main) this.notesLane.request();
  }

  layoutTweak(target: number): LayoutTweak {
    // Pages are meant as they are printed, whatever this window makes of them.
    const format = { ...this.formatWith(undefined), "editor-info": undefined, "no-page-breaks?": false };
    return calculateLayoutTweaks(
      { ...this.copy, "env-info": { app: this.surroundings.app } },
      format,
      target,
    );
  }

  stop(): void {
    for (const { lane } of this.orders.values()) lane.stop();
    this.notesLane.stop();
    this.scheduleLane.stop();
  }

  private orderAt(path: OrderPath): Order {
    const known = this.orders.get(print(path));
    if (known) return known;
    const state = new OrderAnalysis(path, undefined);
    const order = { state, lane: new Lane(ORDER_PAUSE_MS, () => this.runOrder(state)) };
    this.orders.set(print(path), order);
    return order;
  }

  private formatWith(editorInfo: EditorInfo | undefined): DocumentFormat {
    const { document, "translation-id": translationId } = this.copy;
    return {
      ...effectiveFormat({ document, "env-info": { app: this.surroundings.app } }),
      ...this.view,
      ...(editorInfo && { "editor-info": editorInfo }),
      "translation-id": translationId,
    };
  }

  private optionsFor(order: OrderAnalysis): AnalysisOptions {
    return {
      app: this.surroundings.app,
      format: this.formatWith(order.editorInfo),
      "analyzer?": true,
      "temp-scene-numbers?": this.showsTempNumbers,
      onCitationFailure: (id, error) => this.warnOfCitation(id, error),
    };
  }

  private sendFirstPages(): void {
    const order = this.copy.document["paragraph-order"];
    if (order.length < 4 * FIRST_PARAGRAPHS) return;
    const document = { ...this.copy.document, "paragraph-order": order.slice(0, FIRST_PARAGRAPHS) };
    const changes = analyseDocument({ ...this.copy, document }, this.optionsFor(this.main.state));
    this.surroundings.post(event(":analyzer/first-pages", changes));
  }

  private runOrder(order: OrderAnalysis): void {
    const beatOrder = order.analysis?.["beat-order"];
    const changes = order.run(this.copy, this.optionsFor(order));
    const isInit = this.isFirstRun;
    this.isFirstRun = false;
    if (isInit) this.report({ "order-path": order.path, changes: changes ?? {}, "init?": true });
    else if (changes)
      for (const part of inInstalments(changes, order.analysis!))
        this.report({ "order-path": order.path, changes: part });
    if (!isInit && order.analysis?.["beat-order"] !== beatOrder) this.notesLane.request();
  }

  private runNotes(): void {
    const beatOrder = this.main.state.analysis?.["beat-order"] ?? [];
    const changes = this.notes.run(this.copy, this.surroundings.bible(), beatOrder);
    if (changes) this.report(changes);
  }

  private runSchedule(): void {
    const code = scheduleCode();
    if (!code) return;
    const post = (changes: ScheduleChanges, isInit: boolean) =>
      this.surroundings.post(event(":analyzer.schedule/result", { ...changes, "init?": isInit }));
    if (!this.schedule) {
      this.schedule = new code.ScheduleDerivation();
      // Each replaced board repeats every strip, and would keep the writer waiting for the one that is wanted.
      post(this.schedule.run(withoutOldBoards(this.copy)), true);
    }
    post(this.schedule.run(this.copy), false);
  }

  private report(result: Omit<AnalyzerResult, "serial">): void {
    this.surroundings.post(event(":analyzer/result", { ...result, serial: this.serial++ }));
  }

  private warnOfCitation(id: ParagraphId, error: unknown): void {
    if (this.failedFootnotes.has(id)) return;
    this.failedFootnotes.add(id);
    const report = { "error-msg": "analyzer--citation-failed", "footnote-id": id, error: String(error) };
    this.surroundings.post(event(":track-warning", report));
  }
}
