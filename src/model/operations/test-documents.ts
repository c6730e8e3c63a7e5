import { dictById } from "@model/data";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";

type Holder = { readonly document: Document };

/** A script for tests: "a:one b:two" has the paragraphs a and b with these texts, "a b" has their ids as texts. */
export function scriptOf(outline: string): Holder {
  const paragraphs = outline.split(" ").map((item): Paragraph => {
    const [id = "", t = id] = item.split(":");
    return { id, kind: ":action", content: { t } };
  });
  return {
    document: { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) },
  };
}

/** The texts of the main order, parted by "|". */
export const textsOf = (state: Holder): string =>
  orderParagraphs(state)
    .map(({ content }) => content?.t)
    .join("|");
