// Which records of accounts, sharing, drafts and the desk go with what is removed.

import { log } from "@service/log";
import { type Invitation, isPending } from "@service/sharing/records";
import { removeFile } from "@service/storage/files";
import type { Store } from "@service/storage/store";
import { forgetWith, onForget } from "../forgetting";

export const DELETED_NAME = "Deleted account";

function removeInvitation(store: Store, { id }: Invitation): void {
  store.removeAll(":mailed-invitations", "invitation-id", id);
  store.remove(":invitations", id);
}

const levels = [
  [":projects", "project-id"],
  [":scripts", "script-id"],
  [":drafts", "draft-id"],
] as const;

for (const [kind, field] of levels) {
  forgetWith(kind, ":collaborators", field);
  onForget(kind, ({ store }, id) => {
    for (const invitation of store.find(":invitations", field, id)) removeInvitation(store, invitation);
  });
}

forgetWith(":projects", ":folders", "project-id");
forgetWith(":drafts", ":snapshots", "draft-id");
forgetWith(":drafts", ":last-seen", "draft-id");
forgetWith(":drafts", ":kept-words", "draft-id");
forgetWith(":drafts", ":kept-logs", "draft-id");
onForget(":drafts", ({ store }, id) => {
  store.remove(":forked-outboxes", id);
  store.remove(":kept-files", id);
});

forgetWith(":accounts", ":tokens", "account-id");
forgetWith(":accounts", ":kept-files", "account-id");
forgetWith(":accounts", ":kept-logs", "account-id");
forgetWith(":accounts", ":kept-records", "account-id");

onForget(":accounts", (service, id) => {
  const { store } = service;
  const account = store.get(":accounts", id);
  const picture = account?.["image-id"];
  store.remove(":account-secrets", id);
  store.afterCommit(() => {
    removeFile(service, picture).catch((error: unknown) =>
      log.error("A picture could not be removed", error),
    );
  });

  for (const invitation of store.find(":invitations", "email", account?.email))
    if (invitation["accepted-at"]) removeInvitation(store, invitation);
  for (const invitation of store.find(":invitations", "created-by", id)) {
    // One that a guest has come by stays their key.
    if (isPending(invitation)) removeInvitation(store, invitation);
    else
      store.put(":invitations", invitation.id, {
        ...invitation,
        info: { ...invitation.info, inviter: DELETED_NAME },
      });
  }
});
