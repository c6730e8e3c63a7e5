import { event } from "@client/core/loop/events";
import { placeModal, placeView } from "@client/shell/places";
import { placeSettingsTab } from "@features/settings/registry";
import { NotificationsButton } from "./NotificationList";
import { AccountNotificationsPanel, NotificationSettingsDialog } from "./NotificationSettings";
import { dialogFlag } from "./settings-events";
import "./list-events";
import "./loading";
import "./mute";
import "./notifications.css";

placeView("notifications-button", NotificationsButton);
placeSettingsTab(":account/notifications", AccountNotificationsPanel);
placeModal("notification-settings", {
  open: dialogFlag,
  shadowEvent: event(":notifications.settings/close"),
  "aria-labelledby": "notification-settings-title",
  view: NotificationSettingsDialog,
});
