import { type ContactAttributes, contactFields } from "@model/contacts/contacts";
import { dict } from "@model/data";
import { emailOf } from "@service/accounts/accounts";
import { projectFor } from "@service/desk/projects";
import { type ActionReply, type SignedIn, serveAction, serveQuery } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  isText,
  optionalText,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import { newId } from "@service/storage/ids";
import { announcing, indexEntry, infoEntry, insertionTime, recordFor, recordsOf } from "./address-book";
import type { StoredContact, StoredGroup } from "./records";

const MOST_RECORDS = 5000;
const MOST_MEMBERS = 1000;
const MOST_LETTERS = 1000;

for (const kind of [":contacts", ":contact-groups"] as const) {
  serveQuery(`${kind}/index`, (request, projectId) => {
    const { id } = projectFor(request, request.account.id, String(projectId), "readonly");
    const records = recordsOf(request, kind, id).map((record) => infoEntry(kind, record.id, record));
    return dict([indexEntry(request, kind, id), ...records]);
  });

  serveQuery(`${kind}/info`, (request, id) => {
    const record = recordFor(request, request.account.id, kind, String(id), "readonly");
    return dict([infoEntry(kind, record.id, record)]);
  });

  serveAction(`${kind}/delete`, (request, params) => {
    const id = requiredId(fieldsOf(params), kind === ":contacts" ? "contact-id" : "group-id");
    const projectId = recordFor(request, request.account.id, kind, id, "author")["project-id"];
    request.store.remove(kind, id);
    return announcing(request, projectId, [indexEntry(request, kind, projectId), infoEntry(kind, id, {})]);
  });
}

function newRecord(request: SignedIn, kind: ":contacts" | ":contact-groups", fields: Fields) {
  const { id } = projectFor(request, request.account.id, requiredId(fields, "project-id"), "author");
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

function keepContact(request: SignedIn, contact: StoredContact): ActionReply {
  const projectId = request.store.put(":contacts", contact.id, contact)["project-id"];
  return announcing(request, projectId, [
    infoEntry(":contacts", contact.id, contact),
    indexEntry(request, ":contacts", projectId),
  ]);
}

serveAction(":contacts/create", (request, params) => {
  const fields = fieldsOf(params);
  const contact = { ...newRecord(request, ":contacts", fields), ...attributesOf(fields) };
  return { ...keepContact(request, contact), then: { "contact-id": contact.id } };
});

serveAction(":contacts/update", (request, params) => {
  const fields = fieldsOf(params);
  const contact = recordFor(
    request,
    request.account.id,
    ":contacts",
    requiredId(fields, "contact-id"),
    "author",
  );
  return keepContact(request, { ...contact, ...attributesOf(fields) });
});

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

serveAction(":contact-groups/create", (request, params) => {
  const fields = fieldsOf(params);
  const group = { ...newRecord(request, ":contact-groups", fields), name: nameIn(fields), members: [] };
  return { ...keepGroup(request, group), then: { "group-id": group.id } };
});

function changeGroup(
  id: `:contact-groups/${string}`,
  change: (group: StoredGroup, fields: Fields) => Partial<StoredGroup>,
): void {
  serveAction(id, (request, params) => {
    const fields = fieldsOf(params);
    const group = recordFor(
      request,
      request.account.id,
      ":contact-groups",
      requiredId(fields, "group-id"),
      "author",
    );
    return keepGroup(request, { ...group, ...change(group, fields) });
  });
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
