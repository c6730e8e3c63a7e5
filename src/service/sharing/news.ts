// Who shows scripts, projects and what belongs to them, and fetches them again when they have changed.

import { type Dict, equal, mapValues, remove } from "@model/data";
import type { Level } from "@model/sharing/roles";
import { accountByEmail } from "@service/accounts/accounts";
import type { Account } from "@service/accounts/records";
import { type News, tellAbout } from "@service/requests/news";
import type { Script } from "@service/scripts/records";
import type { Service } from "@service/start";
import { accountsAroundProject, accountsWithScript, membersOf } from "@service/statuses/audience";
import { scriptsOf } from "./access";
import { draftsAround } from "./levels";

/** Everybody with the script open fetches it again, with its drafts and people. */
const inDrafts = ({ store, presence }: Service, level: Level): readonly News[] =>
  draftsAround(store, level).map(({ id, "script-id": scriptId }) => ({
    windows: presence.watchers(id),
    id: ":backend/draft-updated",
    payload: { "script-id": scriptId, "draft-id": id },
  }));

type Told = Pick<News, "id" | "payload">;

const wholeDesk: Told = { id: ":desk/fetch", payload: { "force?": true } };
const oneScript = (id: string): Told => ({ id: ":backend/script-updated", payload: { "script-id": id } });
const oneProject = (id: string): Told => ({ id: ":backend/project-updated", payload: { "project-id": id } });

/**
 * A desk that is entered from a draft fetches its lists by itself, so only those that stand open are told. The lists of
 * a large project are long and many show them, so name what has changed where it is one thing.
 */
export function atDesk(
  { connections, presence }: Service,
  accountIds: Iterable<string | undefined>,
  told = wholeDesk,
): News {
  const windows = [...new Set(accountIds)].flatMap((id) => (id ? connections.ofAccount(id) : []));
  return {
    ...told,
    "for-many": wholeDesk,
    windows: windows.filter((window) => presence.draftsOf(window).length === 0),
    "not-to-asker?": true,
  };
}

/** Their desks show how many scripts it has, and who is in it. */
const toMembers = (service: Service, projectId: string | null | undefined): readonly News[] =>
  projectId ? [atDesk(service, membersOf(service.store, projectId), oneProject(projectId))] : [];

tellAbout(":scripts", (service, { before, now }) => {
  const { store, presence } = service;
  const known = [before, now].filter((script): script is Script => script !== undefined);
  const accounts = new Set(known.flatMap((script) => [...accountsWithScript(store, script)]));
  if (!now || now["deleted-at"]) return [atDesk(service, accounts)];
  const isMoved = before && (before["project-id"] ?? null) !== (now["project-id"] ?? null);
  return [
    ...(before ? [] : toMembers(service, now["project-id"])),
    ...draftsAround(store, { "script-id": now.id }).map(({ id }) => ({
      ...oneScript(now.id),
      windows: presence.watchers(id),
      "not-to-asker?": true,
    })),
    atDesk(service, accounts, isMoved ? wholeDesk : oneScript(now.id)),
  ];
});

tellAbout(":drafts", (service, { before, now }) => {
  const scriptId = (now ?? before)?.["script-id"];
  const script = service.store.get(":scripts", scriptId);
  if (!script) return [];
  return [
    ...inDrafts(service, { "script-id": script.id }),
    atDesk(service, accountsWithScript(service.store, script), oneScript(script.id)),
  ];
});

tellAbout(":collaborators", (service, { before, now }) => {
  const grant = now ?? before;
  if (!grant) return [];
  return [
    ...inDrafts(service, grant),
    atDesk(service, [grant["account-id"]]),
    ...toMembers(service, grant["project-id"]),
  ];
});

tellAbout(":invitations", (service, { before, now }) => {
  const invitation = now ?? before;
  if (!invitation) return [];
  const invited = invitation.email ? accountByEmail(service, invitation.email) : undefined;
  return [...inDrafts(service, invitation), atDesk(service, [invited?.id])];
});

tellAbout(":reviews", (service, { before, now }) => {
  const review = now ?? before;
  if (!review) return [];
  return [
    ...inDrafts(service, { "script-id": review["script-id"] }),
    atDesk(service, [review["reviewer-id"]]),
  ];
});

tellAbout(":projects", (service, { before, now }) => {
  const project = now ?? before;
  if (!project) return [];
  // Its scripts come with its statuses and with the categories of its breakdown.
  const isShownInDrafts = before && now && before.info !== now.info;
  const members = membersOf(service.store, project.id);
  const around = accountsAroundProject(service.store, project.id);
  return [
    ...(isShownInDrafts ? inDrafts(service, { "project-id": project.id }) : []),
    atDesk(service, members, oneProject(project.id)),
    atDesk(
      service,
      [...around].filter((id) => !members.has(id)),
    ),
  ];
});

tellAbout(":folders", (service, { before, now }) => toMembers(service, (now ?? before)?.["project-id"]));

/** Windows note all the time where their writer is, which is no news for the others. */
function withoutPlaces({ settings, ...record }: Account) {
  const { "last-draft-id": _, drafts, ...chosen } = settings;
  // Safe: what is set for a draft is kept by its id.
  const ofDrafts = mapValues(drafts as Dict<string, { focus?: unknown }> | undefined, (each) =>
    remove(each, ":focus"),
  );
  return { ...record, chosen, ofDrafts };
}

const shownToOthers = ["name", "email", "image-id"] as const;

tellAbout(":accounts", (service, { before, now }) => {
  if (!before || !now || now["deleted-at"]) return [];
  if (equal(withoutPlaces(before), withoutPlaces(now))) return [];
  const isShown = shownToOthers.some((key) => before[key] !== now[key]);
  return [
    {
      windows: service.connections.ofAccount(now.id),
      id: ":desk/refresh-current-account",
      "not-to-asker?": true,
    },
    ...(isShown ? scriptsOf(service.store, now.id) : []).flatMap(({ id }) =>
      inDrafts(service, { "script-id": id }),
    ),
  ];
});
