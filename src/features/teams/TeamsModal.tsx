import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { placeModal, placeView } from "@client/shell/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import { classes } from "@client/ui/styles/colors";
import { arrowKeys, ListEntry } from "@features/settings/SettingsEntry";
import { getIn } from "@model/data";
import { Fragment, useState } from "react";
import { type Groups, type Organization, type Team, teamAdminMenuLabel } from "./groups";
import { OrganizationView } from "./OrganizationView";
import { Nothing, Waiting } from "./parts";
import { TeamView } from "./TeamView";
import "./teams.css";

const flag = ":team-management/open?";
const selectedSetting = ":team-management/selected";
const close = event(":ui/toggle-off", { flag });

type Group = Team | Organization;
const isTeam = (group: Group): group is Team => !("team-ids" in group);

type SidebarProps = {
  readonly groups: Groups;
  readonly current: Group | undefined;
  readonly onChoose: (group: Group) => void;
};

function Sidebar({ groups: { organizations, teams, standalone }, current, onChoose }: SidebarProps) {
  const { text } = useApp();
  const entry = (group: Group, className?: string) => (
    <ListEntry
      key={group.id}
      label={group.name}
      icon={isTeam(group) ? ":phosphor/users" : ":phosphor/buildings"}
      isCurrent={group === current}
      className={className}
      onClick={() => onChoose(group)}
    />
  );
  return (
    <nav className="settings-entries" onKeyDown={arrowKeys("ArrowUp", "ArrowDown")}>
      {organizations.map((organization) => (
        <Fragment key={organization.id}>
          {entry(organization)}
          {organization["team-ids"]
            .flatMap((id) => teams.find((team) => team.id === id) ?? [])
            .map((team) => entry(team, "is-indented"))}
        </Fragment>
      ))}
      {organizations.length > 0 && standalone.length > 0 && (
        <h3 className="team-list-heading">{text("teams/standalone", "Standalone")}</h3>
      )}
      {standalone.map((team) => entry(team))}
    </nav>
  );
}

function Pane({ groups, current }: Omit<SidebarProps, "onChoose">) {
  const { text } = useApp();
  if (groups.isFirstLoad) return <Waiting />;
  if (current)
    return isTeam(current) ? <TeamView team={current} /> : <OrganizationView organization={current} />;
  return (
    <div className="team-content">
      <Nothing>{text("teams/none", "No teams to manage")}</Nothing>
    </div>
  );
}

function TeamsModal() {
  const { dispatch, text } = useApp();
  const groups = useQuery(":teams/groups");
  const isNarrow = Boolean(useQuery(":window/narrow?"));
  const [hasChosen, setHasChosen] = useState(false);
  const selectedId = getIn(useQuery(":ui/setting-value", selectedSetting), [":id"]);
  const { organizations, teams, standalone } = groups;
  const current =
    [...organizations, ...teams].find(({ id }) => id === selectedId) ?? organizations[0] ?? standalone[0];
  const hasSidebar = organizations.length > 0 || standalone.length > 1;
  // A narrow window shows the list first, and then the pane with a way back.
  const canGoBack = hasSidebar && isNarrow && hasChosen;
  const showsSidebar = hasSidebar && !canGoBack;
  const choose = (group: Group) => {
    const value = { kind: isTeam(group) ? ":team" : ":organization", id: group.id };
    dispatch(event(":ui/set-value", { setting: selectedSetting, value }));
    setHasChosen(true);
  };
  return (
    <div
      id="team-management-modal"
      className={classes("settings-dialog teams-dialog", isNarrow && "is-narrow", !hasSidebar && "is-single")}
    >
      <header className="settings-top">
        {canGoBack && (
          <IconButton
            icon=":phosphor/caret-left"
            size={18}
            aria-label={text("back", "Back")}
            onClick={() => setHasChosen(false)}
          />
        )}
        <h2 id="team-management-title" className="f5 semibold truncate flex-g1">
          {canGoBack ? current?.name : teamAdminMenuLabel(text, groups)}
        </h2>
        <IconButton icon=":ui/close" size={18} aria-label={text("close", "Close")} onClick={close} />
      </header>
      {showsSidebar && <Sidebar groups={groups} current={current} onChoose={choose} />}
      {!(showsSidebar && isNarrow) && (
        <section key={current?.id} className="team-pane">
          <Pane groups={groups} current={current} />
        </section>
      )}
    </div>
  );
}

function MenuLabel() {
  return teamAdminMenuLabel(useApp().text, useQuery(":teams/groups"));
}

placeView("teams/menu-label", MenuLabel);

placeModal("toggle-2", {
  open: flag,
  shadowEvent: close,
  "aria-labelledby": "team-management-title",
  view: TeamsModal,
});
