import { assignmentDocument } from "@model/teams/assignment";
import { writeAuditLog } from "@service/audit-log/write";
import { createProject } from "@service/desk/new-project";
import { storedForm } from "@service/drafts/documents";
import { firstDocument } from "@service/drafts/first-document";
import { othersTurn } from "@service/in-turns";
import { serveAction } from "@service/requests/registry";
import { fieldsOf, refused } from "@service/requests/request-checks";
import { createScript } from "@service/scripts/new-script";
import { inviteByMail, mayInvite } from "@service/sharing/invitations";
import { addressesIn } from "./addresses";
import { teamFlags } from "./membership";

serveAction(":projects/create-assignment", async (request, params, { draft, script }) => {
  const { documents, settings, account } = request;
  const fields = fieldsOf(params);
  if (!teamFlags(request, account)["teacher?"]) throw refused("Only teachers can create assignments.");
  const { valid, invalid } = addressesIn(fields);
  if (valid.length === 0) throw refused(":no-valid-emails");
  if (!valid.every((email) => mayInvite(account, email)))
    throw refused("You have sent very many invitations. Please try again in an hour.");

  const handedOut = {
    "main-order?": fields["main-order?"] === true,
    "beat-content?": fields["beat-content?"] === true,
    "notes?": fields["notes?"] === true,
  };
  const document = assignmentDocument(
    documents.head(draft.id).document,
    handedOut,
    firstDocument(settings.flavour),
  );
  const info = { page: script.info["page"], ...(handedOut["notes?"] && { notes: script.info["notes"] }) };
  const project = createProject(request, account.id, script.title.trim() || "Assignment");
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

  await storedForm(document);
  const notMailed: string[] = [];
  for (const email of valid) {
    // A class's worth of long scripts would hold up everybody's typing.
    await othersTurn();
    const copy = createScript(request, account.id, {
      document,
      fields: { title: script.title, "project-id": project.id, info: { ...info, "assigned-to": email } },
    });
    if (!(await inviteByMail(request, { "script-id": copy.id }, email, invitationInfo)))
      notMailed.push(email);
  }
  return { then: { "project-id": project.id, "invalid-emails": invalid, "not-mailed": notMailed } };
});
