// A review is no open draft, and a reviewer has no grant: their window learns only here that it was taken back or concluded.
import { type News, tellAbout } from "@service/requests/news";
import { afterAccessChange } from "@service/sharing/change-access";
import type { Service } from "@service/start";
import { isReviewer, mayReadReview } from "./access";
import type { StoredReview } from "./records";

/** For everybody who may have such a review on the screen, and may not go on with it. */
const closed = ({ store, connections }: Service, reviews: readonly StoredReview[]): readonly News[] =>
  reviews.map((review) => {
    const { id, "reviewer-id": reviewerId, "requested-by": requesterId } = review;
    const accounts = [
      ...(reviewerId && !isReviewer(store, reviewerId, review) ? [reviewerId] : []),
      ...(mayReadReview(store, requesterId, review) ? [] : [requesterId]),
    ];
    const windows = new Set(accounts.flatMap(connections.ofAccount));
    return { windows, id: ":reviews/closed", payload: { "review-id": id } };
  });

tellAbout(":reviews", (service, { before, now }) => {
  if (!now) return [];
  // One may be begun and concluded before windows hear of either.
  const isConcluded = !before?.["resolved-at"] && now["resolved-at"];
  const sides = [now["reviewer-id"], now["requested-by"]];
  const windows = isConcluded ? sides.flatMap((id) => (id ? service.connections.ofAccount(id) : [])) : [];
  const concluded = { windows, id: ":reviews/concluded", payload: { "review-id": now.id } } as const;
  return [...closed(service, [now]), { ...concluded, "not-to-asker?": true }];
});

// Of a deleted script, too.
afterAccessChange((service, _, { id: draftId }) => {
  for (const { windows, id, payload = {} } of closed(
    service,
    service.store.find(":reviews", "draft-id", draftId),
  ))
    for (const window of windows) window.send(id, payload);
});
