/*
 * Draws one month as a table of day buttons and reports the picked day. A single cursor date holds
 * both the keyboard position and the month shown, so arrow keys, the month buttons and clicks all
 * work by setting it. For each day the matchers are turned into modifiers, which control its
 * classes and ARIA state and whether a pick counts. The selection itself belongs to the caller:
 * `selectionAfter` computes the next one, which goes out by function call or event.
 */
import { calendarWeekdays, columnOfDay, todayPlainDate } from "@client/core/views/calendar";
import { isSameDay, longDayText, monthText } from "@client/core/views/time-text";
import { useApp } from "@client/core/views/view";
import { type CalendarDate, startOfMonth } from "@internationalized/date";
import type { PlainDate } from "@model/document/dates";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { type Receiver, withEntries } from "../buttons/action";
import { IconButton } from "../buttons/IconButton";
import { classes } from "../styles/colors";
import {
  calendarDate,
  type DayMatcher,
  type DayMode,
  type DaySelection,
  firstDayOf,
  matchesDay,
  selectionAfter,
} from "./days";

/** What holds for a day: "selected", "today", "disabled" and the names that the caller gave. */
export type DayModifiers = Readonly<Record<string, boolean>>;

/**
 * `defaultMonth` is read once, for the first cursor; changing it later doesn't turn the calendar.
 * `onDayClick` hears of disabled days too, `onSelect` doesn't.
 */
export type DayPickerProps = {
  /** An event gets the new selection as `date`, and `modifiers`. */
  readonly onSelect?: Receiver<[value: DaySelection, day: CalendarDate, modifiers: DayModifiers]> | undefined;
  readonly mode?: DayMode | undefined;
  readonly selected?: DaySelection;
  readonly modifiers?: Readonly<Record<string, DayMatcher>> | undefined;
  readonly modifiersClassNames?: Readonly<Record<string, string>> | undefined;
  readonly disabled?: DayMatcher | undefined;
  readonly defaultMonth?: PlainDate | undefined;
  readonly onDayClick?: ((day: CalendarDate, modifiers: DayModifiers) => void) | undefined;
};

/**
 * Each gives a new date and may cross into another month, which then is shown. Month steps keep
 * the day where they can: a month before 31 March is the last day of February.
 */
const moves: Readonly<Record<string, (day: CalendarDate) => CalendarDate>> = {
  ArrowLeft: (day) => day.subtract({ days: 1 }),
  ArrowRight: (day) => day.add({ days: 1 }),
  ArrowUp: (day) => day.subtract({ weeks: 1 }),
  ArrowDown: (day) => day.add({ weeks: 1 }),
  PageUp: (day) => day.subtract({ months: 1 }),
  PageDown: (day) => day.add({ months: 1 }),
  // From column 3, Home goes back 3 days and End goes forward 6 - 3 = 3, to the last column. In a
  // month's first week, Home can land in the month before.
  Home: (day) => day.subtract({ days: columnOfDay(day) }),
  End: (day) => day.add({ days: 6 - columnOfDay(day) }),
};

/** A month to pick days from. It knows only plain dates, so no time zone can move a day. */
export function DayPicker(props: DayPickerProps) {
  const { mode = "single", modifiersClassNames = {}, onSelect, selected } = props;
  const { dispatch, text } = useApp();
  const today = todayPlainDate();
  // The day that the keyboard is at; its month is the one shown.
  const [cursor, setCursor] = useState(() =>
    calendarDate(props.defaultMonth ?? firstDayOf(selected) ?? today),
  );
  const cursorButton = useRef<HTMLButtonElement>(null);
  // A ref, since setting it must not cause a render of its own.
  const isMovedByKey = useRef(false);
  // Runs after each render, because the button of the new day may not exist before. The focus
  // moves just after a key, so the month buttons keep it when they are clicked.
  useEffect(() => {
    if (isMovedByKey.current) cursorButton.current?.focus();
    isMovedByKey.current = false;
  });

  const modifiersOf = (day: CalendarDate): DayModifiers => {
    // The caller's modifiers come last, so one named "disabled" or "today" replaces the built-in
    // matcher.
    const matchers = { selected, today, disabled: props.disabled, ...props.modifiers };
    const holding = Object.entries(matchers).filter(([, matcher]) => matchesDay(matcher, day));
    // Names that don't hold are missing, not false; the class names of a day are looked up from
    // the keys that are left.
    const modifiers = Object.fromEntries(holding.map(([name]) => [name, true]));
    // What is chosen can be taken back, also when it couldn't be chosen any more.
    if (modifiers["selected"] && mode !== "range") delete modifiers["disabled"];
    return modifiers;
  };
  const pick = (day: CalendarDate, modifiers: DayModifiers) => {
    // The cursor goes to a disabled day as well. Its button has just `aria-disabled`, so it can
    // still be focused and clicked, and the selection is stopped further down.
    setCursor(day);
    props.onDayClick?.(day, modifiers);
    if (modifiers.disabled || !onSelect) return;
    // Works from the `selected` prop, so the caller must pass the new selection back for the next
    // pick to build on it.
    const date = selectionAfter(mode, selected, day);
    if (typeof onSelect === "function") onSelect(date, day, modifiers);
    else dispatch(withEntries(onSelect, { date, modifiers }));
  };
  const move = (key: KeyboardEvent) => {
    const next = moves[key.key]?.(cursor);
    // Other keys keep their usual effect, such as Enter and Space pressing the button.
    if (!next) return;
    key.preventDefault();
    // Keeps the arrows from also moving something in an element around the calendar.
    key.stopPropagation();
    isMovedByKey.current = true;
    setCursor(next);
  };

  // A single day or a list has no `from`, and then no day is marked as inside.
  const range = selected && "from" in selected ? selected : undefined;
  const dayButton = (day: CalendarDate) => {
    const modifiers = modifiersOf(day);
    const isCursor = isSameDay(day, cursor);
    // The ends are left out: for the 10th to the 14th, the 11th, 12th and 13th are inside.
    const isInside = range && modifiers.selected && !isSameDay(day, range.from) && !isSameDay(day, range.to);
    return (
      <button
        ref={isCursor ? cursorButton : undefined}
        type="button"
        tabIndex={isCursor ? 0 : -1}
        aria-label={longDayText(day)}
        aria-pressed={Boolean(modifiers.selected)}
        aria-current={modifiers.today ? "date" : undefined}
        aria-disabled={modifiers.disabled}
        className={classes(
          "day",
          isInside && "is-inside",
          ...Object.keys(modifiers).map((name) => modifiersClassNames[name]),
        )}
        onClick={() => pick(day, modifiers)}
        onKeyDown={move}
      >
        {day.day}
      </button>
    );
  };
  const first = startOfMonth(cursor);
  const title = monthText(cursor);
  const weekdays = calendarWeekdays();
  // Moves the cursor by whole months and so keeps its day, shortened where the month is shorter:
  // 31 January turns to the end of February.
  const turn = (months: number, icon: "left" | "right", label: string) => (
    <IconButton
      icon={`:phosphor/caret-${icon}`}
      size={16}
      small
      aria-label={label}
      onClick={() => setCursor(cursor.add({ months }))}
    />
  );
  return (
    <div className="calendar">
      <div className="flex-c mb1">
        <span className="flex-g1 pl2 semibold f6" aria-live="polite">
          {title}
        </span>
        {turn(-1, "left", text("ui/previous-month", "Previous month"))}
        {turn(1, "right", text("ui/next-month", "Next month"))}
      </div>
      <table aria-label={title}>
        <thead>
          <tr>
            {weekdays.map((name) => (
              <th key={name}>{name}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {/* Always six weeks, so that the buttons above stay under the pointer. */}
          {[0, 1, 2, 3, 4, 5].map((week) => (
            <tr key={week}>
              {weekdays.map((name, weekday) => {
                // If the 1st falls in column 2, the first cell is 0 + 0 - 2, two days before it,
                // and the third cell is the 1st. At most 6 empty cells and 31 days need 37 of the
                // 42 places.
                const day = first.add({ days: week * 7 + weekday - columnOfDay(first) });
                // Days of the neighbouring months leave their cells empty. Comparing the month
                // number is enough, as six weeks can't reach the same month of another year.
                return <td key={name}>{day.month === cursor.month && dayButton(day)}</td>;
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
