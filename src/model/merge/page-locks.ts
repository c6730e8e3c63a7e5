import { equal, lookup } from "@model/data";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";

/** Moved paragraphs that have left their locked page. They would begin that page once more where they stand now. */
export function strayedFromPage(document: Document, moved: ReadonlySet<ParagraphId>): readonly ParagraphId[] {
  const locked = orderParagraphs({ document }).filter((paragraph) => paragraph["locked-page"]);
  const stays = ({ id }: Paragraph) => !moved.has(id);
  return locked.flatMap((paragraph, k) => {
    if (stays(paragraph)) return [];
    const neighbours = [locked.slice(0, k).findLast(stays), locked.slice(k).find(stays)];
    const isOnItsPage = neighbours.some((each) => equal(each?.["locked-page"], paragraph["locked-page"]));
    return isOnItsPage ? [] : [paragraph.id];
  });
}

/** Takes away the locks that the merged document no longer has. */
export function unlockingOps(main: Document, merged: Document): readonly DocumentOperation[] {
  return orderParagraphs({ document: merged })
    .filter(({ id, "locked-page": page }) => !page && lookup(main.paragraphs, id)?.["locked-page"])
    .map(({ id }) => [":set-fields", { "paragraph-id": id, unset: [":locked-page"] }]);
}
