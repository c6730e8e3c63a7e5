import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { ParagraphEditInfo } from "@client/page/queries";
import { type Dict, lookup } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { Ids } from "@model/outline/outline";

/** A card can show in several places at once; it is written in one of them. */
export type EditingArea = ":board" | ":left-sidebar" | ":note" | ":image-modal";

export type BoardLayout = ":columns" | ":arc" | ":treatment";

declare module "@client/page/queries" {
  interface ParagraphEditInfo {
    readonly "card-open?"?: boolean;
    readonly "editing-in"?: EditingArea | null;
    readonly "act-minimized?"?: boolean;
    readonly "uploading-image?"?: boolean;
    readonly board?: { readonly "hidden-sub-beats"?: Ids | null };
  }
}

export type BeatSelection = { readonly "anchor-id": ParagraphId; readonly selected: Ids };

export interface OutlineState {
  readonly board?: {
    readonly "beat-selection"?: BeatSelection | null;
    readonly "birds-eye-on?"?: boolean;
    readonly "card-size"?: ":xs" | ":sm" | null;
    readonly "column-width"?: number | null;
  };
}

export interface CardsState {
  /** The board's filter: the elements and beats that are switched on. */
  readonly filter?: { readonly refs?: Dict<ParagraphId, boolean> };
  /** The one element that the story arc is narrowed to. */
  readonly "filter-id"?: ParagraphId | null;
  /** The character's card that has the caret, as it was when that came. */
  readonly "character-before"?: Paragraph | null;
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly paragraphs?: Dict<ParagraphId, ParagraphEditInfo>;
    readonly outline?: OutlineState;
    readonly cards?: CardsState;
  }
}

export const editInfo = (state: State, id: ParagraphId): ParagraphEditInfo | undefined =>
  lookup(state.edit?.paragraphs, id);

export const editInfoOps = (id: ParagraphId, changes: ParagraphEditInfo) =>
  setKeysAt([":edit", ":paragraphs", id], changes);
