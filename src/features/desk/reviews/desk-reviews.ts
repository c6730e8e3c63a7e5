import { useQuery } from "@client/core/views/view";
import { useAnswers } from "@client/ui/use-answers";
import type { DraftId } from "@model/document/paragraph";

/** What the desk shows of a request to review a script. */
export type DeskReview = {
  readonly id: string;
  readonly "draft-id": DraftId;
  readonly info?: { readonly title?: string; readonly "written-by"?: string };
  readonly "re-review?"?: boolean;
  readonly "resolved-at"?: Date | null;
  readonly "hidden-at"?: Date | null;
};

const none: readonly string[] = [];

export function useDeskReviews(): readonly DeskReview[] {
  const reviews = useAnswers(":reviews", useQuery(":desk/data")?.["review-ids"] ?? none);
  // One that is being fetched has no id yet.
  return reviews.flatMap((review) =>
    review?.id && review["draft-id"] && !review["hidden-at"]
      ? [{ ...review, id: review.id, "draft-id": review["draft-id"] }]
      : [],
  );
}
