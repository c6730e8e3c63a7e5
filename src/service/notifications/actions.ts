import { dict } from "@model/data";
import { newestFirst } from "@model/notifications/kinds";
import { serveAction, serveQuery } from "@service/requests/registry";
import { type Fields, fieldsOf, isText } from "@service/requests/request-checks";
import type { Store } from "@service/storage/store";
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
  return dict([[[":notifications/current"], { notifications }]]);
});

function namedIds(fields: Fields): readonly string[] {
  const given = fields["notification-ids"] ?? [fields["notification-id"]];
  return Array.isArray(given) ? [...new Set(given.filter(isText))] : [];
}

/** Nothing shows an archived one again. That of a reaction stays, so that it doesn't come a second time. */
function save(store: Store, notification: StoredNotification): void {
  const isNeeded = !notification["archived-at"] || notification.action.kind === "comment-reaction";
  if (isNeeded) store.put(":notifications", notification.id, notification);
  else store.remove(":notifications", notification.id);
}

type Change = (notification: StoredNotification, fields: Fields) => StoredNotification;

/** Changes those of the named ones that are the account's own, and tells all its windows. */
function serveChange(
  id: `:notifications/${"archive" | "mark-seen" | "toggle-bookmark"}`,
  change: Change,
): void {
  serveAction(id, ({ store, connections, account }, params) => {
    const fields = fieldsOf(params);
    const changed = namedIds(fields)
      .flatMap((each) => store.get(":notifications", each) ?? [])
      .filter((each) => each["account-id"] === account.id)
      .map((each) => change(each, fields));
    if (changed.length === 0) return {};
    store.transaction(() => {
      for (const each of changed) save(store, each);
    });
    const marks = changed.map((each) => ({
      id: each.id,
      "seen-at": each["seen-at"] ?? null,
      "bookmarked-at": each["bookmarked-at"] ?? null,
      "archived-at": each["archived-at"] ?? null,
    }));
    for (const window of connections.ofAccount(account.id)) window.send(":notifications/marked", { marks });
    return {};
  });
}

const noLongerWaiting = { mail: undefined, "unseen-chat": undefined };

serveChange(":notifications/mark-seen", (notification) => ({
  ...notification,
  ...noLongerWaiting,
  "seen-at": notification["seen-at"] ?? new Date(),
}));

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
