import { event } from "@client/core/loop/events";
import { sharedProjectId } from "@client/core/records/script-records";
import { useMayChangeScript } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { SettingsHeading } from "@client/ui/displays/SettingRow";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { TextInput } from "@client/ui/inputs/TextInput";
import { valueElementId } from "@client/ui/interface-state";
import { Select } from "@client/ui/pickers/Select";
import { useAnswers } from "@client/ui/use-answers";
import { usePending } from "@client/ui/use-pending";
import { OtherExportForm } from "@features/export/dialog/options";
import { PdfPanel } from "@features/export/dialog/PdfPanel";
import type { ContactGroup } from "@model/contacts/contacts";
import { lookup } from "@model/data";
import { type ExportForm, exportDefaults } from "@model/files/export-form";
import type { FormEvent } from "react";
import { type DistributionSettings, newMemberSetting } from "./group-events";
import { DeleteButton, useMayEditContacts } from "./parts";

type GroupProps = { readonly group: ContactGroup; readonly mayEdit: boolean };

function MemberForm({ group: { id }, mayEdit }: GroupProps) {
  const { dispatch, text } = useApp();
  const [nameSetting, emailSetting] = [newMemberSetting("name", id), newMemberSetting("email", id)];
  const [name = "", email = ""] = useAnswers(":ui/setting-value", [nameSetting, emailSetting]).map((value) =>
    String(value ?? ""),
  );
  const isAdding = usePending(":contact-groups/add-member");
  const [nameLabel, emailLabel] = [text("name", "Name"), text("email", "Email")];
  const submit = (form: FormEvent) => {
    form.preventDefault();
    dispatch(event(":contact-groups/add-member", { "group-id": id, name, email }));
    // The next one's name is typed over this one, also before the answer comes.
    const field = { "element-id": valueElementId(nameSetting) };
    dispatch(event(":ui.input/select", field));
    dispatch(event(":ui.input/focus", field));
  };
  return (
    <form className="member-form" onSubmit={submit}>
      <TextInput
        setting={nameSetting}
        defaultValue={name}
        aria-label={nameLabel}
        placeholder={nameLabel}
        disabled={!mayEdit}
      />
      <TextInput
        setting={emailSetting}
        defaultValue={email}
        type="email"
        aria-label={emailLabel}
        placeholder={emailLabel}
        disabled={!mayEdit}
      />
      <PrimaryButton submit loading={isAdding} disabled={!mayEdit || !name.trim() || !email.trim()}>
        {text("contacts/add-member", "Add Member")}
      </PrimaryButton>
    </form>
  );
}

function Members({ group, mayEdit }: GroupProps) {
  const { text } = useApp();
  return (
    <table className="contacts-table">
      <tbody>
        {group.members?.map(({ id, name, email }) => (
          <tr key={id}>
            <td>{name}</td>
            <td>{email}</td>
            <td className="is-action">
              <IconButton
                icon=":ui/close"
                size={14}
                small
                disabled={!mayEdit}
                aria-label={text("contacts/remove-member", "Remove %1", [name])}
                onClick={event(":contact-groups/remove-member", { "group-id": group.id, "member-id": id })}
              />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function GroupEditor({ group, mayEdit }: GroupProps) {
  const { dispatch, text } = useApp();
  const rename = (name: string) => {
    if (name.trim()) dispatch(event(":contact-groups/rename", { id: group.id, name }));
  };
  const remove = event(":contact-groups/delete", { "group-id": group.id });
  return (
    <>
      <div>
        <label className="field-label" htmlFor="contact-group-name">
          {text("contacts/group-name-label", "Group Name")}
        </label>
        <CommittedInput
          id="contact-group-name"
          placeholder={text("contacts/group-name", "Group name")}
          disabled={!mayEdit}
          value={group.name ?? ""}
          onCommit={rename}
        />
      </div>
      {Boolean(group.members?.length) && <Members group={group} mayEdit={mayEdit} />}
      <MemberForm group={group} mayEdit={mayEdit} />
      <div className="contacts-end">
        <DeleteButton
          label={text("contacts/delete-group", "Delete Group")}
          disabled={!mayEdit}
          onConfirm={remove}
        />
      </div>
    </>
  );
}

function Recipients({
  projectId,
  groupId,
}: {
  readonly projectId: string;
  readonly groupId: string | null | undefined;
}) {
  const { text } = useApp();
  const ids = useQuery(":contact-groups/index", projectId)?.["group-ids"];
  const groups = useAnswers(":contact-groups/info", ids ?? []).flatMap((group) => (group?.id ? [group] : []));
  const chosen = groups.find(({ id }) => id === groupId);
  const mayEdit = useMayEditContacts(projectId);
  const entries = groups.map(({ id, name }) => ({
    value: id,
    label: name,
    "on-click": event(":production.distro/set-group", { "group-id": id }),
  }));
  const isCreating = usePending(":contact-groups/create");
  const create = event(":contact-groups/create", { name: text("contacts/new-group-name", "New Group") });
  return (
    <>
      <div className="flex-c gap2">
        {groups.length > 0 && (
          <Select
            aria-label={text("contacts/recipient-group", "Recipient group")}
            activeLabel={text("contacts/select-group", "Select a group...")}
            activeValue={chosen?.id}
            entries={entries}
            disabled={!mayEdit}
          />
        )}
        <SecondaryButton icon=":phosphor/plus" loading={isCreating} disabled={!mayEdit} onClick={create}>
          {text("contacts/new-group", "New group")}
        </SecondaryButton>
      </div>
      {groupId && !ids && <LoadingDots center />}
      {chosen && <GroupEditor key={chosen.id} group={chosen} mayEdit={mayEdit} />}
    </>
  );
}

function PdfSettings({
  stored,
  mayWrite,
}: {
  readonly stored: ExportForm | null | undefined;
  readonly mayWrite: boolean;
}) {
  const { dispatch, text } = useApp();
  const change = (settings: ExportForm) =>
    dispatch(event(":production.distro/change-export-settings", { settings }));
  return (
    <fieldset className="distribution-pdf" disabled={!mayWrite}>
      <SettingsHeading label={text("contacts/pdf-settings", "PDF settings")} />
      <OtherExportForm value={[{ ...exportDefaults, ...stored }, change]}>
        <PdfPanel />
      </OtherExportForm>
    </fieldset>
  );
}

/** Whether the open script is mailed to a list, as what PDF, and to whom. */
export function DistributionRecipientSettings() {
  const { text } = useApp();
  const script = lookup(useQuery(":scripts/all"), useQuery(":edited-script-id") ?? "");
  const mayWrite = useMayChangeScript();
  // Safe: the service checks the shape.
  const settings = (script?.info?.["distro"] ?? {}) as DistributionSettings;
  const projectId = sharedProjectId(script);
  if (!settings["enabled?"]) {
    return (
      <SettingsHeading
        label={text("contacts/distribution", "Distribution")}
        description={text(
          "contacts/distribution-info",
          "Mail the script as a PDF to a list, and see who has opened it.",
        )}
      >
        <PrimaryButton disabled={!mayWrite} onClick={event(":production.distro/enable")}>
          {text("enable", "Enable")}
        </PrimaryButton>
      </SettingsHeading>
    );
  }
  return (
    <div className="contacts-panel">
      <PdfSettings stored={settings["export-settings"]} mayWrite={mayWrite} />
      <SettingsHeading label={text("contacts/recipients", "Recipients")} />
      {projectId ? (
        <Recipients projectId={projectId} groupId={settings["group-id"]} />
      ) : (
        <p className="muted f7">
          {text("contacts/groups-need-project", "Groups of recipients belong to a project.")}
        </p>
      )}
    </div>
  );
}
