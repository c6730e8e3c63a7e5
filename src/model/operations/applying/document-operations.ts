import { dict, entries, InvariantError, type Path } from "@model/data";
import { marksOfFormat } from "@model/document/format-marks";
import { mainOrder, type OrderPath, type Paragraph } from "@model/document/paragraph";
import { fieldPath, fieldTextLength } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { transferSteps } from "../making/transfer-ops";
import type { DocumentOperation, MarkChange, OperationParams, PathOperation } from "../types";
import { applyPathOperations, applyPathOperationsInSteps } from "./path-operations";

export const paragraphPath = (id: ParagraphId) => [":document", ":paragraphs", id] as const;

type Placed = OperationParams[":insert-paragraphs-after"] | OperationParams[":remove-paragraphs-after"];

/** The order in which an insertion or removal takes place. */
export function opOrderPath(params: Pick<Placed, "path" | "paragraph-id" | "field">): OrderPath {
  if (params.path?.length) return params.path;
  if (params["paragraph-id"] && params.field) {
    return [":document", ":paragraphs", params["paragraph-id"], ...fieldPath(params.field)];
  }
  return mainOrder;
}

const saysWhere = ([kind, params]: DocumentOperation): boolean => {
  switch (kind) {
    case ":insert-paragraphs-after":
    case ":remove-paragraphs-after":
      return Boolean(params.path?.length || (params["paragraph-id"] && params.field));
    case ":paragraphs/move":
      return Boolean(params["from-path"]?.length && params["to-path"]?.length);
    case ":split":
    case ":merge":
      return Boolean(params["order-path"]?.length);
    default:
      return true;
  }
};

/** Told of local operations that leave their order out and so act on the main one. */
type MissingPathReporter = (report: {
  readonly "error-msg": "order path missing";
  readonly severity: "warning";
  readonly params: { readonly op: DocumentOperation };
}) => void;

function checkInsertion(
  operation: DocumentOperation,
  params: OperationParams[":insert-paragraphs-after"],
): void {
  const path = opOrderPath(params);
  const fail = (message: string): never => {
    throw new InvariantError(message, { operation, path });
  };
  const isMain = path.length === 2 && path[1] === mainOrder[1];
  for (const { kind, content } of params.paragraphs) {
    if (isMain && kind !== ":dual" && content?.t?.includes("\n")) fail("Newlines outside of dual");
  }
  if (params.path?.some((segment) => segment === null || segment === undefined))
    fail("Nil id in operation path");
  // References name paragraphs that are there already, so their id is enough.
  if (!params["only-refs?"] && params.paragraphs.some(({ kind }) => !kind)) fail("Paragraph kind missing");
}

/** The changes of the state that make up the operation, in the order in which they apply. */
export function toPathOperations(
  operation: DocumentOperation,
  reportMissingPath?: MissingPathReporter,
): readonly PathOperation[] {
  const [kind, params] = operation;
  if (reportMissingPath && !params["remote?"] && !saysWhere(operation)) {
    reportMissingPath({ "error-msg": "order path missing", severity: "warning", params: { op: operation } });
  }
  switch (kind) {
    case ":start-with":
      return [{ p: [":document"], set: params.document }];
    case ":no-op":
      return [];
    case ":insert-paragraphs-after": {
      checkInsertion(operation, params);
      const ids = params.paragraphs.map(({ id }) => id);
      const place: PathOperation = {
        p: opOrderPath(params),
        after: params["after-paragraph-id"] ?? null,
        "insert-v": ids,
      };
      if (params["only-refs?"]) return [place];
      return [
        place,
        ...params.paragraphs.map((paragraph) => ({ p: paragraphPath(paragraph.id), set: paragraph })),
      ];
    }
    case ":remove-paragraphs-after": {
      const p = opOrderPath(params);
      return params.paragraphs.flatMap(({ id }): PathOperation[] => [
        ...(params["only-refs?"] ? [] : [{ p: [":document", ":paragraphs"], unset: id }]),
        { p, "remove-v": id },
      ]);
    }
    case ":paragraphs/move": {
      const ids = params["paragraph-ids"];
      const from = params["from-path"]?.length ? params["from-path"] : mainOrder;
      const to = params["to-path"]?.length ? params["to-path"] : mainOrder;
      return [
        ...ids.map((id) => ({ p: from, "remove-v": id })),
        { p: to, after: params["to-id"] ?? null, "insert-v": ids },
      ];
    }
    case ":set-fields": {
      const id = params["paragraph-id"];
      const base: Path = id ? paragraphPath(id) : [":document"];
      const pathOf = (field: Field): Path => [...base, ...fieldPath(field)];
      return [
        ...Array.from(entries(params.to), ([field, value]) => ({ p: pathOf(field), set: value })),
        ...(params.unset ?? []).map((field) => ({
          p: pathOf(field).slice(0, -1),
          unset: fieldPath(field).at(-1),
        })),
      ];
    }
    case ":change-content":
      return [
        {
          p: [...paragraphPath(params["paragraph-id"]), ...fieldPath(params.field)],
          "change-text": params.change,
        },
      ];
    case ":transfer":
      return transferSteps(params).flatMap((step) => toPathOperations(step));
    case ":exchange": {
      if (params["absent?"]) return [];
      const place = { path: params.path, "after-paragraph-id": params["after-paragraph-id"] };
      return [
        ...toPathOperations([":insert-paragraphs-after", { ...place, paragraphs: params.fresh }]),
        ...toPathOperations([":remove-paragraphs-after", { ...place, paragraphs: params.old }]),
      ];
    }
    case ":split":
      return [
        ...toPathOperations([
          ":insert-paragraphs-after",
          {
            paragraphs: [params.paragraph],
            path: params["order-path"],
            "after-paragraph-id": params["paragraph-id"],
          },
        ]),
        ...toPathOperations([
          ":change-content",
          { "paragraph-id": params["paragraph-id"], change: params.deletion },
        ]),
      ];
    case ":merge":
      return [
        ...(params.insertion
          ? toPathOperations([
              ":change-content",
              { "paragraph-id": params["base-id"], change: params.insertion },
            ])
          : []),
        ...toPathOperations([
          ":remove-paragraphs-after",
          {
            paragraphs: [params.paragraph],
            path: params["order-path"],
            "after-paragraph-id": params["base-id"],
          },
        ]),
      ];
    case ":cards/add":
      return [
        { p: paragraphPath(params.paragraph.id), set: params.paragraph },
        { p: [":document", ":cards"], add: params.paragraph.id },
      ];
    case ":cards/remove":
      return [
        { p: [":document", ":paragraphs"], unset: params.paragraph.id },
        { p: [":document", ":cards"], rem: params.paragraph.id },
      ];
    default:
      throw new InvariantError("No such document operation", { operation });
  }
}

export const applyDocumentOperation = <State>(state: State, operation: DocumentOperation): State =>
  applyPathOperations(state, toPathOperations(operation));

export const applyDocumentOperations = <State>(
  state: State,
  operations: readonly DocumentOperation[],
): State =>
  applyPathOperations(
    state,
    operations.flatMap((operation) => toPathOperations(operation)),
  );

/** The same in steps, between which other work can go on. */
export const applyInSteps = <State>(
  state: State,
  operations: readonly DocumentOperation[],
): Generator<undefined, State> =>
  applyPathOperationsInSteps(
    state,
    operations.flatMap((operation) => toPathOperations(operation)),
  );

/** Every paragraph that the operation names or makes. */
function touchedIds([kind, params]: DocumentOperation): readonly ParagraphId[] {
  switch (kind) {
    case ":insert-paragraphs-after":
    case ":remove-paragraphs-after":
      return params.paragraphs.map(({ id }) => id);
    case ":paragraphs/move":
      return params["paragraph-ids"];
    case ":set-fields":
      return params["paragraph-id"] ? [params["paragraph-id"]] : [];
    case ":change-content":
      return [params["paragraph-id"]];
    case ":split":
      return [params["paragraph-id"], params.paragraph.id];
    case ":merge":
      return [params["base-id"], params.paragraph.id];
    case ":cards/add":
    case ":cards/remove":
      return [params.paragraph.id];
    default:
      return [];
  }
}

export const opsParagraphIds = (operations: readonly DocumentOperation[]): ReadonlySet<ParagraphId> =>
  new Set(operations.flatMap(touchedIds));

/**
 * What turns the marks that an element's format implies into marks of the text itself, once for each
 * paragraph. Nothing when that has been done or there is nothing to mark.
 */
export function formatFieldOps(
  paragraph: Paragraph,
  field: Field | null | undefined,
  format: object | undefined,
): {
  readonly "paragraph-id": ParagraphId;
  readonly field: Field;
  readonly change: readonly [MarkChange];
  readonly ops: readonly DocumentOperation[];
} | null {
  const own = field ?? ":content";
  const length = fieldTextLength(paragraph, own);
  const m = marksOfFormat(format);
  const isFormatted = paragraph["formatted?"];
  if (!paragraph.id || isFormatted || length === 0 || Object.keys(m).length === 0) return null;
  const change = [{ p: 0, l: length, m }] as const;
  const target = { "paragraph-id": paragraph.id, field: own, change };
  const flag = (value: boolean | null) => dict<Field, unknown>([[":formatted?", value]]);
  return {
    ...target,
    ops: [
      [":set-fields", { "paragraph-id": paragraph.id, from: flag(isFormatted ?? null), to: flag(true) }],
      [":change-content", target],
    ],
  };
}
