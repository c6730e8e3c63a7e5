import { event } from "@client/core/loop/events";
import { formatMinutesHm, momentText, monthDayText, shortDayText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { Tooltip } from "@client/ui/overlays/Tooltip";
import { classes } from "@client/ui/styles/colors";
import { pageEighthsLabel } from "@model/document/screenplay/page-eighths";
import { addDays, calendarDateOf, dateAt } from "@model/schedule/dates";
import type { Derived } from "@model/schedule/derivation/result";
import { dayWeather } from "@model/schedule/lookups";
import { columnSpec } from "@model/schedule/row-fields";
import type { Day } from "@model/schedule/types";
import { dayStart } from "@model/schedule/values";
import { PageCount, WarningText } from "../board/cells";
import { dayWarning } from "../board/warnings";
import { useBoardSettings, useDerived, useItem, useMayWrite } from "../views/use-item";
import { EditableFact, Fact, Fold, Section } from "./parts";
import { ResourceList } from "./resource-lists";

type Props = { readonly day: Day; readonly derived: Derived };

const FORECAST_DAYS = 7;

function FetchRow({ day, derived: { date, "location-resource-id": locationId } }: Props) {
  const { text } = useApp();
  const location = useItem(locationId, ":schedule/resource");
  const mayWrite = useMayWrite();
  if (!location) return null;
  return (
    <div className="flex-c gap2 justify-between">
      <div className="f8 muted">
        <p>{location.address}</p>
        {date && <p>{monthDayText(calendarDateOf(date))}</p>}
        {date && date > addDays(dateAt(Date.now()), FORECAST_DAYS) && (
          <p>
            {text("schedule/forecast-horizon", "(Daily forecast data available only for the next 8 days)")}
          </p>
        )}
      </div>
      {mayWrite && (
        <SecondaryButton small onClick={event(":schedule/fetch-weather", { "day-id": day.id })}>
          {text("schedule/fetch-data", "Fetch Data")}
        </SecondaryButton>
      )}
    </div>
  );
}

function Weather(props: Props) {
  const { text } = useApp();
  const { id } = props.day;
  const weather = dayWeather(props.day, props.derived.date);
  const fact = (
    key: "low" | "high" | "conditions" | "sunrise" | "sunset",
    label: string,
    placeholder?: string,
  ) => (
    <EditableFact
      id={id}
      col={[":weather", `:${key}`]}
      label={label}
      placeholder={placeholder}
      type={columnSpec(":day", [":weather", `:${key}`])?.["edit-type"]}
      value={weather[key]}
    />
  );
  return (
    <Fold title={text("schedule/weather", "Weather")} flag=":schedule/weather-accordion">
      <FetchRow {...props} />
      <div className="inspector-pair">
        {fact("low", text("schedule/low", "Low"), "°F")}
        {fact("high", text("schedule/high", "High"), "°F")}
      </div>
      {fact(
        "conditions",
        text("schedule/conditions", "Conditions"),
        text("schedule/conditions-placeholder", "Dry, humid..."),
      )}
      <div className="inspector-pair">
        {fact("sunrise", text("schedule/sunrise", "Sunrise"))}
        {fact("sunset", text("schedule/sunset", "Sunset"))}
      </div>
      {weather["fetched-at"] && (
        <p className="f8 muted">
          {text("schedule/weather-updated", "Updated %1", [momentText(weather["fetched-at"])])}
        </p>
      )}
    </Fold>
  );
}

function Summary({ day, derived }: Props) {
  const { text } = useApp();
  const { id, shots } = day;
  const settings = useBoardSettings();
  const pages = pageEighthsLabel(derived["total-line-count"], { "ascii?": true });
  return (
    <Section>
      <div className="inspector-facts is-day">
        <Fact label={text("schedule/day", "Day")}>
          {derived["day-number"] !== undefined &&
            text("count-x-of-n", "%1 of %2", [derived["day-number"], derived["total-days"]])}
        </Fact>
        <Fact label={text("schedule/duration", "Duration")}>
          <span className={classes(derived["overscheduled?"] && "red-70")}>
            {formatMinutesHm(derived["shoot-duration"] ?? 0)}
          </span>
        </Fact>
        <Fact label={text("schedule/pages", "Pages")}>{pages ? <PageCount label={pages} /> : "-"}</Fact>
        <EditableFact
          id={id}
          col=":shots"
          type=":number"
          label={text("schedule/shots", "Shots")}
          placeholder="1"
          value={shots ?? derived.shots}
        />
        <Fact label={text("schedule/date", "Date")}>
          {derived.date ? shortDayText(calendarDateOf(derived.date)) : "-"}
        </Fact>
      </div>
      <div className="inspector-pair">
        <EditableFact
          id={id}
          col=":length"
          type={columnSpec(":day", ":length")?.["edit-type"]}
          label={text("schedule/day-length", "Day Length")}
          value={derived["day-length"]}
        />
        <EditableFact
          id={id}
          col=":start"
          type=":time"
          label={text("schedule/day-start", "Day Start")}
          value={dayStart(settings, day)}
        />
      </div>
    </Section>
  );
}

export function DayInspector({ day }: { readonly day: Day }) {
  const { text } = useApp();
  const derived = useDerived(day.id);
  const warning = dayWarning(text, derived);
  const hasShots = useQuery(":schedule/day-has-shots?", day.id);
  const of = { "day-id": day.id };
  return (
    <>
      <Summary day={day} derived={derived} />
      {warning && (
        <Section title={text("schedule/conflicts", "Conflicts")}>
          <Tooltip label={warning.ids && <WarningText {...warning} />} wrap>
            <span className={warning.isError ? "red-70" : "orange-70"}>{warning.message}</span>
          </Tooltip>
        </Section>
      )}
      <Section>
        <Weather day={day} derived={derived} />
      </Section>
      <Section>
        <SecondaryButton small fullWidth onClick={event(":schedule.call-sheet/open-modal", of)}>
          {text("schedule/export-call-sheet", "Export Call Sheet")}
        </SecondaryButton>
        {hasShots && (
          <SecondaryButton small fullWidth onClick={event(":shot-list-mode/open-shot-modal", of)}>
            {text("schedule/open-shot-list", "Open shot list")}
          </SecondaryButton>
        )}
      </Section>
      <Section>
        <ResourceList entity={day} ids={derived["resource-ids"] ?? []} />
      </Section>
    </>
  );
}
