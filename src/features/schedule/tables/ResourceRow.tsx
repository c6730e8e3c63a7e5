/*
 * Draws one resource as a table row: its columns first, then a cell for each date in sight. The
 * resource and its use on the shown board come from queries, and `dayMark` turns the two into the
 * mark of a date. Cells without work carry their date in a data attribute, which the row's single
 * click handler reads to choose between toggling a held day and selecting the row. Dates out of
 * sight are replaced by spanning cells, so the row stays as wide as the head.
 */
import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { noUse, type ResourceUse } from "@model/schedule/derivation/result";
import { resourceName } from "@model/schedule/row-values";
import type { Resource } from "@model/schedule/types";
import { type CalendarEntry, dayMark, isAvailableOn } from "@model/schedule/views/calendar";
import { type MouseEvent, memo, type ReactNode, useContext } from "react";
import { hasMod, isInside } from "../board/gestures";
import { NameField, type OfResource, StatusMenu, statusOf } from "../resources/parts";
import { useItem, useMayWrite } from "../views/use-item";
import type { Column } from "../views/view-queries";
import { DaysInSight } from "./days-in-sight";
import { pinStyle } from "./Table";
import { type RowState, useRow } from "./use-row";

const ContactName = ({ id }: { readonly id: string }) => (
  <span className="contact-name">{useQuery(":contacts/info", id)?.name}</span>
);

function StripsText({ id }: { readonly id: ParagraphId }) {
  const text = lookup(useQuery(":schedule/resource-usage"), id)?.text;
  return <span title={text}>{text}</span>;
}

function DaysAvailable({ resource }: OfResource) {
  const { text } = useApp();
  // Only dates that have a day count. With 12 such dates, 10 of them available, the cell shows
  // "10/12". A missing or empty list of available dates means no restriction, and the query must
  // stay above that early return because it is a hook.
  const dates = useQuery(":schedule/calendar-dates").filter(({ day }) => day);
  if (!resource["available-dates"]?.length) return text("schedule/always", "Always");
  return `${dates.filter(({ date }) => isAvailableOn(resource, date)).length}/${dates.length}`;
}

/** A held day that has become a work day is none any more. */
function DaysHeld({ resource, use }: OfResource & { readonly use: ResourceUse }) {
  // The mark must be exactly "H", so a date whose mark shows work is left out even if it was held
  // before.
  return useQuery(":schedule/calendar-dates").filter((entry) => dayMark(resource, use, entry) === "H").length;
}

function contentOf(
  text: Text,
  resource: Resource,
  use: ResourceUse,
  row: RowState,
  { key, header }: Column,
): ReactNode {
  const contactId = resource["contact-id"];
  switch (key) {
    case ":content":
      return (
        <div className="resource-name">
          {row.isLive ? (
            <NameField resource={resource} label={header} />
          ) : (
            <span className="truncate">{resourceName(resource)}</span>
          )}
          {contactId && <ContactName id={contactId} />}
        </div>
      );
    case ":strips":
      return <StripsText id={resource.id} />;
    case ":availability-status":
      return row.isPrint ? statusOf(text, resource).label : <StatusMenu resource={resource} />;
    case ":days-available":
      return <DaysAvailable resource={resource} />;
    case ":held-days":
      return <DaysHeld resource={resource} use={use} />;
    // Every column key not named above shows the number of days the resource is used on.
    default:
      return use["day-ids"].length;
  }
}

function dayCell(resource: Resource, use: ResourceUse, entry: CalendarEntry, awayLabel: string) {
  const mark = dayMark(resource, use, entry);
  const isWork = mark.includes("W");
  // A date without a day is never shown as away, whatever the availability says.
  const isAway = entry.day !== undefined && !isAvailableOn(resource, entry.date);
  // A mark of just "W" is plain work, and a longer one containing "W" is an edge of the work. Any
  // other mark is a hold, and without a mark only dates that have no day get a class.
  const look = isWork
    ? mark === "W"
      ? "is-work"
      : "is-work is-edge"
    : mark
      ? "is-held"
      : !entry.day && "is-off";
  // Held cells keep their free date, so a click can take the hold back. An unavailable date shows
  // the cross only if it has no mark; otherwise the mark stays and the cell is shown as a clash.
  return (
    <td
      key={entry.date}
      data-free-date={isWork ? undefined : entry.date}
      title={isAway ? awayLabel : undefined}
      className={classes("day-cell", look, isAway && (mark ? "is-clash" : "is-away"))}
    >
      {mark || (isAway && "✕")}
    </td>
  );
}

type Props = {
  readonly id: ParagraphId;
  readonly columns: readonly Column[];
  readonly dates: readonly CalendarEntry[];
  /** Shift and the modifier key select several rows. */
  readonly mayExtend: boolean;
};

export const ResourceRow = memo(function ResourceRow({ id, columns, dates, mayExtend }: Props) {
  const { dispatch, text } = useApp();
  const resource = useItem(id, ":schedule/resource");
  const use = useQuery(":schedule/resource-use", useQuery(":schedule/board-id") ?? "", id) ?? noUse;
  const row = useRow(id);
  const mayWrite = useMayWrite();
  const [from, to] = useContext(DaysInSight);
  if (!resource) return null;
  const choose = (click: MouseEvent) => {
    if (!isInside(click)) return;
    // The date is read from the clicked element itself, not from its cell. This works because a
    // day cell holds nothing but text; an element inside it would hide the date.
    const date = (click.target as HTMLElement).dataset["freeDate"];
    const keys = { "shift?": mayExtend && click.shiftKey, "mod?": mayExtend && hasMod(click) };
    // A plain click on a free date toggles the hold if the user may write; every other click
    // selects the row. Where `mayExtend` is false the modifier keys are ignored, so there a click
    // with Shift toggles too.
    if (date && mayWrite && !keys["shift?"] && !keys["mod?"])
      dispatch(event(":schedule.resource/toggle-held-day", { "resource-id": id, date }));
    else dispatch(event(":schedule/select-resource-row", { "resource-id": id, ...keys }));
  };
  const awayLabel = text("schedule/unavailable", "Unavailable");
  // With 100 dates and 20 to 50 in sight, the row has a filler over 20 columns, 30 day cells and a
  // last cell over 50 + 1. The extra one matches the closing cell of the head rows. If `to` lies
  // beyond the dates, `Math.max` keeps the last span at 1.
  return (
    <tr {...row.attributes} className={classes("resource-row", row.className)} onClick={choose}>
      {columns.map((column) => (
        <td key={column.key} data-column={column.key} style={pinStyle(column)}>
          {contentOf(text, resource, use, row, column)}
        </td>
      ))}
      {from > 0 && <td colSpan={from} />}
      {dates.slice(from, to).map((entry) => dayCell(resource, use, entry, awayLabel))}
      <td colSpan={Math.max(0, dates.length - to) + 1} />
    </tr>
  );
});
