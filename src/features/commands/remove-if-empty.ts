import { handle } from "@client/core/loop/events";
import { takesCaret } from "@client/editing/focus/focus-ops";
import { indexOfId } from "@model/data";
import { type OrderPath, orderIds, paragraphById } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    /** The last paragraph of an order stays, empty or not. */
    ":paragraphs/remove-if-empty": { readonly "paragraph-id": ParagraphId; readonly "order-path": OrderPath };
  }
}

handle(":paragraphs/remove-if-empty", ({ state }, { "paragraph-id": id, "order-path": path }) => {
  const paragraph = paragraphById(state, id);
  const ids = orderIds(state, path);
  const at = indexOfId(ids, id);
  if (!paragraph || at < 0 || ids.length === 1) return;
  const holdsMore = !takesCaret(paragraph) || paragraph["image-id"] || paragraph["paragraph-order"]?.length;
  if (holdsMore || paragraph.alts?.length || richTextKeys(paragraph).some((key) => paragraph[key]?.t)) return;
  const removal = { path, "after-paragraph-id": ids[at - 1] ?? null, paragraphs: [paragraph] };
  return { "document-ops": [[":remove-paragraphs-after", removal]] };
});
