// Who keeps what a closing account or a deleted project had.

import { implies, type Level, type Role, roles } from "@model/sharing/roles";
import type { Script } from "@service/scripts/records";
import {
  addGrant,
  collaboratorsOf,
  draftRole,
  grants,
  projectRole,
  scriptRole,
  writersOf,
} from "@service/sharing/access";
import { type Collaborator, isGuest } from "@service/sharing/records";
import type { Service } from "@service/start";
import type { Store } from "@service/storage/store";

const accountsOf = (held: readonly Collaborator[]): string[] => held.map((grant) => grant["account-id"]);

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

/** The same for a script, which passes to one of its keepers if there are any. A deleted one passes to nobody. */
export function passScriptOn(store: Store, script: Script, keepers?: ReadonlySet<string>): boolean {
  const holders = collaboratorsOf(store, script, store.find(":drafts", "script-id", script.id));
  const roleOf = (grant: Collaborator) => scriptRole(store, grant["account-id"], script);
  // Who has sent a copy away without themselves still has a grant there, which gives them nothing.
  const isSentAway = ({ "account-id": id, "draft-id": draftId }: Collaborator) => {
    const draft = store.get(":drafts", draftId);
    return draft !== undefined && !draftRole(store, id, draft, script);
  };
  const candidates = holders.filter(
    (grant) => !isSentAway(grant) && (keepers?.has(grant["account-id"]) ?? true),
  );
  const heir = heirAmong(store, candidates, roleOf);
  if (heir && roleOf(heir) === "owner") return true;
  if (!heir || script["deleted-at"]) return false;
  makeOwner(store, heir, { "script-id": script.id }, grants(store, "script-id", script.id));
  for (const grant of holders)
    if (grant["draft-id"] && grant["account-id"] === heir["account-id"])
      store.put(":collaborators", grant.id, { ...grant, role: "owner" });
  return true;
}

/**
 * Nobody else's tidying up takes a script from these: who owns it, or has written in it and still may. A copy that only
 * its writer sees makes nobody a writer of the script.
 */
export function* keepersOf({ store }: Service, script: Script): Generator<undefined, ReadonlySet<string>> {
  const drafts = store.find(":drafts", "script-id", script.id);
  const main = drafts.find(({ master }) => master);
  // An assignment is for those to whom it was given, also before their first word.
  const writers = new Set<string | null>(
    script.info["assigned-to"] ? accountsOf(grants(store, "script-id", script.id)) : [],
  );
  for (const draft of drafts)
    if (draft.master || draft["published?"] || draft["merged-at"])
      for (const id of yield* writersOf(store, draft.id)) writers.add(id);
  const keeps = (id: string) => {
    const role = main && draftRole(store, id, main, script);
    const account = store.get(":accounts", id);
    return account && !isGuest(account) && (role === "owner" || (writers.has(id) && implies(role, "author")));
  };
  return new Set(accountsOf(collaboratorsOf(store, script, main ? [main] : [])).filter(keeps));
}

/**
 * Before a script leaves its project, or that is deleted: those members who keep it get a grant of their own, but for
 * those who can do as much in the project that it goes to. Such a grant from an earlier time ends there, too, and where
 * it stood in for the project's own.
 */
export function keepForMembers(
  store: Store,
  script: Script,
  keepers: ReadonlySet<string>,
  nextProjectId?: string,
): void {
  const mayAsMuch = ({ "account-id": id, role }: Collaborator) =>
    implies(projectRole(store, id, nextProjectId), role);
  for (const grant of grants(store, "script-id", script.id)) {
    const from = grant.role !== "owner" && grant["kept-from"];
    if (from && (from === nextProjectId || mayAsMuch(grant)))
      store.put(":collaborators", grant.id, { ...grant, "revoked-at": new Date() });
  }
  const own = grants(store, "script-id", script.id);
  const hasOwner = own.some(({ role }) => role === "owner");
  for (const grant of grants(store, "project-id", script["project-id"])) {
    const { "account-id": id, role, info } = grant;
    if (!keepers.has(id) || accountsOf(own).includes(id) || mayAsMuch(grant)) continue;
    const kept = role === "owner" && hasOwner ? "admin" : role;
    const added = addGrant(store, { "script-id": script.id }, id, kept, info);
    store.put(":collaborators", added.id, { ...added, "kept-from": grant["project-id"] });
  }
}
