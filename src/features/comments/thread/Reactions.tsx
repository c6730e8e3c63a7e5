import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { displayName } from "@client/ui/displays/people";
import { useInstanceId } from "@client/ui/instance";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { useAnswers } from "@client/ui/use-answers";
import type { CommentRecord } from "@model/comments/records";
import { quickEmojis, reactorsOf } from "@model/comments/records";

function QuickReactionRow({ onPick }: { readonly onPick: (emoji: string) => void }) {
  return (
    <div className="quick-reactions">
      {quickEmojis.map((emoji) => (
        <button key={emoji} type="button" onClick={() => onPick(emoji)}>
          {emoji}
        </button>
      ))}
    </div>
  );
}

export function EmojiPicker({
  commentId,
  size = 16,
}: {
  readonly commentId: string;
  readonly size?: number;
}) {
  const { dispatch, text } = useApp();
  const flag = [":comments/emoji-picker", useInstanceId()];
  const pick = (emoji: string) => {
    dispatch(event(":ui/toggle-off", { flag }));
    dispatch(event(":comments/toggle-reaction", { "comment-id": commentId, emoji }));
  };
  return (
    <MenuButton
      icon=":import_feedback/5"
      size={size}
      aria-label={text("comments/add-reaction", "Add reaction")}
      popoverFlag={flag}
      autoFlip
      rawElement={<QuickReactionRow onPick={pick} />}
    />
  );
}

function Reaction({ comment, emoji }: { readonly comment: CommentRecord; readonly emoji: string }) {
  const { onEvent } = useApp();
  const ids = reactorsOf(comment, emoji);
  const ownId = useQuery(":current-account")?.id;
  return (
    <button
      type="button"
      title={useAnswers(":account-info", ids).map(displayName).join(", ")}
      aria-pressed={ids.some((id) => id === ownId)}
      disabled={!useQuery(":comments/may-comment?")}
      onClick={onEvent(event(":comments/toggle-reaction", { "comment-id": comment.id, emoji }))}
    >
      {emoji} <b>{ids.length}</b>
    </button>
  );
}

const shownEmojis = (comment: CommentRecord): readonly string[] =>
  quickEmojis.filter((emoji) => reactorsOf(comment, emoji).length > 0);

export function ReactionsRow({ comment }: { readonly comment: CommentRecord }) {
  const emojis = shownEmojis(comment);
  if (emojis.length === 0) return null;
  return (
    <div className="comment-reactions">
      {emojis.map((emoji) => (
        <Reaction key={emoji} comment={comment} emoji={emoji} />
      ))}
    </div>
  );
}
