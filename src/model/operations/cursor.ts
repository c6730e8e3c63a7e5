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

/** Behind the last edit, and behind the text that came back when it took the place of the deleted one. */
function endOf(change: TextChange): number | undefined {
  const last = change.at(-1);
  if (!last || !isDelete(last)) return last && last.p + (isInsert(last) ? last.i.length : 0);
  let [end, behind] = [last.p, last.p + last.d.length];
  for (const edit of change.slice(0, -1).reverse()) {
    if (edit.p !== behind) break;
    if (isInsert(edit)) end += edit.i.length;
    else if (isDelete(edit)) behind += edit.d.length;
  }
  return end;
}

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
        offset: endOf(params.change),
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
