import type { AppEvent } from "@client/core/loop/events";
import type { Dict } from "@model/data";
import type { CardAnalysis } from "@model/document/analysis/analyse-notes";
import type { Analysis, ParagraphAnalysis } from "@model/document/analysis/analysis";
import type { Document, OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { LayoutTweak, NotesResult } from "./messages";

export type ParagraphRecord = ParagraphAnalysis & CardAnalysis;

/**
 * What views know of the open draft: the analysis of its main order, whose records, lines and heights also hold
 * those of notes, stash items, alternates and cards. It serves as an `Analysis` for `analysis-readers.ts`, which
 * gives pages and numbers. Until the first result has come, only what features wrote themselves is there.
 */
export interface DraftAnalysis
  extends Omit<Analysis, "paragraphs">,
    Pick<NotesResult, "character-colors" | "inbox-order" | "notes/refs"> {
  readonly paragraphs: Dict<ParagraphId, ParagraphRecord>;
  readonly notes?: {
    readonly kinds?: NotesResult["notes-kinds"];
    readonly prompts?: NotesResult["notes-prompts"];
  };
  readonly cheats?: LayoutTweak | null;
  /** Analysed in place of the open document. */
  readonly document?: Document | null;
  /** Runs once, when the next draft that is loaded has been analysed. */
  readonly then?: AppEvent | null;
  readonly "recent-cues"?: { readonly last?: ParagraphId | null; readonly butlast?: ParagraphId | null };
  readonly reported?: Reported;
}

/** The analyzer's results as they came. Features may write ahead into the rest; changes build on this alone. */
export type Reported = {
  readonly serial: number;
  readonly orders: Dict<OrderPath, Analysis>;
  readonly cards: Dict<ParagraphId, CardAnalysis>;
  readonly "card-parts"?: NotesResult["card-parts"];
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly analysis?: DraftAnalysis | null;
  }
  interface EnvInfo {
    readonly analyzer?: { readonly "offscreen-canvas?": boolean; readonly "font-face?": boolean };
  }
}

export const analysisPath = [":edit", ":analysis"] as const;
