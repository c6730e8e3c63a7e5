import { equal } from "@model/data";
import { implies } from "@model/sharing/roles";
import { assignmentDocument } from "@model/teams/assignment";
import { writeAuditLog } from "@service/audit-log/write";
import { createProject } from "@service/desk/new-project";
import { projectsOf } from "@service/desk/projects";
import type { Project } from "@service/desk/records";
import { storedForm } from "@service/drafts/documents";
import { firstDocument } from "@service/drafts/first-document";
import { othersTurn } from "@service/in-turns";
import { type SignedIn, serveAction } from "@service/requests/registry";
import { fieldsOf, isText, refused } from "@service/requests/request-checks";
import { createScript } from "@service/scripts/new-script";
import type { Script } from "@service/scripts/records";
import { grants, pendingInvitations, projectRole } from "@service/sharing/access";
import { inviteByMail, mayInviteToTeam } from "@service/sharing/invitations";
import { addressesIn } from "./addresses";
import { addressOf, isActive, managedBy, membersOf, teamFlags } from "./membership";

const copiesIn = ({ store }: SignedIn, project: Project | undefined): readonly Script[] =>
  store
    .find(":scripts", "project-id", project?.id)
    .filter((script) => script.info["assigned-to"] && !script["deleted-at"]);

/** A teacher may have duplicated a student's copy; the student's own is the oldest. */
const copiesFor = (request: SignedIn, project: Project | undefined, email: string): readonly Script[] =>
  copiesIn(request, project)
    .filter((script) => script.info["assigned-to"] === email)
    .sort((a, b) => a["inserted-at"].getTime() - b["inserted-at"].getTime());

/** Only those that the account manages: with others its answer would tell who is in a group together. */
const classesOf = (request: SignedIn) =>
  managedBy(request, request.account).teams.map(({ id, name }) => ({
    name,
    students: membersOf(request, id)
      .filter((member) => isActive(member) && !member.admin)
      .map((member) => addressOf(request, member)),
  }));

const holdsMost = (group: readonly string[], emails: readonly string[]): boolean =>
  emails.length > 0 && 2 * emails.filter((email) => group.includes(email)).length >= emails.length;

/** To whom it is being handed out. The copies are made one by one, and another class may be given the same meanwhile. */
const underWay = new Map<Project["id"], readonly string[]>();

/**
 * Where the same was handed out to these students or their class before, if the account may invite to the copies there.
 * Another class has a project of its own, since whoever helps in one reads all its copies. Two classes may still have a
 * student or a helper in common, so most have to be the same.
 */
function earlierProject(
  request: SignedIn,
  handedOut: Project["handed-out"],
  students: readonly string[],
): Project | undefined {
  const classes = classesOf(request).map((each) => each.students);
  return projectsOf(request, request.account.id).find((project) => {
    if (!equal(project["handed-out"], handedOut) || project["archived?"]) return false;
    if (!implies(projectRole(request.store, request.account.id, project.id), "admin")) return false;
    const earlier = [
      ...new Set([
        ...copiesIn(request, project)
          .map(({ info }) => info["assigned-to"])
          .filter(isText),
        ...(underWay.get(project.id) ?? []),
      ]),
    ];
    return [earlier, students, ...classes].some(
      (group) => holdsMost(group, earlier) && holdsMost(group, students),
    );
  });
}

/** Two classes that get the same have a project each. */
function nameFor(request: SignedIn, script: Script, students: readonly string[]): string {
  const title = script.title.trim() || "Assignment";
  const ofClass = classesOf(request).find((each) => holdsMost(each.students, students));
  return ofClass?.name ? `${title} – ${ofClass.name}` : title;
}

/** The student may have come with another address than the one that was typed. */
const isTakenUp = ({ store }: SignedIn, copy: Script, email: string): boolean =>
  !pendingInvitations(store, "script-id", copy.id).some((invitation) => invitation.email === email) &&
  grants(store, "script-id", copy.id).some(
    (grant) => !projectRole(store, grant["account-id"], copy["project-id"]),
  );

serveAction(":projects/create-assignment", async (request, params, { draft, script }) => {
  const { store, documents, settings, account } = request;
  const fields = fieldsOf(params);
  if (!teamFlags(request, account)["teacher?"]) throw refused("Only teachers can create assignments.");
  const { valid, invalid } = addressesIn(fields);
  const students = valid.filter((email) => email !== account.email);
  if (students.length === 0 && valid.length > 0)
    throw refused("This is your own email address. Please enter those of your students.");
  if (students.length === 0) throw refused(":no-valid-emails");

  const parts = {
    "main-order?": fields["main-order?"] === true,
    "beat-content?": fields["beat-content?"] === true,
    "notes?": fields["notes?"] === true,
  };
  const head = documents.head(draft.id);
  const handedOut = { ...parts, "draft-id": draft.id, "change-id": head["change-id"] };
  const document = assignmentDocument(head.document, parts, firstDocument(settings.flavour));
  await storedForm(document);
  // From here until it is under way there is no wait: whoever asks twice would get two projects.
  const earlier = earlierProject(request, handedOut, students);
  const waiting = students.filter(
    (email) => !copiesFor(request, earlier, email).some((copy) => isTakenUp(request, copy, email)),
  );
  if (!waiting.every((email) => mayInviteToTeam(account, email)))
    throw refused("You have sent very many invitations. Please try again in an hour.");

  const info = { page: script.info["page"], ...(parts["notes?"] && { notes: script.info["notes"] }) };
  const project =
    earlier ??
    store.transaction(() => {
      const created = createProject(request, account.id, nameFor(request, script, students));
      return store.put(":projects", created.id, { ...created, "handed-out": handedOut });
    });
  const invitationInfo = {
    role: "author",
    title: project.name,
    inviter: account.name ?? account.email,
  } as const;

  writeAuditLog(request, {
    action: "copy",
    "account-id": account.id,
    "draft-id": draft.id,
    description: "As an assignment",
  });

  const notMailed: string[] = [];
  underWay.set(project.id, students);
  try {
    for (const email of waiting) {
      const copy =
        copiesFor(request, project, email)[0] ??
        createScript(request, account.id, {
          document,
          copiedFrom: draft.id,
          fields: { title: script.title, "project-id": project.id, info: { ...info, "assigned-to": email } },
        });
      if (!(await inviteByMail(request, { "script-id": copy.id }, email, invitationInfo)))
        notMailed.push(email);
      // A class's worth of long scripts would hold up everybody's typing.
      await othersTurn();
    }
  } finally {
    underWay.delete(project.id);
  }
  return { then: { "project-id": project.id, "invalid-emails": invalid, "not-mailed": notMailed } };
});
