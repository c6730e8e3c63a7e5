import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { classes } from "@client/ui/styles/colors";
import type { CommentRecord } from "@model/comments/records";
import { isChat, mayDelete } from "@model/comments/records";
import { CommentTagSelect } from "../tags/CommentTagSelect";
import { CloseButton, keepToItself } from "./parts";
import { EmojiPicker } from "./Reactions";

function useMenuItems(comment: CommentRecord): readonly MenuItem[] {
  const { text } = useApp();
  const mayChange = useQuery(":comments/may-comment?");
  const accountId = useQuery(":current-account")?.id;
  const isOwn = accountId === comment["account-id"] && mayChange;
  const isDeletable = mayDelete(comment, accountId, useQuery(":drafts/my-role")) && mayChange;
  const ofComment = { "comment-id": comment.id };
  const copied = event(":notifications/flash", {
    message: text("ui/copied", "Copied to clipboard"),
    emoji: "📋",
  });
  const items: readonly (MenuItem | false)[] = isChat(comment)
    ? [
        mayChange && {
          label: text("comments/add-description", "Add description"),
          icon: ":ui/edit",
          "on-click": event(":chat/prompt-description", { "chat-id": comment.id }),
        },
        mayChange && {
          label: comment["resolved-at"]
            ? text("sidebar.comments/unarchive", "Unarchive")
            : text("sidebar.comments/archive", "Archive"),
          icon: ":snapshots/archive",
          "on-click": event(":comments/toggle-complete", ofComment),
        },
      ]
    : [
        {
          label: text("comments/copy-link", "Copy link to comment"),
          icon: ":ui/link",
          "copy-value": ":topic-url",
          "clipboard-query": ofComment,
          "clipboard-events": [copied],
        },
        isOwn && {
          label: text("sidebar.comments/edit", "Edit"),
          icon: ":ui/edit",
          "on-click": event(":comments/start-edit", ofComment),
        },
      ];
  const removal: MenuItem | false = isDeletable && {
    label: text("comments/delete", "Delete"),
    icon: ":ui/trash",
    "icon-color": "error-ink",
    "label-color": "error-ink",
    "on-click": event(":comments/?delete", ofComment),
  };
  return [...items, removal].filter((item) => item !== false);
}

function ResolveButton({ comment }: { readonly comment: CommentRecord }) {
  const { text } = useApp();
  const isResolved = Boolean(comment["resolved-at"]);
  const label = isResolved
    ? text("comments/unresolve", "Unresolve")
    : text("sidebar.comments/resolve", "Resolve");
  return (
    <IconButton
      icon={isResolved ? ":arrow/undo" : ":ui/check"}
      size={16}
      small
      tooltip={{ label, placement: ":bottom" }}
      onClick={event(":comments/toggle-complete", { "comment-id": comment.id })}
    />
  );
}

type Props = { readonly comment: CommentRecord; readonly hasCloseButton?: boolean };

/** The actions at a comment's top right. They show with the pointer or the focus, or always with a close button. */
export function CommentMenu({ comment, hasCloseButton }: Props) {
  const { text } = useApp();
  const items = useMenuItems(comment);
  const isStored = !comment["pending?"];
  const mayAct = useQuery(":comments/may-comment?") && isStored && !isChat(comment);
  const isRoot = !comment["reply-to"];
  const scriptId = useQuery(":reviews/script-id");
  // Who knows the script only by a review has none of its tags and can't make any.
  const isReviewer = useQuery(":review?") && !scriptId;
  // Whoever asked for the review has yet to read it.
  const isWithheld = useQuery(":comments/withheld?");
  if (!hasCloseButton && (!isStored || items.length === 0)) return null;
  return (
    // biome-ignore lint/a11y: it only keeps clicks in its menus from opening the comment
    <div className={classes("comment-menu", hasCloseButton && "is-plain")} onClick={keepToItself}>
      {mayAct && isRoot && !isWithheld && <ResolveButton comment={comment} />}
      {mayAct && <EmojiPicker commentId={comment.id} />}
      {mayAct && isRoot && !isReviewer && <CommentTagSelect comment={comment} />}
      {isStored && items.length > 0 && (
        <MenuButton items={items} autoFlip aria-label={text("more", "More")} />
      )}
      {hasCloseButton && <CloseButton />}
    </div>
  );
}
