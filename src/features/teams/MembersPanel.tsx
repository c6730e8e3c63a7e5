import { event } from "@client/core/loop/events";
import type { Account } from "@client/core/state/account";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { SettingsHeading } from "@client/ui/displays/SettingRow";
import { EmailListInput } from "@client/ui/inputs/EmailListInput";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItems } from "@client/ui/overlays/menu-item";
import { classes } from "@client/ui/styles/colors";
import { usePending } from "@client/ui/use-pending";
import { LocalMailNote } from "@features/account/sign-in/LocalMailNote";
import { useDeferredValue } from "react";
import type { Member, Team } from "./groups";
import { addressesHint, MemberRow, Nothing, removalItem } from "./parts";
import { memberEmailsField } from "./team-events";

const memberActions = [
  ":team/add-member",
  ":team/remove-member",
  ":team/reinvite-member",
  ":team/reinvite-members",
  ":team/reset-member-password",
] as const;

function roleActionLabel(text: Text, isClassroom: boolean, isAdmin: boolean): string {
  if (isClassroom)
    return isAdmin ? text("team/make-student", "Make student") : text("team/make-teacher", "Make teacher");
  return isAdmin ? text("team/make-member", "Make member") : text("team/make-admin", "Make admin");
}

type MenuFacts = {
  readonly team: Team;
  readonly account: Account | null | undefined;
  readonly isBusy: boolean;
};

function memberMenu(text: Text, member: Member, { team, account, isBusy }: MenuFacts): MenuItems {
  const isClassroom = Boolean(team["student-team?"]);
  const isConfirmed = Boolean(member["confirmed-at"]);
  const isOwn = member.email === account?.email;
  const of = { "team-id": team.id, email: member.email };
  const removal = isClassroom
    ? member.admin
      ? text(
          "teams/remove-teacher",
          "The teacher leaves the classroom, which keeps the templates that they have shared with it. They keep the assignments that they have handed out.",
        )
      : text("teams/remove-student", "The student leaves the classroom and loses its templates.")
    : text("teams/remove-member", "The member leaves the team and loses its templates.");
  return [
    {
      label: roleActionLabel(text, isClassroom, Boolean(member.admin)),
      icon: ":phosphor/user-switch",
      "disabled?": isBusy || (isOwn && !account?.["organization-admin?"]),
      "on-click": event(":team/set-admin", { ...of, "admin?": !member.admin }),
    },
    !isConfirmed && {
      label: isClassroom
        ? text("team/reinvite-student", "Re-invite student")
        : text("team/reinvite-member", "Re-invite member"),
      icon: ":ui/paper_plane",
      "disabled?": isBusy,
      "on-click": event(":team/reinvite-member", of),
    },
    isClassroom &&
      isConfirmed && {
        label: text("team/reset-member-password", "Send password reset email"),
        icon: ":things/key",
        "disabled?": isBusy,
        "on-click": event(":team/reset-member-password", of),
      },
    removalItem(text, removal, member, event(":team/remove-member", of), isBusy || isOwn),
  ];
}

function StudentCount({ team, capacity }: { readonly team: Team; readonly capacity: number }) {
  const { text } = useApp();
  const count = team.members.filter(({ admin }) => !admin).length;
  const color = count >= capacity ? "red-70" : count >= 0.9 * capacity && "orange-70";
  return (
    <p className={classes("f6 medium mb2p5", color)}>
      {text("team/student-count", "Students: ")}
      {count}/{capacity}
    </p>
  );
}

export function MembersPanel({ team }: { readonly team: Team }) {
  const { text } = useApp();
  const account = useQuery(":current-account");
  const isBusy = usePending(...memberActions);
  const isReinviting = usePending(":team/reinvite-members");
  const isClassroom = team["student-team?"];
  // A large classroom shows its first screenful at once.
  const shown = useDeferredValue(team.members, team.members.slice(0, 30));
  const { capacity } = team.info;
  const of = { "team-id": team.id };
  const { setting, elementId } = memberEmailsField(team.id);
  const adminBadge = isClassroom ? text("team/teacher", "Teacher") : text("team/admin", "Admin");
  return (
    <>
      {!isClassroom && <SettingsHeading label={text("team/members", "Members")} />}
      {isClassroom && capacity && <StudentCount team={team} capacity={capacity} />}
      <EmailListInput
        setting={setting}
        id={elementId}
        hint={addressesHint(text)}
        fileHoverFlag=":team/member-emails-file-hover"
        label={
          isClassroom ? text("team/add-students", "Add students") : text("team/add-members", "Add members")
        }
        disabled={isBusy}
        onSubmit={event(":team/add-member", of)}
      />
      {team.members.some((member) => !member["confirmed-at"]) && (
        <div className="flex-col items-start gap2p5 mt2p5">
          <SecondaryButton
            small
            icon=":ui/paper_plane"
            disabled={isBusy}
            loading={isReinviting}
            onClick={event(":team/reinvite-members", of)}
          >
            {text("team/reinvite-members", "Re-invite everyone")}
          </SecondaryButton>
          <LocalMailNote />
        </div>
      )}
      {team.members.length === 0 && <Nothing>{text("team/no-members-yet", "No members added yet")}</Nothing>}
      <ul className="team-members">
        {shown
          .filter((member) => !member["revoked-at"])
          .map((member) => (
            <MemberRow key={member.email} member={member} badge={member.admin && adminBadge}>
              <MenuButton
                size={18}
                autoFlip
                aria-label={text("team/options-for", "Options for %1", [member.email])}
                popoverFlag={`:team.member-actions/${team.id}-${member.email}`}
                items={memberMenu(text, member, { team, account, isBusy })}
              />
            </MemberRow>
          ))}
      </ul>
    </>
  );
}
