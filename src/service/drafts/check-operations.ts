import { entries, isKeyword, isRecord, isUuid, type Keyword } from "@model/data";
import { isIds, isNothing } from "@model/data/shapes";
import { isMarks } from "@model/document/field-shapes";
import { isChildOrderField, isOrderPath, reachesOrder } from "@model/document/orders";
import { isServiceField, isSoundParagraph } from "@model/document/sound-document";
import { withOwnParams } from "@model/operations/own-params";
import type { DocumentOperation } from "@model/operations/types";
import { isSegment, isStorable, Refusal } from "@service/requests/request-checks";
import { MOST_IN_PARAGRAPH, TooMuch, weigh } from "./weight";

const bad = (): never => {
  throw new Refusal(422, { error: "Malformed operation" });
};

type Params = Readonly<Record<string, unknown>>;

const optional = (test: (value: unknown) => boolean, value: unknown): boolean =>
  isNothing(value) || test(value);
const isPosition = (value: unknown): boolean => Number.isSafeInteger(value) && (value as number) >= 0;

/** The path of a field that is given by its name or its path; nothing for anything else. */
function pathOf(field: unknown): readonly [Keyword, ...string[]] | undefined {
  const path: readonly unknown[] = Array.isArray(field) ? field : [field];
  // Safe: this has just been tested.
  return isKeyword(path[0]) && path.length < 20 && path.every(isSegment)
    ? (path as [Keyword, ...string[]])
    : undefined;
}

/** A field of a paragraph, or a path to one. Its id can't be changed, and orders change by operations of their own. */
export function isField(value: unknown): boolean {
  const first = pathOf(value)?.[0];
  return first !== undefined && first !== ":id" && !isChildOrderField(first);
}

function isDocumentField(value: unknown): boolean {
  const path = pathOf(value);
  if (!path) return false;
  return path[0] !== ":paragraphs" && path[0] !== ":cards" && !isServiceField(path[0]) && !reachesOrder(path);
}

const isParagraph = (value: unknown): boolean =>
  isRecord(value) && isUuid(value["id"]) && isSoundParagraph(value);

const isReference = (value: unknown): boolean => isRecord(value) && isUuid(value["id"]);

const isBareReference = (value: unknown): boolean =>
  isReference(value) && Object.keys(value as object).length === 1;

const isTextEdit = (value: unknown): boolean => {
  if (!isRecord(value) || !isPosition(value["p"])) return false;
  if (!optional(isMarks, value["m"]) || !optional(isMarks, value["was"])) return false;
  const { i, d, l } = value;
  if (i !== undefined) return typeof i === "string" && d === undefined && isNothing(l);
  if (d !== undefined) return typeof d === "string" && isNothing(l);
  return isPosition(l) && isRecord(value["m"]);
};

const isTextChange = (value: unknown): boolean => Array.isArray(value) && value.every(isTextEdit);

const isDualText = (value: unknown): boolean =>
  isRecord(value) &&
  isUuid(value["paragraph-id"]) &&
  isUuid(value["dual-id"]) &&
  isField(value["dual-field"]) &&
  [value["p"], value["l"], value["dual-p"]].every(isPosition);

/** What each kind of operation must look like. Its paths lead into everybody's state, so only orders may be named. */
const KINDS: Readonly<Record<string, (params: Params) => boolean>> = {
  ":no-op": ({ exchange }) => optional(isExchange, exchange),
  ":insert-paragraphs-after": (params) => isPlaced(params, params["only-refs?"] ? isReference : isParagraph),
  // Removals also clean up remnants without an id. A conflict may bring back what they carry.
  ":remove-paragraphs-after": (params) =>
    isPlaced(
      params,
      params["only-refs?"] ? isRecord : (item) => isSoundParagraph(item) || isBareReference(item),
    ),
  ":paragraphs/move": (params) =>
    isIds(params["paragraph-ids"]) &&
    optional(isOrderPath, params["from-path"]) &&
    optional(isOrderPath, params["to-path"]) &&
    optional(isUuid, params["from-id"]) &&
    optional(isUuid, params["to-id"]) &&
    optional((holder) => isRecord(holder) && isPlaced(holder, isParagraph), params["holder"]),
  ":set-fields": (params) => {
    // Before anything else looks at it: what is refused must not cost more than it takes to read.
    if (weigh(params["to"], MOST_IN_PARAGRAPH) > MOST_IN_PARAGRAPH) throw new TooMuch();
    const isAllowed = isNothing(params["paragraph-id"]) ? isDocumentField : isField;
    const unset = params["unset"] ?? [];
    const written = Array.from(entries(params["to"] as never) as Iterable<[unknown, unknown]>);
    const fields = written.map(([field]) => field);
    return (
      optional(isUuid, params["paragraph-id"]) &&
      optional(isUuid, params["other-id"]) &&
      Array.isArray(unset) &&
      fields.every(isAllowed) &&
      written.every(([field, value]) => isStorable(value, pathOf(field)?.length)) &&
      unset.every(isAllowed)
    );
  },
  ":change-content": (params) =>
    isUuid(params["paragraph-id"]) &&
    optional(isField, params["field"]) &&
    isTextChange(params["change"]) &&
    optional(isUuid, params["parent-id"]) &&
    optional(isUuid, params["other-id"]) &&
    optional(isPosition, params["other-p"]) &&
    optional(isField, params["other-field"]) &&
    optional(isIds, params["merged-from"]),
  ":split": (params) =>
    isUuid(params["paragraph-id"]) &&
    isParagraph(params["paragraph"]) &&
    isTextChange(params["deletion"]) &&
    optional(isOrderPath, params["order-path"]),
  ":merge": (params) =>
    isUuid(params["base-id"]) &&
    isParagraph(params["paragraph"]) &&
    optional(isTextChange, params["insertion"]) &&
    optional(isOrderPath, params["order-path"]),
  ":cards/add": (params) => isParagraph(params["paragraph"]),
  ":cards/remove": (params) => isReference(params["paragraph"]),
};

const isChildOrder = (field: unknown): boolean =>
  isChildOrderField(Array.isArray(field) && field.length === 1 ? field[0] : field);
const isAnyField = (field: unknown): boolean => pathOf(field) !== undefined;

function isPlaced(params: Params, isItem: (value: unknown) => boolean): boolean {
  return (
    Array.isArray(params["paragraphs"]) &&
    params["paragraphs"].every(isItem) &&
    optional((path) => isOrderPath(path) || (Array.isArray(path) && path.length === 0), params["path"]) &&
    optional(isUuid, params["paragraph-id"]) &&
    // With a container the field names one of its orders; without one it only tells where the caret goes.
    optional(isNothing(params["paragraph-id"]) ? isAnyField : isChildOrder, params["field"]) &&
    optional(isUuid, params["after-paragraph-id"]) &&
    optional(isIds, params["gone-above"]) &&
    optional(isIds, params["gone-below"]) &&
    optional((texts) => Array.isArray(texts) && texts.every(isDualText), params["dual-texts"])
  );
}

/** It comes about where both change a dual dialogue, and may still bring back its paragraphs. */
const isExchange = (value: unknown): boolean =>
  isRecord(value) &&
  [value["old"], value["fresh"]].every((paragraphs) => {
    return isPlaced({ ...value, paragraphs }, isParagraph) && (paragraphs as readonly unknown[]).length > 0;
  });

/**
 * The operation with nothing in it that a co-writer's client would run or mistake for its own: beside the keys
 * of its kind only flags and names pass.
 */
function checkOperation(value: unknown): DocumentOperation {
  if (!Array.isArray(value) || value.length !== 2 || !isRecord(value[1])) return bad();
  const [kind, params] = value as [string, Params];
  if (!Object.hasOwn(KINDS, kind) || !KINDS[kind]!(params)) return bad();
  // Safe: the test of its kind has just looked at every key that is used.
  return withOwnParams([kind, params] as unknown as DocumentOperation);
}

/** The operations of an envelope's lists, in their order. */
export function checkOperationLists(value: unknown): DocumentOperation[] {
  if (!Array.isArray(value)) return bad();
  return value.flatMap((list) => (Array.isArray(list) ? list.map(checkOperation) : bad()));
}
