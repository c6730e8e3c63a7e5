import { event } from "@client/core/loop/events";
import { refetchDesk, tabOf, topicProjectId } from "@client/core/records/desk-records";
import { timeAgo } from "@client/core/views/time-text";
import { useClock } from "@client/core/views/use-clock";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItem, MenuItems } from "@client/ui/overlays/menu-item";
import { hasPlaceholders } from "@model/templates/template";

const createFlag = ":nav-bar/create-open?";

function Freshness() {
  const { text } = useApp();
  const desk = useQuery(":desk/data");
  const now = useClock(30_000);
  const fetchedAt = new Date(desk?.["remote/fetched-at"] ?? now);
  const age = (fetchedAt < now && timeAgo(fetchedAt, now)) || text("just-now", "just now");
  return (
    <>
      <span className="strong-muted f8 nowrap">
        {desk?.["remote/error"]
          ? text("desk/fetch-error", "Error fetching desk")
          : text("desk/updated", "Updated %1", [age])}
      </span>
      <IconButton
        icon=":ui/reload"
        size={16}
        small
        className="mr2"
        loading={desk?.["remote/loading?"]}
        tooltip={{ label: text("refresh", "Refresh"), placement: ":bottom" }}
        onClick={refetchDesk}
      />
    </>
  );
}

function CreateButton() {
  const { text } = useApp();
  const topic = useQuery(":topic");
  const isDocument = useQuery(":plumetta?");
  const templates = useQuery(":desk/templates")?.outline ?? [];
  const shownId = topicProjectId(topic);
  const canOnlyRead = useQuery(":rights/may?", ":folders/add", { "project-id": shownId }) === false;
  const projectId = canOnlyRead ? undefined : shownId;
  const isFolder = topic?.[0] === ":desk/project-folder";
  const newProject = text("desk/new-project", "New Project");
  if (tabOf(topic) === ":projects" && !shownId)
    return (
      <PrimaryButton icon=":ui/plus" onClick={event(":projects/new")}>
        {newProject}
      </PrimaryButton>
    );
  const inProject = isFolder
    ? text("desk/new-script-in-folder", "New Script in Folder")
    : text("desk/new-script-in-project", "New Script in Project");
  const alone = isDocument ? text("desk/empty-script", "Empty Script") : text("new-script", "New Script");
  const fromTemplates = templates.map(
    (template): MenuItem => ({
      key: template.id,
      label: <span className="truncate">{template.description}</span>,
      icon: hasPlaceholders(template) ? ":settings/templates" : ":_",
      "on-click": event(":scripts.new/create", { template, "project-id": projectId }),
    }),
  );
  const items: MenuItems = [
    {
      label: projectId ? inProject : alone,
      icon: ":desk/scripts",
      "on-click": event(":scripts/new", { "project-id": projectId }),
    },
    projectId
      ? {
          label: isFolder
            ? text("desk/new-folder-in-folder", "New Folder in Folder")
            : text("desk/new-folder-in-project", "New Folder in Project"),
          icon: ":phosphor/folder-plus",
          "on-click": event(":folders/add-prompt", { "project-id": projectId }),
        }
      : { label: newProject, icon: ":phosphor/squares-four", "on-click": event(":projects/new") },
    templates.length > 0 && { label: ":separator" },
    templates.length > 0 && { label: text("desk/use-template", "Use template"), icon: ":_", "header?": true },
    ...fromTemplates,
  ];
  return (
    <MenuButton
      popoverFlag={createFlag}
      items={items}
      button={
        <PrimaryButton icon=":ui/plus" onClick={event(":ui/toggle", { flag: createFlag })}>
          {text("create", "Create")}
        </PrimaryButton>
      }
    />
  );
}

/** The right end of the navigation bar on the desk. */
export const DeskMenu = () => (
  <>
    <Freshness />
    <CreateButton />
  </>
);
