import { event } from "@client/core/loop/events";
import { calendarWeekdays, columnOfDay } from "@client/core/views/calendar";
import { monthText } from "@client/core/views/time-text";
import { type App, useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import type { MenuItems } from "@client/ui/overlays/menu-item";
import { classes } from "@client/ui/styles/colors";
import type { ParagraphId } from "@model/document/rich-text";
import { titleCase } from "@model/document/text-patterns";
import { calendarDateOf, datesOf, isDayOff, isOffDate, isWeekdayOff } from "@model/schedule/dates";
import { plainLabel } from "@model/schedule/document";
import type { IsoDate, Row, ScheduleSettings, Strip } from "@model/schedule/types";
import type { CalendarEntry } from "@model/schedule/views/calendar";
import { type CSSProperties, memo, type ReactNode } from "react";
import { dropProps, leaveProps, menuOnClick, selectOnClick, useRowDrag } from "../board/gestures";
import { rowMenu } from "../board/row-menus";
import { useGroupLook } from "../board/rows";
import { NoDates } from "../tables/ResourceTable";
import { useRow } from "../tables/use-row";
import { slugStyle, useBoardSettings, useMayWrite, useScene } from "../views/use-item";

type ChipProps = {
  readonly item: Row;
  readonly groupId?: ParagraphId | null;
  readonly className?: string;
  readonly style?: CSSProperties;
  readonly children: ReactNode;
};

function Chip({ item, groupId, className, style, children }: ChipProps) {
  const app = useApp();
  const select = selectOnClick(app, item.id);
  return (
    // biome-ignore lint/a11y/useSemanticElements: not every browser lets a button be dragged
    <div
      {...useRowDrag(item.id, ":board-order", groupId)}
      role="button"
      tabIndex={0}
      className={classes("calendar-chip", useRow(item.id).className, className)}
      style={style}
      onClick={select}
      onKeyDown={({ key, currentTarget }) => (key === "Enter" || key === " ") && currentTarget.click()}
      onContextMenu={menuOnClick(app, () => rowMenu(app, item))}
    >
      {children}
    </div>
  );
}

function StripChip({ strip }: { readonly strip: Strip }) {
  const { values } = useScene(strip);
  const number = useQuery(":schedule/number-in-series", values["strip-number"], values["episode-number"]);
  const { ink, wash } = useGroupLook(strip);
  const style = slugStyle(useQuery(":schedule/view", ":calendar"), values);
  return (
    <Chip
      item={strip}
      groupId={strip["group-id"]}
      style={style}
      className={classes(ink, wash, strip["omitted?"] && "strike")}
    >
      <b>{number}</b> {titleCase(values.set ?? "")}
    </Chip>
  );
}

const RowChip = memo(function RowChip({ id }: { readonly id: ParagraphId }) {
  const item = useQuery(":schedule/item", id);
  if (item?.kind === ":schedule/strip") return <StripChip strip={item} />;
  return item?.kind === ":schedule/banner" ? (
    <Chip item={item} className="is-banner">
      {plainLabel(item)}
    </Chip>
  ) : null;
});

function dayOffMenu(
  { text }: App,
  settings: ScheduleSettings,
  boardId: ParagraphId,
  date: IsoDate,
): MenuItems {
  const toggle = event(":schedule/toggle-day-off", { "board-id": boardId, date });
  if (isDayOff(settings, date))
    return [{ label: text("schedule/unmark-as-day-off", "Unmark as Day Off"), "on-click": toggle }];
  return isWeekdayOff(settings, date)
    ? [{ label: text("schedule/day-off", "Day Off"), "disabled?": true }]
    : [{ label: text("schedule/mark-as-day-off", "Mark as Day Off"), "on-click": toggle }];
}

type DateCellProps = CalendarEntry & {
  readonly boardId: ParagraphId;
  readonly ids: readonly ParagraphId[];
  readonly isOutside: boolean;
};

function DateCell({ date, day, boardId, ids, isOutside }: DateCellProps) {
  const app = useApp();
  const settings = useBoardSettings();
  const mayWrite = useMayWrite();
  const row = useRow(day?.id ?? "");
  const isOff = !day && isOffDate(settings, date);
  const offerDayOff = menuOnClick(app, () => (mayWrite ? dayOffMenu(app, settings, boardId, date) : []));
  const target = day ? ({ list: ":board-order", "to-id": day.id } as const) : null;
  const label = (
    <>
      <span>
        {day
          ? app.text("schedule/day-number", "Day %1", [day.number])
          : isOff && app.text("schedule/day-off-label", "Day OFF")}
      </span>
      <b>{calendarDateOf(date).day}</b>
    </>
  );
  return (
    // biome-ignore lint/a11y: the keyboard reaches the menu from the head inside
    <div
      {...dropProps(app, target && { ...target, "append?": true })}
      data-date={date}
      className={classes(
        "calendar-date",
        isOff && "is-off",
        isOutside && "is-outside",
        row.drop === "end" && "is-drop-end",
      )}
      onClick={day ? undefined : offerDayOff}
      onContextMenu={offerDayOff}
    >
      {day || mayWrite ? (
        <button
          {...dropProps(app, target)}
          type="button"
          className={classes("calendar-head", day && "has-day dark-mode", row.className)}
          aria-haspopup={day ? undefined : "menu"}
          onClick={day ? selectOnClick(app, day.id, false) : offerDayOff}
        >
          {label}
        </button>
      ) : (
        <div className="calendar-head">{label}</div>
      )}
      {ids.map((id) => (
        <RowChip key={id} id={id} />
      ))}
    </div>
  );
}

/** Whole weeks. */
function monthDates(within: IsoDate): readonly IsoDate[] {
  const first = calendarDateOf(within).set({ day: 1 });
  const last = first.add({ months: 1, days: -1 });
  return datesOf({
    from: first.subtract({ days: columnOfDay(first) }).toString(),
    to: last.add({ days: 6 - columnOfDay(last) }).toString(),
  });
}

export function CalendarView({ boardId }: { readonly boardId: ParagraphId }) {
  const app = useApp();
  const entries = useQuery(":schedule/calendar-dates");
  const rows = useQuery(":schedule/board-rows", ":calendar");
  const shown = useQuery(":schedule/active-view").date ?? entries[0]?.date;
  if (!shown || entries.length === 0) return <NoDates />;
  const days = new Map(entries.map(({ date, day }) => [date, day]));
  const dayIds = new Set(entries.map(({ day }) => day?.id));
  const rowsOf = (dayId: ParagraphId) => {
    const following = rows.slice(rows.indexOf(dayId) + 1);
    const end = following.findIndex((id) => dayIds.has(id));
    return end < 0 ? following : following.slice(0, end);
  };
  const { month, year } = calendarDateOf(shown);
  return (
    <div className="schedule-calendar" {...leaveProps(app)}>
      <header>
        <h2 aria-live="polite">{monthText({ year, month })}</h2>
        <IconButton
          icon=":phosphor/caret-left"
          size={16}
          small
          tooltip={app.text("ui/previous-month", "Previous month")}
          onClick={event(":schedule.views/previous-month")}
        />
        <IconButton
          icon=":phosphor/caret-right"
          size={16}
          small
          tooltip={app.text("ui/next-month", "Next month")}
          onClick={event(":schedule.views/next-month")}
        />
      </header>
      <div key={`${year}-${month}`} className="calendar-month">
        {calendarWeekdays().map((name) => (
          <div key={name} className="calendar-weekday">
            {name}
          </div>
        ))}
        {monthDates(shown).map((date) => {
          const day = days.get(date);
          const isOutside = calendarDateOf(date).month !== month;
          return (
            <DateCell key={date} {...{ date, day, boardId, isOutside }} ids={day ? rowsOf(day.id) : []} />
          );
        })}
      </div>
    </div>
  );
}
