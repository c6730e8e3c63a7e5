import { event } from "@client/core/loop/events";
import { numericDayText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { DurationInput } from "@client/ui/inputs/DurationInput";
import { WeekdayPicker } from "@client/ui/inputs/WeekdayPicker";
import { DayPicker } from "@client/ui/pickers/DayPicker";
import { setOf } from "@model/data";
import { clockText } from "@model/document/dates";
import { calendarDateOf, toIsoDate, weekdayOf } from "@model/schedule/dates";
import type { IsoDate, ScheduleSettings, SettingKey } from "@model/schedule/types";
import { DEFAULT_DAY_START, DEFAULT_MINUTES_PER_PAGE, parseClock } from "@model/schedule/values";
import { type KeyboardEvent, useId } from "react";

type ShootingSettingsProps = {
  readonly settings: ScheduleSettings;
  /** Gets the value as it is stored, and only when it was changed. */
  readonly onChange: (key: SettingKey, value: unknown) => void;
  readonly withoutBaseHours?: boolean;
  readonly baseHoursLabel?: string;
};

type LengthFieldProps = {
  readonly setting: SettingKey;
  readonly label: string;
  readonly minutes: number | null | undefined;
  readonly onChange: (key: SettingKey, minutes: unknown) => void;
};

const leaveByKeys = (key: KeyboardEvent<HTMLElement>) => {
  if ((key.key !== "Enter" && key.key !== "Escape") || !(key.target instanceof HTMLElement)) return;
  key.preventDefault();
  key.stopPropagation();
  key.target.blur();
};

const LengthField = ({ setting, label, minutes, onChange }: LengthFieldProps) => (
  <div>
    <span className="field-label">{label}</span>
    <DurationInput
      // A co-writer's change shows.
      key={minutes}
      setting={[":schedule/length", setting]}
      aria-label={label}
      defaultValue={minutes ?? undefined}
      maxTime="23:59:00"
      disabled={useQuery(":write-access?") === false}
      onKeyDown={leaveByKeys}
      onBlur={(entered) => onChange(setting, entered)}
    />
  </div>
);

type ClockFieldProps = Pick<LengthFieldProps, "label" | "minutes"> & {
  readonly onChange: (minutes: number) => void;
};

/** A time of day. What can't be read gets a notice, and the field shows its value again. */
function ClockField({ label, minutes, onChange }: ClockFieldProps) {
  const { dispatch } = useApp();
  const id = useId();
  const commit = (typed: string) => {
    const value = parseClock(typed);
    if (value === undefined) dispatch(event(":schedule/hint-format", { expected: "duration" }));
    else onChange(value);
  };
  return (
    <div>
      <label className="field-label" htmlFor={id}>
        {label}
      </label>
      <CommittedInput
        id={id}
        className="minutes-field"
        placeholder="00:00"
        disabled={useQuery(":write-access?") === false}
        value={typeof minutes === "number" ? clockText(minutes) : ""}
        onCommit={commit}
      />
    </div>
  );
}

/** When a shoot starts and how its days run. */
export function ShootingSettings({
  settings,
  onChange,
  withoutBaseHours,
  baseHoursLabel,
}: ShootingSettingsProps) {
  const { text } = useApp();
  const date = settings["shooting-date"] ? calendarDateOf(settings["shooting-date"]) : undefined;
  const workingDays = text("schedule/working-days", "Working Days");
  const weekdays = settings["working-days"] ?? setOf<number>();
  /** On the first day is shot, whatever the weekday. */
  const start = (day: IsoDate | undefined) => {
    onChange(":shooting-date", day);
    if (day && !weekdays.has(weekdayOf(day))) onChange(":working-days", weekdays.add(weekdayOf(day)));
  };
  return (
    <div className="shooting-settings">
      <div>
        <span className="field-label">{text("schedule/starting-date", "Starting Date")}</span>
        <p className="starting-date">{date && numericDayText(date)}</p>
        <DayPicker selected={date} onSelect={(_, day) => start(toIsoDate(day))} />
      </div>
      <div className="shooting-times">
        <LengthField
          setting=":day-length"
          label={text("schedule/day-length", "Day Length")}
          minutes={settings["day-length"]}
          onChange={onChange}
        />
        <ClockField
          label={text("schedule/day-start", "Day Start")}
          minutes={settings["day-start"] ?? DEFAULT_DAY_START}
          onChange={(minutes) => onChange(":day-start", minutes)}
        />
        {!withoutBaseHours && (
          <LengthField
            setting=":base-minutes-per-page"
            label={baseHoursLabel ?? text("schedule/base-hours-per-page", "Base Hours Per Page")}
            minutes={settings["base-minutes-per-page"] ?? DEFAULT_MINUTES_PER_PAGE}
            onChange={onChange}
          />
        )}
        <fieldset>
          <legend className="field-label">{workingDays}</legend>
          <WeekdayPicker days={weekdays} onChange={(days) => onChange(":working-days", days)} />
        </fieldset>
      </div>
    </div>
  );
}
