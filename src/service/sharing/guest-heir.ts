import type { Account } from "@service/accounts/records";
import { saveComment } from "@service/comments/records";
import type { Service } from "@service/start";
import { addGrant, draftRole, scriptRole, scriptsOf } from "./access";

/**
 * The guest's own scripts hold what they couldn't send, or had written in a private copy, when they lost access. False
 * when there is nothing that the account doesn't have yet.
 */
export function shareGuestScripts({ store }: Service, guestId: string, accountId: string): boolean {
  const own = scriptsOf(store, guestId).filter(
    (script) => scriptRole(store, guestId, script) === "owner" && !scriptRole(store, accountId, script),
  );
  for (const { id } of own) addGrant(store, { "script-id": id }, accountId, "owner");
  return own.length > 0;
}

/**
 * Whoever accepts a guest's invitation reaches all that the guest could: nobody signs in as the guest any more, and
 * their private copies and comments would be lost. The guest keeps their access, since a window may still be open.
 * Runs in `changeAccess`.
 */
export function shareGuestWork(service: Service, guestId: string, { id: accountId }: Account): void {
  const { store } = service;
  shareGuestScripts(service, guestId, accountId);
  for (const script of scriptsOf(store, guestId)) {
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
