import type { OrderPath } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { isInsert, isMarkChange } from "./text/text-change";
import type { DocumentOperation } from "./types";

/** Where the caret goes after an operation; `clear?` when none follows from it. */
export type OpCursor =
  | { readonly "clear?": true }
  | {
      readonly "paragraph-id": ParagraphId | undefined;
      readonly field?: Field;
      readonly offset: number | ":end" | undefined;
      readonly length: number;
      readonly "order-path"?: OrderPath;
      readonly path?: OrderPath;
    };

export function cursor([kind, params]: DocumentOperation): OpCursor | null {
  switch (kind) {
    case ":insert-paragraphs-after":
      return {
        offset: 0,
        length: 0,
        "paragraph-id": params.paragraphs.at(-1)?.id,
        "order-path": params.path,
        path: params.path,
      };
    case ":paragraphs/move":
      return {
        offset: ":end",
        length: 0,
        "paragraph-id": params["paragraph-ids"].at(-1),
        "order-path": params["to-path"],
      };
    case ":change-content": {
      const last = params.change.at(-1);
      return {
        "paragraph-id": params["paragraph-id"],
        field: params.field,
        offset: last && last.p + (isInsert(last) ? last.i.length : 0),
        length: last && isMarkChange(last) ? last.l : 0,
      };
    }
    case ":split":
      return {
        offset: 0,
        length: 0,
        "paragraph-id": params.paragraph.id,
        "order-path": params["order-path"],
      };
    case ":merge":
      return {
        offset: params.insertion?.[0]?.p,
        length: 0,
        "paragraph-id": params["base-id"],
        "order-path": params["order-path"],
      };
    case ":cards/add":
      return { "paragraph-id": params.paragraph.id, field: ":title", offset: 0, length: 0 };
    case ":remove-paragraphs-after":
    case ":set-fields":
    case ":cards/remove":
      return { "clear?": true };
    default:
      return null;
  }
}
