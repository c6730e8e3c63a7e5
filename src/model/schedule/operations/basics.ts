import { dict, equal, getIn, keywordOf } from "@model/data";
import { type HoldsDocument, type OrderPath, orderIds, type Paragraph } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";
import type { ScheduleItem } from "../types";

/** Empty when there is nothing to do, also when a co-writer has removed what it was about. */
export type Ops = readonly DocumentOperation[];

// Safe: an item is a paragraph whose kind gives some field names a meaning of its own.
const asParagraphs = (items: readonly ScheduleItem[]) => items as unknown as readonly Paragraph[];

export const insertOps = (
  path: OrderPath,
  after: ParagraphId | null | undefined,
  items: readonly ScheduleItem[],
): Ops =>
  items.length > 0
    ? [
        [
          ":insert-paragraphs-after",
          { path, "after-paragraph-id": after ?? null, paragraphs: asParagraphs(items) },
        ],
      ]
    : [];

export const appendOps = (state: HoldsDocument, path: OrderPath, items: readonly ScheduleItem[]): Ops =>
  insertOps(path, orderIds(state, path).at(-1), items);

export const removeOps = (path: OrderPath, items: readonly ScheduleItem[]): Ops =>
  items.length > 0 ? [[":remove-paragraphs-after", { path, paragraphs: asParagraphs(items) }]] : [];

export const moveOps = (
  ids: readonly ParagraphId[],
  from: OrderPath,
  to: OrderPath,
  after: ParagraphId | null | undefined,
): Ops =>
  ids.length > 0
    ? [
        [
          ":paragraphs/move",
          { "paragraph-ids": ids, "from-path": from, "to-path": to, "to-id": after ?? null },
        ],
      ]
    : [];

type Writes = readonly (readonly [field: Field, value: unknown])[];

function writeOps(holder: unknown, id: ParagraphId | undefined, writes: Writes): Ops {
  const oldValue = (field: Field) => getIn(holder, fieldPath(field)) ?? null;
  const changed = writes.filter(([field, value]) => !equal(oldValue(field), value ?? null));
  if (changed.length === 0) return [];
  const unset = changed.filter(([, value]) => value === undefined).map(([field]) => field);
  return [
    [
      ":set-fields",
      {
        ...(id && { "paragraph-id": id }),
        from: dict(changed.map(([field]) => [field, oldValue(field)])),
        to: dict(changed.filter(([, value]) => value !== undefined)),
        ...(unset.length > 0 && { unset }),
      },
    ],
  ];
}

/** The path to one key of a map in a field. Maps are written key by key, so that co-writers keep their keys. */
export const keyPath = (...path: readonly string[]): Field => path as Field; // the keys may be ids

/** Writes what differs; undefined takes a field away. */
export const setPathsOps = (item: ScheduleItem | undefined, writes: Writes): Ops =>
  item ? writeOps(item, item.id, writes) : [];

/** Writes what differs; undefined takes a field away. */
export const setFieldsOps = <Item extends ScheduleItem>(
  item: Item | undefined,
  fields: Partial<NoInfer<Item>>,
): Ops =>
  setPathsOps(
    item,
    Object.entries(fields).map(([name, value]) => [keywordOf(name), value]),
  );

export const setDocumentPathsOps = (state: HoldsDocument, writes: Writes): Ops =>
  writeOps(state.document, undefined, writes);
