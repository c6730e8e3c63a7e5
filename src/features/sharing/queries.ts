/*
 * Registers what can be asked about reviews and about the review part of the document menu. The
 * three review queries pair a remote question with a place in the state and a maximum age, while
 * those of the menu only read interface state.
 */
import { minutes } from "@client/core/views/numbers";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";

declare module "@client/core/views/queries" {
  interface Queries {
    ":reviews": (id: string) => unknown;
    ":review-info": (id: string) => unknown;
    /** What a link to a review leads to; its `:id` is the review's. */
    ":reviews-pre/info": (id: string) => unknown;
    ":doc-menu.review/requesting?": () => boolean | undefined;
    ":doc-menu.review/share-menu-id": () => string | null | undefined;
    ":doc-menu.review/share-menu?": (id: string) => boolean;
  }
}

pathQueries({
  ":doc-menu.review/requesting?": [":edit", ":doc-menu", ":review", ":requesting?"],
  ":doc-menu.review/share-menu-id": [":edit", ":doc-menu", ":review", ":share-menu-id"],
});

// A review shows the text as it was when it was asked for.
query(":reviews", (id) => ({
  remote: question(":reviews", id),
  path: [":reviews", id],
  "max-age": 365 * 24 * minutes(60),
}));
query(":review-info", (id) => ({
  remote: question(":review-info", id),
  path: [":review-info", id],
  "max-age": minutes(10),
}));
query(":reviews-pre/info", (id) => ({
  remote: question(":reviews-pre/info", id),
  path: [":reviews-pre/info", id],
  "max-age": minutes(10),
}));

// A single id is stored for all reviews, so at most one share menu is open. With "r1" stored this
// gives true for "r1" and false for "r2"; null or undefined matches no id.
query(":doc-menu.review/share-menu?", (id) => ({
  inputs: [question(":doc-menu.review/share-menu-id")],
  derive: (openId: string | null | undefined) => openId === id,
}));
