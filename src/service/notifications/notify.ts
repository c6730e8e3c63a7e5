import { isChat } from "@model/comments/records";
import type { NotificationAction, NotificationInfo, NotificationPlace } from "@model/notifications/kinds";
import { wantsMails, wantsNotification } from "@model/notifications/settings";
import { assistantAccountId } from "@model/product/assistant";
import { pairKey, repliesTo } from "@service/comments/records";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { hashToken } from "@service/storage/secrets";
import type { Store } from "@service/storage/store";
import { isAboutReadComment } from "./marks";
import { notificationSettings, type StoredNotification } from "./records";
import { notificationView } from "./view";

/** Something that has happened. The nearest of draft, script and project is enough to say where. */
type Cause = Omit<NotificationAction, "inserted-at" | "info"> & { readonly info?: NotificationInfo };

/** With every level of its place, and with their names as they are at this moment. */
function actionOf(store: Store, cause: Cause): NotificationAction {
  const named = store.get(":drafts", cause["draft-id"]);
  const script = store.get(":scripts", named?.["script-id"] ?? cause["script-id"]);
  const project = store.get(":projects", script ? script["project-id"] : cause["project-id"]);
  return {
    ...cause,
    "inserted-at": new Date(),
    "draft-id": named?.id ?? script?.["master-id"],
    "script-id": script?.id,
    "project-id": project?.id,
    info: {
      ...cause.info,
      "script-title": script?.title ?? project?.name,
      ...(named && !named.master && { "draft-description": named.description ?? "" }),
    },
  };
}

/** A main draft has no settings of its own: it goes by its script. */
const settingsPlace = (action: NotificationAction): NotificationPlace =>
  action.info["draft-description"] === undefined ? { ...action, "draft-id": undefined } : action;

/** Older copies of an assignment have their student's address for a title and its name for a subtitle. */
function titleFor({ store }: Service, { info, ...place }: NotificationAction, accountId: string) {
  const title = info["script-title"];
  const isOwn = title !== undefined && title === store.get(":accounts", accountId)?.email;
  return (isOwn && store.get(":scripts", place["script-id"])?.subtitle) || title;
}

/** A reaction that is taken back and set again is the same one. */
function idOf(action: NotificationAction, accountId: string): string {
  if (action.kind !== "comment-reaction") return newId();
  return hashToken([accountId, action["performer-id"], action["comment-id"], action.info.emoji].join(" "));
}

function push(service: Service, stored: StoredNotification): void {
  const windows = service.connections.ofAccount(stored["account-id"]);
  const notification = windows.length > 0 && notificationView(service, stored);
  if (notification) for (const window of windows) window.send(":notifications/notify", { notification });
}

/**
 * Call it in the transaction of the cause, with all accounts that it concerns. Leaving out the performer and
 * following each receiver's settings is done here. What has a mail of its own isn't mailed again.
 */
export function notify(
  service: Service,
  cause: Cause,
  accountIds: Iterable<string>,
  { hasOwnMail = false }: { readonly hasOwnMail?: boolean } = {},
): void {
  const { store } = service;
  const receivers = new Set(accountIds);
  receivers.delete(cause["performer-id"]);
  receivers.delete(assistantAccountId);
  if (receivers.size === 0) return;
  const action = actionOf(store, cause);
  const place = settingsPlace(action);
  const root = cause.kind === "comment-new" ? store.get(":comments", action.info["reply-to"]) : undefined;
  const writers = new Set(root && [root, ...repliesTo(store, root)].map((each) => each["account-id"]));

  /** Its message may have been deleted, or read in the chat. */
  const isNews = (each: StoredNotification) =>
    !isAboutReadComment(store, each) && notificationView(service, each) !== undefined;

  function notificationFor(accountId: string): StoredNotification | undefined {
    const settings = notificationSettings(store, accountId);
    if (!wantsNotification(cause.kind, settings, place, writers.has(accountId))) return undefined;
    const id = idOf(action, accountId);
    if (cause.kind === "comment-reaction" && store.get(":notifications", id)) return undefined;
    const chat = root && isChat(root) ? pairKey(accountId, root.id) : undefined;
    if (store.find(":notifications", "unseen-chat", chat).some(isNews)) return undefined;
    return {
      id,
      action: { ...action, info: { ...action.info, "script-title": titleFor(service, action, accountId) } },
      "account-id": accountId,
      "place-id": action["script-id"] ?? action["project-id"],
      "unseen-chat": chat,
      mail: wantsMails(settings) && !hasOwnMail ? "due" : undefined,
    };
  }

  store.transaction(() => {
    for (const accountId of receivers) {
      const stored = notificationFor(accountId);
      if (stored) push(service, store.put(":notifications", stored.id, stored));
    }
  });
}

/** Words that the lists of these accounts may quote have changed or gone. */
export function refreshNotifications({ connections }: Service, accountIds: Iterable<string>): void {
  for (const id of accountIds)
    for (const window of connections.ofAccount(id)) window.send(":notifications/fetch-current", {});
}
