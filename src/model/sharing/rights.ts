// Which right each action of the service needs. The service asks this table before it runs an action, and the client
// before it offers or sends one. An action without a row is never run.
import { implies, isRole, type Level, type Role } from "./roles";

/**
 * A role in what the action names: a project, a script, a draft, or a record that belongs to one of them. Whoever made
 * it may need less. `":own"` asks for an account alone: the action reaches only what is that account's, or was handed
 * to it. `":anyone"` takes visitors, too.
 */
type Right = ":anyone" | ":own" | readonly [of: `:${string}`, least: Role, ofItsMaker?: Role];

export const rights = {
  ":account/change-email": ":own",
  ":account/confirm-email-change": ":own",
  ":account/login-token": ":own",
  ":account/set-progress-report": ":own",
  ":account/set-tz-offset": ":own",
  ":account/update-settings": ":own",
  ":accounts/complete-onboarding": ":own",
  ":accounts/confirm-2fa": ":own",
  ":accounts/confirm-email": ":anyone",
  ":accounts/delete": ":own",
  ":accounts/edit": ":own",
  ":accounts/remove-2fa": ":own",
  ":accounts/revoke-session": ":own",
  ":accounts/set-avatar": ":own",
  ":accounts/start-2fa": ":own",
  ":api-keys/create": [":project", "admin"],
  ":api-keys/revoke": [":api-key", "admin"],
  ":api-keys/set-label": [":api-key", "admin"],
  ":backups/recover": ":own",
  ":collaborators/leave": ":own",
  ":collaborators/remove": [":grant", "admin"],
  ":collaborators/set-color": [":grant", "admin"],
  ":collaborators/set-role": [":grant", "admin"],
  ":comments/complete": [":comment", "comment"],
  ":comments/create-tag": [":draft", "comment"],
  ":comments/delete": [":comment", "comment"],
  ":comments/delete-custom-tag": [":comment-tag", "author"],
  ":comments/edit": [":comment", "comment"],
  ":comments/mark-read": [":comment", "readonly"],
  ":comments/set-visibility": [":comment", "comment"],
  ":comments/toggle-comment-tag": [":comment", "comment"],
  ":comments/toggle-reaction": [":comment", "comment"],
  ":comments/update-tag": [":comment-tag", "author"],
  ":contact-groups/add-member": [":contact-group", "author"],
  ":contact-groups/create": [":project", "author"],
  ":contact-groups/delete": [":contact-group", "author"],
  ":contact-groups/remove-member": [":contact-group", "author"],
  ":contact-groups/rename": [":contact-group", "author"],
  ":contacts/create": [":project", "author"],
  ":contacts/delete": [":contact", "author"],
  ":contacts/update": [":contact", "author"],
  ":dev/check-text": [":draft", "readonly"],
  ":dev/crash-server": ":own",
  ":drafts/fork": [":draft", "author"],
  ":drafts/publish": [":draft", "admin", "readonly"],
  ":drafts/rename": [":draft", "admin", "author"],
  ":drafts/set-tracking-base": [":draft", "author"],
  ":drafts/toggle-archived": [":draft", "admin", "author"],
  ":drafts/unarchive": [":draft", "author"],
  ":folders/add": [":project", "author"],
  ":folders/delete": [":folder", "author"],
  ":folders/move": [":folder", "author"],
  ":folders/rename": [":folder", "author"],
  ":invitations/accept": ":own",
  ":invitations/create": [":shared", "admin"],
  ":invitations/reject": ":own",
  ":invitations/revoke": [":invitation", "admin"],
  ":nanowrimo/set-script": [":script", "author"],
  ":journal/note-day": ":own",
  ":notifications/archive": ":own",
  ":notifications/mark-seen": ":own",
  ":notifications/toggle-bookmark": ":own",
  ":open-ai/alts-edit": [":draft", "author"],
  ":organization/add-admin": [":organization", "admin"],
  ":organization/create-team": [":organization", "admin"],
  ":organization/remove-admin": [":organization", "admin"],
  ":production.distro/prepare": [":whole-script", "author"],
  ":production.distro/prepare-call-sheet": [":whole-script", "author"],
  ":production.distro/prepare-sides": [":whole-script", "author"],
  ":production.distro/send": [":distribution", "author"],
  ":production/activate": ":own",
  ":production/add-tag": [":script", "author"],
  ":production/init-revision-order": [":script", "author"],
  ":production/move-tag": [":script", "author"],
  ":production/set-tag-shortcut": [":script", "author"],
  ":production/update-tag": [":script", "author"],
  ":projects/archive": [":project", "admin"],
  ":projects/create": ":own",
  ":projects/create-assignment": [":draft", "author"],
  ":projects/create-schedule": [":project", "author"],
  ":projects/delete": [":project", "admin"],
  ":projects/enable-audit-log": [":project", "admin"],
  ":projects/rename": [":project", "author"],
  ":projects/set-default-template": [":project", "admin"],
  ":projects/unarchive": [":project", "admin"],
  ":research/suggest-title": ":own",
  ":revert-mode/reset": [":draft", "author"],
  ":reviews/archive": [":review", "admin", "readonly"],
  ":reviews/conclude": ":own",
  ":reviews/create": [":draft", "author"],
  ":reviews/hide": ":own",
  ":reviews/start": ":own",
  ":schedule.call-sheet/delete-template": [":call-sheet-template", "author"],
  ":schedule.call-sheet/rename-template": [":call-sheet-template", "author"],
  ":schedule.sync/publish": [":draft", "author"],
  ":scripts.new/create-episodes": [":draft", "author"],
  ":scripts/add-image": [":draft", "author"],
  ":scripts/archive": [":script", "author"],
  ":scripts/delete": [":script", "owner"],
  ":scripts/move-to-project": [":script", "admin"],
  ":scripts/set-episode-order": [":episodes", "author"],
  ":scripts/set-folder": [":script", "author"],
  ":scripts/set-status": [":script", "author"],
  ":scripts/unarchive": [":script", "author"],
  ":scripts/update": [":script", "author"],
  ":snapshots/nav-changes": [":draft", "readonly"],
  ":snapshots/of-head": [":draft", "readonly"],
  ":snapshots/update-info": [":draft", "author"],
  ":sources/import-zotero-item": [":draft", "author"],
  ":sources/upload": [":draft", "author"],
  ":status/add": [":statuses", "admin"],
  ":status/change-attribute": [":statuses", "admin"],
  ":status/remove": [":statuses", "admin"],
  ":statuses/set-order": [":statuses", "admin"],
  ":support/create-request": ":own",
  ":support/knowledge-base": ":anyone",
  ":support/send-message": ":own",
  ":table-read/list-voices": ":own",
  ":team/add-member": [":team", "admin"],
  ":team/add-template": [":team", "admin"],
  ":team/reinvite-member": [":team", "admin"],
  ":team/reinvite-members": [":team", "admin"],
  ":team/remove-member": [":team", "admin"],
  ":team/remove-template": [":team", "admin"],
  ":team/reset-member-password": [":team", "admin"],
  ":team/set-admin": [":team", "admin"],
  ":teams/rename": [":team", "admin"],
  ":templates/accept": ":own",
  ":templates/archive": ":own",
  ":templates/new-format": ":own",
  ":templates/new-notes": ":own",
  ":templates/new-outline": ":own",
  ":templates/rename": ":own",
  ":track/event": ":own",
  ":zotero/authorize": ":own",
  ":zotero/revoke": ":own",
  ":zotero/setup-with-key": ":own",
  ":zotero/sync": ":own",
} as const satisfies Readonly<Record<`:${string}`, Right>>;

/** What is told to who has too weak a role. */
export const TOO_WEAK = "You don't have the rights to do this.";

type Rights = typeof rights;
export type ActionId = keyof Rights;
/** What the right to an action is asked of. */
export type SubjectOf<Id extends ActionId> = Rights[Id] extends readonly [infer Of, ...unknown[]]
  ? Of
  : never;
/** The actions on one kind of thing. */
export type ActionOn<Of> = {
  [Id in ActionId]: Rights[Id] extends readonly [Of, ...unknown[]] ? Id : never;
}[ActionId];
export type PublicActionId = { [Id in ActionId]: Rights[Id] extends ":anyone" ? Id : never }[ActionId];

export const rightTo = (id: string): Right | undefined =>
  Object.hasOwn(rights, id) ? rights[id as ActionId] : undefined;

/** What holds the records of a kind, whose role counts for them, too. A team is no part of anything shared. */
const holders: Readonly<Record<`:${string}`, keyof Level>> = {
  ":project": "project-id",
  ":api-key": "project-id",
  ":contact": "project-id",
  ":contact-group": "project-id",
  ":folder": "project-id",
  ":statuses": "project-id",
  ":script": "script-id",
  ":call-sheet-template": "script-id",
  ":distribution": "script-id",
  ":episodes": "script-id",
  ":grant": "script-id",
  ":invitation": "script-id",
  ":whole-script": "script-id",
  ":draft": "draft-id",
  ":comment": "draft-id",
  ":comment-tag": "draft-id",
  ":review": "draft-id",
  ":shared": "draft-id",
};

/** Where the role counts that an action needs; nothing for one on something that isn't shared. */
export function roleCountsAt(id: ActionId): keyof Level | undefined {
  const right = rightTo(id);
  return typeof right === "object" ? holders[right[0]] : undefined;
}

/** Whether this role in what the action names is enough for it. */
export function allows(right: Right, role: Role | null | undefined, isMaker = false): boolean {
  if (typeof right === "string") return true;
  const [, least, ofItsMaker = least] = right;
  return implies(role, least) || (isMaker && implies(role, ofItsMaker));
}

/** Whether a role that is at hand, as that of a listed script, is enough for an action on it. */
export const roleAllows = (role: string | null | undefined, id: ActionId): boolean =>
  allows(rights[id], isRole(role) ? role : undefined);
