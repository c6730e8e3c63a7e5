import { event } from "@client/core/loop/events";
import { todayPlainDate } from "@client/core/views/calendar";
import { shortDayText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import type { CalendarDate } from "@internationalized/date";
import { getIn } from "@model/data";
import type { PlainDate } from "@model/document/dates";
import { type AriaAttributes, useRef } from "react";
import { type Receiver, withEntries } from "../buttons/action";
import { Icon } from "../icons/Icon";
import { useInstanceId } from "../instance";
import { useOpen } from "../overlays/open-flag";
import { Popover } from "../overlays/Popover";
import { type DayModifiers, DayPicker, type DayPickerProps } from "../pickers/DayPicker";
import { dayOfMoment } from "../pickers/days";

type DateInputProps = Omit<DayPickerProps, "mode" | "selected" | "onSelect"> &
  Pick<AriaAttributes, "aria-label" | "aria-labelledby" | "aria-describedby"> & {
    /** A moment is shown as its day in the account's time zone. */
    readonly date: PlainDate | Date | null | undefined;
    /** Gets the plain date, or null when it was taken back; an event as `date`, with `modifiers`. */
    readonly onSelect?: Receiver<[date: CalendarDate | null, modifiers: DayModifiers]> | undefined;
  };

/** Shows a date and opens a calendar for another one. */
export function DateInput({ date, onSelect, ...props }: DateInputProps) {
  const { dispatch } = useApp();
  const flag = [":date-input/open?", useInstanceId()];
  const isOpen = useOpen(flag);
  const frame = useRef<HTMLLabelElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const calendar = useRef<HTMLDivElement>(null);
  const offset = getIn(useQuery(":current-account"), [":settings", ":schedule", ":tz-offset"]);
  const day =
    date instanceof Date ? dayOfMoment(date, typeof offset === "number" ? offset : undefined) : date;
  const open = () => dispatch(event(":ui/toggle-on", { flag }));
  const close = () => {
    // First, since the field opens the calendar when it gets the focus.
    if (calendar.current?.contains(document.activeElement)) field.current?.focus();
    dispatch(event(":ui/toggle-off", { flag }));
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the focus leave the field and the calendar
    <div
      className="day-picker"
      onBlur={({ relatedTarget: next, target }) => {
        // A day that goes with its month loses the focus to nobody.
        const isTurning = next === null && target !== field.current;
        if (isTurning || next === field.current || calendar.current?.contains(next)) return;
        dispatch(event(":ui/toggle-off", { flag }));
      }}
    >
      <label ref={frame} className="field-frame is-block pointer">
        <Icon icon=":things/calendar" size={16} color=":strong-muted" />
        <input
          ref={field}
          type="text"
          readOnly
          role="combobox"
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          aria-label={props["aria-label"]}
          aria-labelledby={props["aria-labelledby"]}
          aria-describedby={props["aria-describedby"]}
          className="day-picker-input pointer"
          value={day ? shortDayText(day) : ""}
          placeholder={shortDayText(todayPlainDate())}
          onFocus={open}
          onClick={open}
          onKeyDown={(key) => {
            if (!["ArrowDown", "Enter", " "].includes(key.key)) return;
            key.preventDefault();
            if (isOpen) calendar.current?.querySelector<HTMLElement>('.day[tabindex="0"]')?.focus();
            else open();
          }}
        />
      </label>
      <Popover
        open={flag}
        anchor={frame}
        anchorCorner="bottom left"
        popoverCorner="top left"
        zIndex={20010}
        shadowEvent={close}
        fitAbove
      >
        <div
          ref={calendar}
          role="dialog"
          aria-label={props["aria-label"]}
          className="panel pa2 mv1"
          onMouseDown={(press) => press.preventDefault()}
        >
          <DayPicker
            {...props}
            selected={day}
            onSelect={(value, picked, modifiers) => {
              const next = value ? picked : null;
              if (typeof onSelect === "function") onSelect(next, modifiers);
              else if (onSelect) dispatch(withEntries(onSelect, { date: next, modifiers }));
              if (next) close();
            }}
          />
        </div>
      </Popover>
    </div>
  );
}
