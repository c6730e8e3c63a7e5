import { event } from "@client/core/loop/events";
import { refetchDesk } from "@client/core/records/desk-records";
import { action } from "@client/core/records/mutations";
import { topic } from "@client/core/routes/topics";
import { shortDayText } from "@client/core/views/time-text";
import { useApp } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { Pill } from "@client/ui/displays/Pill";
import { dayOfMoment } from "@client/ui/pickers/days";
import { type DeskReview, useDeskReviews } from "./desk-reviews";

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":reviews/hide": (review: { readonly "review-id": string }) => object;
  }
}

/** A small title page. */
function ReviewCard({ review }: { readonly review: DeskReview }) {
  const { mutate, navigate, text } = useApp();
  const { id, "resolved-at": resolvedAt } = review;
  const author = review.info?.["written-by"]?.trim();
  const message = text("reviews/hide-failed", "Error hiding review");
  const hide = () =>
    mutate(action(":reviews/hide", { "review-id": id }), {
      key: [":reviews/hide", id],
      then: refetchDesk,
      "on-error": event(":notifications/show", { kind: ":error", message, "contact-support?": true }),
    });
  return (
    <li className="desk-review">
      <button
        type="button"
        className="desk-opener"
        onClick={navigate(topic(":reviews", id, review["draft-id"]))}
      >
        {review.info?.title?.trim() || text("untitled", "Untitled")}
        {author && <small>{author}</small>}
      </button>
      <footer>
        <span className="flex-c gap2">
          <LinkButton fontSize="f8" className="relative" onClick={hide}>
            {text("hide", "Hide")}
          </LinkButton>
          {review["re-review?"] && <Pill fontSize="f9">Re</Pill>}
        </span>
        {resolvedAt ? (
          text("reviews/completed-at", "Completed %1", [shortDayText(dayOfMoment(resolvedAt))])
        ) : (
          <b className="primary medium">{text("reviews/read", "Read & Comment")}</b>
        )}
      </footer>
    </li>
  );
}

export function ReviewList() {
  const { text } = useApp();
  const reviews = useDeskReviews();
  if (reviews.length === 0)
    return (
      <EmptyState
        icon=":sidebar/reviews"
        title={text("reviews/none", "Nobody is waiting for your review.")}
      />
    );
  return (
    <ul className="desk-reviews">
      {reviews.map((review) => (
        <ReviewCard key={review.id} review={review} />
      ))}
    </ul>
  );
}
