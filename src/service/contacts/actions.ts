import { type ContactAttributes, contactFields } from "@model/contacts/contacts";
import { dict } from "@model/data";
import type { ActionOn } from "@model/sharing/rights";
import { emailOf } from "@service/accounts/accounts";
import type { Project } from "@service/desk/records";
import {
  type ActionReply,
  type SignedIn,
  serveAction,
  serveQuery,
  serveSubject,
} from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  isText,
  optionalText,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import { projectRole } from "@service/sharing/access";
import { newId } from "@service/storage/ids";
import {
  announcing,
  type Entry,
  indexEntry,
  infoEntry,
  insertionTime,
  recordFor,
  recordsOf,
  requireReader,
} from "./address-book";
import type { StoredContact, StoredGroup } from "./records";

const MOST_RECORDS = 5000;
const MOST_MEMBERS = 1000;
const MOST_LETTERS = 1000;

declare module "@service/requests/registry" {
  interface Subjects {
    ":contact": { readonly record: StoredContact };
    ":contact-group": { readonly record: StoredGroup };
  }
}

const withRole = <Of extends StoredContact | StoredGroup>(request: SignedIn, record: Of) => ({
  record,
  role: projectRole(request.store, request.account.id, record["project-id"]),
});

serveSubject(":contact", (request, fields) =>
  withRole(request, recordFor(request, request.account.id, ":contacts", requiredId(fields, "contact-id"))),
);

serveSubject(":contact-group", (request, fields) =>
  withRole(
    request,
    recordFor(request, request.account.id, ":contact-groups", requiredId(fields, "group-id")),
  ),
);

/** Groups hold addresses of their own. Gives those that have changed with the contact, which may be deleted. */
function followInGroups(request: SignedIn, before: StoredContact, after?: StoredContact): readonly Entry[] {
  const [old, email] = [emailOf(before.email ?? ""), emailOf(after?.email ?? "")];
  const projectId = before["project-id"];
  const isOthers = recordsOf(request, ":contacts", projectId).some(
    (other) => other.id !== before.id && emailOf(other.email ?? "") === old,
  );
  if (!old || isOthers || old === email || (after && !email)) return [];
  return recordsOf(request, ":contact-groups", projectId).flatMap((group) => {
    const member = group.members.find((each) => each.email === old);
    if (!member) return [];
    const isThere = group.members.some((each) => each.email === email);
    const members =
      email && !isThere
        ? group.members.map((each) => (each === member ? { ...member, email } : each))
        : group.members.filter((each) => each !== member);
    const changed = request.store.put(":contact-groups", group.id, { ...group, members });
    return [infoEntry(":contact-groups", group.id, changed)];
  });
}

for (const kind of [":contacts", ":contact-groups"] as const) {
  serveQuery(`${kind}/index`, (request, projectId) => {
    const id = String(projectId);
    requireReader(request, request.account.id, id);
    const records = recordsOf(request, kind, id).map((record) => infoEntry(kind, record.id, record));
    return dict([indexEntry(request, kind, id), ...records]);
  });

  serveQuery(`${kind}/info`, (request, id) => {
    const record = recordFor(request, request.account.id, kind, String(id));
    return dict([infoEntry(kind, record.id, record)]);
  });

  serveAction(`${kind}/delete`, (request, _, { record: { id, "project-id": projectId } }) => {
    const contact = request.store.get(":contacts", id);
    request.store.remove(kind, id);
    return announcing(request, projectId, [
      indexEntry(request, kind, projectId),
      infoEntry(kind, id, {}),
      ...(contact ? followInGroups(request, contact) : []),
    ]);
  });
}

function newRecord(request: SignedIn, kind: ":contacts" | ":contact-groups", { id }: Project) {
  if (recordsOf(request, kind, id).length >= MOST_RECORDS)
    throw refused("This project's address book is full.");
  return { id: newId(), "project-id": id, "inserted-at": insertionTime(request, kind, id) };
}

/** Only the fields that are given, so that two people don't undo each other. */
function attributesOf(fields: Fields): ContactAttributes {
  const given = fieldsOf(fields["attributes"] ?? {});
  const names = contactFields.filter((name) => isText(given[name]));
  return Object.fromEntries(names.map((name) => [name, optionalText(given, name, MOST_LETTERS).trim()]));
}

function keepContact(request: SignedIn, contact: StoredContact, before?: StoredContact): ActionReply {
  const projectId = request.store.put(":contacts", contact.id, contact)["project-id"];
  return announcing(request, projectId, [
    infoEntry(":contacts", contact.id, contact),
    indexEntry(request, ":contacts", projectId),
    ...(before ? followInGroups(request, before, contact) : []),
  ]);
}

serveAction(":contacts/create", (request, params, { project }) => {
  const contact = { ...newRecord(request, ":contacts", project), ...attributesOf(fieldsOf(params)) };
  return { ...keepContact(request, contact), then: { "contact-id": contact.id } };
});

serveAction(":contacts/update", (request, params, { record }) =>
  keepContact(request, { ...record, ...attributesOf(fieldsOf(params)) }, record),
);

function keepGroup(request: SignedIn, group: StoredGroup): ActionReply {
  const kind = ":contact-groups";
  const projectId = request.store.put(kind, group.id, group)["project-id"];
  return announcing(request, projectId, [
    infoEntry(kind, group.id, group),
    indexEntry(request, kind, projectId),
  ]);
}

function nameIn(fields: Fields): string {
  const name = optionalText(fields, "name", MOST_LETTERS).trim();
  if (!name) throw refused("Please enter a name.");
  return name;
}

serveAction(":contact-groups/create", (request, params, { project }) => {
  const name = nameIn(fieldsOf(params));
  const group = { ...newRecord(request, ":contact-groups", project), name, members: [] };
  return { ...keepGroup(request, group), then: { "group-id": group.id } };
});

function changeGroup(
  id: ActionOn<":contact-group">,
  change: (group: StoredGroup, fields: Fields) => Partial<StoredGroup>,
): void {
  serveAction(id, (request, params, { record }) =>
    keepGroup(request, { ...record, ...change(record, fieldsOf(params)) }),
  );
}

changeGroup(":contact-groups/rename", (_, fields) => ({ name: nameIn(fields) }));

changeGroup(":contact-groups/add-member", ({ members }, fields) => {
  const email = emailOf(optionalText(fields, "email", MOST_LETTERS));
  if (!email) throw refused("Please enter a valid email address.");
  if (members.some((member) => member.email === email))
    throw refused("This address is in the group already.");
  if (members.length >= MOST_MEMBERS) throw refused(`A group can have ${MOST_MEMBERS} members at most.`);
  return { members: [...members, { id: newId(), name: nameIn(fields), email }] };
});

changeGroup(":contact-groups/remove-member", ({ members }, fields) => ({
  members: members.filter(({ id }) => id !== requiredId(fields, "member-id")),
}));
