import { dict } from "@model/data";
import { newestFirst } from "@model/notifications/kinds";
import { serveAction, serveQuery } from "@service/requests/registry";
import { type Fields, fieldsOf, isText } from "@service/requests/request-checks";
import type { Store } from "@service/storage/store";
import { storageTrouble } from "@service/storage/trouble";
import { noLongerWaiting, saveMarks, seen } from "./marks";
import type { StoredNotification } from "./records";
import { notificationView } from "./view";

const MOST_LISTED = 1000;

/** Some with each list: the years before this was done may have left thousands. */
const MOST_REMOVED = 500;

/** Nobody sees them again, and each list would read them all. */
function removeOld(store: Store, old: readonly StoredNotification[]): void {
  if (old.length === 0) return;
  try {
    store.transaction(() => {
      for (const { id } of old.slice(-MOST_REMOVED)) store.remove(":notifications", id);
    });
  } catch (error) {
    // On a full disk people must still be able to read.
    if (!storageTrouble(error)) throw error;
  }
}

serveQuery(":notifications/current", (request) => {
  const all = request.store
    .find(":notifications", "account-id", request.account.id)
    .filter((each) => !each["archived-at"])
    .sort(newestFirst);
  const isKept = (each: StoredNotification, index: number) =>
    index < MOST_LISTED || Boolean(each["bookmarked-at"]);
  const notifications = all.filter(isKept).flatMap((each) => notificationView(request, each) ?? []);
  removeOld(
    request.store,
    all.filter((each, index) => !isKept(each, index) && !each.mail),
  );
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
