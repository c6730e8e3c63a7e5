import { type Dict, dict, entries, isEmptyMap, merge } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { Field } from "@model/document/rich-text";
import { invertTextChange } from "../text/text-change";
import type { DocumentOperation } from "../types";

type Values = Dict<Field, unknown>;

const emptyDocument: Document = { paragraphs: dict(), "paragraph-order": [] };

/** The operation that undoes this one. */
export function inverse(operation: DocumentOperation): DocumentOperation {
  const [kind, params] = operation;
  switch (kind) {
    case ":no-op": {
      const { exchange } = params;
      return exchange
        ? [kind, { ...params, exchange: { ...exchange, old: exchange.fresh, fresh: exchange.old } }]
        : operation;
    }
    case ":start-with":
      return [":start-with", { document: emptyDocument }];
    case ":insert-paragraphs-after":
      return [":remove-paragraphs-after", params];
    case ":remove-paragraphs-after":
      return [":insert-paragraphs-after", params];
    case ":paragraphs/move":
      return [
        kind,
        {
          ...params,
          "from-id": params["to-id"],
          "to-id": params["from-id"],
          "from-path": params["to-path"],
          "to-path": params["from-path"],
        },
      ];
    case ":set-fields": {
      // A field that was only taken away must be named, or undoing the undo would leave it there.
      const unset: Values = dict((params.unset ?? []).map((field) => [field, null]));
      const from: Values = isEmptyMap(unset) ? (params.to ?? dict()) : merge(unset, params.to);
      const missing = Array.from(entries(params.from)).filter(
        ([, value]) => value === null || value === undefined,
      );
      return [kind, { ...params, to: params.from ?? dict(), from, unset: missing.map(([field]) => field) }];
    }
    case ":change-content": {
      const { "returning?": _, "restoring?": __, ...own } = params;
      return [kind, { ...own, change: invertTextChange(params.change) }];
    }
    case ":transfer": {
      const { "returning?": _, "restoring?": __, ...own } = params;
      return [kind, { ...own, from: params.to, to: params.from }];
    }
    case ":hand-over":
      return [kind, { ...params, from: params.to, to: params.from }];
    case ":exchange":
      return [kind, { ...params, old: params.fresh, fresh: params.old }];
    case ":split":
      return [
        ":merge",
        {
          "base-id": params["paragraph-id"],
          "order-path": params["order-path"],
          insertion: invertTextChange(params.deletion),
          paragraph: params.paragraph,
        },
      ];
    case ":merge":
      return [
        ":split",
        {
          "paragraph-id": params["base-id"],
          "order-path": params["order-path"],
          deletion: invertTextChange(params.insertion ?? []),
          "keeps-seam?": true,
          paragraph: params.paragraph,
        },
      ];
    case ":cards/add":
      return [":cards/remove", params];
    case ":cards/remove":
      return [":cards/add", params];
  }
}

/** What undoes the operations: each one inverted, the last one first. */
export const inverseOf = (operations: readonly DocumentOperation[]): readonly DocumentOperation[] =>
  operations.map(inverse).reverse();
