import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SettingsHeading } from "@client/ui/displays/SettingRow";
import { EmailListInput } from "@client/ui/inputs/EmailListInput";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { usePending } from "@client/ui/use-pending";
import type { Organization } from "./groups";
import { adminEmailsField, newTeamField } from "./organization-events";
import { addressesHint, MemberRow, NameForm, Nothing, removalItem } from "./parts";

type Props = { readonly organization: Organization };

function Admins({ organization: { id, members } }: Props) {
  const { text } = useApp();
  const ownId = useQuery(":current-account")?.id;
  const isRemoving = usePending(":organization/remove-admin");
  if (members.length === 0) return <Nothing>{text("organization/no-admins", "No admins")}</Nothing>;
  const question = text(
    "organization/remove-admin-confirmation",
    "Removing this admin revokes their access to manage this organization.",
  );
  const removal = (email: string) => event(":organization/remove-admin", { "organization-id": id, email });
  return (
    <ul className="mb3">
      {members.map((member) => (
        <MemberRow key={member.email} member={member}>
          {member["account-id"] === ownId ? (
            <span className="team-badge">{text("teams/you", "You")}</span>
          ) : (
            <MenuButton
              size={18}
              autoFlip
              aria-label={text("team/options-for", "Options for %1", [member.email])}
              popoverFlag={`:organization.admin-actions/${id}-${member.email}`}
              items={[removalItem(text, question, member, removal(member.email), isRemoving)]}
            />
          )}
        </MemberRow>
      ))}
    </ul>
  );
}

export function OrganizationView({ organization }: Props) {
  const { text } = useApp();
  const { id, name, info } = organization;
  const isAdding = usePending(":organization/add-admin");
  const of = { "organization-id": id };
  const adminEmails = adminEmailsField(id);
  const [create, placeholder, admins] = info["school?"]
    ? [
        text("school/create-team", "Create Classroom"),
        text("classroom/name", "Classroom name"),
        text("school/admins", "School Admins"),
      ]
    : [
        text("organization/create-team", "Create Team"),
        text("team/name", "Team name"),
        text("organization/admins", "Organization Admins"),
      ];
  return (
    <div className="team-content">
      <h3 className="f3 semibold">{name}</h3>
      <SettingsHeading label={create} />
      <NameForm
        {...newTeamField(id)}
        placeholder={placeholder}
        button={create}
        onSubmit={event(":organization/create-team", of)}
        actionId=":organization/create-team"
      />
      <SettingsHeading label={admins} />
      <Admins organization={organization} />
      <EmailListInput
        setting={adminEmails.setting}
        id={adminEmails.elementId}
        hint={addressesHint(text)}
        hintId={`organization-admin-email-hint-${id}`}
        fileHoverFlag={`:organization.admin-email-file-hover/${id}`}
        label={text("organization/add-admins", "Add admins")}
        disabled={isAdding}
        textareaOpts={{ noAutoFocus: true }}
        onSubmit={event(":organization/add-admin", of)}
      />
    </div>
  );
}
