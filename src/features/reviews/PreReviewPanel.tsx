/*
 * Shows the panel for a review found by its token and offers what the present account can do with
 * it. PreReviewPanel deals with a removed, failed or loading review before it shows the
 * introduction and the buttons. Buttons then tells apart the requester, a visitor who is a guest
 * or has no account, and others, who may start commenting through a mutation. The wish to sign up
 * is local state and swaps the bar for the login form.
 */
import { event } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { displayTitle } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { isGuest } from "@client/core/state/account";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton, PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { usePending } from "@client/ui/use-pending";
import { LoginOrSignup } from "@features/account/sign-in/LoginOrSignup";
import type { Review } from "@model/reviews/review";
import { useState } from "react";
import { isLoaded } from "./state";

const closePanel = event(":reviews/toggle-tools");

/**
 * A missing or blank text leaves out the heading too, so callers can pass optional fields
 * unchecked.
 */
export const LabelledText = ({
  label,
  text,
}: {
  readonly label: string;
  readonly text: string | undefined;
}) =>
  text?.trim() && (
    <section>
      <h3>{label}</h3>
      <p className="review-text">{text}</p>
    </section>
  );

function Intro({ review, requester }: { readonly review: Review; readonly requester: string | undefined }) {
  const { text } = useApp();
  const { info, context } = review;
  // Missing parts fall out before the join, so the dot appears only between two: "by A. Writer ·
  // Drama", or just "Drama" when no author is set.
  const byline = [info["written-by"]?.trim() && `${text("by", "by")} ${info["written-by"]}`, info.genre]
    .filter(Boolean)
    .join(" · ");
  return (
    <div className="review-panel-body tc">
      <header>
        {requester && <p className="muted">{text("reviews/asks", "%1 asks for a review of", [requester])}</p>}
        <h2>{displayTitle(info, text)}</h2>
        {byline && <p className="muted">{byline}</p>}
      </header>
      <LabelledText label={text("logline", "Logline")} text={info.logline} />
      <LabelledText label={text("sidebar.reviews/context", "Context")} text={context} />
    </div>
  );
}

const backHere = { "next-topic": ":current" } as const;

type ButtonsProps = { readonly review: Review; readonly token: string; readonly onSignUp: () => void };

function Buttons({ review, token, onSignUp }: ButtonsProps) {
  const { mutate, text, transition } = useApp();
  const account = useQuery(":current-account");
  const isStarting = usePending(":reviews/start");
  const showReviews = { dispatch: [event(":sidebar/open", { tab: ":reviews" })] };
  // Comes before the guest check, so a guest who requested the review is led to its feedback and
  // not asked to sign up.
  if (account?.id === review["requested-by"])
    return (
      <PrimaryButton onClick={() => transition(topic(":drafts", review["draft-id"]), showReviews)}>
        {text("reviews/view-feedback", "View feedback")}
      </PrimaryButton>
    );
  // These visitors can read on or sign up; the mutation that starts a review is not offered to
  // them.
  if (!account || isGuest(account))
    return (
      <>
        <SecondaryButton small onClick={closePanel}>
          {text("reviews/start-reading", "Start reading")}
        </SecondaryButton>
        <LinkButton fontSize="f7" onClick={onSignUp}>
          {text("reviews/sign-up", "Sign up to comment")}
        </LinkButton>
      </>
    );
  // The review is named to the service by the token from the link, not by an id of its own.
  const start = () =>
    mutate(action(":reviews/start", { token }), {
      then: event(":reviews/started", {}),
      "error-notice": { "default-message": text("reviews/start-error", "Error starting review.") },
    });
  // While the start is pending the button has no handler at all, so a second click can't send the
  // mutation again.
  return (
    <>
      <SecondaryButton onClick={closePanel}>{text("reviews/read-only", "Read only")}</SecondaryButton>
      <PrimaryButton loading={isStarting} onClick={isStarting ? undefined : start}>
        {text("reviews/start-commenting", "Start commenting")}
      </PrimaryButton>
    </>
  );
}

/** What somebody sees who has followed a review's link. */
export function PreReviewPanel({ token }: { readonly token: string }) {
  const { text } = useApp();
  const review = useQuery(":reviews/by-token", token);
  const requester = review?.["requester-name"];
  const hasFailed = useQuery(":loading-state") === ":error";
  const account = useQuery(":current-account");
  const [wantsAccount, setWantsAccount] = useState(false);
  // Tested before failure and loading, so a removed review is reported as removed even if the rest
  // of it never arrives.
  if (review?.["archived-at"])
    return (
      <footer className="review-panel-bar semibold">{text("reviews/removed", "Review was removed")}</footer>
    );
  // Has to precede the loading test: a review that failed to arrive doesn't count as loaded, and
  // the dots would stay for good.
  if (hasFailed)
    return (
      <footer className="review-panel-bar">{text("reviews/loading-error", "Error loading review.")}</footer>
    );
  // The code below reads review.info without a check and relies on this test. A review marked as
  // loading shows the dots as well, even if an earlier copy is there.
  if (!isLoaded(review) || review["remote/loading?"])
    return (
      <footer className="review-panel-bar">
        <LoadingDots small />
      </footer>
    );
  // The account is checked again beside wantsAccount, which is never reset. Once somebody has
  // signed in, the form therefore gives way to the bar by itself, now with the buttons for that
  // account.
  return (
    <>
      <Intro review={review} requester={requester} />
      {wantsAccount && (!account || isGuest(account)) ? (
        <div className="review-sign-up">
          <LoginOrSignup target={backHere} />
        </div>
      ) : (
        <footer className="review-panel-bar">
          <span className="review-panel-title truncate">
            {text("reviews/review", "Review ")}
            <b>{review.info.name}</b>
          </span>
          <Buttons review={review} token={token} onSignUp={() => setWantsAccount(true)} />
        </footer>
      )}
    </>
  );
}
