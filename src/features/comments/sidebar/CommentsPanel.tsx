import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { usePlaceName } from "@client/ui/kept-places";
import { WindowedList } from "@client/ui/lists/WindowedList";
import { useEffect } from "react";
import { ChatButton } from "../chat/ChatPanel";
import type { CommentsFetch } from "../state";
import { CommentListItem } from "./CommentListItem";
import { ViewSettings } from "./ViewSettings";

function StepButtons({ size }: { readonly size: number }) {
  const { dispatch, text } = useApp();
  const step = (id: ":comments/prev" | ":comments/next") => (click: { readonly shiftKey: boolean }) =>
    dispatch(event(id, { "unread?": click.shiftKey }));
  const look = { size, small: size < 20, keepFocus: true };
  return (
    <>
      <IconButton
        {...look}
        icon=":arrow/up"
        aria-label={text("comments/previous", "Previous comment")}
        onClick={step(":comments/prev")}
      />
      <IconButton
        {...look}
        icon=":arrow/down"
        aria-label={text("comments/next", "Next comment")}
        onClick={step(":comments/next")}
      />
    </>
  );
}

function useFetch(): CommentsFetch {
  return useQuery(":comments/for-draft-fetch", useQuery(":comments/draft-id") ?? "") ?? {};
}

/** Whether the list leaves out more than what is resolved. */
function useIsNarrowed(): boolean {
  const { "account-id": accountId, tag, "mentioning-me?": isForMe } = useQuery(":comments/filter") ?? {};
  const hidesDeleted = useQuery(":comments/settings")?.["hide-deleted-ps?"];
  return Boolean(accountId || tag || isForMe || hidesDeleted);
}

function Toolbar() {
  const { text } = useApp();
  const isLoading = useFetch()["remote/loading?"];
  const below = (label: string) => ({ label, placement: ":bottom" as const });
  return (
    <div className="flex-c ml-auto">
      <IconButton
        icon=":sidebar/view-settings"
        size={16}
        small
        active={[useQuery(":comments/filter")?.["open?"], useIsNarrowed()].some(Boolean)}
        activeColor=":primary"
        tooltip={below(text("comments/view-settings", "Comment view settings"))}
        onClick={event(":comments/toggle-view-settings")}
      />
      <IconButton
        icon=":ui/reload"
        size={16}
        small
        loading={isLoading}
        tooltip={below(text("comments/reload", "Reload comments"))}
        onClick={event(":comments/reload-for-draft", { "force?": true })}
      />
      {useQuery(":comments/takes-new?") && (
        <IconButton
          icon=":ui/plus"
          size={16}
          small
          tooltip={{
            ...below(text("comments/add-global", "Add a global comment")),
            shortcut: ":comments/global",
          }}
          onClick={event(":comments/start-thread")}
        />
      )}
    </div>
  );
}

const itself = (id: string) => id;
const itemView = (_: number, id: string) => <CommentListItem id={id} />;
const LIST_ID = "comments";

function List() {
  const { dispatch, text } = useApp();
  const ids = useQuery(":comments/sidebar-ids") ?? [];
  const hidden = (useQuery(":comments/all-ids") ?? []).length - ids.length;
  const isIndexed = useQuery(":comments/indexed?");
  const openId = useQuery(":comments/open-comment-id");
  const hasFailed = useFetch()["remote/error"];
  const mayComment = useQuery(":comments/takes-new?");
  const placeName = usePlaceName("comments");
  useEffect(() => {
    if (openId && isIndexed)
      dispatch(event(":comments/show-in-list", { "comment-id": openId, "list-id": LIST_ID }));
  }, [dispatch, openId, isIndexed]);
  if (hasFailed)
    return <p className="pa3 f7 tc error-ink">{text("comments/load-error", "Error loading comments")}</p>;
  if (!isIndexed) {
    return (
      <p className="flex-cc gap2 pa3 f7 muted">
        {text("comments/loading", "Loading comments")}
        <LoadingDots small />
      </p>
    );
  }
  if (ids.length === 0 && hidden > 0)
    return (
      <EmptyState icon=":sidebar/comments" title={text("comments/hidden", "Hidden comments: %1", [hidden])}>
        <span className="mt2">
          <SecondaryButton small onClick={event(":comments/show-all")}>
            {text("comments/show-all", "Show all")}
          </SecondaryButton>
        </span>
      </EmptyState>
    );
  if (ids.length === 0)
    return (
      <EmptyState icon=":sidebar/comments" title={text("comments/none", "No comments so far.")}>
        {mayComment && <p>{text("comments/how-to", "Select words in the text to comment on them.")}</p>}
      </EmptyState>
    );
  return (
    <WindowedList
      items={ids}
      itemKey={itself}
      itemView={itemView}
      estimatedHeight={96}
      refId={LIST_ID}
      placeName={placeName}
      paddingTop="0.5rem"
      paddingBottom="1rem"
    />
  );
}

export function CommentsPanel() {
  const { text } = useApp();
  return (
    <div className="comments-panel">
      <header>
        <div className="flex-c">
          <h2>{text("comments", "Comments")}</h2>
          <StepButtons size={12} />
        </div>
        <Toolbar />
      </header>
      {useQuery(":comments/filter")?.["open?"] && <ViewSettings />}
      <div className="comments-list">
        <List />
      </div>
    </div>
  );
}

/** Above the page, on the comments tab of a narrow window. */
export function NarrowCommentsBar() {
  const { text } = useApp();
  return (
    <>
      <h1 className="f4 semibold ml2 mr-auto">{text("comments", "Comments")}</h1>
      <StepButtons size={24} />
      <ChatButton size={24} />
    </>
  );
}
