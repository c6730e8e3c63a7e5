import { endSessions } from "@service/accounts/accounts";
import type { Account } from "@service/accounts/records";
import { saveComment } from "@service/comments/records";
import type { Service } from "@service/start";
import { addGrant, draftRole, scriptRole, scriptsOf } from "./access";
import { inheritLastSeen } from "./last-seen";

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
 * Whoever accepts a guest's invitation takes the guest's place: they reach all that the guest could, their private
 * copies and comments too, and nobody signs in as the guest any more. What a window of the guest hasn't sent comes with
 * the next login there. Runs in `changeAccess`.
 */
export function takeGuestsPlace(service: Service, guestId: string, { id: accountId }: Account): void {
  const { store } = service;
  shareGuestScripts(service, guestId, accountId);
  for (const script of scriptsOf(store, guestId)) {
    for (const draft of store.find(":drafts", "script-id", script.id)) {
      inheritLastSeen(service, guestId, accountId, draft.id);
      const role = draftRole(store, guestId, draft, script);
      const known =
        draft["created-by"] === guestId
          ? store.put(":drafts", draft.id, { ...draft, "created-by": accountId })
          : draft;
      // Where they have a role of their own, an admin may have chosen it.
      if (role && !draftRole(store, accountId, known, script))
        addGrant(store, { "draft-id": draft.id }, accountId, role, { "auto?": true });
    }
    for (const comment of store.find(":comments", "script-id", script.id))
      if (comment["account-id"] === guestId) saveComment(store, { ...comment, "account-id": accountId });
  }
  for (const grant of store.find(":collaborators", "account-id", guestId))
    if (!grant["revoked-at"]) store.put(":collaborators", grant.id, { ...grant, "revoked-at": new Date() });
  const guest = store.get(":accounts", guestId);
  if (guest) store.put(":accounts", guestId, { ...guest, "heir-id": accountId });
  endSessions(service, guestId);
}
