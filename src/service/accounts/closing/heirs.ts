// Who keeps what a closing account or a deleted project had.

import { type Level, type Role, roles } from "@model/sharing/roles";
import type { Script } from "@service/scripts/records";
import { addGrant, collaboratorsOf, grants, scriptRole } from "@service/sharing/access";
import { type Collaborator, isGuest } from "@service/sharing/records";
import type { Store } from "@service/storage/store";

/** The strongest, and of equals the one who came first. Without a role one comes last. A guest keeps nothing. */
function heirAmong(
  store: Store,
  candidates: readonly Collaborator[],
  roleOf: (grant: Collaborator) => Role | undefined,
): Collaborator | undefined {
  const rank = (grant: Collaborator) => {
    const role = roleOf(grant);
    return role ? roles.indexOf(role) : roles.length + roles.indexOf(grant.role);
  };
  const isMember = (grant: Collaborator) => {
    const account = store.get(":accounts", grant["account-id"]);
    return account !== undefined && !isGuest(account);
  };
  const byAge = (a: Collaborator, b: Collaborator) => a["inserted-at"].getTime() - b["inserted-at"].getTime();
  return candidates.filter(isMember).sort((a, b) => rank(a) - rank(b) || byAge(a, b))[0];
}

function makeOwner(store: Store, heir: Collaborator, level: Level, there: readonly Collaborator[]): void {
  const own = there.find((grant) => grant["account-id"] === heir["account-id"]);
  if (own) store.put(":collaborators", own.id, { ...own, role: "owner" });
  else addGrant(store, level, heir["account-id"], "owner", heir.info);
}

/** Sees to it that the project has an owner, after the grants of the closing account have gone. False when nobody is left. */
export function passProjectOn(store: Store, projectId: string): boolean {
  const members = grants(store, "project-id", projectId);
  const heir = heirAmong(store, members, ({ role }) => role);
  if (heir && heir.role !== "owner") makeOwner(store, heir, { "project-id": projectId }, members);
  return heir !== undefined;
}

/** The same for a script. One that its owner has deleted passes to nobody. */
export function passScriptOn(store: Store, script: Script): boolean {
  const holders = collaboratorsOf(store, script, store.find(":drafts", "script-id", script.id));
  const roleOf = (grant: Collaborator) => scriptRole(store, grant["account-id"], script);
  const heir = heirAmong(store, holders, roleOf);
  if (heir && roleOf(heir) === "owner") return true;
  if (!heir || script["deleted-at"]) return false;
  makeOwner(store, heir, { "script-id": script.id }, grants(store, "script-id", script.id));
  for (const grant of holders)
    if (grant["draft-id"] && grant["account-id"] === heir["account-id"])
      store.put(":collaborators", grant.id, { ...grant, role: "owner" });
  return true;
}

/** Before a project goes: what belonged to it alone, such as its schedule, gets the project's owner. */
export function keepWithOwner(store: Store, projectId: string, script: Script): void {
  const owner = grants(store, "project-id", projectId).find(({ role }) => role === "owner");
  const own = grants(store, "script-id", script.id);
  if (owner && !own.some(({ role }) => role === "owner"))
    makeOwner(store, owner, { "script-id": script.id }, own);
}
