import { contactName } from "@model/contacts/contacts";
import { compareNames, dict, type Path } from "@model/data";
import { projectFor } from "@service/desk/projects";
import type { ActionReply, SignedIn } from "@service/requests/registry";
import { notFound } from "@service/requests/request-checks";
import { scriptFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { membersOf, windowsOf } from "@service/statuses/audience";
import type { Records } from "@service/storage/store";

type Kind = ":contacts" | ":contact-groups";
export type Entry = readonly [Path, unknown];

/** Refuses who may not see the project. The call sheets of a deleted one still name its people for the schedule's owner. */
export function requireReader(service: Service, accountId: string, projectId: string): void {
  const project = service.store.get(":projects", projectId);
  const schedule = project?.["deleted-at"] && project["schedule-script-id"];
  if (schedule) scriptFor(service.store, accountId, schedule, "owner");
  else projectFor(service, accountId, projectId, "readonly");
}

/** A contact or group, if the account may see the project that it belongs to. */
export function recordFor<Of extends Kind>(
  service: Service,
  accountId: string,
  kind: Of,
  id: string,
): Records[Of] {
  const record = service.store.get(kind, id);
  if (!record) throw notFound();
  requireReader(service, accountId, record["project-id"]);
  return record;
}

export const recordsOf = <Of extends Kind>(
  { store }: Service,
  kind: Of,
  projectId: string,
): readonly Records[Of][] =>
  store
    .find(kind, "project-id" as never, projectId)
    .toSorted((a, b) => a["inserted-at"].getTime() - b["inserted-at"].getTime());

/** Later than all others of its project, so that records made in one moment keep their order. */
export const insertionTime = (service: Service, kind: Kind, projectId: string): Date =>
  new Date(
    Math.max(Date.now(), Number(recordsOf(service, kind, projectId).at(-1)?.["inserted-at"] ?? 0) + 1),
  );

export const infoEntry = (kind: Kind, id: string, record: object | null): Entry => [
  [`${kind}/info`, id],
  record,
];

export function indexEntry(service: Service, kind: Kind, projectId: string): Entry {
  const records = recordsOf(service, kind, projectId);
  if (kind === ":contact-groups")
    return [[`${kind}/index`, projectId], { "group-ids": records.map(({ id }) => id) }];
  const byName = records.toSorted((a, b) => compareNames(contactName(a) ?? "", contactName(b) ?? ""));
  return [[`${kind}/index`, projectId], { "contact-ids": byName.map(({ id }) => id) }];
}

/** Windows keep the address book for minutes, so all of the project's people are told what has changed. */
export function announcing(request: SignedIn, projectId: string, entries: readonly Entry[]): ActionReply {
  const updates = dict(entries);
  for (const window of windowsOf(request, membersOf(request.store, projectId)))
    window.send(":remote/loaded", { "pushed-updates": updates });
  return { updates };
}
