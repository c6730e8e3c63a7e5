import { calendarDays } from "@client/core/views/calendar";
import { weekdayAbbreviations } from "@client/core/views/time-text";
import type { ValueSet } from "@model/data";
import { SecondaryButton } from "../buttons/buttons";

type WeekdayPickerProps = {
  /** 1 is Monday. */
  readonly days: ValueSet<number>;
  readonly onChange: (days: ValueSet<number>) => void;
};

export const WeekdayPicker = ({ days, onChange }: WeekdayPickerProps) => (
  <div className="flex flex-wrap gap1">
    {calendarDays().map((day) => {
      const label = weekdayAbbreviations()[day - 1];
      const isChosen = days.has(day);
      return (
        <SecondaryButton
          key={label}
          width="4ch"
          className=""
          fontSize="f8"
          aria-pressed={isChosen}
          background={isChosen ? "bg-gray-80 bg-gray-90-hover" : "bg-light-ui-off"}
          extraClass={isChosen ? "semibold text-page" : "semibold muted"}
          onClick={() => onChange(isChosen ? days.delete(day) : days.add(day))}
        >
          {label}
        </SecondaryButton>
      );
    })}
  </div>
);
