// The resources by category, and the same table as day out of days.

import { event } from "@client/core/loop/events";
import { formatDateMd, shortDayText, weekdayAbbreviations } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { classes } from "@client/ui/styles/colors";
import type { ProductionTag } from "@model/production/types";
import { calendarDateOf, weekdayOf } from "@model/schedule/dates";
import { type CalendarEntry, inSegments, inWeeks } from "@model/schedule/views/calendar";
import { memo, use, useMemo } from "react";
import { CategoryLabel } from "../resources/parts";
import type { ResourceGroup } from "../views/shown-rows";
import { useMayWrite } from "../views/use-item";
import type { Column } from "../views/view-queries";
import { ResourceRow } from "./ResourceRow";
import { HeaderCell, IsPrint, pinStyle, Table } from "./Table";

type Kind = ":resource" | ":dood";
/**
 * Head and rows must get the same columns and dates, or their cells no longer line up.
 */
type Shape = {
  readonly kind: Kind;
  readonly columns: readonly Column[];
  readonly dates: readonly CalendarEntry[];
};

/**
 * The width of one day column for each kind, multiplied out by the table with the number of dates.
 */
const dayWidths = { ":dood": 28, ":resource": 80 } as const;

/**
 * A week must hold at least one date. If it holds just one, that date stands on both sides of the
 * dash.
 */
const weekLabel = (week: readonly CalendarEntry[]): string =>
  [week[0]!, week.at(-1)!].map(({ date }) => shortDayText(calendarDateOf(date))).join(" - ");

const offClass = ({ day }: CalendarEntry) => classes("day-cell", !day && "is-off");

/**
 * The cells add up to all columns, all dates and one closing cell, like every other row. With a
 * single column the total heading is left out, since it would span none.
 */
function DatesRow({ columns, dates }: Shape) {
  const { text } = useApp();
  // `weekdayOf` counts from 1 and this list from 0, hence the subtraction below: weekday 1 reads
  // entry 0.
  const weekdays = weekdayAbbreviations();
  return (
    <tr className="dates-row">
      <td style={pinStyle(columns[0])} />
      {columns.length > 1 && (
        <th colSpan={columns.length - 1} className="tc" style={pinStyle(columns[1])}>
          {text("schedule/total-days", "Total Days")}
        </th>
      )}
      {dates.map((entry) => (
        <th key={entry.date} className={offClass(entry)}>
          {weekdays[weekdayOf(entry.date) - 1]}
          <small>{formatDateMd(calendarDateOf(entry.date))}</small>
        </th>
      ))}
      <td />
    </tr>
  );
}

type HeadProps = Shape & { readonly tag: ProductionTag; readonly isFirst: boolean };

/**
 * Day out of days repeats the dates and the column headings for each category, while the resource
 * list shows the headings under the first category only. Each week heading spans as many columns
 * as the week has dates.
 */
const CategoryHead = memo(function CategoryHead({ tag, isFirst, ...shape }: HeadProps) {
  const { kind, columns, dates } = shape;
  return (
    <>
      <tr className="resource-category-row dark-mode">
        <th colSpan={columns.length} style={pinStyle(columns[0])}>
          <CategoryLabel tag={tag} />
        </th>
        {inWeeks(dates).map((week) => (
          <th key={week[0]!.date} colSpan={week.length} className="week" title={weekLabel(week)}>
            {weekLabel(week)}
          </th>
        ))}
        <td className="week" />
      </tr>
      {kind === ":dood" && <DatesRow {...shape} />}
      {(kind === ":dood" || isFirst) && (
        <tr className="headers-row">
          {columns.map((column) => (
            <HeaderCell key={column.key} kind={kind} column={column}>
              {column.key === ":content" ? "" : undefined}
            </HeaderCell>
          ))}
          {dates.map((entry) => (
            <th key={entry.date} className={offClass(entry)}>
              {entry.day?.number}
            </th>
          ))}
          <td />
        </tr>
      )}
    </>
  );
});

/**
 * The table gets one flat list of ids in which categories and resources are mixed, and `rowsOf`
 * decides for each id which of the two to draw.
 */
function GroupsTable({ groups, ...shape }: Shape & { readonly groups: readonly ResourceGroup[] }) {
  const { text } = useApp();
  const { kind, columns, dates } = shape;
  // Category A with r1 and r2, then B with r3, gives A, r1, r2, B, r3.
  const ids = useMemo(() => groups.flatMap((group) => [group.tag.id, ...group.ids]), [groups]);
  // The first group is recognized by identity, so callers must pass an element of `groups` itself
  // and not a copy.
  const headOf = (group: ResourceGroup) => (
    <CategoryHead {...shape} tag={group.tag} isFirst={group === groups[0]} />
  );
  // The head of a lone category stays in sight, and on paper comes again on every page.
  const lone = groups.length === 1 ? groups[0] : undefined;
  // An id that matches no category is taken for a resource. For a lone category the list holds
  // only its resources, so its head is drawn by the header and not a second time among the rows.
  const rowsOf = (id: string) => {
    const group = groups.find(({ tag }) => tag.id === id);
    return group ? (
      headOf(group)
    ) : (
      <ResourceRow id={id} columns={columns} dates={dates} mayExtend={kind === ":resource"} />
    );
  };
  // The printed resource list reserves no day columns. In all other cases the count must match the
  // dates given to the head and the rows.
  return (
    <Table
      label={kind === ":dood" ? "DOOD" : text("schedule/resources", "Resources")}
      className="is-resources"
      columns={columns}
      days={
        use(IsPrint) && kind === ":resource" ? undefined : { count: dates.length, width: dayWidths[kind] }
      }
      header={lone && headOf(lone)}
      ids={lone?.ids ?? ids}
      rowsOf={rowsOf}
    />
  );
}

/**
 * The groups and dates come along in one object, so that the printed forms can take them out and
 * pass on their own selection.
 */
const useShape = (kind: Kind) => ({
  kind,
  columns: useQuery(":schedule/columns", kind),
  dates: useQuery(":schedule/calendar-dates"),
  groups: useQuery(":schedule/resource-rows", kind),
});

export function NoDates() {
  const { text } = useApp();
  return (
    <p className="schedule-note">
      {text(
        "schedule/no-dates",
        "This board has no dates yet. It needs a day, a starting date and a working day.",
      )}
    </p>
  );
}

/**
 * The button is there only for those who may write. Without any category the new resource is
 * requested with an undefined tag.
 */
function NoResources({ tag }: { readonly tag: ProductionTag | undefined }) {
  const { text } = useApp();
  return (
    <EmptyState icon=":phosphor/users" title={text("schedule/no-resources", "No resources")}>
      {useMayWrite() && (
        <span className="mt2">
          <SecondaryButton small onClick={event(":schedule/add-resource", { "tag-id": tag?.id })}>
            {text("schedule/create-resource", "Create new resource...")}
          </SecondaryButton>
        </span>
      )}
    </EmptyState>
  );
}

export function ResourceTable({ kind }: { readonly kind: Kind }) {
  const shape = useShape(kind);
  if (kind === ":dood" && shape.dates.length === 0) return <NoDates />;
  // This also holds when there are no groups at all, and then the tag below is undefined. Day out
  // of days keeps its table even without resources, as long as there are dates.
  const isEmpty = shape.groups.every(({ ids }) => ids.length === 0);
  return kind === ":resource" && isEmpty ? (
    <NoResources tag={shape.groups[0]?.tag} />
  ) : (
    <GroupsTable {...shape} />
  );
}

/** Paper has no room for the days beside all other columns; day out of days has them. */
export function PrintedResources() {
  // Each category becomes a table of its own, so its head counts as that of a lone category. The
  // empty `dates` replace the queried ones still present in `shape`.
  const { groups, ...shape } = useShape(":resource");
  return groups.map((group) => <GroupsTable key={group.tag.id} {...shape} dates={[]} groups={[group]} />);
}

/** A page for each category and two weeks. */
export function DoodBySegment() {
  // Two categories over three segments give six tables. Categories without resources are dropped
  // first, so they take up no page, and the key joins the category with the segment's first date,
  // because neither is unique alone.
  const { groups, dates, ...shape } = useShape(":dood");
  return groups
    .filter(({ ids }) => ids.length > 0)
    .flatMap((group) =>
      inSegments(dates).map((segment) => (
        <div key={`${group.tag.id}-${segment[0]!.date}`} className="dood-segment">
          <GroupsTable {...shape} dates={segment} groups={[group]} />
        </div>
      )),
    );
}
