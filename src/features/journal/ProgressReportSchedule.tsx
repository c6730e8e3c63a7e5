import { event } from "@client/core/loop/events";
import { isGuest } from "@client/core/state/account";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { SettingSwitch, SettingsHeading } from "@client/ui/displays/SettingRow";
import { placeSettingsSection } from "@features/settings/registry";
import { equal, getIn, nameOf } from "@model/data";
import { type Weekday, weekdays } from "@model/journal/report-days";
import "./report-days.css";

const weekdayLabels: Readonly<Record<Weekday, string>> = {
  ":mon": "mon",
  ":tue": "tue",
  ":wed": "wed",
  ":thu": "thu",
  ":fri": "fri",
  ":sat": "sat",
  ":sun": "sun",
};

const presets: readonly (readonly [key: string, label: string, days: readonly Weekday[]])[] = [
  ["every-day", "Every day", weekdays],
  ["weekdays", "Weekdays", weekdays.slice(0, 5)],
  ["weekends", "Weekends", weekdays.slice(5)],
  ["never", "Never", []],
];

const daysPath = [":schedule", ":days"] as const;

type ToggleProps = { readonly label: string; readonly on: boolean; readonly onClick: () => void };

const Toggle = ({ label, on, onClick }: ToggleProps) => (
  <SecondaryButton className="" fontSize="f7" aria-pressed={on} onClick={onClick}>
    {label}
  </SecondaryButton>
);

function ProgressReportSchedule() {
  const { dispatch, text } = useApp();
  const settings = useQuery(":settings");
  // A guest has no address.
  if (isGuest(useQuery(":current-account"))) return null;
  const chosen = weekdays.filter((day) => getIn(settings, [...daysPath, day]));
  const isActive = Boolean(getIn(settings, [":schedule", ":progress-report", ":active?"]));
  return (
    <section className="report-schedule">
      <SettingsHeading label={text("progress-report/title", "Progress reports")} />
      <div className="report-days is-week">
        {weekdays.map((day) => {
          const on = chosen.includes(day);
          return (
            <Toggle
              key={day}
              label={text(`days/${nameOf(day)}`, weekdayLabels[day]).toUpperCase()}
              on={on}
              onClick={() => dispatch(event(":settings/set", { p: [...daysPath, day], v: !on }))}
            />
          );
        })}
      </div>
      <div className="report-days">
        {presets.map(([key, label, days]) => (
          <Toggle
            key={key}
            label={text(`days/${key}`, label)}
            on={equal(days, chosen)}
            onClick={() => {
              const v = Object.fromEntries(weekdays.map((day) => [nameOf(day), days.includes(day)]));
              dispatch(event(":settings/set", { p: daysPath, v }));
            }}
          />
        ))}
      </div>
      <SettingSwitch
        label={text("progress-report/send", "Send me progress reports the following day")}
        on={isActive}
        onClick={() => dispatch(event(":settings/toggle-progress-report", { "enabled?": !isActive }))}
      />
    </section>
  );
}

placeSettingsSection(":account/notifications", ProgressReportSchedule);
