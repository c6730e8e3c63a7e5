// The tabs of a schedule's left sidebar.
import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { OrderableList } from "@client/ui/lists/OrderableList";
import { classes } from "@client/ui/styles/colors";
import { dateAt } from "@model/schedule/dates";
import type { ViewKind } from "@model/schedule/views/views";
import type { ReactNode } from "react";
import { CategoryLabel } from "../resources/parts";
import { useItem, useMayWrite, useScheduledScripts } from "../views/use-item";

type EntryProps = {
  /** Without one the entry is indented. */
  readonly icon?: IconId;
  readonly isActive?: boolean;
  readonly click: AppEvent | undefined;
  readonly children: ReactNode;
};

function Entry({ icon, isActive, click, children }: EntryProps) {
  const { dispatch } = useApp();
  return (
    <button
      type="button"
      className={classes("schedule-entry", !icon && "is-nested")}
      aria-current={isActive}
      disabled={!click}
      onClick={() => click && dispatch(click)}
    >
      {icon && <Icon icon={icon} size={16} noColor />}
      <span className="truncate">{children}</span>
    </button>
  );
}

function SavedViews({ kind }: { readonly kind: ViewKind }) {
  const activeId = useQuery(":schedule/view", kind).id;
  return useQuery(":schedule/saved-views", kind).map(({ id, name }) => (
    <Entry
      key={id}
      isActive={id === activeId}
      click={event(":schedule.views/set-active", { mode: kind, id })}
    >
      {name}
    </Entry>
  ));
}

/** Whether the kind is shown as its "Default". */
function useIsDefault(kind: ViewKind): boolean {
  const isSaved = useQuery(":schedule/view", kind).id !== undefined;
  return useQuery(":schedule/mode") === kind && !isSaved;
}

const ModeEntries = ({
  kind,
  icon,
  label,
}: {
  readonly kind: ViewKind;
  readonly icon: IconId;
  readonly label: string;
}) => (
  <>
    <Entry
      icon={icon}
      isActive={useIsDefault(kind)}
      click={event(":schedule.views/set-active", { mode: kind })}
    >
      {label}
    </Entry>
    <SavedViews kind={kind} />
  </>
);

export function ViewsList() {
  const { text } = useApp();
  return (
    <div className="schedule-list">
      <ModeEntries kind=":board" icon=":phosphor/rows" label={text("schedule/boards", "Board")} />
      <Entry
        icon=":phosphor/tray-arrow-down"
        isActive={useQuery(":schedule/mode") === ":unscheduled"}
        click={event(":schedule.views/set-active", { mode: ":unscheduled" })}
      >
        {text("schedule/unscheduled", "Unscheduled")}
      </Entry>
      <ModeEntries kind=":dood" icon=":phosphor/table" label="DOOD" />
      <ModeEntries kind=":calendar" icon=":phosphor/calendar" label={text("schedule/calendar", "Calendar")} />
    </div>
  );
}

/** Naming them keeps the filter and the columns. */
const allScripts = { "script-id": null, "entry-id": null };

export function SheetsList() {
  const { text } = useApp();
  const scripts = useScheduledScripts();
  const scriptId = useQuery(":schedule/active-view")["script-id"];
  return (
    <div className="schedule-list">
      <Entry
        icon=":phosphor/file-text"
        isActive={useIsDefault(":sheet") && !scriptId}
        click={event(":schedule.views/set-active", {
          mode: ":sheet",
          ...(scriptId && { subject: allScripts }),
        })}
      >
        {text("schedule/all-sheets", "All Sheets")}
      </Entry>
      {scripts.length > 1 &&
        scripts.map(({ id, title }) => (
          <Entry
            key={id}
            isActive={id === scriptId}
            click={event(":schedule/open-script-sheets", { "script-id": id })}
          >
            {title}
          </Entry>
        ))}
      <SavedViews kind=":sheet" />
    </div>
  );
}

/** So far into the night, the papers are still those of the day that comes. */
const NIGHT_MS = 6 * 3_600_000;

function ExportsList() {
  const { text } = useApp();
  const inspected = useItem(useQuery(":schedule/inspected")?.id, ":schedule/day");
  const firstId = useQuery(":schedule/first-day-id", dateAt(Date.now() - NIGHT_MS));
  const dayId = inspected?.id ?? firstId;
  return (
    <div className="schedule-list">
      <Entry icon=":phosphor/images-square" click={event(":shot-list-mode/open-shot-modal", {})}>
        {text("schedule/shots-and-storyboard", "Shot List / Storyboard")}
      </Entry>
      <Entry
        icon=":phosphor/files"
        click={dayId ? event(":schedule/open-export-modal", { tab: ":sides", "day-id": dayId }) : undefined}
      >
        {text("schedule/sides", "Sides")}
      </Entry>
      <Entry icon=":sidebar/status" click={event(":schedule.call-sheet/open-modal", { "day-id": dayId })}>
        {text("schedule/call-sheet", "Call Sheet")}
      </Entry>
      <Entry
        icon=":phosphor/list-bullets"
        click={event(":schedule.call-sheet/open-modal", { "oneliner?": true })}
      >
        {text("schedule/one-line-schedule", "One Line Schedule")}
      </Entry>
    </div>
  );
}

export function ResourcesList() {
  const { text } = useApp();
  const categories = useQuery(":schedule/categories");
  const { mode, "tag-id": tagId } = useQuery(":schedule/active-view");
  const isDefault = useIsDefault(":resource");
  const entryOf = (id: string | null) => {
    const tag = categories.find((each) => each.id === id);
    return (
      tag && (
        <Entry
          key={id}
          isActive={mode === ":resource" && id === tagId}
          click={event(":schedule/open-resource-category", { "tag-id": tag.id })}
        >
          <CategoryLabel tag={tag} />
        </Entry>
      )
    );
  };
  const ids = categories.map(({ id }) => id);
  return (
    <>
      <ExportsList />
      <div className="schedule-list">
        <Entry
          icon=":phosphor/stack"
          isActive={isDefault && !tagId}
          click={event(":schedule/open-resource-category", { "tag-id": null })}
        >
          {text("schedule/all-resources", "All Resources")}
        </Entry>
        {useMayWrite() ? (
          <OrderableList
            listId=":schedule/resource-tags"
            items={ids}
            listItem={(slot) => entryOf(slot["item-id"])}
            onDrop={(after, dragged) =>
              event(":schedule/reorder-tags", { "after-id": after, "tag-id": dragged })
            }
          />
        ) : (
          ids.map(entryOf)
        )}
        <SavedViews kind=":resource" />
      </div>
    </>
  );
}

export const AllLists = () => (
  <>
    <ViewsList />
    <SheetsList />
    <ResourcesList />
  </>
);
