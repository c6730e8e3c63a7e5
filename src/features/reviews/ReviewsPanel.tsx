import { event } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { isGuest } from "@client/core/state/account";
import { question } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { Pill } from "@client/ui/displays/Pill";
import { Icon } from "@client/ui/icons/Icon";
import { Popover } from "@client/ui/overlays/Popover";
import { askFirst } from "@client/ui/overlays/prompt";
import { useAnswers } from "@client/ui/use-answers";
import { usePending } from "@client/ui/use-pending";
import { TimeAgo } from "@features/comments/thread/parts";
import { type Review, reviewName } from "@model/reviews/review";
import { roleAllows } from "@model/sharing/rights";
import { type ComponentType, type ReactNode, useRef } from "react";
import { RequestForm } from "./RequestForm";
import { ShareButton } from "./ShareMenu";
import { isLoaded } from "./state";
import { toReview } from "./topics";

type OfReview = { readonly review: Review };

export function useReviewerName({ "reviewer-id": id }: Review): string | undefined {
  return useAnswers(":account-info", id ? [id] : [])[0]?.name;
}

type RowProps = OfReview & {
  readonly title: string;
  readonly details: ReactNode;
  readonly children: ReactNode;
};

function Row({ review, title, details, children }: RowProps) {
  const { navigate } = useApp();
  return (
    <li className="review-row" aria-current={useQuery(":reviews/shown-id") === review.id}>
      <button type="button" className="review-row-link" onClick={navigate(toReview(review))}>
        <b className="truncate">{title}</b>
        <span className="review-row-details">{details}</span>
      </button>
      {children}
    </li>
  );
}

/** One that is asked of the reader, or that somebody has concluded. */
function ReviewItem({ review }: OfReview) {
  const { text } = useApp();
  const name = useReviewerName(review) ?? "";
  const account = useQuery(":current-account");
  const isMine = account?.id === review["reviewer-id"];
  const count = review["comment-ids"]?.length ?? 0;
  const details = (
    <>
      {review["re-review?"] && <Pill fontSize="f9">Re</Pill>}
      {review["resolved-at"] && (
        <span className="truncate">
          {text("reviews/completed", "completed")} <TimeAgo time={review["resolved-at"]} />
        </span>
      )}
    </>
  );
  return (
    <Row
      review={review}
      title={text("reviews/by", "Review by %1", [isMine ? text("reviews/me", "me") : name])}
      details={details}
    >
      <div className="review-row-end">
        <span
          role="img"
          className="flex-c gap1 f8 muted"
          aria-label={text("reviews/count", "Comments: %1", [count])}
        >
          <Icon icon=":sidebar/comments" size={14} />
          {count}
        </span>
        {useQuery(":write-access?") && !isGuest(account) && (
          <SecondaryButton small onClick={event(":reviews/re-request", { review })}>
            {text("sidebar.reviews/re-request", "Re-request")}
          </SecondaryButton>
        )}
      </div>
    </Row>
  );
}

/** A link, or a request that somebody else has yet to conclude. */
function RequestItem({ review }: OfReview) {
  const { text } = useApp();
  const { id, token } = review;
  const name = useReviewerName(review);
  const key = [":reviews/archive", id];
  const isPending = usePending(key);
  const isOwn = review["requested-by"] === useQuery(":current-account")?.id;
  const mayArchive = roleAllows(useQuery(":drafts/my-role"), ":reviews/archive") || isOwn;
  const title = name
    ? text("sidebar.reviews/requested-from", "Requested from %1", [name])
    : reviewName(review) || text("sidebar.reviews/shareable", "Shareable review");
  const message = text("errors/archive-review", "Error archiving review");
  const archive = askFirst(
    text,
    event(":mutate", {
      action: action(":reviews/archive", { "review-id": id }),
      key,
      "error-notice": { "default-message": message, "contact-support?": true },
    }),
    text("reviews/archive-info", "After that nobody can open it, unless you ask again."),
  );
  const details = (
    <span className="truncate">
      {text("created", "created")} <TimeAgo time={review["inserted-at"]} />
    </span>
  );
  return (
    <Row review={review} title={title} details={details}>
      {token && <ShareButton menuId={id} token={token} />}
      {mayArchive && (
        <IconButton
          icon=":snapshots/archive"
          size={14}
          small
          loading={isPending}
          tooltip={text("reviews/archive", "Archive")}
          onClick={archive}
        />
      )}
    </Row>
  );
}

type GroupProps = {
  readonly heading: string;
  readonly reviews: readonly Review[];
  readonly item: ComponentType<OfReview>;
};

function Group({ heading, reviews, item: Item }: GroupProps) {
  const listed = Item === RequestItem ? reviews.filter((review) => !review["unlisted?"]) : reviews;
  if (listed.length === 0) return null;
  return (
    <section className="review-group">
      <h3>{heading}</h3>
      <ul>
        {listed.map((review) => (
          <Item key={review.id} review={review} />
        ))}
      </ul>
    </section>
  );
}

function ReviewList({ ids, mayAsk }: { readonly ids: readonly string[]; readonly mayAsk: boolean }) {
  const { text } = useApp();
  const ownId = useQuery(":current-account")?.id;
  const reviews = useAnswers(":review-info", ids)
    .filter(isLoaded)
    .filter((review) => !review["archived-at"]);
  if (reviews.length === 0)
    return (
      <EmptyState
        icon=":sidebar/reviews"
        title={text("sidebar.reviews/none", "No reviews for this screenplay yet.")}
      >
        {mayAsk && <p>{text("reviews/how-to", "Press + to ask somebody what they think of it.")}</p>}
      </EmptyState>
    );
  const open = reviews.filter((review) => !review["resolved-at"]);
  const mine = open.filter((review) => review["reviewer-id"] === ownId);
  const done = reviews.filter((review) => review["resolved-at"]);
  return (
    <div className="review-groups">
      <Group
        heading={text("sidebar.reviews/from-me", "Requested from me")}
        reviews={mine.sort((a, b) => Number(a["inserted-at"]) - Number(b["inserted-at"]))}
        item={ReviewItem}
      />
      <Group
        heading={text("sidebar.reviews/completed", "Completed reviews")}
        reviews={done.sort((a, b) => Number(b["resolved-at"]) - Number(a["resolved-at"]))}
        item={ReviewItem}
      />
      <Group
        heading={text("sidebar.reviews/requested", "Requested")}
        reviews={open.filter((review) => review["reviewer-id"] && !mine.includes(review))}
        item={RequestItem}
      />
      <Group
        heading={text("sidebar.reviews/review-links", "Review links")}
        reviews={open.filter((review) => !review["reviewer-id"])}
        item={RequestItem}
      />
    </div>
  );
}

function NewRequestButton() {
  const { text } = useApp();
  const button = useRef<HTMLButtonElement>(null);
  const isOpen = Boolean(useQuery(":doc-menu.review/requesting?"));
  return (
    <>
      <IconButton
        ref={button}
        icon=":ui/plus"
        size={16}
        small
        keepFocus
        tooltip={text("reviews/new", "Request a review")}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={event(":doc-menu.review/toggle", { "new-review?": true })}
      />
      <Popover
        open={isOpen}
        anchor={button}
        anchorCorner="bottom center"
        popoverCorner="top center"
        offset={[0, -4]}
        shadowEvent={event(":doc-menu.review/toggle", { "close?": true })}
      >
        <RequestForm />
      </Popover>
    </>
  );
}

const none: readonly string[] = [];

export function ReviewsPanel() {
  const { text } = useApp();
  const id = useQuery(":reviews/script-id");
  const [script] = useAnswers(":scripts", id ? [id] : []);
  const kind = useQuery(":topic")?.[0];
  const account = useQuery(":current-account");
  // Who asks needs an address of their own.
  const isOffered = kind === ":drafts" || kind === ":snapshots";
  const mayAsk = roleAllows(useQuery(":drafts/my-role"), ":reviews/create") && !isGuest(account) && isOffered;
  if (!id) return null;
  return (
    <div className="reviews-panel">
      <header>
        <h2>{text("sidebar/reviews", "Reviews")}</h2>
        <IconButton
          icon=":ui/reload"
          size={16}
          small
          loading={script?.["remote/loading?"]}
          aria-label={text("reviews/reload", "Reload reviews")}
          onClick={event(":remote/fetch", {
            path: [":scripts", id],
            remote: question(":scripts", id),
            "max-age": 3000,
          })}
        />
        {mayAsk && <NewRequestButton />}
      </header>
      <ReviewList ids={script?.["review-ids"] ?? none} mayAsk={mayAsk} />
    </div>
  );
}
