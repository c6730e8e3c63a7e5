/*
 * Puts a bell in the bar that opens the list of notifications. The bell, its dot and the open
 * state come from one system record, which also holds the order of ids and how many to show. The
 * list cuts the order to that limit and hands single ids to the items, while the place in view
 * decides which filter tab and which settings are offered. Arrow keys move the focus from row to
 * row.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { NavButton } from "@client/shell/bars/NavButton";
import { LinkButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { WindowedList } from "@client/ui/lists/WindowedList";
import { Popover } from "@client/ui/overlays/Popover";
import { lookup } from "@model/data";
import type { NotificationPlace } from "@model/notifications/kinds";
import { type KeyboardEvent, useEffect, useRef } from "react";
import { MuteButton, useMuted } from "./MuteMenu";
import { NotificationItem } from "./NotificationItem";
import { filterSetting, PAGE_SIZE, placeInView } from "./state";

/**
 * With the row height this estimates the panel: three rows give 112 + 288 = 400 pixels, and five
 * would give 592, which the limit cuts to 512.
 */
const HEAD_HEIGHT = 112;
const ROW_HEIGHT = 96;
const MOST_HEIGHT = 512;

/** A main draft's settings are its script's. A reviewer has none for what they review. */
function useSettingsTarget(place: NotificationPlace | undefined): NotificationPlace {
  // With no draft in view the empty id finds nothing, and the place itself is used below.
  const draft = lookup(useQuery(":draft-infos/all"), place?.["draft-id"] ?? "");
  const scriptId = useQuery(":edited-script-id");
  // Comes after the other hooks, as an earlier return would change how many of them run.
  if (useQuery(":review-or-pre?")) return {};
  return draft?.master ? { "script-id": scriptId } : (place ?? {});
}

function Tabs({
  place,
  order,
}: {
  readonly place: NotificationPlace | undefined;
  /**
   * Every id in the list, also those beyond the shown limit. "Mark all read" sends them all.
   */
  readonly order: readonly string[];
}) {
  const { dispatch, text } = useApp();
  // The filter setting may outlast the place it was chosen in. Without a place there is no second
  // tab, so "All" shows as pressed.
  const isFiltered = useQuery(":ui/setting-value", filterSetting) === ":this" && place !== undefined;
  const here = place?.["project-id"]
    ? text("notifications/this-project", "This Project")
    : text("notifications/this-script", "This Script");
  // A null value stands for "All", which is pressed exactly when nothing is filtered.
  const tab = (label: string, value: ":this" | null) => (
    <button
      type="button"
      className="notification-tab"
      aria-pressed={isFiltered === (value !== null)}
      onClick={() => dispatch(event(":notifications/set-filter", { value }))}
    >
      {label}
    </button>
  );
  const quiet = { fontSize: "f9", color: ":muted", removeDecorations: true } as const;
  return (
    <div className="notification-tabs">
      {tab(text("notifications/all-read", "All"), null)}
      {place && tab(here, ":this")}
      <LinkButton {...quiet} className="ml-auto" onClick={event(":notifications/archive-read")}>
        {text("notifications/archive-read", "Archive read")}
      </LinkButton>
      <LinkButton {...quiet} onClick={event(":notifications/mark-seen", { "notification-ids": order })}>
        {text("notifications/mark-all-read", "Mark all read")}
      </LinkButton>
    </div>
  );
}

/**
 * Moves the focus one row up or down. It finds rows by their class names in the DOM, so it reaches
 * only those drawn at the moment.
 */
function walkRows(key: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[key.key];
  // React passes events up the component tree, even out of a portal. A key pressed in an overlay
  // may thus arrive here with a target outside the panel, and is left alone.
  if (!step || !(key.target instanceof Element) || !key.currentTarget.contains(key.target)) return;
  key.preventDefault();
  const rows = [...key.currentTarget.querySelectorAll<HTMLElement>(".notification-link")];
  const current = key.target.closest(".notification");
  const index = rows.findIndex((row) => row.parentElement === current);
  // From outside the rows, as when the panel itself has the focus, either arrow goes to the first
  // row. Past either end there is no element, so the focus stays: from row 0 upwards the index is
  // -1, which finds nothing.
  rows[index < 0 ? 0 : index + step]?.focus();
}

/**
 * Defined outside the component, so the list gets the same functions on every render.
 */
const itself = (id: string) => id;
const itemView = (_: number, id: string) => <NotificationItem id={id} />;

function NotificationList() {
  const { text } = useApp();
  const { order, "shown-limit": limit = PAGE_SIZE } = useQuery(":notifications/system");
  const place = placeInView(useQuery(":topic"), useQuery(":edited-draft/id"));
  const target = useSettingsTarget(place);
  const panel = useRef<HTMLDivElement>(null);
  // Gives the panel the focus when it mounts, so that the arrow keys work at once, without
  // scrolling the page to it.
  useEffect(() => panel.current?.focus({ preventScroll: true }), []);
  const shown = order.slice(0, limit);
  // An empty list sets no height and leaves it to the styles.
  const height =
    shown.length > 0 ? Math.min(MOST_HEIGHT, HEAD_HEIGHT + ROW_HEIGHT * shown.length) : undefined;
  const title = text("notifications", "Notifications");
  // False when all are shown, and React draws nothing for it.
  const more = shown.length < order.length && (
    <LinkButton fontSize="f7" className="w-100 pa3" onClick={event(":notifications/show-more")}>
      {text("notifications/show-more", "Show more...")}
    </LinkButton>
  );
  return (
    <div
      ref={panel}
      role="dialog"
      aria-label={title}
      tabIndex={-1}
      className="panel notification-list"
      style={{ height }}
      onKeyDown={walkRows}
    >
      <header>
        <h2>{title}</h2>
        <MuteButton />
        <IconButton
          icon=":phosphor/gear-six"
          size={20}
          aria-label={text("notifications/settings", "Notification settings")}
          onClick={event(":notifications.settings/open", target)}
        />
      </header>
      <Tabs place={place} order={order} />
      {shown.length > 0 ? (
        <WindowedList
          className="notification-rows"
          items={shown}
          itemKey={itself}
          itemView={itemView}
          estimatedHeight={ROW_HEIGHT}
          // When a new one has come, the list begins at its top.
          placeName={`notifications ${order.length} ${order[0]}`}
          footer={more}
        />
      ) : (
        <p className="pa4 tc f7 muted">{text("notifications/empty", "No new notifications.")}</p>
      )}
    </div>
  );
}

export function NotificationsButton() {
  const { text } = useApp();
  const button = useRef<HTMLButtonElement>(null);
  const { "open?": isOpen = false, "unseen-count": unseen } = useQuery(":notifications/system");
  const isQuiet = useMuted();
  // No bell without an account. All hooks have run by this line, so the early return keeps their
  // order.
  if (!useQuery(":current-account")) return null;
  // Muting hides the dot and the colour, but the unseen count itself goes on.
  const hasNews = unseen > 0 && !isQuiet;
  return (
    <span className="notification-bell">
      <NavButton
        ref={button}
        id="notifications-button"
        icon={isQuiet ? ":things/bell-slash" : ":things/bell"}
        color={isQuiet ? ":strong-muted" : hasNews ? ":primary" : undefined}
        label={text("notifications", "Notifications")}
        active={isOpen}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={event(":notifications/toggle-list", {})}
      />
      {hasNews && (
        <span
          role="img"
          className="notification-dot"
          aria-label={text("notifications/unseen", "%1 unseen", [unseen])}
        />
      )}
      <Popover
        open={isOpen}
        anchor={button}
        anchorCorner="bottom left"
        popoverCorner="top left"
        offset={[0, -4]}
        zIndex={20000}
        shadowEvent={event(":notifications/toggle-list", { "close?": true })}
      >
        <NotificationList />
      </Popover>
    </span>
  );
}
