import type { Account } from "@service/accounts/records";
import { saveComment } from "@service/comments/records";
import type { Service } from "@service/start";
import { addGrant, draftRole, scriptRole, scriptsOf } from "./access";

/**
 * Whoever accepts a guest's invitation reaches all that the guest could: nobody signs in as the guest any more, and
 * their private copies and comments would be lost. The guest keeps their access, since a window may still be open.
 * Runs in `changeAccess`.
 */
export function shareGuestWork({ store }: Service, guestId: string, { id: accountId }: Account): void {
  for (const script of scriptsOf(store, guestId)) {
    // A script that was made of their unsent words.
    if (scriptRole(store, guestId, script) === "owner" && !scriptRole(store, accountId, script))
      addGrant(store, { "script-id": script.id }, accountId, "owner");
    for (const draft of store.find(":drafts", "script-id", script.id)) {
      // Where they have a role of their own, an admin may have chosen it.
      const role = !draftRole(store, accountId, draft, script) && draftRole(store, guestId, draft, script);
      if (role) addGrant(store, { "draft-id": draft.id }, accountId, role, { "auto?": true });
    }
    for (const comment of store.find(":comments", "script-id", script.id))
      if (comment.visibility === ":private" && comment["account-id"] === guestId)
        saveComment(store, { ...comment, "account-id": accountId });
  }
}
