import { minutes } from "@client/core/views/numbers";
import { query, question } from "@client/core/views/queries";
import { longDayText, monthDayText } from "@client/core/views/time-text";
import { useClock } from "@client/core/views/use-clock";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { type Dict, isEmptyMap } from "@model/data";
import { JOURNAL_DAYS, type JournalEntry } from "@model/journal/journal";
import { type CalendarDay, type Streak, streakOf, streakText } from "./streak";

declare module "@client/core/views/queries" {
  interface Queries {
    /** They also come with the desk, so that the calendar never pushes the lists down. */
    ":desk/journal-entries": () => { readonly "by-date"?: Dict<string, JournalEntry> } | undefined;
  }
}

query(":desk/journal-entries", () => ({
  remote: question(":desk/journal-entries"),
  path: [":desk/journal-entries"],
  "max-age": minutes(60),
}));

function Mark({ day: { date, state } }: { readonly day: CalendarDay }) {
  const { text } = useApp();
  const what = state === "active" ? text("streak/wrote", "wrote") : text("streak/idle", "did not write");
  const label = text("labelled", "%1: %2", [longDayText(date), what]);
  return (
    <span role="img" className={`streak-day is-${state}`} aria-label={label} title={label}>
      {state === "active" && <Icon icon=":ui/check" size={12} noColor />}
      {state === "missed" && "×"}
      {state === "idle" && date.day}
    </span>
  );
}

function Header({ streak }: { readonly streak: Streak }) {
  const { text } = useApp();
  const isNarrow = useQuery(":window/narrow?");
  const dates = [...streak.earlierDays, ...streak.streakDays].map(({ date }) => monthDayText(date));
  const isOn = streak.length > 0;
  return (
    <header>
      <b>{text("streak/title", "Streak calendar")}</b>
      <span className="streak-dates">
        {dates[0]} - {dates.at(-1)}
      </span>
      <span className="muted">
        <span className={classes(isOn && "primary semibold")}>{streak.activeCount}</span>
        {isNarrow
          ? `/${text("streak/days-short", "%1d", [JOURNAL_DAYS])}`
          : ` / ${text("streak/days", "%1 days", [JOURNAL_DAYS])}`}
      </span>
      <Icon icon=":phosphor/fire-simple" variant="fill" size={24} color={isOn ? ":orange-50" : ":ui-gray"} />
      {isOn && <b className="primary">{streakText(text, streak.length)}</b>}
    </header>
  );
}

const marks = (days: readonly CalendarDay[]) =>
  days.map((day) => <Mark key={day.date.toString()} day={day} />);

export function StreakCalendar() {
  const byDate = useQuery(":desk/journal-entries")?.["by-date"];
  // Drawn again, it asks for newer days.
  useClock(minutes(1));
  if (!byDate || isEmptyMap(byDate)) return null;
  const streak = streakOf(byDate);
  return (
    <section className="desk-section streak">
      <Header streak={streak} />
      <div className="streak-line">
        <div className="streak-days">
          {marks(streak.earlierDays)}
          {streak.length > 0 && <div className="streak-pill">{marks(streak.streakDays)}</div>}
        </div>
      </div>
    </section>
  );
}
