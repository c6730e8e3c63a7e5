import { dict, type Keyword, lookup, mapValues, merge } from "@model/data";
import { type ColumnSpec, type ColumnSpecs, column, stripColumnSpecs } from "./tables";

/** Widths in letters. */
const inPrint = dict<Keyword, ColumnSpec>([
  [":strip-number", { width: 2 }],
  // "INT./EXT." and "AFTERNOON" have to fit.
  [":ie", { width: 3.2 }],
  [":time", { width: 3.3 }],
  [":script-day", { header: "S. Day", width: 2 }],
  [":shoot-duration", { header: "Duration", width: 3 }],
  [":pages", { width: 3 }],
  [":cast", { width: 3 }],
]);

export const stripPrintColumnSpecs: ColumnSpecs = merge(
  mapValues(stripColumnSpecs, (spec, key) => ({
    ...spec,
    width: (spec.width ?? 0) / 16,
    ...lookup(inPrint, key),
  })),
  dict<Keyword, ColumnSpec>([[":set-synopsis", column("Set/Synopsis", 13.5)]]),
);
