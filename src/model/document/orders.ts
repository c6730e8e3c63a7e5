// The one table of a document's orders. A subject adds its own by the default export of `model/<subject>/orders.ts`.
import { isUuid, type Keyword, keywordOf, nameOf, remembered, values } from "@model/data";
import type { Document, OrderPath, Paragraph } from "./paragraph";
import type { ParagraphId } from "./rich-text";

export type Orders = {
  /** Orders of the document itself, each by its path below `:document`. */
  readonly document?: readonly (readonly Keyword[])[];
  /** Fields in which a paragraph orders others. */
  readonly children?: readonly (keyof Paragraph)[];
};

const ownOrders: Orders = {
  document: [
    [":paragraph-order"],
    [":notes"],
    [":stash"],
    [":footnotes"],
    [":outline", ":beats"],
    [":outline", ":plots"],
    [":outline", ":characters"],
    [":outline", ":locations"],
    [":outline", ":storylines"],
  ],
  children: ["paragraph-order", "alts"],
};

const ofSubjects = import.meta.glob<Orders>(["../*/orders.ts", "!../document/*"], {
  import: "default",
  eager: true,
});
const tables = [ownOrders, ...Object.values(ofSubjects)];

/** The orders that belong to the document itself, the main one first. */
export const documentOrders: readonly OrderPath[] = tables.flatMap(({ document = [] }) =>
  document.map((path) => [":document", ...path]),
);

export const childOrderFields: readonly Keyword[] = tables.flatMap(({ children = [] }) =>
  children.map(keywordOf),
);

export const isChildOrderField = (field: unknown): field is Keyword =>
  childOrderFields.includes(field as Keyword);

/** What a paragraph orders in one of the `childOrderFields`. */
export function childIds(
  paragraph: Paragraph | null | undefined,
  field: Keyword,
): readonly ParagraphId[] | undefined {
  // Safe: the table names only fields of a paragraph.
  const ids = paragraph?.[nameOf(field) as keyof Paragraph];
  return Array.isArray(ids) ? ids : undefined;
}

const startsWith = (path: readonly unknown[], start: readonly unknown[]): boolean =>
  start.every((segment, k) => segment === path[k]);

export function isOrderPath(value: unknown): value is OrderPath {
  if (!Array.isArray(value)) return false;
  if (startsWith(value, [":document", ":paragraphs"]))
    return value.length === 4 && isUuid(value[2]) && isChildOrderField(value[3]);
  return documentOrders.some((order) => order.length === value.length && startsWith(value, order));
}

/** Whether setting this field of the document, given by its path below `:document`, would change an order. */
export function reachesOrder(field: readonly unknown[]): boolean {
  const path = [":document", ...field];
  return documentOrders.some((order) => startsWith(order, path) || startsWith(path, order));
}

/** The document's own orders, then every order that one of its paragraphs has. Reads all paragraphs. */
export const allOrderPaths = remembered((document: Document): readonly OrderPath[] => {
  const paths = [...documentOrders];
  for (const paragraph of values(document.paragraphs)) {
    for (const field of childOrderFields) {
      if (paragraph?.id && childIds(paragraph, field))
        paths.push([":document", ":paragraphs", paragraph.id, field]);
    }
  }
  return paths;
});
