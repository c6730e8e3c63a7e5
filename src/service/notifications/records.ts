import type { Notification } from "@model/notifications/kinds";
import { forgetWith } from "@service/accounts/forgetting";
import { recordKind, type Store } from "@service/storage/store";

export type StoredNotification = Notification & {
  readonly "account-id": string;
  /** Its script, or else its project. */
  readonly "place-id"?: string;
  /** Until it is seen or mailed, if its receiver wants mails. */
  readonly mail?: "due";
  /** Of a chat message, until it is seen: the receiver and the chat. */
  readonly "unseen-chat"?: string;
};

declare module "@service/storage/store" {
  interface Records {
    ":notifications": StoredNotification;
  }
}

recordKind(":notifications", ["account-id", "place-id", "mail", "unseen-chat"]);

forgetWith(":accounts", ":notifications", "account-id");
forgetWith(":scripts", ":notifications", "place-id");
forgetWith(":projects", ":notifications", "place-id");

export const notificationSettings = (store: Store, accountId: string): unknown =>
  store.get(":accounts", accountId)?.settings["notifications"];
