/*
 * Shows the controls for dates, times and weekdays with values to start from. The day range, the
 * two dates and the weekdays live in this component's state and are passed back in after each
 * change. The call time and the length get a setting key and a default value instead, and no state
 * from here.
 */
import { todayPlainDate } from "@client/core/views/calendar";
import { DateInput } from "@client/ui/inputs/DateInput";
import { DurationInput } from "@client/ui/inputs/DurationInput";
import { TextInput } from "@client/ui/inputs/TextInput";
import { WeekdayPicker } from "@client/ui/inputs/WeekdayPicker";
import { DayPicker } from "@client/ui/pickers/DayPicker";
import type { DaySelection } from "@client/ui/pickers/days";
import { setOf } from "@model/data";
import type { PlainDate } from "@model/document/dates";
import { useState } from "react";
import { Sample } from "../samples/Sample";

export const title = "Days and times";
export const place = 100;
export const columns = 5;

export default function Days() {
  const [deadline, setDeadline] = useState<PlainDate | null>({ year: 2031, month: 1, day: 31 });
  // Null is the field without a date, shown beside one that has a date.
  const [start, setStart] = useState<PlainDate | null>(null);
  const today = todayPlainDate();
  // The range lies in the current month, from the 8th to the 12th, days that every month has. It
  // starts after the 4th, before which the picker disables days, so the selection and the disabled
  // days do not overlap. The initial value counts only at the first render.
  const [range, setRange] = useState<DaySelection>({
    from: today.set({ day: 8 }),
    to: today.set({ day: 12 }),
  });
  const [weekdays, setWeekdays] = useState(setOf([1, 2, 5]));
  return (
    <div className="flex flex-wrap gap3p5">
      <DayPicker
        mode="range"
        selected={range}
        onSelect={setRange}
        disabled={{ before: today.set({ day: 4 }) }}
      />
      <div className="flex-col flex-g1 gap2p5 w12">
        <Sample name="Dates" isColumn>
          <DateInput aria-label="Deadline" date={deadline} onSelect={setDeadline} />
          <DateInput aria-label="Start" date={start} onSelect={setStart} />
        </Sample>
        <Sample name="Call time and length">
          <TextInput setting=":sample/call" type="time" defaultValue="08:00" aria-label="Call time" />
          <DurationInput setting=":sample/length" defaultValue={75} maxTime="23:59:00" aria-label="Length" />
        </Sample>
        <Sample name="Weekdays">
          <WeekdayPicker days={weekdays} onChange={setWeekdays} />
        </Sample>
      </div>
    </div>
  );
}
