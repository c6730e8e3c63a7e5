import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { editedScript, editedScriptId } from "@client/core/records/script-records";
import { uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { dict, entriesOf, getIn, type Keyword, type Path } from "@model/data";
import type { ExportForm } from "@model/files/export-form";
import { requesting } from "./contact-events";

type OfGroup = { readonly "group-id": string };
type Member = { readonly name: string; readonly email: string };

/** What a script's info holds under `distro`. */
export type DistributionSettings = {
  readonly "enabled?"?: boolean;
  readonly "group-id"?: string | null;
  readonly "export-settings"?: ExportForm | null;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** The new group becomes the recipient of the open script. */
    ":contact-groups/create": { readonly name: string };
    ":contact-groups/rename": { readonly id: string; readonly name: string };
    ":contact-groups/add-member": OfGroup & Member;
    ":contact-groups/member-added": OfGroup & Member;
    ":contact-groups/remove-member": OfGroup & { readonly "member-id": string };
    ":contact-groups/delete": OfGroup;
    ":production.distro/enable": null;
    ":production.distro/set-group": { readonly "group-id"?: string | null };
    /** Only the keys that are given change. */
    ":production.distro/change-export-settings": { readonly settings: ExportForm };
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":contact-groups/create": (group: { readonly "project-id": string; readonly name: string }) => OfGroup;
    ":contact-groups/rename": (group: OfGroup & { readonly name: string }) => object;
    ":contact-groups/add-member": (member: OfGroup & Member) => object;
    ":contact-groups/remove-member": (member: OfGroup & { readonly "member-id": string }) => object;
    ":contact-groups/delete": (group: OfGroup) => object;
  }
}

export const newMemberSetting = (field: keyof Member, groupId: string) =>
  [`:contact-groups/new-member-${field}`, groupId] as const;

const queueOf = (groupId: string): Path => [":contact-groups/info", groupId];

handle(":contact-groups/create", (context, { name }) => {
  const projectId = editedScript(context.state)?.["project-id"];
  if (!projectId) return;
  const create = action(":contact-groups/create", { "project-id": projectId, name });
  return requesting(context, { action: create, then: event(":production.distro/set-group", {}) });
});

handle(":contact-groups/rename", (context, { id, name }) =>
  requesting(context, {
    action: action(":contact-groups/rename", { "group-id": id, name }),
    queue: queueOf(id),
    "keep-as": queueOf(id),
  }),
);

handle(":contact-groups/add-member", (context, member) =>
  requesting(context, {
    action: action(":contact-groups/add-member", member),
    queue: queueOf(member["group-id"]),
    then: event(":contact-groups/member-added", member),
  }),
);

// The next one may be typed already.
handle(":contact-groups/member-added", ({ state }, { "group-id": id, ...member }) => {
  const settings = (["name", "email"] as const)
    .filter((field) => uiSetting(state, newMemberSetting(field, id)) === member[field])
    .map((field) => newMemberSetting(field, id));
  return { dispatch: [event(":ui/reset-values", { settings, "inputs?": true })] };
});

handle(":contact-groups/remove-member", (context, member) =>
  requesting(context, {
    action: action(":contact-groups/remove-member", member),
    queue: queueOf(member["group-id"]),
  }),
);

handle(":contact-groups/delete", (context, group) =>
  requesting(context, {
    action: action(":contact-groups/delete", group),
    then: event(":production.distro/set-group", { "group-id": null }),
  }),
);

function changingDistribution(state: State, changes: readonly (readonly [Path, unknown])[]) {
  const id = editedScriptId(state);
  const overrides = dict(changes.map(([path, value]): [Path, unknown] => [[":distro", ...path], value]));
  return { dispatch: id ? [event(":scripts/update-info", { "script-id": id, overrides })] : [] };
}

handle(":production.distro/enable", ({ state }) => changingDistribution(state, [[[":enabled?"], true]]));

handle(":production.distro/set-group", ({ state, asked }, { "group-id": id = null }) => {
  const path = [":scripts", editedScriptId(asked) ?? "", ":info", ":distro", ":group-id"] as const;
  // The writer may have chosen another one since.
  return getIn(state, path) === getIn(asked, path)
    ? changingDistribution(asked, [[[":group-id"], id]])
    : undefined;
});

handle(":production.distro/change-export-settings", ({ state }, { settings }) =>
  // Safe: the keys of a record are keywords.
  changingDistribution(
    state,
    Array.from(entriesOf(settings), ([key, value]) => [[":export-settings", key as Keyword], value]),
  ),
);
