import { rootIdOf } from "@model/comments/records";
import type { SignedIn } from "@service/requests/registry";
import type { Store } from "@service/storage/store";
import type { StoredNotification } from "./records";

export const noLongerWaiting = { mail: undefined, "unseen-chat": undefined };

export const seen = (notification: StoredNotification): StoredNotification => ({
  ...notification,
  ...noLongerWaiting,
  "seen-at": notification["seen-at"] ?? new Date(),
});

/** Nothing shows an archived one again. That of a reaction stays, so that it doesn't come a second time. */
function save(store: Store, notification: StoredNotification): void {
  const isNeeded = !notification["archived-at"] || notification.action.kind === "comment-reaction";
  if (isNeeded) store.put(":notifications", notification.id, notification);
  else store.remove(":notifications", notification.id);
}

/** Stores changed notifications of the account, and tells all its windows. */
export function saveMarks(
  { store, connections, account }: SignedIn,
  changed: readonly StoredNotification[],
): void {
  if (changed.length === 0) return;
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
}

/** Who has read a thread up to there needn't be told of it again. */
export function markRead(request: SignedIn, root: { readonly id: string }, serial: number): void {
  const { store, account } = request;
  const isRead = ({ action, ...notification }: StoredNotification) => {
    if (notification["seen-at"] || action.kind === "comment-reaction") return false;
    const comment = store.get(":comments", action["comment-id"]);
    return comment !== undefined && rootIdOf(comment) === root.id && comment.serial <= serial;
  };
  saveMarks(request, store.find(":notifications", "account-id", account.id).filter(isRead).map(seen));
}
