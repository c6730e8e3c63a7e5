// Making, naming and archiving branch copies.
import { dict, isUuid, setOf, ValueSet } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { ExcerptConfig } from "@model/merge/excerpt";
import { linkedParagraph } from "@model/outline/outline";
import { implies, type Role } from "@model/sharing/roles";
import { accountByEmail } from "@service/accounts/accounts";
import { writeAuditLog } from "@service/audit-log/write";
import { createCopy } from "@service/drafts/copies";
import { storedForm } from "@service/drafts/documents";
import type { Draft } from "@service/drafts/records";
import { notify } from "@service/notifications/notify";
import { type ActionReply, type SignedIn, serveAction } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalId,
  optionalText,
  refused,
} from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { scriptEntries } from "@service/scripts/views";
import { addGrant, draftFor, draftRole, grants, readersOf } from "@service/sharing/access";
import { changeAccess } from "@service/sharing/change-access";
import { inviteByMail, inviteesOf, mayInvite } from "@service/sharing/invitations";
import { grantable, titleAt } from "@service/sharing/levels";
import { snapshotIn } from "@service/snapshots/index";
import type { Service } from "@service/start";

/** Copies that nobody has named have numbers, so that a menu tells them apart. */
function nameIn(fields: Fields, { store }: Service, draft: Draft): string {
  const given = optionalText(fields, "description", 2000).trim();
  if (given) return given;
  const others = store.find(":drafts", "script-id", draft["script-id"]).filter(({ id }) => id !== draft.id);
  const taken = new Set(others.map(({ description }) => description));
  let name = "Branch copy";
  for (let number = 2; taken.has(name); number++) name = `Branch copy ${number}`;
  return name;
}

const idsIn = (value: unknown) => setOf(value instanceof ValueSet ? [...value].filter(isUuid) : []);

function excerptOf(asked: unknown, document: Document): ExcerptConfig | undefined {
  if (!asked) return undefined;
  const fields = fieldsOf(asked);
  const beatId = optionalId(fields, "focus-beat-id") ?? null;
  const first = linkedParagraph({ document }, beatId);
  if (beatId && !first) throw refused("This beat isn't part of the text yet.");
  return {
    "script?": fields["script?"] !== false,
    "outline?": fields["outline?"] !== false && !beatId,
    "keep-history?": fields["keep-history?"] !== false,
    "note-ids": idsIn(fields["note-ids"]),
    "excluded-notes": idsIn(fields["excluded-notes"]),
    "focus-beat-id": beatId,
    "focus-paragraph-id": first?.id ?? null,
  };
}

/** Those who write in the script already, and those whom only an admin can bring in. */
function chosenPeople(request: SignedIn, fields: Fields, main: Draft, script: Script, ownRole: Role) {
  const isAsked =
    fields["keep-collaborators?"] !== true &&
    Array.isArray(fields["invitees"]) &&
    fields["invitees"].length > 0;
  const people = (isAsked ? inviteesOf(request, fields) : []).map((invitee) => {
    const id = accountByEmail(request, invitee.email)?.id;
    return { ...invitee, memberId: id && draftRole(request.store, id, main, script) ? id : undefined };
  });
  const newcomers = people.filter(({ memberId }) => !memberId);
  if (newcomers.length > 0 && !implies(ownRole, "admin"))
    throw refused("Only an admin can invite people who have no access to this document yet.");
  if (!newcomers.every(({ email }) => mayInvite(request.account, email)))
    throw refused("You have sent very many invitations. Please try again in an hour.");
  return { newcomers, memberIds: people.flatMap(({ memberId }) => memberId ?? []) };
}

serveAction(":drafts/fork", async (request, params, found) => {
  const { store, documents, account } = request;
  const fields = fieldsOf(params);
  const { draft: main, script, role: ownRole } = found;
  if (!main.master) throw refused("Branch copies are made of the main draft.");
  const snapshotId = optionalId(fields, "snapshot-id");
  const changeId = (snapshotId ? snapshotIn(request, main, snapshotId) : documents.head(main.id))[
    "change-id"
  ];
  const document = documents.at(main.id, changeId);
  if (!document) throw notFound();
  const excerpt = excerptOf(fields["excerpt-config"], document);
  if (!excerpt) {
    await storedForm(document);
    // The right may have gone meanwhile.
    draftFor(store, account.id, main.id, "author");
  }
  const asked = grantable(fields["role"] ?? "author", false);
  const role = implies(ownRole, asked) ? asked : ownRole;
  const { newcomers, memberIds } = chosenPeople(request, fields, main, script, ownRole);
  const others = memberIds.filter((id) => id !== account.id);
  const leaves = fields["revoke-self?"] === true;
  if (leaves && others.length + newcomers.length === 0) throw refused("Add yourself, or invite somebody");
  const welcome = optionalText(fields, "welcome-notes").trim();

  const copy = changeAccess(request, account.id, () => {
    const made = createCopy(request, main, {
      accountId: account.id,
      changeId,
      document,
      description: nameIn(fields, request, main),
      excerpt,
      brief: welcome,
      isTracking: fields["track?"] === true,
      "published?": fields["keep-collaborators?"] === true,
      info: {
        "include-comments?": [true, ":members"].find((each) => each === fields["include-comments?"]) ?? false,
        "keep-history?": excerpt?.["keep-history?"] ?? true,
      },
    });
    if (!made) throw notFound();
    const level = { "draft-id": made.id };
    for (const id of others) addGrant(store, level, id, role, { "auto?": true });
    writeAuditLog(request, {
      action: "copy",
      "account-id": account.id,
      "draft-id": main.id,
      description: made.description,
    });
    if (!leaves) return made;
    const own =
      grants(store, "draft-id", made.id).find((grant) => grant["account-id"] === account.id) ??
      addGrant(store, level, account.id, ownRole, { "auto?": true });
    return store.put(":drafts", made.id, { ...made, "hidden-collab-ids": [own.id] });
  });
  const isForChosen = fields["keep-collaborators?"] !== true;
  const cause = { "performer-id": account.id, "draft-id": copy.id, info: { "for-chosen?": isForChosen } };
  notify(request, { ...cause, kind: "draft-published" }, readersOf(store, copy));

  const about = {
    role,
    title: titleAt(store, { "draft-id": copy.id }),
    inviter: account.name ?? account.email,
    "board?": fields["board-open?"] === true,
  };
  const notMailed: string[] = [];
  for (const { email, info } of newcomers) {
    const own = { ...about, ...info };
    if (!(await inviteByMail(request, { "draft-id": copy.id }, email, own, welcome))) notMailed.push(email);
  }
  return {
    updates: dict(scriptEntries(request, account.id, script)),
    then: { "copy-id": copy.id, "not-mailed": notMailed },
  };
});

function changeDraft(
  request: SignedIn,
  { draft, script }: { readonly draft: Draft; readonly script: Script },
  change: Partial<Draft>,
): ActionReply {
  const { store, account, presence, connections } = request;
  const changed = store.put(":drafts", draft.id, { ...draft, ...change });
  if (changed["archived?"] && !draft["archived?"]) {
    const own = connections.ofAccount(account.id);
    for (const window of presence.watchers(draft.id))
      window.send(":backend/draft-archived", {
        "script-id": script.id,
        "draft-id": draft.id,
        "own?": own.includes(window),
      });
  }
  return { updates: dict(scriptEntries(request, account.id, script)) };
}

serveAction(":drafts/rename", (request, params, found) =>
  changeDraft(request, found, { description: nameIn(fieldsOf(params), request, found.draft) }),
);

serveAction(":drafts/toggle-archived", (request, _, found) => {
  if (found.draft.master) throw refused("The main draft can't be archived.");
  return changeDraft(request, found, { "archived?": !found.draft["archived?"] });
});

serveAction(":drafts/unarchive", (request, _, found) => changeDraft(request, found, { "archived?": false }));
