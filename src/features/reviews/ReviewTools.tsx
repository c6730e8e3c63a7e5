import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { LegalLinks, useHasLegalPages } from "@client/shell/LegalLinks";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { TextArea } from "@client/ui/inputs/TextArea";
import { useKeptPlace } from "@client/ui/kept-places";
import { classes } from "@client/ui/styles/colors";
import { usePending } from "@client/ui/use-pending";
import { CommentText } from "@features/comments/thread/parts";
import { type Review, reviewName } from "@model/reviews/review";
import type { SyntheticEvent } from "react";
import { LabelledText, PreReviewPanel } from "./PreReviewPanel";
import { conclusionText } from "./queries";
import { useReviewerName } from "./ReviewsPanel";
import { ShareButton } from "./ShareMenu";
import { isLoaded } from "./state";

type OfReview = { readonly review: Review };

const TERMS_HINT = ":reviews/terms-hint";
const toggleTools = event(":reviews/toggle-tools");

function CommentRow({ id }: { readonly id: string }) {
  const { dispatch } = useApp();
  const comment = useQuery(":comments/record", id);
  if (!comment) return null;
  const quoted = comment["paragraph-contexts"]?.[0]?.context;
  const open = () => dispatch(event(":comments/open", { "comment-id": id, "scroll?": true }));
  return (
    <li>
      <button
        type="button"
        className={classes("review-comment", comment["resolved-at"] && "is-resolved")}
        onClick={open}
      >
        {quoted && <q className="truncate">{quoted}</q>}
        <CommentText content={comment.content} />
      </button>
    </li>
  );
}

function Comments({ review, isWriting }: OfReview & { readonly isWriting: boolean }) {
  const { text } = useApp();
  const ids = useQuery(":comments/all-ids") ?? [];
  const isWithheld = !isWriting && !review["resolved-at"];
  const none = review.token
    ? text(
        "reviews/comments-apart",
        "Each reviewer's comments show in their own review, once it is concluded.",
      )
    : isWithheld
      ? text("reviews/comments-later", "Comments show once a reviewer has concluded.")
      : text("reviews/no-comments", "No comments so far.");
  return (
    <section>
      <div className="flex-c justify-between">
        <h3>{text("comments", "Comments")}</h3>
        {isWriting && (
          <IconButton
            icon=":sidebar/comments-new"
            size={16}
            small
            tooltip={text("reviews/general-comment", "Add a general comment")}
            onClick={event(":comments/start-thread", {})}
          />
        )}
      </div>
      <ul>
        {ids.map((id) => (
          <CommentRow key={id} id={id} />
        ))}
      </ul>
      {ids.length === 0 && <p className="muted">{none}</p>}
    </section>
  );
}

/** Of a second round: what is new since the first. */
function Changes() {
  const { text } = useApp();
  const count = useQuery(":snapshots/comparison")?.hunks?.length;
  const index = useQuery(":ui/setting-value", ":snapshots/diff-idx");
  if (!count) return null;
  const position = typeof index === "number" ? index + 1 : 0;
  return (
    <section className="flex-c justify-between">
      <h3>{text("changes", "Changes")}</h3>
      <span className="flex-c gap1">
        <output>{text("changes/position", "%1 of %2", [position, count])}</output>
        <IconButton
          icon=":chevron/up"
          size={16}
          small
          tooltip={text("changes/previous", "Previous change")}
          onClick={event(":snapshots/next-hunk", { "prev?": true })}
        />
        <IconButton
          icon=":chevron/down"
          size={16}
          small
          tooltip={text("changes/next", "Next change")}
          onClick={event(":snapshots/next-hunk")}
        />
      </span>
    </section>
  );
}

function ConclusionForm({ review: { id } }: OfReview) {
  const { dispatch, text } = useApp();
  const conclusion = useQuery(":reviews/unsent-conclusion", id) ?? "";
  const isWaiting = useQuery(":review-tools")?.["waiting?"];
  const isBusy = usePending(":reviews/conclude") || isWaiting;
  return (
    <section>
      <h3>{text("reviews/conclusion", "Conclusion")}</h3>
      <TextArea
        styled
        noAutoFocus
        aria-label={text("reviews/conclusion", "Conclusion")}
        placeholder={text("reviews/conclusion-hint", "What do you think of it as a whole?")}
        defaultValue={conclusion}
        target={({ target }) =>
          dispatch(event(":settings/keep-unsent", { p: conclusionText(id), v: target.value }))
        }
      />
      <PrimaryButton
        loading={isBusy}
        onClick={isBusy ? undefined : event(":reviews/?conclude", { "review-id": id, conclusion })}
      >
        {text("reviews/conclude-review", "Conclude review")}
      </PrimaryButton>
    </section>
  );
}

function TermsNote() {
  const { text } = useApp();
  const isConfirmed = useQuery(":current-account")?.["confirmed-at"];
  const hasLegalPages = useHasLegalPages();
  if (useQuery(":ui/seen?", TERMS_HINT) || isConfirmed) return null;
  return (
    <p className="ph3 pb2 f8 muted">
      {text(
        "reviews/terms",
        "By continuing you acknowledge that we will collect and forward your review comments to all who can read this script",
      )}
      {hasLegalPages && (
        <>
          {text("reviews/in-accordance", " in accordance with our ")}
          <LegalLinks
            terms={text("reviews/terms-of-service", "terms of service")}
            privacy={text("reviews/privacy-policy", "privacy policy")}
            and={text("reviews/and", " and ")}
          />
        </>
      )}
    </p>
  );
}

function Bar({ review }: OfReview) {
  const { dispatch, navigate, text } = useApp();
  const ownId = useQuery(":current-account")?.id;
  const reviewer = useReviewerName(review);
  const hasSeenTerms = useQuery(":ui/seen?", TERMS_HINT);
  const close = () => {
    if (!hasSeenTerms) dispatch(event(":ui/mark-seen", { item: TERMS_HINT }));
    dispatch(toggleTools);
  };
  const isByOther = reviewer && review["reviewer-id"] !== ownId;
  const isRequester = review["requested-by"] === ownId;
  return (
    <footer className="review-panel-bar">
      <button type="button" className="review-panel-title truncate" onClick={close}>
        {isByOther ? text("reviews/review-by", "Review by ") : text("reviews/review", "Review ")}
        <b>{isByOther ? reviewer : reviewName(review)}</b>
      </button>
      {review.token && <ShareButton menuId="tools" token={review.token} />}
      {isRequester && (
        <SecondaryButton small onClick={navigate(topic(":drafts", review["draft-id"]))}>
          {text("reviews/continue-writing", "Continue writing")}
        </SecondaryButton>
      )}
      {!isRequester && review["resolved-at"] && (
        <b className="flex-c gap1 semibold">
          {text("reviews/concluded", "Concluded")}
          <Icon icon=":ui/check" size={16} color="green-60" />
        </b>
      )}
    </footer>
  );
}

function ReviewToolsPanel() {
  const { text } = useApp();
  const review = useQuery(":reviews/shown");
  const ownId = useQuery(":current-account")?.id;
  const place = useKeptPlace(`review ${review?.id}`);
  if (!isLoaded(review)) return null;
  const isWriting = review["reviewer-id"] === ownId && !review["resolved-at"];
  return (
    <>
      <div ref={place} className="review-panel-body">
        <LabelledText label={text("sidebar.reviews/context", "Context")} text={review.context} />
        {!review.outline && <Changes />}
        <Comments review={review} isWriting={isWriting} />
        {isWriting ? (
          <ConclusionForm key={review.id} review={review} />
        ) : (
          <LabelledText label={text("reviews/conclusion", "Conclusion")} text={review.conclusion} />
        )}
      </div>
      <TermsNote />
      <Bar review={review} />
    </>
  );
}

const keepFromFrame = (press: SyntheticEvent) => press.stopPropagation();

/** The round button at the upper right, and the panel that it opens. */
export function ReviewTools() {
  const { dispatch, text } = useApp();
  const shown = useQuery(":topic");
  const isWanted = Boolean(useQuery(":review-tools")?.["open?"]);
  // A comment's card opens where the panel lies, which steps aside meanwhile.
  const hasCard = [useQuery(":comments/open-comment-id"), useQuery(":comments/new-place") === ":page"].some(
    Boolean,
  );
  const isOpen = isWanted && !hasCard;
  const toggle = hasCard
    ? event(":comments/?close", { "after-events": isWanted ? [] : [toggleTools] })
    : toggleTools;
  if (shown?.[0] !== ":reviews" && shown?.[0] !== ":reviews-pre") return null;
  const label = text("reviews/tools", "Review tools");
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps presses from the page
    <div className="review-tools" onMouseDown={keepFromFrame}>
      <button
        type="button"
        className="review-tools-button"
        aria-label={label}
        aria-expanded={isOpen}
        onClick={() => dispatch(toggle)}
      >
        <Icon icon=":sidebar/reviews" size={20} noColor />
      </button>
      {isOpen && (
        <div role="dialog" aria-label={label} className="panel review-panel fade-in">
          {shown[0] === ":reviews" ? <ReviewToolsPanel /> : <PreReviewPanel token={shown[1]} />}
        </div>
      )}
    </div>
  );
}
