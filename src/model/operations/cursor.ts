import type { OrderPath } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { isDelete, isInsert, isMarkChange } from "./text/text-change";
import type { DocumentOperation, TextChange } from "./types";

/** Where the caret goes after an operation; `clear?` when none follows from it. */
type OpCursor =
  | { readonly "clear?": true }
  | {
      readonly "paragraph-id": ParagraphId | undefined;
      readonly field?: Field;
      readonly offset: number | ":end" | undefined;
      readonly length: number;
      readonly "order-path"?: OrderPath;
      readonly path?: OrderPath;
    };

/** Behind all that has changed. A sentence in which others have written comes back in parts, from right to left. */
const endOf = (change: TextChange): number | undefined =>
  change.reduce<number | undefined>((end = 0, edit) => {
    if (isInsert(edit)) return Math.max(end, edit.p) + edit.i.length;
    return isDelete(edit) ? Math.max(end - edit.d.length, edit.p) : end;
  }, undefined);

export function cursor([kind, params]: DocumentOperation): OpCursor | null {
  switch (kind) {
    case ":insert-paragraphs-after":
      // Its text may have been typed since, or has come back: the writer goes on behind it.
      return {
        offset: ":end",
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
        ...(last && isMarkChange(last)
          ? { offset: last.p, length: last.l }
          : { offset: endOf(params.change), length: 0 }),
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
