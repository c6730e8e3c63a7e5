import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { useOpen } from "@client/ui/overlays/open-flag";
import { type ScriptsView, type ScriptsViewKind, scriptsViewDefaults } from "./filtered-scripts";
import { ScriptSearch } from "./ScriptSearch";

type Props = { readonly view: ScriptsViewKind };

/** What the writer has chosen for a list, over its defaults. */
export const useScriptsView = (view: ScriptsViewKind): ScriptsView => ({
  ...scriptsViewDefaults(Boolean(useQuery(":plumetta?")), view),
  ...useQuery(":desk/scripts-view", view),
});

export function ListControls({ view }: Props) {
  const { dispatch, text } = useApp();
  const isNarrow = useQuery(":window/narrow?");
  const { "filter-id": filterId, listing } = useScriptsView(view);
  const isPlumetta = useQuery(":plumetta?");
  const isShowrunner = useQuery(":showrunner?");
  const hasKanban = view === ":projects" && (isPlumetta || isShowrunner);
  const filters = [
    [":all", text("desk/all-files", "All Files")],
    [":my", text("desk/my-files", "My Files")],
    [":others", text("desk/shared-with-me", "Shared With Me")],
    ...(listing === ":kanban" ? [] : [[":archived", text("desk/archived-scripts", "Archived")] as const]),
  ] as const;
  const listings = [
    [":list", ":desk/list", text("desk/list-view", "List view")],
    [":card", ":desk/projects", text("desk/card-view", "Card view")],
    ...(hasKanban ? [[":kanban", ":beats/board", text("desk/kanban-view", "Kanban view")] as const] : []),
  ] as const;
  return (
    <div className="desk-controls">
      <div className="desk-filters">
        {filters.map(([id, label]) => (
          <button
            key={id}
            type="button"
            className="desk-filter"
            aria-pressed={id === filterId}
            onClick={() => dispatch(event(":desk/set-filter-id", { key: view, id }))}
          >
            {label}
          </button>
        ))}
      </div>
      {!isNarrow && (
        <div className="desk-controls-end">
          {view === ":projects" && <ScriptSearch view={view} compact />}
          <span className="desk-sort-by">{text("by", "by")}</span>
          <SortMenu view={view} />
          {listings.map(([id, icon, label]) => (
            <IconButton
              key={id}
              icon={icon}
              size={16}
              small
              active={id === listing}
              tooltip={label}
              onClick={event(":desk/set-listing", { key: view, listing: id })}
            />
          ))}
        </div>
      )}
    </div>
  );
}

const sortFlag = ":desk/sort-menu?";

function SortMenu({ view }: Props) {
  const { dispatch, text } = useApp();
  const isOpen = useOpen(sortFlag);
  const { sort } = useScriptsView(view);
  const isPlumetta = useQuery(":plumetta?");
  const isSeries = useQuery(":desk/project")?.["bible-id"];
  const byEpisode = isSeries ? text("episode-order", "episode order") : text("desk/by-subtitle", "subtitle");
  const options = [
    ...(view === ":projects" && !isPlumetta ? [[":episode", byEpisode] as const] : []),
    [":last-edited-at", text("desk/last-edited", "last edited")],
    [":title", text("desk/by-title", "title")],
  ] as const;
  const trigger = (
    <button
      type="button"
      className="desk-sort"
      aria-haspopup="menu"
      aria-expanded={isOpen}
      onClick={() => dispatch(event(":ui/toggle", { flag: sortFlag }))}
    >
      <span className="truncate">{options.find(([id]) => id === sort)?.[1]}</span>
      <Icon icon=":caret/down" size={12} noColor />
    </button>
  );
  const items = options.map(([id, label]) => ({
    label,
    "select?": true,
    "active?": id === sort,
    "on-click": event(":desk/set-sort", { key: view, id }),
  }));
  return <MenuButton button={trigger} popoverFlag={sortFlag} items={items} />;
}
