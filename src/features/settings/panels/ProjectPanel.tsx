import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useMay } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { ColorPill } from "@client/ui/displays/Pill";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { Select } from "@client/ui/pickers/Select";
import { usePending } from "@client/ui/use-pending";
import type { LoadedProject } from "@features/desk/projects/project-records";
import { placeSettingsTab } from "../registry";
import { useSettingsProject } from "../use-settings-project";

type Props = { readonly project: LoadedProject };

const adminOnly = (text: Text) =>
  text("rights/project-admin", "Only an admin of the project can change this.");

function NameRow({ project }: Props) {
  const { dispatch, text } = useApp();
  const label = text("projects/name", "Project Name");
  const mayRename = useMay(":projects/rename", { "project-id": project.id });
  return (
    <SettingRow label={label}>
      <CommittedInput
        id={`project-settings-name-${project.id}`}
        className="setting-field"
        aria-label={label}
        placeholder={label}
        value={project.name}
        disabled={!mayRename}
        onCommit={(name) => dispatch(event(":projects/rename-confirm", { "project-id": project.id, name }))}
      />
    </SettingRow>
  );
}

function AuditLogRow({ project }: Props) {
  const { text } = useApp();
  const isEnabling = usePending(":projects/enable-audit-log");
  const label = text("projects/enable-audit-log", "Enable Audit Log");
  const mayEnable = useMay(":projects/enable-audit-log", { "project-id": project.id });
  const isOff = !mayEnable && !project["audit-log-enabled?"];
  return (
    <SettingRow label={label} description={isOff && adminOnly(text)}>
      {project["audit-log-enabled?"] ? (
        <ColorPill color=":green">{text("enabled", "Enabled")}</ColorPill>
      ) : (
        <SecondaryButton
          fontSize="f7"
          loading={isEnabling}
          disabled={!mayEnable}
          onClick={event(":projects/enable-audit-log", { "project-id": project.id })}
        >
          {label}
        </SecondaryButton>
      )}
    </SettingRow>
  );
}

function DefaultTemplateRow({ project }: Props) {
  const { dispatch, text } = useApp();
  const templates = useQuery(":templates/of-kind", ":outline");
  const current = templates.find(({ id }) => id === project.info?.["default-template-id"]);
  const label = text("projects/default-template", "Default Template");
  const mayChoose = useMay(":projects/set-default-template", { "project-id": project.id });
  const choose = (value: unknown) => {
    const id = typeof value === "string" ? value : null;
    dispatch(event(":projects/set-default-template", { "project-id": project.id, "template-id": id }));
  };
  return (
    <SettingRow label={label} description={!mayChoose && adminOnly(text)}>
      {templates.length === 0 ? (
        <span className="f7 muted">{text("projects/no-templates", "No templates yet")}</span>
      ) : (
        <Select
          aria-label={label}
          align=":right"
          activeLabel={text("projects/choose-default", "Choose default...")}
          entries={[
            { label: text("projects/no-default-template", "No template"), value: null },
            ...templates.map(({ id, description }) => ({ label: description, value: id })),
          ]}
          activeValue={current?.id}
          disabled={!mayChoose}
          onSelect={({ value }) => choose(value)}
        />
      )}
    </SettingRow>
  );
}

function ProjectPanel() {
  const project = useSettingsProject();
  const hasAuditLog = useQuery(":feature-enabled?", ":audit-log");
  if (!project) return <span className="loader self-center" />;
  return (
    <>
      <NameRow project={project} />
      {hasAuditLog && <AuditLogRow project={project} />}
      <DefaultTemplateRow project={project} />
    </>
  );
}

placeSettingsTab(":project/general", ProjectPanel);
