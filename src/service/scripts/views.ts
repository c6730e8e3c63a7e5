import { type Dict, dict, type Path } from "@model/data";
import { latestDate } from "@model/document/dates";
import { assistantAccountId } from "@model/product/assistant";
import { implies } from "@model/sharing/roles";
import type { Account } from "@service/accounts/records";
import { tagsOfScript } from "@service/comments/records";
import { openThreadIds } from "@service/comments/visibility";
import type { Draft } from "@service/drafts/records";
import { projectProduction } from "@service/production/stored-tags";
import { reviewsOfScript, reviewView } from "@service/reviews/views";
import { collaboratorsOf, draftRole, invitationsOf, projectRole, scriptRole } from "@service/sharing/access";
import type { Collaborator, Invitation } from "@service/sharing/records";
import type { Service } from "@service/start";
import { statusEntries } from "@service/statuses/stored-statuses";
import type { Script } from "./records";

export type Entry = readonly [Path, unknown];

/** What other accounts may know of one. The address is for those who write together. */
export const publicAccount = ({ id, name, email, "image-id": imageId }: Account, withEmail = false) => ({
  id,
  name,
  "image-id": imageId,
  ...(withEmail && { email }),
});

const visibleDrafts = ({ store }: Service, accountId: string, script: Script): Draft[] =>
  store
    .find(":drafts", "script-id", script.id)
    .filter((draft) => draftRole(store, accountId, draft, script) !== undefined);

/** Who has the main draft has its published copies, too. Grants for another copy are that copy's business alone. */
const collaboratorsAt = (
  collaborators: readonly Collaborator[],
  draft: Draft,
  script: Script | undefined,
): Collaborator[] =>
  collaborators.filter(({ "draft-id": id }) => !id || id === draft.id || id === script?.["master-id"]);

/** Clips and conversations, which the assistant files in a draft, are no writing. */
export const lastEditedAt = ({ store }: Service, draft: Draft): Date =>
  store.changes.lastTimeWithout(draft.id, assistantAccountId) ?? draft["inserted-at"];

/** One grant of each who would see this copy if it were published. Never to be stored: a stored list is a ban. */
function hiddenFrom(
  { store }: Service,
  draft: Draft,
  script: Script | undefined,
  collaborators: readonly Collaborator[],
): string[] {
  if (!script || draft.master || draft["published?"]) return [];
  const hidden = collaborators.filter((grant) => !draftRole(store, grant["account-id"], draft, script));
  return [...new Map(hidden.map((grant) => [grant["account-id"], grant.id])).values()];
}

/** A draft as this account sees it. */
export function draftInfo(
  service: Service,
  accountId: string,
  draft: Draft,
  collaborators: readonly Collaborator[],
) {
  const script = service.store.get(":scripts", draft["script-id"]);
  const known = collaboratorsAt(collaborators, draft, script);
  const last = service.store.changes.last(draft.id);
  const editedAt = lastEditedAt(service, draft);
  return {
    ...draft,
    "merged-words": undefined,
    role: script && draftRole(service.store, accountId, draft, script),
    "hash-id": draft.id,
    "change-id": last?.["change-id"],
    "collab-ids": known.map(({ id }) => id),
    "hidden-collab-ids": hiddenFrom(service, draft, script, known),
    "last-edited-at": editedAt,
    "edited-at": editedAt,
  };
}

export type ScriptView = {
  readonly record: Readonly<Record<string, unknown>>;
  readonly drafts: readonly Draft[];
  readonly collaborators: readonly Collaborator[];
  readonly invitations: readonly Invitation[];
};

/** A script as this account sees it: with the drafts, grants and invitations that it may know of. */
export function scriptView(service: Service, accountId: string, script: Script): ScriptView {
  const { store } = service;
  const drafts = visibleDrafts(service, accountId, script);
  const role = scriptRole(store, accountId, script);
  // Its admins know of everybody who has any of it, also where they can't look themselves.
  const all = store.find(":drafts", "script-id", script.id);
  const managed = implies(role, "admin") ? all : drafts;
  const collaborators = collaboratorsOf(
    store,
    script,
    all.filter((draft) => draft.master || managed.includes(draft)),
  );
  const unmerged = managed.filter((draft) => !draft.master && !draft["merged-at"]);
  const invitations = invitationsOf(store, accountId, script, managed);
  // Those that have stayed in a merged copy are done with.
  const open = drafts.filter((draft) => !draft["merged-at"]);
  const threadIds = openThreadIds(service, accountId, open);
  const edited = drafts.map((draft) => lastEditedAt(service, draft));
  return {
    drafts,
    collaborators,
    invitations,
    record: {
      ...script,
      "archived-by": undefined,
      "former-production": undefined,
      "archived?":
        script["archived?"] ||
        script["archived-by"]?.includes(accountId) ||
        collaborators.some(({ "account-id": id, info }) => id === accountId && info["archived?"]),
      "draft-ids": drafts.map(({ id }) => id),
      "hidden-draft-ids": managed.flatMap((draft) => (draft.master || draft["published?"] ? [] : draft.id)),
      "copy-count": unmerged.length,
      "unmerged-by": unmerged.flatMap((draft) => (draft["published?"] ? [] : draft["created-by"])),
      "collab-ids": collaborators.map(({ id }) => id),
      "shared?": collaborators.some((grant) => grant["account-id"] !== accountId),
      "invite-ids": invitations.map(({ id }) => id),
      "review-ids": reviewsOfScript(store, accountId, script.id).map(({ id }) => id),
      "tag-ids": tagsOfScript(store, script.id).map(({ id }) => id),
      "comment-ids": threadIds,
      "comments-count": threadIds.length,
      "last-edited-at": latestDate(script["inserted-at"], ...edited),
      role: role ?? null,
      "access-level": !role
        ? ":draft"
        : projectRole(store, accountId, script["project-id"])
          ? ":project"
          : ":script",
    },
  };
}

/** A script with everything that its screens ask for next. */
export function scriptEntries(service: Service, accountId: string, script: Script): Entry[] {
  const { store } = service;
  const { record, drafts, collaborators, invitations } = scriptView(service, accountId, script);
  const accounts = new Set(collaborators.map((collaborator) => collaborator["account-id"]));
  return [
    // Who was given only the script gets the tags of its project, and nothing else of that but a schedule's heading.
    [
      [":scripts", script.id],
      {
        ...record,
        "project-production": projectProduction(store, script["project-id"]),
        "project-deleted?": Boolean(
          store.get(":projects", script["project-id"] ?? undefined)?.["deleted-at"],
        ),
        ...(script.info["schedule?"] === true && {
          "project-name": store.get(":projects", script["project-id"])?.name,
        }),
      },
    ],
    ...statusEntries(store, script["project-id"]),
    ...drafts.map(
      (draft): Entry => [[":draft-infos", draft.id], draftInfo(service, accountId, draft, collaborators)],
    ),
    ...collaborators.map((collaborator): Entry => [[":collaborators", collaborator.id], collaborator]),
    ...tagsOfScript(store, script.id).map((tag): Entry => [[":scripts/custom-tags*", tag.id], tag]),
    ...reviewsOfScript(store, accountId, script.id).map(
      (review): Entry => [[":review-info", review.id], reviewView(store, accountId, review)],
    ),
    ...invitations.map((invitation): Entry => [[":invitations", invitation.id], invitation]),
    ...[...accounts].flatMap((id): Entry[] => {
      const account = store.get(":accounts", id);
      return account ? [[[":account-info", id], publicAccount(account, true)]] : [];
    }),
  ];
}

export const updatesOf = (entries: readonly Entry[]): Dict<Path, unknown> => dict(entries);
