// What stays unseen goes out by mail. What is due stands in the store, so a restart neither loses nor repeats it.

import {
  type Notification,
  type NotificationAction,
  newestFirst,
  notificationKindIndex,
} from "@model/notifications/kinds";
import { plainSentence } from "@model/notifications/sentence";
import { isMuted, muteLength, wantsMails } from "@model/notifications/settings";
import { appName } from "@model/product/build";
import { textFor } from "@service/accounts/language";
import type { Account } from "@service/accounts/records";
import { log } from "@service/log";
import type { Mail } from "@service/outside/mail";
import { onStart, onStop } from "@service/requests/registry";
import type { Service } from "@service/start";
import type { Store } from "@service/storage/store";
import { isAboutReadComment } from "./marks";
import { notificationSettings } from "./records";
import { notificationView } from "./view";

function pathOf({ kind, info, ...action }: NotificationAction): string {
  const { "draft-id": draftId, "project-id": projectId, "comment-id": commentId } = action;
  const { target } = notificationKindIndex[kind];
  if (target === ":desk" || target === ":account-id") return "/desk";
  if (!draftId) return `/desk/projects/${projectId}`;
  if (info["review-id"]) return `/drafts/${draftId}/reviews/${info["review-id"]}`;
  return commentId ? `/drafts/${draftId}?comment-id=${commentId}` : `/drafts/${draftId}`;
}

function mailOf({ url }: Service, account: Account, notifications: readonly Notification[]): Mail {
  const text = textFor(account);
  const entries = notifications.map(
    ({ action }) => `${plainSentence(action, text)}\n${url}${pathOf(action)}`,
  );
  const ending = text(
    "mails/notifications-off",
    'You can turn these mails off in the settings of %1, under "Notifications".',
    [appName],
  );
  return {
    to: account.email,
    subject:
      entries.length === 1
        ? text("mails/one-notification", "You have a new notification in %1", [appName])
        : text("mails/notifications", "You have %1 new notifications in %2", [entries.length, appName]),
    text: [...entries, ending].join("\n\n"),
  };
}

async function mailAccount(service: Service, accountId: string, dueIds: readonly string[]): Promise<void> {
  const { store } = service;
  const stillDue = () =>
    dueIds.flatMap((id) => store.get(":notifications", id) ?? []).filter(({ mail }) => mail);
  const account = store.get(":accounts", accountId);
  const settings = notificationSettings(store, accountId);
  const isClosed = service.connections.ofAccount(accountId).length === 0;
  if (isMuted(settings, Date.now()) && !(isClosed && muteLength(settings) === ":close-app")) return;
  const told = stillDue()
    .filter((each) => !isAboutReadComment(store, each))
    .flatMap((each) => notificationView(service, each) ?? [])
    .sort(newestFirst);
  if (told.length > 0 && account?.["confirmed-at"] && wantsMails(settings))
    await service.mail(mailOf(service, account, told));
  store.transaction(() => {
    for (const each of stillDue()) store.put(":notifications", each.id, { ...each, mail: undefined });
  });
}

/** Once an account's oldest has waited long enough, the younger ones go along in the same mail. */
async function mailWhatIsDue(service: Service): Promise<void> {
  const due = service.store.find(":notifications", "mail", "due");
  const before = Date.now() - service.settings.notificationMailSeconds * 1000;
  const waited = due.filter(({ action }) => action["inserted-at"].getTime() <= before);
  for (const accountId of new Set(waited.map((each) => each["account-id"]))) {
    const ids = due.filter((each) => each["account-id"] === accountId).map(({ id }) => id);
    try {
      await mailAccount(service, accountId, ids);
    } catch (error) {
      log.error("Notifications could not be mailed; they stay due", error);
    }
  }
}

const LONGEST_PAUSE = 60_000;
const SHORTEST_PAUSE = 200;

const stops = new WeakMap<Store, () => Promise<void> | undefined>();

onStart((service) => {
  const pause = Math.min(
    LONGEST_PAUSE,
    Math.max(SHORTEST_PAUSE, service.settings.notificationMailSeconds * 100),
  );
  let round: Promise<void> | undefined;
  const timer = setInterval(() => {
    round ??= mailWhatIsDue(service)
      .catch((error) => log.error("Due notifications could not be read", error))
      .finally(() => {
        round = undefined;
      });
  }, pause).unref();
  stops.set(service.store, () => {
    clearInterval(timer);
    return round;
  });
});

onStop((service) => stops.get(service.store)?.());
