/*
 * Draws one notification of the list: who acted, a sentence about it, its time, and tools to
 * archive, bookmark or mark it seen. The item gets only an id and reads the rest by query, so each
 * row follows its own record. Clicks send events with that id, and the looks follow from whether
 * the record has been seen or bookmarked.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Avatar } from "@client/ui/displays/Avatar";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { TimeAgo } from "@features/comments/thread/parts";
import {
  type Notification,
  type NotificationAction,
  notificationKindIndex,
} from "@model/notifications/kinds";
import { sentenceOf } from "@model/notifications/sentence";
import { memo } from "react";

/**
 * The "satisfies" check holds each value to a known icon while keeping the four keys exact, so a
 * kind that names another icon fails to compile.
 */
const icons = {
  comment: ":sidebar/comments",
  invitation: ":ui/envelope",
  collaborator: ":ui/users",
  draft: ":sidebar/drafts",
} as const satisfies Record<string, IconId>;

function Performer({ action }: { readonly action: NotificationAction }) {
  const { "performer-id": id, info } = action;
  // Name and picture come with the action itself, so no member has to be looked up.
  const member = { id, name: info["performer-name"], "image-id": info["performer-image-id"] };
  return (
    <span className="notification-face" aria-hidden>
      <Avatar member={member} size={2} />
      <span className="notification-kind">
        <Icon icon={icons[notificationKindIndex[action.kind].icon]} size={14} noColor />
      </span>
    </span>
  );
}

/**
 * Stands beside the row's main button, not within it, as HTML allows no button inside another.
 * "Mark seen" goes away once the record has a time for it.
 */
function Tools({ notification }: { readonly notification: Notification }) {
  const { text } = useApp();
  const { id } = notification;
  // The props that the tools have in common, spread into each button.
  const tool = (label: string) => ({
    size: 14,
    small: true,
    tooltip: { label, placement: ":bottom" as const },
  });
  return (
    <div className="notification-tools">
      <IconButton
        icon=":snapshots/archive"
        {...tool(text("notifications/archive", "Archive"))}
        onClick={event(":notifications/archive", { ids: [id] })}
      />
      <IconButton
        icon=":sidebar/pin"
        {...tool(text("notifications/bookmark", "Bookmark"))}
        active={Boolean(notification["bookmarked-at"])}
        onClick={event(":notifications/toggle-bookmark", { id })}
      />
      {!notification["seen-at"] && (
        <IconButton
          icon=":settings/display"
          {...tool(text("notifications/mark-seen", "Mark seen"))}
          onClick={event(":notifications/mark-seen", { "notification-ids": [id] })}
        />
      )}
    </div>
  );
}

/**
 * As the id is the only prop, memo keeps a new render of the list from drawing every row again. A
 * change to the record still arrives through the query.
 */
export const NotificationItem = memo(function NotificationItem({ id }: { readonly id: string }) {
  const { dispatch, text } = useApp();
  const notification = useQuery(":notifications/by-id", id);
  // The list may still name an id whose record isn't held.
  if (!notification) return null;
  const { action, "seen-at": seenAt, "bookmarked-at": bookmarkedAt } = notification;
  // A seen notification counts as past unless it is bookmarked. Seen and bookmarked gives neither
  // class; unseen and bookmarked gives only "is-unseen". The arrow keys in the list rely on
  // "notification-link" being a direct child of "notification".
  return (
    <div className={classes("notification", !seenAt && "is-unseen", seenAt && !bookmarkedAt && "is-past")}>
      <button
        type="button"
        className="notification-link"
        data-notification={id}
        onClick={() => dispatch(event(":notifications/goto-target", { "notification-id": id }))}
      >
        <span className="notification-marks">
          {!seenAt && <span className="notification-dot" role="img" aria-label={text("unseen", "Unseen")} />}
          {bookmarkedAt && <Icon icon=":sidebar/pin-fill" size={10} color=":primary" />}
        </span>
        <Performer action={action} />
        <span className="notification-text">
          <span className="notification-sentence">
            {sentenceOf(action, text).map(({ text: words, style }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a sentence never move
              <span key={index} className={style && `is-${style}`}>
                {words}
              </span>
            ))}
          </span>
          <TimeAgo time={action["inserted-at"]} />
        </span>
      </button>
      <Tools notification={notification} />
    </div>
  );
});
