import { whenLineIsBack } from "@client/core/channels/line-back";
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { textSetting } from "@client/core/state/accessors";
import { question } from "@client/core/views/queries";
import type { Text } from "@client/core/views/translation";
import { getIn, type Keyword } from "@model/data";
import {
  type AddedAddresses,
  addressesTypedInto,
  emptied,
  flash,
  groupChange,
  type NotMailed,
  notMailedWarning,
} from "./requests";

type OfTeam = { readonly "team-id": string };
type OfMember = OfTeam & { readonly email: string };
type OfTemplate = OfTeam & { readonly "template-id": string };
type MembersAdded = AddedAddresses & {
  readonly "student-team?"?: boolean;
  readonly "over-capacity?"?: boolean;
};

/** Each of these goes to the service as it is, under its own id. */
type Passed = {
  ":team/reinvite-members": OfTeam;
  ":team/reinvite-member": OfMember;
  ":team/set-admin": OfMember & { readonly "admin?": boolean };
  ":team/reset-member-password": OfMember;
  ":team/remove-member": OfMember;
  ":team/add-template": OfTemplate;
  ":team/remove-template": OfTemplate;
};
type PassedActions = { [Id in keyof Passed]: (params: Passed[Id]) => object };

declare module "@client/core/loop/events" {
  interface Events extends Passed {
    ":team/add-member": OfTeam;
    ":team/members-added": OfTeam & MembersAdded;
    ":team/reinvited": NotMailed & { readonly "mailed-count"?: number };
    ":team/rename": OfTeam;
    ":team/?remove-template": OfTemplate;
    /** Somebody else has changed what the account manages, or who manages it. */
    ":teams/changed": null;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations extends PassedActions {
    ":team/add-member": (params: OfTeam & { readonly emails: readonly string[] }) => MembersAdded;
    ":teams/rename": (params: OfTeam & { readonly name: string }) => object;
  }
}

export const memberEmailsField = (teamId: string) =>
  ({ setting: `:team/member-emails/${teamId}`, elementId: `team-member-email-${teamId}` }) as const;
export const teamNameSetting = (teamId: string): Keyword => `:team.name/${teamId}`;

handle(":teams/changed", ({ state }) => {
  const isShown = getIn(state, [":teams"]) !== undefined;
  const refetch = { path: [":teams"], remote: question(":teams"), "force?": true } as const;
  return { dispatch: isShown ? [event(":remote/fetch", refetch)] : [] };
});
whenLineIsBack(() => [event(":teams/changed")]);

handle(":team/add-member", ({ state, text }, team) => {
  const emails = addressesTypedInto(state, memberEmailsField(team["team-id"]).setting);
  if (emails.length === 0) return undefined;
  return {
    mutate: groupChange(
      text,
      action(":team/add-member", { ...team, emails }),
      event(":team/members-added", team),
    ),
  };
});

function membersAddedMessage(text: Text, added: MembersAdded): string {
  const {
    "valid-emails": valid = [],
    "invalid-emails": invalid = [],
    "duplicate-emails": known = [],
  } = added;
  const isClassroom = added["student-team?"];
  const group = isClassroom ? text("classroom", "classroom") : text("team", "team");
  const who = isClassroom ? text("student", "Student") : text("member", "Member");
  const nobody = isClassroom
    ? text("team/no-students", "No students")
    : text("team/no-members", "No members");
  const alreadyThere =
    invalid.length > 0
      ? text("team/and-duplicates", ". And the following emails are already part of the %1: %2", [
          group,
          known.join(", "),
        ])
      : text("team/duplicates", " But the following emails are already part of the %1: %2", [
          group,
          known.join(", "),
        ]);
  return text("team/members-added", "%1%2 added.%3%4%5", [
    valid.length === 0 ? nobody : who,
    valid.length > 1 ? "s" : "",
    added["over-capacity?"] ? text("team/over-capacity", " The %1 is over capacity.", [group]) : "",
    invalid.length > 0 ? text("team/invalid", " These addresses aren't valid: %1", [invalid.join(", ")]) : "",
    known.length > 0 ? alreadyThere : "",
  ]);
}

handle(":team/members-added", ({ text }, added) => {
  const message = membersAddedMessage(text, added);
  const areAllTaken = !added["invalid-emails"]?.length && !added["duplicate-emails"]?.length;
  const notice =
    areAllTaken && !added["over-capacity?"]
      ? flash(message)
      : event(":notifications/show", { kind: ":warn", message, "disappear-after": 3000 });
  const { setting, elementId } = memberEmailsField(added["team-id"]);
  const cleared = areAllTaken ? emptied(setting, elementId) : [];
  return {
    dispatch: [notice, ...notMailedWarning(text, added), ...cleared],
    "focus-field": elementId,
  };
});

handle(":team/reinvite-members", ({ text }, team) => ({
  mutate: groupChange(text, action(":team/reinvite-members", team), event(":team/reinvited", {})),
}));

handle(":team/reinvite-member", ({ text }, member) => ({
  mutate: groupChange(text, action(":team/reinvite-member", member), event(":team/reinvited", {})),
}));

handle(":team/reinvited", ({ text }, answer) => {
  const count = answer["mailed-count"] ?? 0;
  const message =
    count === 1
      ? text("team/reinvited-one", "Invitation sent")
      : text("team/reinvited", "%1 invitations sent", [count]);
  return { dispatch: [flash(message), ...notMailedWarning(text, answer)] };
});

handle(":team/set-admin", ({ text }, change) => ({
  mutate: groupChange(text, action(":team/set-admin", change)),
}));

handle(":team/reset-member-password", ({ text }, member) => {
  const sent = flash(text("team/reset-sent", "Password reset email sent"));
  return { mutate: groupChange(text, action(":team/reset-member-password", member), sent) };
});

handle(":team/remove-member", ({ text }, member) => ({
  mutate: groupChange(text, action(":team/remove-member", member)),
}));

handle(":team/rename", ({ state, text }, team) => {
  const name = textSetting(state, teamNameSetting(team["team-id"])).trim();
  return {
    mutate: groupChange(
      text,
      action(":teams/rename", { ...team, name }),
      flash(text("team/renamed", "Team renamed")),
    ),
  };
});

handle(":team/add-template", ({ text }, template) => ({
  mutate: groupChange(text, action(":team/add-template", template)),
}));

handle(":team/?remove-template", ({ text }, template) => {
  const prompt = event(":ui.prompt/open", {
    message: text("team/template-remove", "Stop sharing this template?"),
    info: text(
      "team/template-remove-info",
      "Members can no longer start from it. What they have made with it stays.",
    ),
    then: event(":team/remove-template", template),
  });
  return { dispatch: [prompt] };
});

handle(":team/remove-template", ({ text }, template) => ({
  mutate: groupChange(text, action(":team/remove-template", template)),
}));
