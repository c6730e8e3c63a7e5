import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { SettingRow, SettingsHeading } from "@client/ui/displays/SettingRow";
import { Checkbox } from "@client/ui/inputs/Checkbox";
import { arrowKeys } from "@features/settings/SettingsEntry";
import { helpPath } from "@model/help/articles";
import type { Team } from "./groups";
import { MembersPanel } from "./MembersPanel";
import { NameForm, Nothing, Waiting } from "./parts";
import { teamNameSetting } from "./team-events";

type Props = { readonly team: Team };

function TeamStats({ team }: Props) {
  const { text } = useApp();
  const stats = useQuery(":teams/stats", team.id);
  if (stats?.["remote/error"]) return <Nothing>{text("team/stats-failed", "Could not load stats")}</Nothing>;
  if (stats?.["remote/fetched-at"] === undefined) return <Waiting />;
  const isClassroom = team["student-team?"];
  const rows = [
    [isClassroom ? text("team/teachers", "Teachers") : text("team/admins", "Admins"), stats["admin-members"]],
    [
      isClassroom ? text("team/students", "Students") : text("team/members", "Members"),
      stats["non-admin-members"],
    ],
    [text("team/onboarded", "Onboarded"), stats["onboarded-members"]],
    [text("team/active-recently", "Active recently"), stats["active-recently-members"]],
  ] as const;
  return rows.map(([label, count]) => (
    <SettingRow key={label} label={label}>
      <span className="medium">{count ?? 0}</span>
    </SettingRow>
  ));
}

function InfoPanel({ team }: Props) {
  const { text } = useApp();
  return (
    <>
      <NameForm
        setting={teamNameSetting(team.id)}
        elementId={`team-name-${team.id}`}
        current={team.name}
        placeholder={text("team/name", "Team name")}
        button={text("rename", "Rename")}
        onSubmit={event(":team/rename", { "team-id": team.id })}
        actionId=":teams/rename"
      />
      <SettingsHeading label={text("team/stats", "Stats")} />
      <TeamStats team={team} />
    </>
  );
}

function NoTemplates() {
  const { text } = useApp();
  return (
    <EmptyState icon=":settings/templates" title={text("team/no-templates", "No templates")}>
      <LinkButton
        fontSize="f7"
        onClick={event(":open-link", {
          "backend-path": helpPath("first-steps", "templates"),
          target: "_blank",
        })}
      >
        {text("team/template-guide", "Learn how to add one")}
      </LinkButton>
    </EmptyState>
  );
}

function TemplatesPanel({ team }: Props) {
  const { dispatch, text } = useApp();
  const usable = [
    ...useQuery(":templates/of-kind", ":outline"),
    ...useQuery(":templates/of-kind", ":format"),
  ];
  // The others have come from a team themselves.
  const own = usable.filter((template) => template["share-id"]);
  const isOwn = new Set(own.map(({ id }) => id));
  const shared = new Set(team.info["template-ids"]);
  // Any of its admins can take out what another has shared.
  const offered = [...own, ...(team.templates ?? []).filter(({ id }) => !isOwn.has(id))];
  return (
    <>
      <SettingsHeading
        label={text(
          "team/choose-templates",
          "Choose which of your templates should be available to all classroom members",
        )}
      />
      {offered.length === 0 && <NoTemplates />}
      <ul>
        {offered.map(({ id, description }) => {
          const isShared = shared.has(id);
          const toggle = event(isShared ? ":team/?remove-template" : ":team/add-template", {
            "team-id": team.id,
            "template-id": id,
          });
          return (
            <li key={id} className="team-member">
              <span className="truncate">{description}</span>
              <Checkbox
                status={isShared ? ":checked" : ":unchecked"}
                aria-label={description}
                onClick={() => dispatch(toggle)}
              />
            </li>
          );
        })}
      </ul>
    </>
  );
}

const tabSetting = ":team-management/tab";

export function TeamView({ team }: Props) {
  const { dispatch, text } = useApp();
  const tabs = [
    { value: ":members", label: text("team/members", "Members"), Panel: MembersPanel },
    { value: ":stats", label: text("info", "Info"), Panel: InfoPanel },
    { value: ":templates", label: text("team/templates", "Templates"), Panel: TemplatesPanel },
  ] as const;
  const stored = useQuery(":ui/setting-value", tabSetting);
  const current = tabs.find(({ value }) => value === stored) ?? tabs[0];
  return (
    <>
      <div className="team-tabs">
        <div role="tablist" className="dialog-tabs" onKeyDown={arrowKeys("ArrowLeft", "ArrowRight")}>
          {tabs.map(({ value, label }) => (
            <button
              key={value}
              type="button"
              role="tab"
              aria-selected={value === current.value}
              tabIndex={value === current.value ? 0 : -1}
              onClick={() => dispatch(event(":ui/set-value", { setting: tabSetting, value }))}
            >
              {label}
            </button>
          ))}
        </div>
      </div>
      <div role="tabpanel" aria-label={current.label} className="team-content">
        <current.Panel team={team} />
      </div>
    </>
  );
}
