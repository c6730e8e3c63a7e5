import { rootIdOf } from "@model/comments/records";
import { pairKey } from "@service/comments/records";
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

export function isAboutReadComment(
  store: Store,
  { "account-id": accountId, action }: StoredNotification,
): boolean {
  const comment = store.get(":comments", action["comment-id"]);
  if (!comment || action.kind === "comment-reaction") return false;
  return (
    comment.serial <= (store.get(":comment-readings", pairKey(accountId, rootIdOf(comment)))?.serial ?? 0)
  );
}

const unseenOf = ({ store, account }: SignedIn): readonly StoredNotification[] =>
  store.find(":notifications", "account-id", account.id).filter((each) => !each["seen-at"]);

/** Who has read a thread needn't be told of it again. */
export function markRead(request: SignedIn): void {
  const read = unseenOf(request).filter((each) => isAboutReadComment(request.store, each));
  // Who talks in a chat would find a row for each of its messages.
  const isDone = (each: StoredNotification) => each["unseen-chat"] && !each["bookmarked-at"];
  saveMarks(
    request,
    read.map((each) => ({ ...seen(each), ...(isDone(each) && { "archived-at": new Date() }) })),
  );
}

/** Who has accepted or rejected an invitation needn't be told of it any more. */
export function markAnswered(request: SignedIn, invitationId: string): void {
  const about = unseenOf(request).filter(({ action }) => action.info["invitation-id"] === invitationId);
  saveMarks(request, about.map(seen));
}
