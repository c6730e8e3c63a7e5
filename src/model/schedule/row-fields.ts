// What the cells of a row hold, and how each is edited.
import { type Dict, dict, InvariantError, type Keyword, lookup } from "@model/data";
import type { Field } from "@model/document/rich-text";
import { type ColumnSpec, resourceColumnSpecs, sheetColumnSpecs, stripColumnSpecs } from "./tables";

export const dayRowFields = dict<Field, ColumnSpec>([
  [":label", { "edit-type": ":rt", "main-col?": true }],
  [":start", { "edit-type": ":duration" }],
  [":crew-call", { "edit-type": ":time" }],
  [":length", { "edit-type": ":duration" }],
  [[":weather", ":sunrise"], { "edit-type": ":time" }],
  [[":weather", ":sunset"], { "edit-type": ":time" }],
  [[":weather", ":high"], { "edit-type": ":text" }],
  [[":weather", ":low"], { "edit-type": ":text" }],
  [[":weather", ":conditions"], { "edit-type": ":text" }],
]);

/** Which of a day's values stands in a column of the board. */
export const dayRowColumns = dict<Keyword, Keyword>([
  [":set", ":length"],
  ...([":shoot-duration", ":shots", ":pages", ":synopsis", ":screen-time"] as const).map(
    (key) => [key, key] as const,
  ),
]);

export const bannerRowFields = dict<Field, ColumnSpec>([
  [":content", { "edit-type": ":rt", "main-col?": true, placeholder: "Break, light set-up..." }],
  [":shoot-duration", { "edit-type": ":duration" }],
]);

export const bannerRowColumns = dict<Keyword, Keyword>([[":shoot-duration", ":shoot-duration"]]);

export type RowKind = ":strip" | ":day" | ":banner" | ":sheet";

const specsByRowKind = dict<Keyword, Dict<Field, ColumnSpec>>([
  [":strip", stripColumnSpecs],
  [":day", dayRowFields],
  [":banner", bannerRowFields],
  [":sheet", sheetColumnSpecs],
]);

export function columnSpec(rowKind: RowKind, key: Field): ColumnSpec | undefined {
  const specs = lookup(specsByRowKind, rowKind);
  if (!specs) throw new InvariantError(`No matching clause: ${rowKind}`);
  return lookup(specs, key);
}

export const stripColumnHeader = (key: Keyword) => lookup(stripColumnSpecs, key)?.header;
export const sheetColumnHeader = (key: Keyword) => lookup(sheetColumnSpecs, key)?.header;
export const resourceColumnHeader = (key: Keyword) => lookup(resourceColumnSpecs, key)?.header;
