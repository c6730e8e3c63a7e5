import { dict } from "@model/data";
import { newestFirst } from "@model/notifications/kinds";
import { serveAction, serveQuery } from "@service/requests/registry";
import { type Fields, fieldsOf, isText } from "@service/requests/request-checks";
import { noLongerWaiting, saveMarks, seen } from "./marks";
import type { StoredNotification } from "./records";
import { notificationView } from "./view";

const MOST_LISTED = 1000;

serveQuery(":notifications/current", (request) => {
  const notifications = request.store
    .find(":notifications", "account-id", request.account.id)
    .filter((each) => !each["archived-at"])
    .sort(newestFirst)
    .filter((each, index) => index < MOST_LISTED || each["bookmarked-at"])
    .flatMap((each) => notificationView(request, each) ?? []);
  const isOnlyWindow = request.connections.ofAccount(request.account.id).length < 2;
  return dict([[[":notifications/current"], { notifications, "only-window?": isOnlyWindow }]]);
});

function namedIds(fields: Fields): readonly string[] {
  const given = fields["notification-ids"] ?? [fields["notification-id"]];
  return Array.isArray(given) ? [...new Set(given.filter(isText))] : [];
}

type Change = (notification: StoredNotification, fields: Fields) => StoredNotification;

/** Changes those of the named ones that are the account's own, and tells all its windows. */
function serveChange(
  id: `:notifications/${"archive" | "mark-seen" | "toggle-bookmark"}`,
  change: Change,
): void {
  serveAction(id, (request, params) => {
    const fields = fieldsOf(params);
    const changed = namedIds(fields)
      .flatMap((each) => request.store.get(":notifications", each) ?? [])
      .filter((each) => each["account-id"] === request.account.id)
      .map((each) => change(each, fields));
    saveMarks(request, changed);
    return {};
  });
}

serveChange(":notifications/mark-seen", seen);

serveChange(":notifications/archive", (notification) => ({
  ...notification,
  ...noLongerWaiting,
  "archived-at": new Date(),
  "bookmarked-at": undefined,
}));

serveChange(":notifications/toggle-bookmark", (notification, fields) => ({
  ...notification,
  "bookmarked-at": fields["bookmarked-at"] instanceof Date ? fields["bookmarked-at"] : undefined,
}));
