import type { Topic } from "@client/core/routes/topics";
import { minutes } from "@client/core/views/numbers";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type Dict, lookup } from "@model/data";
import type { FetchedReview, PreReview, RequestForm, RequestSettings, ReviewTools } from "./state";

declare module "@client/core/views/queries" {
  interface Queries {
    /** As the desk lists it. */
    ":reviews": (id: string) => FetchedReview | undefined;
    ":review-info": (id: string) => FetchedReview | undefined;
    ":reviews/all": () => Dict<string, FetchedReview> | undefined;
    ":reviews/data": (id: string, draftId: string) => unknown;
    /** Fetched on entering its screen. */
    ":reviews/by-token": (token: string) => PreReview | undefined;
    ":reviews/shown-id": () => string | undefined;
    /** The one on the page. It asks for nothing, as a visitor may not. */
    ":reviews/shown": () => FetchedReview | undefined;
    /** The script whose reviews are listed; nothing for somebody who knows it only by a review. */
    ":reviews/script-id": () => string | undefined;
    ":reviews/unsent-conclusion": (id: string) => string | undefined;
    /** What is filled in for a draft, or for a review that is to be made again. */
    ":reviews/unsent-request": (id: string) => RequestSettings | undefined;
    ":doc-menu/review": () => RequestForm | undefined;
    ":doc-menu.review/requesting?": () => boolean | undefined;
    ":doc-menu.review/share-menu-id": () => string | null | undefined;
    ":review-tools": () => ReviewTools | undefined;
  }
}

/** Kept unsent, so that it outlasts a reload. */
export const conclusionText = (id: string) => [":review-conclusions", id] as const;

export const requestText = (id: string) => [":review-requests", id] as const;

pathQueries({
  ":reviews/all": [":review-info"],
  ":reviews/by-token": (token) => [":reviews/by-token", token],
  ":reviews/shown-id": [":edit", ":review-id"],
  ":doc-menu/review": [":edit", ":review-request"],
  ":doc-menu.review/requesting?": [":edit", ":review-request", ":requesting?"],
  ":doc-menu.review/share-menu-id": [":edit", ":review-request", ":share-menu-id"],
  ":review-tools": [":edit", ":review-tools"],
});

query(":reviews/unsent-conclusion", (id) => ({
  inputs: [question(":settings/unsent", conclusionText(id))],
  // Safe: only the form writes it.
  derive: (typed) => typed as string | undefined,
}));

query(":reviews/unsent-request", (id) => ({
  inputs: [question(":settings/unsent", requestText(id))],
  // Safe: only the form writes it.
  derive: (typed) => typed as RequestSettings | undefined,
}));

query(":reviews/data", () => ({ "server-only": true }));

// Every answer for the desk renews these.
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

query(":reviews/shown", () => ({
  inputs: [question(":reviews/all"), question(":reviews/shown-id")],
  derive: (all: Dict<string, FetchedReview> | undefined, id: string | undefined) => lookup(all, id ?? ""),
}));

query(":reviews/script-id", () => ({
  inputs: [question(":topic"), question(":reviews/shown"), question(":edited-script-id")],
  derive(topic: Topic | undefined, shown: FetchedReview | undefined, editedId: string | undefined) {
    if (topic?.[0] === ":reviews-pre") return undefined;
    if (topic?.[0] !== ":reviews") return editedId;
    return shown?.["writers-side?"] ? shown["script-id"] : undefined;
  },
}));
