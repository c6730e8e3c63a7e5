// What follows from a schedule and nobody types. None of it is stored.
import { type Dict, dict, lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { DateRange, IsoDate } from "../types";

type Ids = readonly ParagraphId[];

type DerivedNeeds = {
  readonly "resource-ids": Ids;
  /** The numbers of the cast, rising. */
  readonly "cast-ids": readonly number[];
};

type DerivedSet = {
  readonly "set-resource-ids": Ids;
  readonly "set-resource-id"?: ParagraphId;
  readonly "set-name"?: string;
};

export type DerivedSheet = DerivedNeeds &
  DerivedSet & {
    /** Its place in its version, from 1. */
    readonly "sheet-index": number;
    /** Of all boards, without omitted strips. */
    readonly "strip-ids": Ids;
    readonly "day-ids": Ids;
    readonly "board-ids": Ids;
    /** Resources that only single strips have, with those strips. */
    readonly "strip-resources"?: Dict<ParagraphId, Ids>;
    /** By resource. */
    readonly resources?: Dict<ParagraphId, { readonly "unavailable-days": Ids }>;
    /** When all its resources can come. Missing while it stands on no day, or none has a limit. */
    readonly "resources-days"?: readonly DateRange[];
    readonly "unschedulable-resources?"?: boolean;
  };

/** An omitted strip has no day, label or times. */
export type DerivedStrip = DerivedNeeds &
  DerivedSet & {
    readonly "board-id": ParagraphId;
    readonly "day-id"?: ParagraphId;
    readonly "prev-strip-id"?: ParagraphId;
    readonly "prev-set-resource-id"?: ParagraphId;
    /** The number with the letter of a split: "12b". */
    readonly "strip-label"?: string;
    readonly "strip-index"?: number;
    readonly "split-letter"?: string;
    /** Those that can't come on its day. */
    readonly "unavailable-resource-ids"?: Ids;
    /** Setup, travel and shooting. */
    readonly "total-duration": number;
    /** The way from the strip before it. */
    readonly "travel-part": number;
    readonly "shoot-part": number;
    readonly "estimated-duration": number;
    readonly "too-large?": boolean;
    readonly "wont-fit?"?: boolean;
    /** There is no date on which all that it needs itself can come. */
    readonly "unschedulable-resources?"?: boolean;
    readonly "start-time"?: number;
    readonly "end-time"?: number;
  };

type DerivedBanner = { readonly "board-id": ParagraphId; readonly "day-id"?: ParagraphId };

/** A day always has a shooting date, if it has one at all: days off get no day. */
export type DerivedDay = DerivedNeeds & {
  readonly "board-id": ParagraphId;
  readonly date?: IsoDate;
  readonly "day-of-week"?: number;
  readonly "day-index": number;
  readonly "day-number": number;
  readonly "total-days": number;
  readonly "day-label": string;
  readonly "day-short-label": string;
  readonly "day-length"?: number;
  readonly "location-resource-id"?: ParagraphId;
  readonly "unavailable-resource-ids": Ids;
  readonly "shoot-duration": number;
  readonly "total-line-count": number;
  /** The day's own count, else that of its strips. */
  readonly shots: number;
  readonly "overscheduled?": boolean;
};

export type DerivedBoard = {
  readonly "longest-day-length"?: number;
  readonly "unschedulable-strip?": boolean;
  readonly "too-large-strips?": boolean;
  readonly "too-large-strip-ids": Ids;
};

/** The derived fields of a paragraph of any kind. */
export type Derived = Partial<DerivedSheet & DerivedStrip & DerivedBanner & DerivedDay & DerivedBoard>;

export type BoardSummary = {
  /** Without omitted ones, the inbox first. */
  readonly "strip-ids": Ids;
  readonly "sheet-strip-counts": Dict<ParagraphId, number>;
  readonly "omitted-sheet-ids": Ids;
};

/** Where one board needs one resource, in the board's order. */
export type ResourceUse = {
  readonly "strip-ids": Ids;
  readonly "day-ids": Ids;
  readonly "unavailable-day-ids": Ids;
};

export type ScheduleAnalysis = {
  readonly paragraphs: Dict<ParagraphId, Derived>;
  /** Of all versions, oldest first, then those made by hand. */
  readonly "sheet-ids": Ids;
  /** The newest sheet of each scene. */
  readonly scenes: Dict<ParagraphId, { readonly "sheet-id": ParagraphId }>;
  readonly tags: Dict<string, { readonly "resource-ids": Ids }>;
  readonly boards: Dict<ParagraphId, BoardSummary>;
  /** By board and date. */
  readonly dates: Dict<ParagraphId, Dict<IsoDate, { readonly "day-id": ParagraphId }>>;
  /** By board and resource; read it with `resourceUse`. */
  readonly resources: Dict<readonly [board: ParagraphId, resource: ParagraphId], ResourceUse>;
};

export const emptyScheduleAnalysis: ScheduleAnalysis = {
  paragraphs: dict(),
  "sheet-ids": [],
  scenes: dict(),
  tags: dict(),
  boards: dict(),
  dates: dict(),
  resources: dict(),
};

type Known = ScheduleAnalysis | null | undefined;

const nothingDerived: Derived = {};

export const derivedOf = (analysis: Known, id: ParagraphId | null | undefined): Derived =>
  (id && lookup(analysis?.paragraphs, id)) || nothingDerived;

export const noUse: ResourceUse = { "strip-ids": [], "day-ids": [], "unavailable-day-ids": [] };

export const resourceUse = (analysis: Known, boardId: ParagraphId, resourceId: ParagraphId): ResourceUse =>
  lookup(analysis?.resources, [boardId, resourceId]) ?? noUse;
