import { mainOrder, type OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { opOrderPath } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";

/** The orders that gain or lose paragraphs by the operation. */
export function rearrangedOrders([kind, params]: DocumentOperation): readonly OrderPath[] {
  const orMain = (path: OrderPath | undefined) => (path?.length ? path : mainOrder);
  switch (kind) {
    case ":insert-paragraphs-after":
    case ":remove-paragraphs-after":
      return [opOrderPath(params)];
    case ":paragraphs/move":
      return [orMain(params["from-path"]), orMain(params["to-path"])];
    case ":split":
    case ":merge":
      return [orMain(params["order-path"])];
    default:
      return [];
  }
}

/** The paragraph that stays where it is and has another text or other fields afterwards. */
export function editedParagraphId([kind, params]: DocumentOperation): ParagraphId | undefined {
  if (kind === ":merge") return params["base-id"];
  const isEdit = kind === ":change-content" || kind === ":set-fields" || kind === ":split";
  return isEdit ? (params["paragraph-id"] ?? undefined) : undefined;
}
