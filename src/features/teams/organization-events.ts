import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { textSetting } from "@client/core/state/accessors";
import {
  type AddedAddresses,
  addressesTypedInto,
  emptied,
  flash,
  groupChange,
  notMailedWarning,
} from "./requests";

type Of = { readonly "organization-id": string };
type OfAdmin = Of & { readonly email: string };

declare module "@client/core/loop/events" {
  interface Events {
    ":organization/create-team": Of;
    ":organization/team-created": Of;
    ":organization/add-admin": Of;
    ":organization/admin-added": Of & AddedAddresses;
    ":organization/remove-admin": OfAdmin;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":organization/create-team": (params: Of & { readonly name: string }) => object;
    ":organization/add-admin": (params: Of & { readonly emails: readonly string[] }) => AddedAddresses;
    ":organization/remove-admin": (params: OfAdmin) => object;
  }
}

export const newTeamField = (id: string) =>
  ({ setting: `:organization.create-team-name/${id}`, elementId: `organization-team-name-${id}` }) as const;

export const adminEmailsField = (id: string) =>
  ({ setting: `:organization.add-admin-email/${id}`, elementId: `organization-admin-email-${id}` }) as const;

handle(":organization/create-team", ({ state, text }, of) => {
  const name = textSetting(state, newTeamField(of["organization-id"]).setting).trim();
  const creation = action(":organization/create-team", { ...of, name });
  return { mutate: groupChange(text, creation, event(":organization/team-created", of)) };
});

handle(":organization/team-created", ({ text }, { "organization-id": id }) => {
  const { setting, elementId } = newTeamField(id);
  return {
    dispatch: [flash(text("organization/team-created", "Team created")), ...emptied(setting, elementId)],
  };
});

handle(":organization/add-admin", ({ state, text }, of) => {
  const emails = addressesTypedInto(state, adminEmailsField(of["organization-id"]).setting);
  if (emails.length === 0) return undefined;
  const addition = action(":organization/add-admin", { ...of, emails });
  return { mutate: groupChange(text, addition, event(":organization/admin-added", of)) };
});

handle(":organization/admin-added", ({ text }, added) => {
  const {
    "valid-emails": valid = [],
    "invalid-emails": invalid = [],
    "duplicate-emails": known = [],
  } = added;
  const message = text("organization/admins-added", "%1 admin%2 added.%3%4", [
    valid.length,
    valid.length === 1 ? "" : "s",
    invalid.length > 0 ? text("organization/invalid", " Invalid emails: %1", [invalid.join(", ")]) : "",
    known.length > 0 ? text("organization/duplicates", " Already admins: %1", [known.join(", ")]) : "",
  ]);
  const { setting, elementId } = adminEmailsField(added["organization-id"]);
  return {
    dispatch: [
      event(":notifications/show", { kind: ":info", message, "disappear-after": 3000 }),
      ...notMailedWarning(text, added),
      ...(invalid.length + known.length === 0 ? emptied(setting, elementId) : []),
    ],
  };
});

handle(":organization/remove-admin", ({ text }, admin) => ({
  mutate: groupChange(text, action(":organization/remove-admin", admin)),
}));
