/*
 * Describes the columns of the strip, sheet and resource tables, and the views and sort order they
 * start with. A spec says how a column looks and is edited; a view holds only column names, in
 * order, with the sets of active and pinned ones. The two meet through the column's keyword, so a
 * name used in a view needs a spec under the same keyword in the table that shows it.
 */
import { type Dict, dict, type Keyword, setOf, size } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { AvailabilityStatus, ViewSettings } from "./types";

export type EditType = ":text" | ":duration" | ":time" | ":number" | ":rt" | ":enum";

export type ColumnSpec = {
  readonly header?: string;
  /** Pixels; letters in print. */
  readonly width?: number;
  /** Without one the cells can't be edited. */
  readonly "edit-type"?: EditType;
  /**
   * Wins over the edit type in meaning: the estimated time is typed as a duration, yet marked as
   * not editable.
   */
  readonly "readonly?"?: boolean;
  /**
   * True hides the column. The episode column does so with fewer than two scripts, where it would
   * tell nothing apart.
   */
  readonly "hide-when"?: (context: { readonly scripts: Document["scripts"] }) => boolean;
  readonly "col-kind"?: ":set";
  readonly class?: "capitalize";
  readonly "hide-header?"?: boolean;
  readonly "edit-values"?: readonly Keyword[];
  readonly placeholder?: string;
  /** Fills the wide cell of a day or banner. */
  readonly "main-col?"?: boolean;
};

export type ColumnSpecs = Dict<Keyword, ColumnSpec>;

/**
 * Without an edit type the key is left out altogether, since spreading undefined adds nothing.
 * `more` is spread last, so it overrides the header, width or edit type given before it.
 */
export const column = (
  header: string,
  width: number,
  editType?: EditType,
  more?: ColumnSpec,
): ColumnSpec => ({
  header,
  width,
  ...(editType && { "edit-type": editType }),
  ...more,
});

/**
 * Strips and sheets add their own number and pages columns to these; a change here shows in both
 * tables.
 */
const sharedColumns: readonly (readonly [Keyword, ColumnSpec])[] = [
  [":script-day", column("Script Day", 80, ":text")],
  [":setup-time", column("Setup Time", 80, ":duration")],
  [":cast", column("Cast", 120)],
  [":time", column("Time", 60, ":text")],
  [":episode-number", column("Ep.", 50, undefined, { "hide-when": ({ scripts }) => size(scripts) < 2 })],
  [":screen-time", column("Screen time", 90, ":number")],
  [":shots", column("Shots", 60, ":number")],
  [":estimated-time", column("Estimated Time", 110, ":duration", { "readonly?": true })],
  [":ie", column("I/E", 50, ":text")],
  [":shoot-duration", column("Shoot Dur.", 80, ":duration")],
  [":set", column("Set", 140, undefined, { "col-kind": ":set", class: "capitalize" })],
  [":synopsis", column("Synopsis", 600)],
];

export const stripColumnSpecs: ColumnSpecs = dict([
  ...sharedColumns,
  [":strip-number", column("#", 50, ":text")],
  [":pages", column("Pages", 60, ":text")],
]);

export const sheetColumnSpecs: ColumnSpecs = dict([
  ...sharedColumns,
  [":sheet", column("#", 60)],
  [":pages", column("Pages", 70, ":text")],
]);

/**
 * The strips column is written out because `column` would demand a width, and it has none.
 */
export const resourceColumnSpecs: ColumnSpecs = dict<Keyword, ColumnSpec>([
  [":content", column("Description", 360, ":rt", { "hide-header?": true })],
  [":strips", { header: "Strips" }],
  [
    ":availability-status",
    column("Status", 90, ":enum", { "edit-values": [":unknown", ":tentative", ":confirmed"] }),
  ],
  [":days-available", column("Days Available", 120)],
  [":work-days", column("Work", 60, ":number")],
  [":held-days", column("Held", 60, ":number")],
]);

/** The specs of a view's columns stay out of it: they hold functions, and a view gets stored. */
const viewOf = (
  order: readonly Keyword[],
  hidden: readonly Keyword[],
  pinned: readonly Keyword[] = [],
): ViewSettings => ({
  "col-order": order,
  "active-cols": setOf(order).without(hidden),
  "pinned-cols": setOf(pinned),
});

/**
 * Used by both default views below, so each name needs a spec among the strip columns as well as
 * the sheet columns.
 */
const sceneColumns: readonly Keyword[] = [
  ":ie",
  ":set",
  ":time",
  ":script-day",
  ":shoot-duration",
  ":estimated-time",
  ":pages",
];

/**
 * Hidden columns keep their place in the order. Of the 13 listed here four are hidden, which
 * leaves nine active.
 */
export const defaultBoardView = viewOf(
  [":episode-number", ":strip-number", ...sceneColumns, ":screen-time", ":shots", ":cast", ":synopsis"],
  [":screen-time", ":script-day", ":shots", ":estimated-time"],
);

export const defaultSheetView = viewOf(
  [":episode-number", ":sheet", ...sceneColumns, ":shots", ":cast", ":synopsis"],
  [":script-day", ":shots"],
);

/**
 * Passed as both the order and the pinned columns with nothing hidden, so all three are active and
 * pinned.
 */
const doodColumns: readonly Keyword[] = [":content", ":work-days", ":held-days"];
export const defaultDoodView = viewOf(doodColumns, [], doodColumns);

/**
 * `as const` keeps the literal values while `satisfies` checks the statuses. The edit values of
 * the status column repeat these three, so a new status belongs in both places.
 */
export const availabilityStatuses = [
  { status: ":unknown", label: "Unknown", color: ":gray", icon: ":phosphor/question" },
  { status: ":tentative", label: "Tentative", color: ":orange", icon: ":phosphor/clock" },
  { status: ":confirmed", label: "Confirmed", color: ":green", icon: ":phosphor/check-circle" },
] as const satisfies readonly { status: AvailabilityStatus; [key: string]: string }[];

/**
 * A list of pairs, because the sequence of the columns matters as well as their directions.
 */
export type StripSort = readonly (readonly [column: Keyword, direction: ":asc" | ":desc"])[];

export const defaultStripSort: StripSort = [
  [":set", ":asc"],
  [":ie", ":asc"],
  [":time", ":asc"],
  [":shoot-duration", ":asc"],
  [":cast", ":desc"],
];
