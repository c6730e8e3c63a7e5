import { remembered } from "@model/data";
import { implies, type Level, nearestGrant, type Role } from "@model/sharing/roles";
import type { Draft } from "@service/drafts/records";
import { notFound, tooWeak } from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { newId } from "@service/storage/ids";
import type { Store } from "@service/storage/store";
import { type Collaborator, type Invitation, isGuest, isPending } from "./records";

type LevelKey = "project-id" | "script-id" | "draft-id";

const oldestFirst = (a: Collaborator | Invitation, b: Collaborator | Invitation): number =>
  a["inserted-at"].getTime() - b["inserted-at"].getTime();

const inForce = remembered((records: readonly Collaborator[]): readonly Collaborator[] =>
  records.filter((record) => !record["revoked-at"]).sort(oldestFirst),
);

export const grants = (store: Store, key: LevelKey, id: string | null | undefined) =>
  inForce(store.find(":collaborators", key, id));

export const pendingInvitations = (
  store: Store,
  key: LevelKey,
  id: string | null | undefined,
): Invitation[] => store.find(":invitations", key, id).filter(isPending).sort(oldestFirst);

/** A grant that the account doesn't have yet at this level. */
export function addGrant(
  store: Store,
  level: Level,
  accountId: string,
  role: Role,
  info: Collaborator["info"] = {},
): Collaborator {
  const id = newId();
  const account = store.get(":accounts", accountId);
  const ofGuest = account && isGuest(account) && { "guest?": true };
  const record = { ...level, id, "account-id": accountId, role, "inserted-at": new Date() };
  return store.put(":collaborators", id, { ...record, info: { ...info, ...ofGuest } });
}

/** Puts a script away on the desk of one account alone. */
export const archiveFor = (store: Store, script: Script, accountId: string): Script =>
  store.put(":scripts", script.id, {
    ...script,
    "archived-by": [...new Set([...(script["archived-by"] ?? []), accountId])],
  });

function grantsTo(store: Store, accountId: string, key: LevelKey, id: string | null | undefined) {
  // Projects that were deleted by an older version still have their grants.
  if (key === "project-id" && store.get(":projects", id ?? undefined)?.["deleted-at"]) return [];
  return grants(store, key, id).filter((record) => record["account-id"] === accountId);
}

export const projectRole = (
  store: Store,
  accountId: string,
  projectId: string | null | undefined,
): Role | undefined => nearestGrant(grantsTo(store, accountId, "project-id", projectId))?.role;

export const scriptRole = (store: Store, accountId: string, script: Script): Role | undefined =>
  nearestGrant([
    ...grantsTo(store, accountId, "script-id", script.id),
    ...grantsTo(store, accountId, "project-id", script["project-id"]),
  ])?.role;

/** Who has the main draft has its published copies, too. */
export function draftRole(store: Store, accountId: string, draft: Draft, script: Script): Role | undefined {
  const hasSentAway = draft["hidden-collab-ids"]?.some(
    (id) => store.get(":collaborators", id)?.["account-id"] === accountId,
  );
  // Once it is shown to everybody, it is so to them, too, by their role in the script.
  if (hasSentAway && !draft["published?"]) return undefined;
  const own = hasSentAway ? undefined : nearestGrant(grantsTo(store, accountId, "draft-id", draft.id))?.role;
  // An unpublished copy is its writer's own workplace, until they have left it.
  const isShown =
    draft.master ||
    draft["published?"] ||
    draft["created-by"] === accountId ||
    (!own && scriptRole(store, accountId, script) === "owner" && !isSeen(store, draft));
  if (!own && !isShown) return undefined;
  const main = draft.master ? undefined : store.get(":drafts", script["master-id"]);
  const around = main ? draftRole(store, accountId, main, script) : scriptRole(store, accountId, script);
  // No nearer grant, perhaps from before they were the owner, takes anything from the script's owner.
  return around === "owner" ? around : (own ?? around);
}

/** What the account may do in a draft now; nothing once its script was deleted. */
export function roleInDraft(store: Store, accountId: string, draftId: string): Role | undefined {
  const draft = store.get(":drafts", draftId);
  const script = store.get(":scripts", draft?.["script-id"]);
  return draft && script && !script["deleted-at"] ? draftRole(store, accountId, draft, script) : undefined;
}

/** An unpublished copy is shown to its maker and to those who share it. */
export function isSeen(store: Store, draft: Draft): boolean {
  const sharing = grants(store, "draft-id", draft.id).map((grant) => grant["account-id"]);
  return [draft["created-by"], ...sharing].some((id) => roleInDraft(store, id, draft.id));
}

/** Who shares only a copy may still read what the script is called. */
const guestRole = (store: Store, accountId: string, script: Script): Role | undefined =>
  store
    .find(":drafts", "script-id", script.id)
    .some((draft) => draftRole(store, accountId, draft, script) !== undefined)
    ? "readonly"
    : undefined;

type Allowed<Record_> = Record_ & { readonly role: Role };

/** The script, if the account has at least this role for it. What it may not see doesn't exist for it. */
export function scriptFor(
  store: Store,
  accountId: string,
  scriptId: string,
  least: Role,
): Allowed<{ script: Script }> {
  const script = store.get(":scripts", scriptId);
  const role =
    script && !script["deleted-at"]
      ? (scriptRole(store, accountId, script) ?? guestRole(store, accountId, script))
      : undefined;
  if (!script || !role) throw notFound();
  if (!implies(role, least)) throw tooWeak();
  return { script, role };
}

export function draftFor(
  store: Store,
  accountId: string,
  draftId: string,
  least: Role,
): Allowed<{ draft: Draft; script: Script }> {
  const draft = store.get(":drafts", draftId);
  const script = store.get(":scripts", draft?.["script-id"]);
  const role = roleInDraft(store, accountId, draftId);
  if (!draft || !script || !role) throw notFound();
  if (!implies(role, least)) throw tooWeak();
  return { draft, script, role };
}

/** All that are shared with the account, in whatever way. */
export function scriptsOf(store: Store, accountId: string): Script[] {
  const found = new Map<string, Script>();
  const add = (script: Script | undefined) => {
    if (script && !script["deleted-at"]) found.set(script.id, script);
  };
  for (const record of store.find(":collaborators", "account-id", accountId)) {
    if (record["revoked-at"]) continue;
    add(store.get(":scripts", record["script-id"]));
    add(store.get(":scripts", store.get(":drafts", record["draft-id"])?.["script-id"]));
    for (const script of store.find(":scripts", "project-id", record["project-id"])) add(script);
  }
  return [...found.values()];
}

/** Who has changed the draft since it began. A guest's words are those of the account that has taken their place. */
export function* writersOf(store: Store, draftId: string): Generator<undefined, ReadonlySet<string | null>> {
  const writers = yield* store.changes.writers(draftId);
  return new Set(Array.from(writers, (id) => store.get(":accounts", id)?.["heir-id"] ?? id));
}

/** Everybody's grants for a script: its own, its project's and its drafts'. */
export const collaboratorsOf = (store: Store, script: Script, drafts: readonly Draft[]): Collaborator[] => [
  ...grants(store, "script-id", script.id),
  ...grants(store, "project-id", script["project-id"]),
  ...drafts.flatMap((draft) => grants(store, "draft-id", draft.id)),
];

/** All accounts that see the draft. */
export function readersOf(store: Store, draft: Draft): readonly string[] {
  const script = store.get(":scripts", draft["script-id"]);
  if (!script) return [];
  const around = store.find(":drafts", "script-id", script.id);
  const accounts = new Set(collaboratorsOf(store, script, around).map((grant) => grant["account-id"]));
  return [...accounts].filter((id) => draftRole(store, id, draft, script));
}

/**
 * The open invitations to a script, at the levels where the account may invite. Those of others' hidden copies can be
 * ended by the script's admins, but neither used nor read.
 */
export function invitationsOf(
  store: Store,
  accountId: string,
  script: Script,
  drafts: readonly Draft[],
): Invitation[] {
  const at = (key: LevelKey, id: string | null | undefined, role: Role | undefined) =>
    implies(role, "admin") ? pendingInvitations(store, key, id) : [];
  const projectId = script["project-id"];
  return [
    ...at("project-id", projectId, projectRole(store, accountId, projectId)),
    ...at("script-id", script.id, scriptRole(store, accountId, script)),
    ...drafts.flatMap((draft) => {
      const role = draftRole(store, accountId, draft, script);
      if (role) return at("draft-id", draft.id, role);
      return at("draft-id", draft.id, scriptRole(store, accountId, script)).map(
        ({ token: _, ...hidden }) => ({ ...hidden, info: { role: hidden.info.role } }),
      );
    }),
  ];
}
