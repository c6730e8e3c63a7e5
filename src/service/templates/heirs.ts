import { grants } from "@service/sharing/access";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { isActive, membersOf } from "@service/teams/membership";
import { contentFor } from "./lists";

type Handed = { readonly templateId: unknown; readonly heir: string | undefined };

function* handedToTeams(service: Service, accountId: string): Generator<Handed> {
  const { store } = service;
  for (const membership of store.find(":memberships", "account-id", accountId)) {
    const own = store.get(":teams", membership["group-id"]);
    for (const team of own ? [own] : store.find(":teams", "organization-id", membership["group-id"])) {
      const admins = [team.id, team["organization-id"] ?? ""]
        .flatMap((id) => membersOf(service, id))
        .flatMap((member) => (member.admin && isActive(member) && member["account-id"]) || []);
      const heir = admins.find((id) => id !== accountId);
      for (const { "template-id": templateId } of team.templates) yield { templateId, heir };
    }
  }
}

/**
 * What a closing account has made for others passes to the owner of the project that begins with it, or to another
 * admin of the team. Call it while its memberships are there, and once each of the projects has its new owner.
 */
export function passTemplatesOn(service: Service, accountId: string, projectIds: Iterable<string>): void {
  const { store } = service;
  const ofProjects = Array.from(projectIds, (id): Handed => {
    const owner = grants(store, "project-id", id).find(({ role }) => role === "owner");
    return {
      templateId: store.get(":projects", id)?.info["default-template-id"],
      heir: owner?.["account-id"],
    };
  });
  for (const { templateId, heir } of [...ofProjects, ...handedToTeams(service, accountId)]) {
    const template = typeof templateId === "string" ? store.get(":templates", templateId) : undefined;
    if (!heir || template?.["account-id"] !== accountId) continue;
    const { id, bytes = 0 } = template;
    const owner = { "account-id": heir };
    store.put(":template-contents", id, { ...owner, content: contentFor(service, template, heir) });
    store.put(":kept-files", id, { ...owner, bytes });
    // Links that its maker has given away end.
    store.put(":templates", id, { ...template, ...owner, "share-id": newId() + newId() });
  }
}
