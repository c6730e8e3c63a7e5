/*
 * Declares, as plain data, two orders in the document and one on children.
 */
import type { Orders } from "@model/document/orders";

export default {
  document: [
    [":production", ":taggings"],
    [":production", ":shot-lists"],
  ],
  children: ["shot-order"],
} satisfies Orders;
