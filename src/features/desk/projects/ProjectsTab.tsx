import { event } from "@client/core/loop/events";
import { topicProjectId } from "@client/core/records/desk-records";
import { topic } from "@client/core/routes/topics";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { AvatarStack } from "@client/ui/displays/AvatarStack";
import { LoadingDots } from "@client/ui/displays/Dots";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { Icon } from "@client/ui/icons/Icon";
import { useOpen } from "@client/ui/overlays/open-flag";
import { lookup } from "@model/data";
import { roleAllows } from "@model/sharing/rights";
import { implies } from "@model/sharing/roles";
import { ScriptSection } from "../lists/ScriptSection";
import { FolderTree, ProjectBreadcrumbs } from "./FolderTree";
import { manageMembers, ProjectMenu } from "./ProjectMenu";
import type { LoadedProject } from "./project-records";
import { SeriesCards, standsOnTop } from "./SeriesCards";

type Props = { readonly project: LoadedProject };

export function ProjectsHeader() {
  const { text } = useApp();
  const project = useQuery(":desk/project");
  const isPlumetta = useQuery(":plumetta?");
  const isShowrunner = useQuery(":showrunner?");
  const isNarrow = useQuery(":window/narrow?");
  const hasProjects = useQuery(":desk/projects").length > 0;
  if (!project) {
    // A wide window has the button in its navigation bar, a narrow one the title.
    if (!isNarrow) return <h1>{text("projects", "Projects")}</h1>;
    if (!hasProjects) return null; // the list itself offers it
    return (
      <SecondaryButton icon=":ui/plus" fullWidth onClick={event(":projects/new")}>
        {text("desk/new-project", "New Project")}
      </SecondaryButton>
    );
  }
  return (
    <>
      <ProjectBreadcrumbs project={project} />
      <ProjectMenu project={project} large />
      {!project["archived?"] && roleAllows(project.role, ":folders/add") && (
        <IconButton
          icon=":phosphor/folder-plus"
          size={20}
          tooltip={text("desk/new-folder", "New Folder")}
          onClick={event(":folders/add-prompt", { "project-id": project.id })}
        />
      )}
      {(isPlumetta || isShowrunner) && (
        <IconButton
          icon=":phosphor/users"
          size={20}
          tooltip={
            roleAllows(project.role, ":invitations/create")
              ? text("desk/members-button", "Manage Members")
              : text("collab/collaborators", "Collaborators")
          }
          onClick={manageMembers(project)}
        />
      )}
      {(isPlumetta || isShowrunner) && roleAllows(project.role, ":projects/enable-audit-log") && (
        <IconButton
          icon=":phosphor/gear-six"
          size={20}
          tooltip={text("desk/project-settings", "Project Settings")}
          onClick={event(":settings/open", { "project-id": project.id, tab: ":statuses/project" })}
        />
      )}
    </>
  );
}

export function ProjectsTab() {
  const isAsked = Boolean(topicProjectId(useQuery(":desk/topic")));
  const project = useQuery(":desk/project");
  const { "folder-id": folderId, path } = useQuery(":desk/folder");
  if (!isAsked) return <ProjectList />;
  if (project && (!folderId || path.length > 0)) return <ProjectPage project={project} />;
  return (
    <div className="flex-cc pv5">
      <LoadingDots color=":primary" />
    </div>
  );
}

const archiveFlag = ":desk/archived-projects?";

function ProjectList() {
  const { dispatch, text } = useApp();
  const projects = useQuery(":desk/projects");
  const showsArchive = useOpen(archiveFlag);
  if (projects.length === 0) {
    return (
      <div className="desk-get-started">
        <Icon icon=":phosphor/squares-four" color=":ui-gray" />
        <h2>{text("desk/no-projects", "No projects yet")}</h2>
        <PrimaryButton onClick={event(":projects/new")}>
          {text("desk/new-project", "New Project")}
        </PrimaryButton>
      </div>
    );
  }
  const rows = (shown: readonly LoadedProject[]) =>
    shown.length > 0 && (
      <ul className="desk-rows">
        {shown.map((project) => (
          <ProjectRow key={project.id} project={project} />
        ))}
      </ul>
    );
  const archived = projects.filter((project) => project["archived?"]);
  return (
    <>
      {rows(projects.filter((project) => !project["archived?"]))}
      {archived.length > 0 && (
        <button
          type="button"
          className="desk-archive-line"
          aria-expanded={showsArchive}
          onClick={() => dispatch(event(":ui/toggle", { flag: archiveFlag }))}
        >
          <Icon icon={showsArchive ? ":caret/down-bold" : ":caret/right-bold"} size={14} noColor />
          {text("archive", "Archive")}
          <span className="desk-count">{archived.length}</span>
        </button>
      )}
      {showsArchive && rows(archived)}
    </>
  );
}

function ProjectRow({ project }: Props) {
  const { text, transition } = useApp();
  const memberships = useQuery(":projects/members-all");
  const count = useQuery(":desk/scripts").filter(
    (script) => script["project-id"] === project.id && !script["archived?"],
  ).length;
  const members = (project["member-ids"] ?? []).flatMap((id) => lookup(memberships, id) ?? []);
  // Each project may give somebody another colour. In the list everybody keeps their own.
  const accountIds = members.map((member) => member["account-id"]);
  return (
    <li className="desk-row">
      <div className="desk-row-name">
        <Icon icon=":phosphor/squares-four" size={20} color=":strong-muted" />
        <button
          type="button"
          className="desk-opener"
          onClick={() => transition(topic(":desk", ":projects", project.id))}
        >
          <span className="desk-title">{project.name}</span>
        </button>
        {project["bible-id"] && <Icon icon=":beats/bible" size={18} color=":strong-muted" />}
      </div>
      <span className="desk-where is-extra">
        {count} {count === 1 ? text("desk/one-script", "script") : text("desk/many-scripts", "scripts")}
      </span>
      <span className="desk-where is-extra">
        <AvatarStack accountIds={accountIds} maxShown={6} overlap={0.2} size={1.75} unsetSize />
      </span>
      <div className="desk-row-end">
        <ProjectMenu project={project} />
      </div>
    </li>
  );
}

function ProjectPage({ project }: Props) {
  const { text } = useApp();
  const { "folder-id": folderId, children } = useQuery(":desk/folder");
  const scripts = useQuery(":desk/scripts").filter((script) => script["project-id"] === project.id);
  // The archived ones too: the list has a tab for them.
  const here = scripts.filter(
    (script) => (script["folder-id"] ?? null) === folderId && !standsOnTop(project, script),
  );
  return (
    <>
      <SeriesCards
        project={project}
        scripts={scripts}
        listedCount={here.filter((script) => !script["archived?"]).length}
      />
      <FolderTree project={project} />
      {here.length > 0 && (
        <ScriptSection
          view=":projects"
          listId="desk-scripts-list"
          scriptIds={new Set(here.map(({ id }) => id))}
          hideSearch
          folders={children.length > 0 || folderId !== null}
        />
      )}
      {here.length === 0 && children.length === 0 && (
        <EmptyState
          icon=":phosphor/folder-open"
          title={
            folderId ? text("desk/empty-folder", "Empty folder") : text("desk/empty-project", "Empty project")
          }
        >
          {implies(project.role, "author") && (
            <SecondaryButton extraClass="mt2p5" onClick={event(":scripts/new", { "project-id": project.id })}>
              {text("desk/start-script", "Start a new script")}
            </SecondaryButton>
          )}
        </EmptyState>
      )}
    </>
  );
}
