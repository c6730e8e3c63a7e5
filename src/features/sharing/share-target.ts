import type { State } from "@client/core/state/state";
import type { Collaborator } from "@features/drafts/collaborators";
import { getIn } from "@model/data";
import { implies, type Level, nearestGrant, type Role } from "@model/sharing/roles";

/** A link that anybody may accept, or with an address a mail to one person. */
export type Invitation = Level & {
  readonly id: string;
  /** Only a link tells it. */
  readonly token?: string;
  readonly email?: string;
  readonly "accepted-at"?: Date | null;
  /** Told to the holder of the token: where it leads, unless that is a project. */
  readonly "first-draft-id"?: string;
  readonly info: {
    readonly role?: Role;
    readonly title?: string;
    /** Told to the holder of the token, if a whole script is shared. */
    readonly subtitle?: string;
    readonly "link-description"?: string;
    readonly inviter?: string;
    readonly invitee?: string;
    readonly "invitee-id"?: string;
    /** Gives a copy in place of access. */
    readonly "copy?"?: boolean;
    readonly "board?"?: boolean;
    readonly "guest?"?: boolean;
  };
};

export type ShareTarget = Level & {
  readonly description: string;
  readonly "hidden-draft-ids": readonly string[];
  readonly "unmerged-by": readonly string[];
  readonly collabs: readonly Collaborator[];
  /** One grant of each who has the script but can't see this branch copy. */
  readonly "hidden-collabs": readonly Collaborator[];
  readonly links: readonly Invitation[];
  readonly invites: readonly Invitation[];
};

/**
 * The accounts to which an invitation would bring nothing new. Whoever has only a part may be given the whole, and whoever
 * only reads around it may be asked to write here.
 */
export function accountsWithin({ collabs, ...target }: ShareTarget): readonly string[] {
  const level = target["project-id"] ? "project-id" : target["script-id"] ? "script-id" : "draft-id";
  const isWider = (grant: Collaborator) => level !== "project-id" && !grant["draft-id"];
  const around = collabs.filter((grant) => grant[level] === target[level] || isWider(grant));
  return [...new Set(around.map((grant) => grant["account-id"]))].filter((id) => {
    const grant = nearestGrant(around.filter((each) => each["account-id"] === id));
    return grant?.[level] || implies(grant?.role, "author");
  });
}

export type ShareModalState = { readonly target: ShareTarget; readonly "my-role": Role | null };

type Shared = {
  /** This account's, as the service has worked it out. */
  readonly role?: Role | null;
  readonly name?: string;
  readonly title?: string;
  readonly description?: string;
  readonly "master-id"?: string;
  readonly scripts?: readonly string[];
  readonly "member-ids"?: readonly string[];
  readonly "collab-ids"?: readonly string[];
  readonly "hidden-collab-ids"?: readonly string[];
  readonly "invite-ids"?: readonly string[];
  readonly "hidden-draft-ids"?: readonly string[];
  readonly "unmerged-by"?: readonly string[];
};

// Safe, both: the service keeps these kinds of records at these paths.
const sharedAt = (state: State, kind: string, id = "") => (getIn(state, [kind, id]) ?? {}) as Shared;
const recordsAt = <Record_>(state: State, kind: string, ids: readonly string[] = []) =>
  ids.flatMap((id) => (getIn(state, [kind, id]) as Record_ | null | undefined) ?? []);

/** What is shared, and the records that say with whom. */
function sourceOf(state: State, projectId: string | undefined) {
  if (projectId) {
    const project = sharedAt(state, ":projects", projectId);
    const scripts = (project.scripts ?? []).map((id) => sharedAt(state, ":scripts", id));
    return {
      level: { "project-id": projectId } as Level,
      role: project.role,
      description: project.name,
      collabIds: sharedAt(state, ":projects/collabs", projectId)["collab-ids"] ?? project["member-ids"],
      inviteIds: project["invite-ids"],
      hidden: scripts.flatMap((script) => script["hidden-draft-ids"] ?? []),
      unmergedBy: scripts.flatMap((script) => script["unmerged-by"] ?? []),
    };
  }
  const { id, "script-id": scriptId } = state.edit?.draft ?? {};
  if (!id || !scriptId) return undefined;
  const script = sharedAt(state, ":scripts", scriptId);
  const isMain = script["master-id"] === id;
  const shared = isMain ? script : sharedAt(state, ":draft-infos", id);
  return {
    level: (isMain ? { "script-id": scriptId } : { "draft-id": id }) as Level,
    role: shared.role,
    description: isMain ? script.title : shared.description,
    collabIds: shared["collab-ids"],
    inviteIds: script["invite-ids"],
    hidden: script["hidden-draft-ids"],
    unmergedBy: isMain ? script["unmerged-by"] : [],
  };
}

/** What this account gets to see of who shares the project, or else the open draft. */
export function shareModalState(state: State, projectId: string | undefined): ShareModalState | undefined {
  const source = sourceOf(state, projectId);
  if (!source) return undefined;
  const draftId = source.level["draft-id"];
  const all = recordsAt<Collaborator>(state, ":collaborators", source.collabIds).filter(
    (record) => !record["revoked-at"],
  );
  const own = all.filter((record) => record["account-id"] === state["current-account"]?.id);
  const atProject = own.find((record) => record["project-id"]);
  const role = source.role ?? null;
  const isAdmin = implies(role, "admin");

  const isVisible = (invitation: Invitation): boolean => {
    if (!isAdmin || (invitation.email && invitation["accepted-at"])) return false;
    if (draftId) return invitation["draft-id"] === draftId;
    return !invitation["project-id"] || implies(atProject?.role, "admin");
  };
  const invitations = recordsAt<Invitation>(state, ":invitations", source.inviteIds).filter(isVisible);
  const hiddenIds = sharedAt(state, ":draft-infos", draftId)["hidden-collab-ids"];
  const hidden = all.filter(({ id }) => hiddenIds?.includes(id));
  const isHidden = (record: Collaborator) =>
    hidden.some((each) => each["account-id"] === record["account-id"]);
  const isListed = (record: Collaborator) =>
    Boolean(draftId) || !record["draft-id"] || isAdmin || own.includes(record);
  return {
    "my-role": role,
    target: {
      ...source.level,
      description: source.description ?? "",
      "hidden-draft-ids": source.hidden ?? [],
      "unmerged-by": source.unmergedBy ?? [],
      collabs: all.filter((record) => isListed(record) && !isHidden(record)),
      "hidden-collabs": hidden,
      links: invitations.filter((invitation) => !invitation.email),
      invites: invitations.filter((invitation) => invitation.email),
    },
  };
}
