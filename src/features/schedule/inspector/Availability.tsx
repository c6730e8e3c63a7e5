import { event } from "@client/core/loop/events";
import { shortDayText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { DayPicker } from "@client/ui/pickers/DayPicker";
import { calendarDateOf, mergeDateRanges } from "@model/schedule/dates";
import type { DateRange, IsoDate } from "@model/schedule/types";
import { type OfResource, StatusMenu } from "../resources/parts";
import { columnHeader } from "../views/table-texts";
import { useMayWrite } from "../views/use-item";
import { Section } from "./parts";

const pickerRange = ({ from, to }: DateRange) => ({ from: calendarDateOf(from), to: calendarDateOf(to) });

/** Breaks between the dates only. */
const rangeText = ({ from, to }: DateRange): string =>
  [...new Set([from, to])]
    .map((date) => shortDayText(calendarDateOf(date)).replaceAll(" ", "\u{a0}"))
    .join(" - ");

function Ranges({
  title,
  ranges,
  none,
}: {
  readonly title: string;
  readonly ranges: readonly DateRange[];
  readonly none: string;
}) {
  return (
    <div className="f8 lh-copy">
      <h3 className="inspector-caption">{title}</h3>
      {ranges.length === 0 ? (
        <p>{none}</p>
      ) : (
        ranges.map((range) => <p key={range.from}>{rangeText(range)}</p>)
      )}
    </div>
  );
}

function WindowPicker({ resource: { id, "available-dates": windows } }: OfResource) {
  const { dispatch } = useApp();
  const picking = useQuery(":schedule/day-picker");
  const dates = useQuery(":schedule/calendar-dates");
  const mayWrite = useMayWrite();
  const [first, last] = [dates[0]?.date, dates.at(-1)?.date];
  const ranges = (windows ?? []).map(pickerRange);
  return (
    <DayPicker
      mode="range"
      selected={picking?.["resource-id"] === id ? { from: calendarDateOf(picking.selected) } : undefined}
      defaultMonth={first ? calendarDateOf(first) : undefined}
      modifiers={{
        available: ranges,
        shoot: first && last ? pickerRange({ from: first, to: last }) : [],
        start: ranges.map(({ from }) => from),
        end: ranges.map(({ to }) => to),
      }}
      modifiersClassNames={{
        available: "is-available",
        shoot: "is-in-shoot",
        start: "is-window-start",
        end: "is-window-end",
      }}
      onDayClick={(date) =>
        mayWrite && dispatch(event(":schedule.resource/edit-date-col", { "resource-id": id, date }))
      }
    />
  );
}

type HeldDaysProps = OfResource & { readonly dates: readonly IsoDate[] };

/** What a click on a free day does in the table, where no key leads. */
function HeldDays({ resource: { id, "held-days": held }, dates }: HeldDaysProps) {
  const { dispatch, text } = useApp();
  return (
    <MenuButton
      icon=":caret/down"
      size={12}
      label={columnHeader(text, "Held")}
      fontSize="f8"
      anchorCorner="bottom left"
      menuCorner="top left"
      autoFlip
      items={dates.map((date) => ({
        key: date,
        label: shortDayText(calendarDateOf(date)),
        "active?": held?.has(date) ?? false,
        toggle: () => dispatch(event(":schedule.resource/toggle-held-day", { "resource-id": id, date })),
      }))}
    />
  );
}

export function Availability({ resource }: OfResource) {
  const { text } = useApp();
  const of = { "resource-id": resource.id };
  const windows = resource["available-dates"] ?? [];
  const worked = useQuery(":schedule/resource-use", useQuery(":schedule/board-id") ?? "", resource.id)?.[
    "day-ids"
  ];
  const dates = useQuery(":schedule/calendar-dates");
  const shot = dates.filter(({ day }) => day && worked?.includes(day.id));
  const free = dates.filter((entry) => !shot.includes(entry)).map(({ date }) => date);
  const mayWrite = useMayWrite();
  const control =
    windows.length === 0 ? (
      <LinkButton fontSize="f8" onClick={event(":schedule.resource/set-available-whole-shoot", of)}>
        {text("schedule/set-availability", "Set availability")}
      </LinkButton>
    ) : (
      <MenuButton
        aria-label={text("schedule/availability-menu", "Availability menu")}
        items={[
          {
            label: text("schedule/set-always-available", "Set always available"),
            "on-click": event(":schedule.resource/set-always-available", of),
          },
        ]}
      />
    );
  return (
    <Section title={text("schedule/availability", "Availability")}>
      <div className="flex-c justify-between">
        <StatusMenu resource={resource} />
        {mayWrite && control}
      </div>
      {windows.length > 0 ? (
        <WindowPicker resource={resource} />
      ) : (
        <p className="muted">{text("schedule/always-available", "Always available")}</p>
      )}
      <div className="inspector-pair mt1">
        <Ranges
          title={text("schedule/shoot-dates", "Shoot dates")}
          ranges={mergeDateRanges(shot.map(({ date }) => ({ from: date, to: date })))}
          none={text("schedule/no-shoot-dates", "No shoot dates scheduled")}
        />
        <Ranges
          title={text("schedule/available-dates", "Available dates")}
          ranges={windows}
          none={text("schedule/always", "Always")}
        />
      </div>
      {mayWrite && free.length > 0 && <HeldDays resource={resource} dates={free} />}
    </Section>
  );
}
