import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { PageContainer } from "@client/page/PageContainer";
import { Placed } from "@client/shell/places";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { type CSSProperties, useEffect } from "react";

function NotShown() {
  const { navigate, text } = useApp();
  const account = useQuery(":current-account");
  const isSignedIn = Boolean(account);
  const isRefused = useQuery(":review-tools")?.["refused?"];
  const reason = account
    ? text(
        "reviews/not-yours",
        "It was taken back, or %1 wasn't asked for it. Log in with the account that was.",
        [account.email || text("drafts/this-account", "this account")],
      )
    : text("reviews/log-in-first", "Log in with the account that was asked for it.");
  const shown = useQuery(":topic");
  const toDesk = navigate(topic(":desk"));
  const toLogin =
    shown && event(":request-login-then-event", { event: event(":transition", { topic: shown }) });
  return (
    <EmptyState icon=":sidebar/reviews" title={text("reviews/not-shown", "This review can't be shown.")}>
      {isRefused && <p className="mt1">{reason}</p>}
      <span className="flex-cc gap2 mt2">
        <SecondaryButton onClick={isSignedIn ? toDesk : toLogin}>
          {isSignedIn ? text("reviews/to-desk", "Back to Desk") : text("session/log-in", "Log in")}
        </SecondaryButton>
        {shown && (
          <SecondaryButton onClick={event(":transition", { topic: shown, "force?": true })}>
            {text("try-again", "Try again")}
          </SecondaryButton>
        )}
      </span>
    </EmptyState>
  );
}

/** In place of the page or the board, in both topics of a review. */
export function ReviewLayout() {
  const loading = useQuery(":loading-state");
  const isOutline = useQuery(":reviews/shown")?.outline;
  const isNarrow = useQuery(":window/narrow?");
  const isBoard = useOpen(":outline/board?") && !isNarrow;
  const hasTools = useQuery(":review-tools")?.["open?"];
  if (loading === ":done")
    return (
      <>
        {isOutline || isBoard ? (
          <Placed at="board" />
        ) : (
          <div className={classes("review-page", hasTools && "has-tools")}>
            <PageContainer />
          </div>
        )}
        <Stamps />
      </>
    );
  return <main className="flex-cc flex-g1">{loading === ":error" ? <NotShown /> : <LoadingDots />}</main>;
}

const useWatermark = (): boolean => Boolean(useQuery(":reviews/shown")?.info?.["watermark?"]);

const refuse = (drag: Event) => drag.preventDefault();

/** A watermarked review prints as a blank page, and its words can't be dragged out. The clipboard refuses by itself. */
export function Protection() {
  const isProtected = useWatermark();
  useEffect(() => {
    if (!isProtected) return;
    document.addEventListener("dragstart", refuse, true);
    return () => document.removeEventListener("dragstart", refuse, true);
  }, [isProtected]);
  return isProtected && <style type="text/css">{"@media print { html, body {display: none} }"}</style>;
}

/** They lie over the view, since a document or a phone has no page breaks. */
function Stamps() {
  const shown = useQuery(":topic");
  const name = useQuery(":reviews/shown")?.info?.name?.trim();
  const reader = useQuery(":current-account")?.email;
  const link = useQuery(":reviews/by-token", shown?.[0] === ":reviews-pre" ? shown[1] : "");
  const stamp = name || reader || link?.["requester-name"];
  if (!useWatermark() || !stamp) return null;
  return (
    <div className="review-stamps" aria-hidden style={{ "--letters": stamp.length } as CSSProperties}>
      <span>{stamp}</span>
      <span>{stamp}</span>
    </div>
  );
}
